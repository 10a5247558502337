#include "audio/effects/effect_parameters.h"

#include "core/streams/primitives.h"

namespace Kovra
{
/// The version that is written, by type.
static constexpr u32 kVersions[] = {3, 1, 2, 1, 2, 1, 0, 0};

template <class... Values>
static void ReadValues(Stream &stream, Values &...values)
{
    ((values = ReadStreamValue<Values>(stream)), ...);
}

template <class... Values>
static void WriteValues(Stream &stream, const Values &...values)
{
    (WriteStreamBytes(stream, sizeof(values), &values), ...);
}

/// Older versions stored something else in place of some values.
static void ReadOrSkip(Stream &stream, bool isStored, f32 &value)
{
    const f32 word = ReadStreamF32(stream);
    value = isStored ? word : value;
}

static void ReadBlock(Stream &stream, u32 version, ThreeBandEqParameters &eq)
{
    if (version < 2) // another kind of equaliser, of which nothing can be kept
    {
        SkipStreamBytes(stream, 21);
        SkipStreamBytes(stream, ReadStreamCount(stream, sizeof(u32)) * sizeof(u32));
        eq = {.mLowFrequency = 400};
        return;
    }
    ReadValues(stream, eq.mLowFrequency, eq.mHighFrequency, eq.mLowGain, eq.mMidGain, eq.mHighGain);
    ReadOrSkip(stream, version >= 3, eq.mOutputGain);
}

static void WriteBlock(Stream &stream, const ThreeBandEqParameters &eq)
{
    WriteValues(stream, eq.mLowFrequency, eq.mHighFrequency, eq.mLowGain, eq.mMidGain, eq.mHighGain, eq.mOutputGain);
}

static void ReadBlock(Stream &stream, u32 version, NoiseModulatorParameters &noise)
{
    if (version == 0)
    {
        ReadValues(stream, noise.mDepth);
        return;
    }
    ReadValues(stream, noise.mNoiseKind, noise.mDepth, noise.mOutputGain);
}

static void WriteBlock(Stream &stream, const NoiseModulatorParameters &noise)
{
    WriteValues(stream, noise.mNoiseKind, noise.mDepth, noise.mOutputGain);
}

static void ReadBlock(Stream &stream, u32 version, FlangerParameters &flanger)
{
    ReadValues(stream, flanger.mDelayMs, flanger.mMix, flanger.mOutputGain);
    if (version == 0)
    {
        flanger.mDelayMs = FlangerParameters().mDelayMs;
    }
    if (version >= 2)
    {
        ReadValues(stream, flanger.mFeedback);
    }
}

static void WriteBlock(Stream &stream, const FlangerParameters &flanger)
{
    WriteValues(stream, flanger.mDelayMs, flanger.mMix, flanger.mOutputGain, flanger.mFeedback);
}

static void ReadBlock(Stream &stream, u32 version, ChorusParameters &chorus)
{
    ReadValues(stream, chorus.mBaseDelayMs, chorus.mDepthMs, chorus.mMix, chorus.mOutputGain);
    if (version >= 1)
    {
        ReadValues(stream, chorus.mFeedback);
    }
}

static void WriteBlock(Stream &stream, const ChorusParameters &chorus)
{
    WriteValues(stream, chorus.mBaseDelayMs, chorus.mDepthMs, chorus.mMix, chorus.mOutputGain, chorus.mFeedback);
}

static void ReadBlock(Stream &stream, u32 version, CompressorParameters &compressor)
{
    ReadValues(stream, compressor.mMode, compressor.mThreshold, compressor.mRatioAmount);
    ReadValues(stream, compressor.mAttackMs, compressor.mReleaseMs);
    ReadOrSkip(stream, version >= 2, compressor.mKeyGain);
}

static void WriteBlock(Stream &stream, const CompressorParameters &compressor)
{
    WriteValues(stream, compressor.mMode, compressor.mThreshold, compressor.mRatioAmount);
    WriteValues(stream, compressor.mAttackMs, compressor.mReleaseMs, compressor.mKeyGain);
}

static void ReadBlock(Stream &stream, u32, MonoReverbParameters &reverb)
{
    ReadValues(stream, reverb.mDecay, reverb.mDiffusion, reverb.mWetLevel, reverb.mWetMix);
}

static void WriteBlock(Stream &stream, const MonoReverbParameters &reverb)
{
    WriteValues(stream, reverb.mDecay, reverb.mDiffusion, reverb.mWetLevel, reverb.mWetMix);
}

static void ReadBlock(Stream &stream, u32, ParametricEqParameters &eq)
{
    for (ParametricEqParameters::Band &band : eq.mBands)
    {
        ReadValues(stream, band.mFrequency, band.mQ, band.mGain);
    }
    ReadValues(stream, eq.mBandCount, eq.mOutputGain);
}

static void WriteBlock(Stream &stream, const ParametricEqParameters &eq)
{
    for (const ParametricEqParameters::Band &band : eq.mBands)
    {
        WriteValues(stream, band.mFrequency, band.mQ, band.mGain);
    }
    WriteValues(stream, eq.mBandCount, eq.mOutputGain);
}

static void ReadBlock(Stream &stream, u32, LimiterParameters &limiter)
{
    ReadValues(stream, limiter.mThreshold, limiter.mOutputGain, limiter.mLookAheadMs, limiter.mReleaseMs);
}

static void WriteBlock(Stream &stream, const LimiterParameters &limiter)
{
    WriteValues(stream, limiter.mThreshold, limiter.mOutputGain, limiter.mLookAheadMs, limiter.mReleaseMs);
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

void EffectParameters::Write(Stream &stream) const
{
    WriteStreamU32(stream, kVersions[u32(mType)]);
    VisitDefaults(mType, [&]<class Parameters>(Parameters) { WriteBlock(stream, Get<Parameters>()); });
}

void EffectParameters::Read(Stream &stream)
{
    // Later versions of the three-band equaliser are read like its newest.
    const u32 version = ReadStreamU32(stream);
    if (version > kVersions[u32(mType)] && mType != EffectType::ThreeBandEq)
    {
        return;
    }
    const auto read = [&]<class Parameters>(Parameters)
    {
        Parameters parameters = Get<Parameters>();
        ReadBlock(stream, version, parameters);
        *this = parameters;
    };
    VisitDefaults(mType, read);
}

bool CreateEffectParameters(EffectType type, EffectParameters &outParameters)
{
    return VisitDefaults(type, [&](const auto &defaults) { outParameters = defaults; });
}
}
