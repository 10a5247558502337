#pragma once

#include "audio/effects/effect_parameters.h"
#include "platform/audio/audio_output.h"
#include "platform/audio/mixer_effect.h"

namespace Kovra
{
/// Splits the sound at two frequencies and gives each part a gain. The first pass fixes the frequencies.
class ThreeBandEq final : public AudioEffect<ThreeBandEqParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    struct Channel
    {
        f32 mLowPoles[4];
        f32 mHighPoles[4];
        f32 mInputs[3]; // newest first
    };

    f32 mLowCoefficient = 0;
    f32 mHighCoefficient = 0;
    Channel mChannels[kMostAudioChannels] = {};
};

/// Peaking filters, one after another.
class ParametricEq final : public AudioEffect<ParametricEqParameters>
{
public:
    void ProcessSamples(f32 *samples, u32 channels) override;

private:
    /// Newest first.
    struct History
    {
        f32 mInputs[2];
        f32 mOutputs[2];
    };

    History mHistories[ParametricEqParameters::kMostBands][kMostAudioChannels] = {};
};
}
