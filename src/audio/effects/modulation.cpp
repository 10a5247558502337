#include "audio/effects/modulation.h"

#include "core/maths/scalar.h"

#include <bit>
#include <cmath>

namespace Kovra
{
void ModulatedDelay::StepSweep(f32 step)
{
    mSweep = ClampToUnit(mIsFalling ? mSweep - step : mSweep + step);
    if (mSweep == (mIsFalling ? 0 : 1))
    {
        mIsFalling = !mIsFalling;
    }
}

void ModulatedDelay::ProcessSamples(f32 *samples, u32 channels, const Settings &settings)
{
    const auto getFrame = [&](u32 framesAgo) { return mHistory + (mFrame - framesAgo) % kHistoryFrames * channels; };
    const f32 step = 2 / (settings.mSweepSeconds * kAudioRate);
    const f32 wet = settings.mMix / 2;
    for (u32 frame = 0; frame < kAudioPassFrames; ++frame, ++mFrame, samples += channels)
    {
        StepSweep(step);
        const f32 delay = ClampValue(settings.mBase + settings.mSpan * mSweep, 0, f32(settings.mLongest - 1));
        const u32 whole = u32(delay);
        f32 *now = getFrame(0);
        const f32 *newer = getFrame(whole);
        const f32 *older = getFrame(whole + 1);
        for (u32 channel = 0; channel < channels; ++channel)
        {
            now[channel] = samples[channel]; // a delay below one frame reads it
            const f32 delayed = newer[channel] + (older[channel] - newer[channel]) * (delay - f32(whole));
            samples[channel] = (now[channel] * (1 - wet) + delayed * wet) * settings.mOutputGain;
            now[channel] = LimitSample(now[channel] + samples[channel] * settings.mFeedback);
        }
    }
}

void Flanger::ProcessSamples(f32 *samples, u32 channels)
{
    const ModulatedDelay::Settings settings = {.mBase = 0,
                                               .mSpan = MillisecondsToFrames(mParameters.mDelayMs),
                                               .mLongest = 2 * kAudioPassFrames,
                                               .mSweepSeconds = 1,
                                               .mMix = mParameters.mMix,
                                               .mOutputGain = mParameters.mOutputGain,
                                               .mFeedback = mParameters.mFeedback};
    mDelay.ProcessSamples(samples, channels, settings);
}

void Chorus::ProcessSamples(f32 *samples, u32 channels)
{
    const ModulatedDelay::Settings settings = {.mBase = MillisecondsToFrames(mParameters.mBaseDelayMs),
                                               .mSpan = MillisecondsToFrames(mParameters.mDepthMs),
                                               .mLongest = ModulatedDelay::kLongestDelay,
                                               .mSweepSeconds = 2,
                                               .mMix = mParameters.mMix,
                                               .mOutputGain = mParameters.mOutputGain,
                                               .mFeedback = mParameters.mFeedback};
    mDelay.ProcessSamples(samples, channels, settings);
}

f32 MonoReverb::RunCombs(f32 sample)
{
    static constexpr u32 kDelays[kCombCount] = {u32(MillisecondsToFrames(29.7f)),
                                                u32(MillisecondsToFrames(37.1f)),
                                                u32(MillisecondsToFrames(44.1f)),
                                                u32(MillisecondsToFrames(43.7f))};
    f32 sum = 0;
    for (u32 i = 0; i < kCombCount; ++i)
    {
        const f32 echoed = LimitSample(sample + mCombs[i][(mFrame - kDelays[i]) % kCombFrames] * mParameters.mDecay);
        mCombs[i][mFrame % kCombFrames] = echoed;
        sum += echoed;
    }
    return sum / kCombCount;
}

f32 MonoReverb::Diffuse(f32 sample)
{
    static constexpr u32 kDelays[] = {u32(MillisecondsToFrames(62.92f)), u32(MillisecondsToFrames(89.83f))};
    const f32 diffusion = mParameters.mDiffusion;
    f32 mean = 0;
    for (const u32 delay : kDelays)
    {
        const u32 place = (mFrame - delay) % kDiffuserFrames;
        mean += (mDiffuserInputs[place] - sample * diffusion + mDiffuserOutputs[place] * diffusion) / 2;
    }
    const f32 output = LimitSample((1 - diffusion) * sample + diffusion * mean);
    mDiffuserInputs[mFrame % kDiffuserFrames] = sample;
    mDiffuserOutputs[mFrame % kDiffuserFrames] = output;
    return output;
}

void MonoReverb::ProcessSamples(f32 *samples, u32 channels)
{
    for (u32 frame = 0; frame < kAudioPassFrames; ++frame, ++mFrame)
    {
        const Span<f32> frameSamples(samples + frame * channels, channels);
        f32 sum = 0;
        for (const f32 sample : frameSamples)
        {
            sum += sample;
        }
        const f32 wet = Diffuse(RunCombs(sum / f32(channels))) * mParameters.mWetMix * mParameters.mWetLevel;
        for (f32 &sample : frameSamples)
        {
            sample = wet + (1 - mParameters.mWetMix) * sample;
        }
    }
}

/// Returns a random number from -1 to just below 1.
f32 NoiseModulator::DrawWhite()
{
    mSeed = mSeed * 196314165 + 907633515;
    return std::bit_cast<f32>(mSeed >> 9 | 0x40000000) - 3; // the bits make 2 up to 4
}

f32 NoiseModulator::DrawPink()
{
    constexpr f32 kLargestSum = 4;
    f32 &row = mPinkRows[std::countr_zero(mPinkCounter++ | 0x10)];
    const f32 others = mPinkSum - row;
    do
    {
        row = DrawWhite();
        mPinkSum = others + row;
    } while (std::abs(mPinkSum) > kLargestSum);
    return (DrawWhite() + mPinkSum) / 8;
}

f32 NoiseModulator::DrawBrown()
{
    constexpr f32 kFarthest = 8;
    const f32 before = mBrownWalk;
    do
    {
        mBrownWalk = before + DrawWhite();
    } while (std::abs(mBrownWalk) > kFarthest);
    return mBrownWalk / 16;
}

void NoiseModulator::ProcessSamples(f32 *samples, u32 channels)
{
    const NoiseKind kind = mParameters.mNoiseKind;
    if (kind > NoiseKind::Brown)
    {
        return;
    }
    for (u32 channel = 0; channel < channels; ++channel)
    {
        for (u32 i = channel; i < kAudioPassFrames * channels; i += channels)
        {
            const f32 noise = kind == NoiseKind::White  ? DrawWhite()
                              : kind == NoiseKind::Pink ? DrawPink()
                                                        : DrawBrown();
            samples[i] = (1 - mParameters.mDepth * std::abs(noise)) * samples[i] * mParameters.mOutputGain;
        }
    }
}
}
