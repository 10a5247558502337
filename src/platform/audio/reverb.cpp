// The reverb:
//
//     input -> low-pass -> delay -+-> four taps -------------------------------------------------+-> output
//                                 +-> one tap -> four all-passes -> eight lines, fed back mixed -+
//
// The taps are the early reflections. The all-passes smear the sound; the lines are the tail. Each of them loses in one
// round what the decay time asks of its length, high frequencies more. They are all longer than a pass, so a pass is
// worked through step by step as whole blocks.
//
// Levels are energies: at 0 the reflections, or the tail, carry as much as went in. They are applied where the sound
// enters, so a tail rings out when the room falls silent. Levels glide and taps cross-fade over one pass.

#include "core/maths/scalar.h"
#include "platform/audio/audio_output.h"
#include "platform/audio/mixer_effect.h"
#include "platform/audio/sample_block.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kReflectionCount = 4;
constexpr u32 kLineCount = 8;
constexpr i32 kSilentLevel = -10000;

// Frames. Primes, so that echoes seldom fall together.
constexpr u32 kLineLengths[kLineCount] = {1123, 1361, 1601, 1873, 2179, 2521, 2887, 3323}; // at full density
constexpr u32 kAllPassLengths[] = {113, 173, 281, 419};

/// Between the first reflection and the start of the tail.
constexpr f32 kReflectionPlaces[kReflectionCount] = {0, 0.23f, 0.51f, 0.82f};
constexpr f32 kReflectionGains[kReflectionCount] = {0.65f, -0.53f, 0.43f, -0.335f}; // their squares add up to 1

/// Below this for longer than all delays together, the reverb stops working.
constexpr f32 kInaudible = 1e-6f;
constexpr u32 kQuietPassesToSleep = 60;

/// A place in a delay line and how loud it is heard.
struct Tap
{
    u32 mDelay = kAudioPassFrames; // frames before the end of what was written
    f32 mGain = 0;
};

template <u32 kSize>
class DelayLine
{
public:
    void Write(const SampleBlock &block)
    {
        const u32 front = std::min(kAudioPassFrames, kSize - mEnd);
        std::copy_n(block.mSamples, front, mSamples + mEnd);
        std::copy_n(block.mSamples + front, kAudioPassFrames - front, mSamples);
        mEnd = (mEnd + kAudioPassFrames) % kSize;
    }

    void AddTap(const Tap &from, const Tap &to, SampleBlock &sum) const
    {
        if (from.mDelay == to.mDelay)
        {
            AddBlock(Read(to.mDelay), from.mGain, to.mGain, sum);
        }
        else
        {
            AddBlock(Read(from.mDelay), from.mGain, 0, sum);
            AddBlock(Read(to.mDelay), 0, to.mGain, sum);
        }
    }

    void Clear() { std::fill_n(mSamples, kSize, 0.0f); }

private:
    SampleBlock Read(u32 delay) const
    {
        SampleBlock block;
        const u32 start = (mEnd + kSize - delay) % kSize;
        const u32 front = std::min(kAudioPassFrames, kSize - start);
        std::copy_n(mSamples + start, front, block.mSamples);
        std::copy_n(mSamples, kAudioPassFrames - front, block.mSamples + front);
        return block;
    }

    f32 mSamples[kSize] = {};
    u32 mEnd = 0;
};

class AllPass
{
public:
    void Run(u32 length, f32 feedback, SampleBlock &block)
    {
        u32 place = mPlace;
        for (f32 &sample : block.mSamples)
        {
            const f32 delayed = mSamples[place];
            const f32 stored = sample + feedback * delayed;
            mSamples[place] = stored;
            sample = delayed - feedback * stored;
            place = place + 1 == length ? 0 : place + 1;
        }
        mPlace = place;
    }

private:
    f32 mSamples[std::ranges::max(kAllPassLengths)] = {};
    u32 mPlace = 0;
};

/// The settings in the terms of the reverb's parts.
struct Tuning
{
    bool mIsAudible = false;
    f32 mInputPole = 0;
    Tap mReflections[kReflectionCount];
    Tap mTailInput;
    f32 mAllPassFeedback = 0;
    Tap mLines[kLineCount];
    f32 mLinePoles[kLineCount] = {};
};

