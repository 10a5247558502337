#pragma once

// Sound that is mixed on the test's own thread, and ways to measure it.

#include "core/maths/vector.h"
#include "platform/audio/audio_output.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <vector>

namespace Kovra
{
using Samples = std::vector<f32>;
using PcmSamples = std::vector<i16>;

inline Samples MakeSineSamples(f64 frequency, f64 amplitude, u32 frames, u32 rate = kAudioRate)
{
    Samples samples(frames);
    for (u32 i = 0; i < frames; ++i)
    {
        samples[i] = f32(amplitude * std::sin(2 * M_PI * frequency * i / rate));
    }
    return samples;
}

inline PcmSamples ToPcmSamples(const Samples &samples)
{
    PcmSamples pcm;
    for (const f32 sample : samples)
    {
        pcm.push_back(i16(std::lround(sample * 32768)));
    }
    return pcm;
}

inline Samples PickChannel(const Samples &samples, u32 channel, u32 channels)
{
    Samples picked;
    for (size_t i = channel; i < samples.size(); i += channels)
    {
        picked.push_back(samples[i]);
    }
    return picked;
}

/// Returns the sum of the squares.
inline f64 MeasureEnergy(const Samples &samples, size_t first = 0, size_t end = ~size_t(0))
{
    f64 energy = 0;
    for (size_t i = first; i < std::min(end, samples.size()); ++i)
    {
        energy += f64(samples[i]) * samples[i];
    }
    return energy;
}

inline f64 EnergyToDecibels(f64 ratio)
{
    return 10 * std::log10(ratio);
}

/// Returns the largest step between two samples, which reveals clicks.
inline f32 MeasureLargestStep(const Samples &samples)
{
    f32 largest = 0;
    for (size_t i = 1; i < samples.size(); ++i)
    {
        largest = std::max(largest, std::abs(samples[i] - samples[i - 1]));
    }
    return largest;
}

/// Compares every sample with expected(index), and names the first that differs.
template <class Expected>
testing::AssertionResult SamplesFollow(const Samples &samples, Expected expected, f64 tolerance = 0)
{
    for (u32 i = 0; i < samples.size(); ++i)
    {
        if (!(std::abs(f64(samples[i]) - f64(expected(i))) <= tolerance))
        {
            return testing::AssertionFailure() << "sample " << i << " is " << samples[i] << ", not " << expected(i);
        }
    }
    return samples.empty() ? testing::AssertionFailure() << "no samples" : testing::AssertionSuccess();
}

inline testing::AssertionResult SamplesStayAt(const Samples &samples, f64 value, f64 tolerance = 0)
{
    return SamplesFollow(
        samples, [=](u32) { return value; }, tolerance);
}

/// Opens a sound output of the kind Memory for its lifetime.
class MemorySoundOutput
{
public:
    explicit MemorySoundOutput(u32 channels = 2)
    {
        EXPECT_TRUE(OpenAudioOutput(AudioOutputKind::Memory, mInfo, channels));
    }
    ~MemorySoundOutput() { CloseAudioOutput(); }

    /// Keeps the samples until the output is closed.
    bool Submit(AudioVoice *source, const PcmSamples &samples, bool loops = false, void *context = nullptr)
    {
        const PcmSamples &kept = mKept.emplace_back(samples);
        return SubmitAudioBuffer(source, {kept.data(), u32(kept.size() * sizeof(i16)), loops, context});
    }

    /// Returns a started source that loops.
    AudioVoice *Loop(const PcmSamples &samples, const AudioFormat &format = {}, bool hasFilter = false)
    {
        AudioVoice *source = CreateAudioSource(format, nullptr, hasFilter);
        EXPECT_TRUE(Submit(source, samples, true));
        StartAudioSource(source);
        return source;
    }

    AudioVoice *LoopConstant(f32 value) { return Loop(ToPcmSamples({value})); }

    /// Returns interleaved samples.
    Samples Render(u32 passes = 1)
    {
        Samples samples(passes * kAudioPassFrames * mInfo.mChannels, NAN);
        RenderAudio(passes, samples.data());
        return samples;
    }

    Samples RenderLeft(u32 passes = 1) { return PickChannel(Render(passes), 0, mInfo.mChannels); }

    AudioOutputInfo mInfo;

private:
    std::deque<PcmSamples> mKept;
};
}
