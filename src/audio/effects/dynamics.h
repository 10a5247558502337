#pragma once

// The effects that shape loudness. Make them with `new` and hand them to SetAudioEffects.

#include "audio/effects/effect_parameters.h"
#include "platform/audio/audio_output.h"
#include "platform/audio/mixer_effect.h"

namespace Kovra
{
class Flag;

enum class KeyCaptureMode : u32
{
    Copy,    // all samples, as far as they fit
    Average, // of each frame
    Maximum, // of each frame, at least 0
};

struct KeyCaptureParameters
{
    u32 mBufferSize = 0; // bytes
    f32 *mBuffer = nullptr;
    KeyCaptureMode mMode = KeyCaptureMode::Copy;
};

/// Records the samples that pass through, as the key of a DuckingCompressor on a later bus.
class KeyCapture final : public AudioEffect<KeyCaptureParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;
};

/// Follows the peaks of a key with its gain. Clears the key buffer after each pass.
class DuckingCompressor final : public AudioEffect<CompressorParameters>
{
public:
    DuckingCompressor() { OnNewParameters(); }
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    static constexpr u32 kTableSize = 128;

    void OnNewParameters() override;

    f32 mGainTable[kTableSize]; // by the key's level
    f32 mRiseStep = 0;          // of the gain, in one frame
    f32 mFallStep = 0;
    f32 mHold = 0; // keeps a new peak up for some 40 frames
    f32 mPeak = 0;
    f32 mGain = 1;
};

/// Keeps the sound below a threshold. It delays the sound by its look-ahead, to lower the gain before a peak comes.
class Limiter final : public AudioEffect<LimiterParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    f32 mHistory[2 * kAudioPassFrames * kMostAudioChannels] = {}; // the input of the last pass, then of this one
    f32 mGain = 1;
    f32 mEnvelope = 0;
};

struct FadeParameters
{
    f32 mSeconds = 0.08f;
    bool mFadeIn = true;
    Flag *mDoneFlag = nullptr; // set by the pass that reaches the goal, cleared by those before it
};

/// Each set of parameters begins a fade: in from silence, or out from the full level.
class FadeEffect final : public AudioEffect<FadeParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    void OnNewParameters() override { mLevel = mParameters.mFadeIn ? 0 : 1; }

    f32 mLevel = 0;
};
}
