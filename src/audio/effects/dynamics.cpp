#include "audio/effects/dynamics.h"

#include "core/maths/scalar.h"
#include "core/threads/flag.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Returns the share of the time that one frame takes; 1 if the time is shorter than a frame.
static f32 GetFrameShare(f32 milliseconds)
{
    const f32 frames = MillisecondsToFrames(milliseconds);
    return frames > 1 ? 1 / frames : 1;
}

static f32 GetKey(Span<const f32> frame, KeyCaptureMode mode)
{
    f32 key = 0;
    for (const f32 sample : frame)
    {
        key = mode == KeyCaptureMode::Average ? key + sample * (1 / f32(frame.mCount)) : std::max(key, sample);
    }
    return key;
}

void KeyCapture::ProcessSamples(f32 *samples, u32 channels)
{
    const KeyCaptureMode mode = mParameters.mMode;
    const u32 room = mParameters.mBuffer ? mParameters.mBufferSize / sizeof(f32) : 0;
    if (mode == KeyCaptureMode::Copy)
    {
        std::copy_n(samples, std::min(room, kAudioPassFrames * channels), mParameters.mBuffer);
    }
    else if (mode == KeyCaptureMode::Average || mode == KeyCaptureMode::Maximum)
    {
        for (u32 frame = 0; frame < std::min(room, kAudioPassFrames); ++frame)
        {
            mParameters.mBuffer[frame] = GetKey({samples + frame * channels, channels}, mode);
        }
    }
}

void DuckingCompressor::OnNewParameters()
{
    const bool actsBelow = mParameters.mMode != 0;
    const f32 threshold = mParameters.mThreshold;
    for (u32 i = 0; i < kTableSize; ++i)
    {
        const f32 level = f32(i) / kTableSize;
        const bool acts = (level < threshold) == actsBelow;
        const f32 wanted = acts ? threshold + (1 - mParameters.mRatioAmount) * (level - threshold) : level;
        const f32 gain = wanted - level + 1;
        mGainTable[i] = std::isfinite(gain) ? gain : 1;
    }
    const f32 attack = GetFrameShare(mParameters.mAttackMs);
    const f32 release = GetFrameShare(mParameters.mReleaseMs);
    mRiseStep = actsBelow ? attack : release;
    mFallStep = actsBelow ? release : attack;
}

void DuckingCompressor::ProcessSamples(f32 *samples, u32 channels)
{
    constexpr f32 kFullHold = 100;
    constexpr f32 kHoldKept = 0.9f;   // in one frame
    constexpr f32 kLeastRise = 0.01f; // a smaller one is made in one step

    const f32 *keys = mParameters.mKeyBuffer ? mParameters.mKeyBuffer : samples;
    const u32 keysInFrame = mParameters.mKeyBuffer ? 1 : channels;
    for (u32 frame = 0; frame < kAudioPassFrames; ++frame)
    {
        for (const f32 key : Span(keys + frame * keysInFrame, keysInFrame))
        {
            const f32 level = std::abs(key * mParameters.mKeyGain);
            if (level > mPeak)
            {
                mPeak = std::min(level, kLoudestSample);
                mHold = kFullHold;
            }
        }
        for (f32 &sample : Span(samples + frame * channels, channels))
        {
            sample *= mGain;
        }
        mHold *= kHoldKept;
        mPeak *= 1 - 1 / (mHold * mHold + 1);
        const f32 target = mGainTable[u32(std::min(mPeak, 1.0f) * (kTableSize - 1))];
        mGain = target > mGain + kLeastRise ? std::min(mGain + mRiseStep, target) : std::max(mGain - mFallStep, target);
    }
    if (mParameters.mKeyBuffer)
    {
        std::fill_n(mParameters.mKeyBuffer, kAudioPassFrames, 0.0f);
    }
}

void Limiter::ProcessSamples(f32 *samples, u32 channels)
{
    constexpr f32 kHeadroom = 0.3f; // added to a peak, so that the gain gets low enough before the peak is out

    const u32 lookAhead = u32(ClampValue(MillisecondsToFrames(mParameters.mLookAheadMs), 1, kAudioPassFrames));
    const f32 lookAheadShare = 1 / f32(lookAhead);
    const f32 attack = std::min(2 * lookAheadShare, 1.0f);
    const f32 release = GetFrameShare(mParameters.mReleaseMs);
    const f32 threshold = ClampValue(mParameters.mThreshold, 0, kLoudestSample);
    const f32 outputGain = mParameters.mOutputGain;

    const u32 count = kAudioPassFrames * channels;
    f32 *input = mHistory + count;
    std::copy_n(input, count, mHistory);
    std::copy_n(samples, count, input);
    const f32 *delayed = input - lookAhead * channels;

    f32 envelope = mEnvelope;
    f32 gain = mGain;
    for (u32 first = 0; first < count; first += channels)
    {
        envelope -= lookAheadShare;
        for (const f32 sample : Span(input + first, channels))
        {
            envelope = std::max(envelope, std::abs(sample));
        }
        gain += envelope < threshold ? (1 - gain) * release
                                     : std::min(0.0f, (threshold / (envelope + kHeadroom) - gain) * attack);
        for (u32 i = first; i < first + channels; ++i)
        {
            samples[i] = std::clamp(gain * delayed[i], -threshold, threshold) * outputGain;
        }
    }
    mEnvelope = envelope;
    mGain = gain;
}

void FadeEffect::ProcessSamples(f32 *samples, u32 channels)
{
    const f32 goal = mParameters.mFadeIn ? 1 : 0;
    if (mParameters.mFadeIn && mLevel == goal)
    {
        return;
    }
    const f32 frames = mParameters.mSeconds * kAudioRate;
    const f32 change = (mParameters.mFadeIn ? 1.0f : -1.0f) * kAudioPassFrames / (frames > 1 ? frames : 1);
    for (u32 frame = 0; frame < kAudioPassFrames; ++frame)
    {
        const f32 level = ClampToUnit(mLevel + change * f32(frame) / kAudioPassFrames);
        for (f32 &sample : Span(samples + frame * channels, channels))
        {
            sample *= level;
        }
    }
    mLevel = ClampToUnit(mLevel + change);
    if (mParameters.mDoneFlag)
    {
        mParameters.mDoneFlag->Set(mLevel == goal);
    }
}
}
