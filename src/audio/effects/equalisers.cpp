#include "audio/effects/equalisers.h"

#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct Biquad
{
    f32 mInput[3];  // factors of the input now, one and two frames ago
    f32 mOutput[2]; // and of the output one and two frames ago
};
}

/// Just below half the rate, where the filters stop being stable.
static constexpr f32 kHighestFrequency = 0.49f * kAudioRate;

static f32 GetPoleCoefficient(f32 frequency)
{
    return 2 * std::sin(kPi * ClampValue(frequency, 0, kHighestFrequency) / kAudioRate);
}

static f32 RunPoles(f32 (&poles)[4], f32 coefficient, f32 sample)
{
    for (f32 &pole : poles)
    {
        pole += coefficient * (sample - pole);
        sample = pole;
    }
    return sample;
}

void ThreeBandEq::ProcessSamples(f32 *samples, u32 channels)
{
    if (mLowCoefficient == 0 && mHighCoefficient == 0)
    {
        mLowCoefficient = GetPoleCoefficient(mParameters.mLowFrequency);
        mHighCoefficient = GetPoleCoefficient(mParameters.mHighFrequency);
    }
    const ThreeBandEqParameters gains = mParameters;
    for (u32 channel = 0; channel < channels; ++channel)
    {
        Channel state = mChannels[channel];
        for (u32 i = channel; i < kAudioPassFrames * channels; i += channels)
        {
            const f32 delayed = state.mInputs[2]; // about as late as the poles are
            const f32 low = RunPoles(state.mLowPoles, mLowCoefficient, samples[i]);
            const f32 high = delayed - RunPoles(state.mHighPoles, mHighCoefficient, samples[i]);
            const f32 middle = delayed - (high + low);
            state.mInputs[2] = state.mInputs[1];
            state.mInputs[1] = state.mInputs[0];
            state.mInputs[0] = samples[i];
            samples[i] = (gains.mLowGain * low + gains.mMidGain * middle + gains.mHighGain * high) * gains.mOutputGain;
        }
        mChannels[channel] = state;
    }
}

static Biquad MakePeakingFilter(const ParametricEqParameters::Band &band)
{
    constexpr f32 kLeastQ = 0.001f;
    constexpr f32 kLargestQ = 1000;
    constexpr f32 kLargestGain = 5; // 200 dB

    const f32 angle = 2 * kPi * ClampValue(band.mFrequency, 0, kHighestFrequency) / kAudioRate;
    const f32 alpha = std::sin(angle) / (2 * ClampValue(band.mQ, kLeastQ, kLargestQ));
    const f32 amplitude = std::pow(10.0f, ClampValue(band.mGain, -kLargestGain, kLargestGain));
    const f32 scale = 1 / (1 + alpha / amplitude);
    const f32 middle = scale * -2 * std::cos(angle);
    return {{scale * (1 + alpha * amplitude), middle, scale * (1 - alpha * amplitude)},
            {-middle, -scale * (1 - alpha / amplitude)}};
}

void ParametricEq::ProcessSamples(f32 *samples, u32 channels)
{
    const u32 count = kAudioPassFrames * channels;
    for (u32 band = 0; band < std::min(mParameters.mBandCount, ParametricEqParameters::kMostBands); ++band)
    {
        const Biquad filter = MakePeakingFilter(mParameters.mBands[band]);
        for (u32 channel = 0; channel < channels; ++channel)
        {
            History past = mHistories[band][channel];
            for (u32 i = channel; i < count; i += channels)
            {
                const f32 output = filter.mInput[0] * samples[i] + filter.mInput[1] * past.mInputs[0] +
                                   filter.mInput[2] * past.mInputs[1] + filter.mOutput[1] * past.mOutputs[1] +
                                   filter.mOutput[0] * past.mOutputs[0];
                past = {{samples[i], past.mInputs[0]}, {output, past.mOutputs[0]}};
                samples[i] = output;
            }
            mHistories[band][channel] = past;
        }
    }
    for (f32 &sample : Span(samples, count))
    {
        sample *= mParameters.mOutputGain;
    }
}
}
