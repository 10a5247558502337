#pragma once

#include "platform/audio/audio_output.h"

namespace Kovra
{
/// Effects never receive or return a sample beyond this, 60 dB above full scale, so that one bad value can't silence a
/// bus for good.
inline constexpr f32 kLoudestSample = 1024;

/// Turns NaN into 0.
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

/// Changes the samples of a voice in place: see SetAudioEffects. Effects of a bus run in every pass, those of a source
/// only while it has something to play.
class MixerEffect
{
public:
    static constexpr u32 kLargestData = 256; // bytes

    MixerEffect() = default;
    virtual ~MixerEffect() = default;
    MixerEffect(const MixerEffect &) = delete;
    MixerEffect &operator=(const MixerEffect &) = delete;

    /// Called once, before the sound thread gets the effect: allocate memory here. False refuses the voice.
    [[nodiscard]] virtual bool Prepare(u32 /*channels*/) { return true; }

    /// Thread-safe.
    virtual u32 GetDataSize() const = 0;

    /// Called on the sound thread between two passes, or by the creator before handing over the effect. `data` may be
    /// unaligned.
    virtual void SetData(const void *data) = 0;

    /// Sound thread. Processes one pass: kAudioPassFrames interleaved frames of the channels passed to Prepare.
    virtual void ProcessSamples(f32 *samples, u32 channels) = 0;
};

/// An effect whose data is one structure. Until it gets any, it uses the structure's defaults.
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