class Reverb final : public AudioEffect<ReverbSettings>
{
public:
    bool Prepare(u32 channels) override { return channels == 1; }
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    void WriteInput(const f32 *samples, f32 pole);
    void ReadLines(const Tuning &tuning, SampleBlock (&outLines)[kLineCount]);
    void AddTail(const Tuning &tuning, SampleBlock &sum);

    ReverbSettings mHeardSettings;
    Tuning mHeard; // as the last pass ended
    u32 mQuietPasses = kQuietPassesToSleep;

    f32 mInputLow = 0;
    DelayLine<20480> mInput; // the two longest delays of the settings, and a pass
    AllPass mAllPasses[std::size(kAllPassLengths)];
    DelayLine<4096> mLines[kLineCount];
    f32 mLineLows[kLineCount] = {};
};
}

static f32 GetLevelGain(i32 level, i32 highest)
{
    return level <= kSilentLevel ? 0 : std::pow(10.0f, f32(std::min(level, highest)) / 2000);
}

/// The pole of a first-order low-pass that has this gain at the frequency whose cosine is given.
static f32 FindPole(f32 gain, f32 cosine)
{
    const f64 power = f64(ClampValue(gain, 0.01f, 1)) * ClampValue(gain, 0.01f, 1);
    if (power > 0.9999)
    {
        return 0;
    }
    const f64 half = (1 - power * cosine) / (1 - power);
    return f32(half - std::sqrt(half * half - 1));
}

/// Holds each value within its range; what is not a number counts as the least.
static Tuning Tune(const ReverbSettings &settings)
{
    const f32 room = GetLevelGain(settings.mRoom, 0);
    const f32 reflections = room * GetLevelGain(settings.mReflections, 1000);
    const f32 tail = room * GetLevelGain(settings.mReverb, 2000);
    const f32 firstDelay = kAudioPassFrames + ClampValue(settings.mReflectionsDelay, 0, 0.3f) * kAudioRate;
    const f32 tailDelay = ClampValue(settings.mReverbDelay, 0, 0.1f) * kAudioRate;
    const f32 decayFrames = ClampValue(settings.mDecayTime, 0.1f, 20) * kAudioRate;
    const f32 highRatio = ClampValue(settings.mDecayHFRatio, 0.1f, 1); // a low-pass can't make the highs last longer
    const f32 cosine = std::cos(2 * kPi * ClampValue(settings.mHFReference, 20, 20000) / kAudioRate);
    const f32 size = BlendValue(0.5f, 1, ClampToUnit(settings.mDensity / 100)); // short lines have few resonances

    Tuning tuning;
    tuning.mIsAudible = reflections > 0 || tail > 0;
    tuning.mInputPole = FindPole(GetLevelGain(settings.mRoomHF, 0), cosine);
    tuning.mAllPassFeedback = 0.65f * ClampToUnit(settings.mDiffusion / 100);
    for (u32 i = 0; i < kReflectionCount; ++i)
    {
        // At least a frame apart, or they would cancel out.
        const u32 delay = u32(firstDelay + kReflectionPlaces[i] * tailDelay + 0.5f) + i;
        tuning.mReflections[i] = {delay, reflections * kReflectionGains[i]};
    }
    f32 energyKept = 0; // in one round
    for (u32 i = 0; i < kLineCount; ++i)
    {
        const u32 length = u32(f32(kLineLengths[i]) * size) | 1;
        const f32 gain = std::pow(0.001f, f32(length) / decayFrames);
        tuning.mLines[i] = {length, gain};
        tuning.mLinePoles[i] = FindPole(std::pow(gain, 1 / highRatio - 1), cosine);
        energyKept += gain * gain / kLineCount;
    }
    tuning.mTailInput = {u32(firstDelay + tailDelay + 0.5f), tail * std::sqrt(1 - energyKept)};
    return tuning;
}

static bool IsInaudible(Span<const f32> samples)
{
    return std::all_of(samples.begin(), samples.end(), [](f32 sample) { return std::abs(sample) < kInaudible; });
}

