#pragma once

// The parameters of effects, and how they are stored. Gains are factors. Thread-safe.

#include "core/types.h"

namespace Kovra
{
class RecordFields;
class Stream;

/// The numbers are stored in files.
enum class EffectType : u32
{
    ThreeBandEq,
    NoiseModulator,
    Flanger,
    Chorus,
    DuckingCompressor,
    MonoReverb,
    ParametricEq,
    Limiter,
};

struct ThreeBandEqParameters
{
    static constexpr EffectType kType = EffectType::ThreeBandEq;

    f32 mLowFrequency = 800;   // Hz
    f32 mHighFrequency = 5000; // Hz
    f32 mLowGain = 1;
    f32 mMidGain = 1;
    f32 mHighGain = 1;
    f32 mOutputGain = 1;
};

enum class NoiseKind : u32
{
    White,
    Pink,
    Brown,
};

struct NoiseModulatorParameters
{
    static constexpr EffectType kType = EffectType::NoiseModulator;

    NoiseKind mNoiseKind = NoiseKind::Pink; // any other value switches the effect off
    f32 mDepth = 0.5f;
    f32 mOutputGain = 1;
};

struct FlangerParameters
{
    static constexpr EffectType kType = EffectType::Flanger;

    f32 mDelayMs = 5;
    f32 mMix = 1; // 1 is half dry, half delayed
    f32 mOutputGain = 1;
    f32 mFeedback = 0.1f;
};

struct ChorusParameters
{
    static constexpr EffectType kType = EffectType::Chorus;

    f32 mBaseDelayMs = 20;
    f32 mDepthMs = 5;
    f32 mMix = 1; // 1 is half dry, half delayed
    f32 mOutputGain = 1;
    f32 mFeedback = 0.1f;
};

struct CompressorParameters
{
    static constexpr EffectType kType = EffectType::DuckingCompressor;

    u8 mMode = 0; // 0 lowers the gain while the key is above the threshold, all else raises it while the key is below
    f32 mThreshold = 0.4f;
    f32 mRatioAmount = 0.6f;
    f32 mAttackMs = 2;
    f32 mReleaseMs = 200;
    f32 mKeyGain = 1.5f;
    f32 *mKeyBuffer = nullptr; // one value for each frame of a pass; null: the input is the key. Never stored
};

struct MonoReverbParameters
{
    static constexpr EffectType kType = EffectType::MonoReverb;

    f32 mDiffusion = 0.7f;
    f32 mDecay = 0.9f;
    f32 mWetLevel = 1;
    f32 mWetMix = 0.4f;
};

struct ParametricEqParameters
{
    static constexpr EffectType kType = EffectType::ParametricEq;
    static constexpr u32 kMostBands = 8;

    struct Band
    {
        f32 mFrequency = 1000; // Hz
        f32 mQ = 1;
        f32 mGain = 0; // not a factor: the middle of the band is raised by 40 dB times this
    };
    Band mBands[kMostBands];
    u32 mBandCount = 1;
    f32 mOutputGain = 1;
};

struct LimiterParameters
{
    static constexpr EffectType kType = EffectType::Limiter;

    f32 mThreshold = 1;
    f32 mLookAheadMs = 0.5f;
    f32 mReleaseMs = 50;
    f32 mOutputGain = 1;
};

/// The parameters of an effect of any type, as a value.
class EffectParameters
{
public:
    EffectParameters() : EffectParameters(ThreeBandEqParameters()) {}

    template <class Parameters>
    EffectParameters(const Parameters &parameters) : mType(Parameters::kType), mSize(sizeof(Parameters))
    {
        __builtin_memcpy(mData, &parameters, sizeof(Parameters));
    }

    EffectType TypeId() const { return mType; }
    const void *Data() const { return mData; }
    u32 DataSize() const { return mSize; }

    /// Returns the defaults if the block is of another type.
    template <class Parameters>
    Parameters Get() const
    {
        Parameters parameters;
        if (mType == Parameters::kType)
        {
            __builtin_memcpy(&parameters, mData, sizeof(Parameters));
        }
        return parameters;
    }

    /// A version and the values, without the type. Values that the stored version lacks stay as they are. Of a newer
    /// version, only the version itself is read.
    void TransferFields(RecordFields &fields) const;

private:
    EffectType mType;
    u32 mSize;
    alignas(8) u8 mData[sizeof(ParametricEqParameters)] = {};
};

/// Fills in the defaults of a type. Returns false for an unknown type.
[[nodiscard]] bool CreateEffectParameters(EffectType type, EffectParameters &outParameters);
}
