#include "audio/effects/effect_parameters.h"

#include "core/streams/record_fields.h"

namespace Kovra
{
/// The version that is written, by type.
static constexpr u32 kVersions[] = {3, 1, 2, 1, 2, 1, 0, 0};

static void TransferBlock(RecordFields &fields, u32 version, const ThreeBandEqParameters &eq)
{
    if (version < 2) // another kind of equaliser, of which nothing can be kept
    {
        fields.Unused(21);
        fields.Unused(fields.Count(0, sizeof(u32)) * sizeof(u32));
        return fields.Set(eq, {.mLowFrequency = 400});
    }
    fields(eq.mLowFrequency, eq.mHighFrequency, eq.mLowGain, eq.mMidGain, eq.mHighGain);
    version >= 3 ? fields(eq.mOutputGain) : fields.Unused(4);
}

static void TransferBlock(RecordFields &fields, u32 version, const NoiseModulatorParameters &noise)
{
    fields.If(version >= 1, noise.mNoiseKind);
    fields(noise.mDepth);
    fields.If(version >= 1, noise.mOutputGain);
}

static void TransferBlock(RecordFields &fields, u32 version, const FlangerParameters &flanger)
{
    version >= 1 ? fields(flanger.mDelayMs) : fields.Unused(4);
    fields(flanger.mMix, flanger.mOutputGain);
    fields.If(version >= 2, flanger.mFeedback);
}

static void TransferBlock(RecordFields &fields, u32 version, const ChorusParameters &chorus)
{
    fields(chorus.mBaseDelayMs, chorus.mDepthMs, chorus.mMix, chorus.mOutputGain);
    fields.If(version >= 1, chorus.mFeedback);
}

static void TransferBlock(RecordFields &fields, u32 version, const CompressorParameters &compressor)
{
    fields(compressor.mMode, compressor.mThreshold, compressor.mRatioAmount);
    fields(compressor.mAttackMs, compressor.mReleaseMs);
    version >= 2 ? fields(compressor.mKeyGain) : fields.Unused(4);
}

static void TransferBlock(RecordFields &fields, u32, const MonoReverbParameters &reverb)
{
    fields(reverb.mDecay, reverb.mDiffusion, reverb.mWetLevel, reverb.mWetMix);
}

static void TransferBlock(RecordFields &fields, u32, const ParametricEqParameters &eq)
{
    for (const ParametricEqParameters::Band &band : eq.mBands)
    {
        fields(band.mFrequency, band.mQ, band.mGain);
    }
    fields(eq.mBandCount, eq.mOutputGain);
}

static void TransferBlock(RecordFields &fields, u32, const LimiterParameters &limiter)
{
    fields(limiter.mThreshold, limiter.mOutputGain, limiter.mLookAheadMs, limiter.mReleaseMs);
}

/// Calls the visitor with the default parameters of that type, if it is one of these.
template <class... Parameters, class Visitor>
static bool VisitOneOf(EffectType type, Visitor visit)
{
    return ((type == Parameters::kType && (visit(Parameters()), true)) || ...);
}

template <class Visitor>
static bool VisitDefaults(EffectType type, Visitor visit)
{
    return VisitOneOf<ThreeBandEqParameters,
                      NoiseModulatorParameters,
                      FlangerParameters,
                      ChorusParameters,
                      CompressorParameters,
                      MonoReverbParameters,
                      ParametricEqParameters,
                      LimiterParameters>(type, visit);
}

void EffectParameters::TransferFields(RecordFields &fields) const
{
    // Later versions of the three-band equaliser are read like its newest.
    const u32 newest = kVersions[u32(mType)], version = fields.Value(newest);
    if (version > newest && mType != EffectType::ThreeBandEq)
    {
        return;
    }
    const auto transfer = [&]<class Parameters>(Parameters)
    {
        Parameters parameters = Get<Parameters>();
        TransferBlock(fields, version, parameters);
        fields.Set(*this, parameters);
    };
    VisitDefaults(mType, transfer);
}

bool CreateEffectParameters(EffectType type, EffectParameters &outParameters)
{
    return VisitDefaults(type, [&](const auto &defaults) { outParameters = defaults; });
}
}