/// Replaces each by the sum of all, with its own pattern of signs: a Hadamard matrix, which multiplies the energy by 8.
static void MixLines(Float4 (&lines)[kLineCount])
{
#pragma GCC unroll 3
    for (u32 distance = 1; distance < kLineCount; distance *= 2)
    {
#pragma GCC unroll 8
        for (u32 i = 0; i < kLineCount; ++i)
        {
            if (!(i & distance))
            {
                const Float4 difference = lines[i] - lines[i + distance];
                lines[i] += lines[i + distance];
                lines[i + distance] = difference;
            }
        }
    }
}

void Reverb::WriteInput(const f32 *samples, f32 pole)
{
    SampleBlock block;
    f32 low = mInputLow;
    for (u32 frame = 0; frame < kAudioPassFrames; ++frame)
    {
        low = (1 - pole) * samples[frame] + pole * low;
        block[frame] = low;
    }
    mInputLow = low;
    mInput.Write(block);
}

void Reverb::ReadLines(const Tuning &tuning, SampleBlock (&outLines)[kLineCount])
{
    f32 lows[kLineCount];
    for (u32 i = 0; i < kLineCount; ++i)
    {
        outLines[i] = {};
        mLines[i].AddTap(mHeard.mLines[i], tuning.mLines[i], outLines[i]);
        lows[i] = mLineLows[i];
    }
    for (u32 frame = 0; frame < kAudioPassFrames; ++frame)
    {
#pragma GCC unroll 8
        for (u32 i = 0; i < kLineCount; ++i)
        {
            lows[i] = outLines[i][frame] + tuning.mLinePoles[i] * (lows[i] - outLines[i][frame]);
            outLines[i][frame] = lows[i];
        }
    }
    std::copy_n(lows, kLineCount, mLineLows);
}

void Reverb::AddTail(const Tuning &tuning, SampleBlock &sum)
{
    SampleBlock input = {};
    mInput.AddTap(mHeard.mTailInput, tuning.mTailInput, input);
    for (u32 i = 0; i < std::size(mAllPasses); ++i)
    {
        mAllPasses[i].Run(kAllPassLengths[i], tuning.mAllPassFeedback, input);
    }

    SampleBlock lines[kLineCount];
    ReadLines(tuning, lines);
    const f32 lossless = 1 / std::sqrt(f32(kLineCount));
    for (u32 frame = 0; frame < kAudioPassFrames; frame += 4)
    {
        Float4 mixed[kLineCount];
#pragma GCC unroll 8
        for (u32 i = 0; i < kLineCount; ++i)
        {
            mixed[i] = lines[i].Get4(frame);
        }
        mixed[0] += input.Get4(frame);
        MixLines(mixed);
        sum.Set4(frame, sum.Get4(frame) + mixed[kLineCount - 1]);
#pragma GCC unroll 8
        for (u32 i = 0; i < kLineCount; ++i)
        {
            lines[i].Set4(frame, mixed[i] * lossless);
        }
    }
    for (u32 i = 0; i < kLineCount; ++i)
    {
        mLines[i].Write(lines[i]);
    }
}

void Reverb::ProcessSamples(f32 *samples, u32)
{
    const Tuning tuning = mParameters == mHeardSettings ? mHeard : Tune(mParameters);
    mHeardSettings = mParameters;
    const bool isFed = tuning.mIsAudible && !IsInaudible({samples, kAudioPassFrames});

    SampleBlock output = {};
    if (mQuietPasses == kQuietPassesToSleep)
    {
        mHeard = tuning; // nothing rings, so nothing needs to glide
    }
    if (isFed || mQuietPasses < kQuietPassesToSleep)
    {
        WriteInput(samples, tuning.mInputPole);
        for (u32 i = 0; i < kReflectionCount; ++i)
        {
            mInput.AddTap(mHeard.mReflections[i], tuning.mReflections[i], output);
        }
        AddTail(tuning, output);
        mHeard = tuning;

        mQuietPasses = isFed || !IsInaudible(output.mSamples) ? 0 : mQuietPasses + 1;
        if (mQuietPasses == kQuietPassesToSleep)
        {
            mInput.Clear(); // it may hold what came in while the room was silent
        }
    }
    std::copy_n(output.mSamples, kAudioPassFrames, samples);
}

MixerEffect *CreateReverb()
{
    return new (std::nothrow) Reverb;
}
}
