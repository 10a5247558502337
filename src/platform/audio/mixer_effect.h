#pragma once

#include "platform/audio/audio_output.h"

namespace Kovra
{
/// Effects never see or pass on a sample beyond this, 60 dB over full scale: one bad value can't silence a bus for
/// good.
inline constexpr f32 kLoudestSample = 1024;

/// 0 for what is not a number.
constexpr f32 LimitSample(f32 sample)
{
    const f32 number = sample == sample ? sample : 0;
    const f32 notTooLow = number > -kLoudestSample ? number : -kLoudestSample;
    return notTooLow < kLoudestSample ? notTooLow : kLoudestSample;
}

constexpr f32 MillisecondsToFrames(f32 milliseconds)
{
    return milliseconds * (kAudioRate / 1000.0f);
}

/// Changes the samples of a voice in place: see SetAudioEffects. An effect of a bus runs in every pass, that of a
/// source only while the source has something to play.
class MixerEffect
{
public:
    static constexpr u32 kLargestData = 256; // bytes

    MixerEffect() = default;
    virtual ~MixerEffect() = default;
    MixerEffect(const MixerEffect &) = delete;
    MixerEffect &operator=(const MixerEffect &) = delete;

    /// Once, before the sound thread gets the effect: the place to take memory. False refuses the voice.
    [[nodiscard]] virtual bool Prepare(u32 /*channels*/) { return true; }

    /// Any thread.
    virtual u32 GetDataSize() const = 0;

    /// Sound thread, between two passes; or its maker, before handing it over. `data` may lie at any address.
    virtual void SetData(const void *data) = 0;

    /// Sound thread. One pass: kAudioPassFrames interleaved frames of the channels that it was prepared for.
    virtual void ProcessSamples(f32 *samples, u32 channels) = 0;
};

/// An effect whose data is one structure. Until it gets any, it works with the structure's defaults.
template <class Parameters>
class AudioEffect : public MixerEffect
{
public:
    static_assert(sizeof(Parameters) <= kLargestData && __is_trivially_copyable(Parameters));

    u32 GetDataSize() const final { return sizeof(Parameters); }

    void SetData(const void *data) final
    {
        __builtin_memcpy(&mParameters, data, sizeof(Parameters));
        OnNewParameters();
    }

protected:
    virtual void OnNewParameters() {}

    Parameters mParameters;
};
}
