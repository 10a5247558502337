#pragma once

// The effects that colour a sound.

#include "audio/effects/effect_parameters.h"
#include "platform/audio/audio_output.h"
#include "platform/audio/mixer_effect.h"

namespace Kovra
{
/// Mixes a sound with itself, delayed by a time that sweeps up and down. The flanger and the chorus are made of it.
class ModulatedDelay
{
public:
    static constexpr u32 kLongestDelay = 3 * kAudioPassFrames;

    struct Settings
    {
        f32 mBase;    // frames of delay at the bottom of the sweep
        f32 mSpan;    // added to it at the top
        u32 mLongest; // frames; the delay stays below
        f32 mSweepSeconds;
        f32 mMix;
        f32 mOutputGain;
        f32 mFeedback;
    };

    void ProcessSamples(f32 *samples, u32 channels, const Settings &settings);

private:
    static constexpr u32 kHistoryFrames = 2048;
    static_assert(kHistoryFrames > kLongestDelay);

    void StepSweep(f32 step);

    f32 mHistory[kHistoryFrames * kMostAudioChannels] = {}; // a ring
    u32 mFrame = 0;                                         // never reset
    f32 mSweep = 0;                                         // 0 to 1
    bool mIsFalling = false;
};

class Flanger final : public AudioEffect<FlangerParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    ModulatedDelay mDelay;
};

class Chorus final : public AudioEffect<ChorusParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    ModulatedDelay mDelay;
};

/// Four comb filters and a diffuser on the mean of the channels, mixed into each of them.
class MonoReverb final : public AudioEffect<MonoReverbParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    static constexpr u32 kCombCount = 4;
    static constexpr u32 kCombFrames = 4096;
    static constexpr u32 kDiffuserFrames = 8192;

    f32 RunCombs(f32 sample);
    f32 Diffuse(f32 sample);

    // Rings.
    f32 mCombs[kCombCount][kCombFrames] = {};
    f32 mDiffuserInputs[kDiffuserFrames] = {};
    f32 mDiffuserOutputs[kDiffuserFrames] = {};
    u32 mFrame = 0; // never reset
};

/// Lowers each sample by a random amount.
class NoiseModulator final : public AudioEffect<NoiseModulatorParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    f32 DrawWhite();
    f32 DrawPink();
    f32 DrawBrown();

    u32 mSeed = 0xDEADBEEF;
    f32 mPinkRows[5] = {}; // white values, each renewed half as often as the one before
    f32 mPinkSum = 0;
    u32 mPinkCounter = 0;
    f32 mBrownWalk = 0;
};
}
