/*
 * Makes and shapes mono signals, on which the game's sounds are built. Makers turn a duration into
 * samples; shapers take a signal and return a changed one, so calls can be nested. MixInto and the
 * filters treat a signal as a loop whose end continues at its start. Levels may exceed 1 on the
 * way, since only ToPcm limits them.
 */
#include "data/sounds/synthesis.h"

#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kDiedAway = -60; // decibels

// Rounds in double precision, so that a duration made from whole samples, such as kBeat, gives
// back exactly its 37896 samples.
static u32 CountSamples(f32 seconds)
{
    return u32(std::lround(f64(seconds) * kSignalRate));
}

f32 DecibelsToGain(f32 decibels)
{
    return std::pow(10.0f, decibels / 20);
}

Signal MakeSilence(f32 seconds)
{
    return Signal(CountSamples(seconds));
}

Signal MakeNoise(f32 seconds, u32 seed)
{
    Signal noise = MakeSilence(seconds);
    for (u32 i = 0; i < noise.size(); ++i)
    {
        noise[i] = 2 * Scatter(i32(i), 0, seed) - 1;
    }
    return noise;
}

Signal MakeSwell(f32 seconds, f32 hertz, u32 seed, f32 least, f32 most)
{
    constexpr u32 kStride = 48; // samples, interpolated in between
    // Two noise cells make one rise and fall. The number must be whole for the noise to tile: 14
    // Hz over 0.2 s gives 5.6, rounded to 6.
    const i32 waves = std::max(i32(std::lround(2 * hertz * seconds)), 2);
    Signal swell = MakeSilence(seconds);
    const u32 count = u32(swell.size());
    const auto valueAt = [&](u32 index) {
        return BlendValue(least, most, SmoothStep(-1, 1, TilingNoise({f32(index) / f32(count), 0}, waves, 1, 3, seed)));
    };
    for (u32 first = 0; first < count; first += kStride)
    {
        // The last stretch may be shorter. Its end is at 1, where the tiling noise returns to its
        // first value, so the swell loops without a jump.
        const u32 end = std::min(first + kStride, count);
        const f32 from = valueAt(first), to = valueAt(end);
        for (u32 i = first; i < end; ++i)
        {
            swell[i] = BlendValue(from, to, f32(i - first) / f32(end - first));
        }
    }
    return swell;
}

Signal MakeTone(const Tone &tone)
{
    Signal signal = MakeSilence(tone.mDecay);
    // The factor for one sample; applied over the whole signal, it multiplies the frequency by
    // mGlide.
    const f64 glide = std::pow(f64(tone.mGlide), 1.0 / f64(signal.size()));
    f64 step = 2 * M_PI * tone.mHertz / kSignalRate;
    f64 phase = 0;
    for (f32 &sample : signal)
    {
        sample = f32(std::sin(phase));
        phase += step;
        step *= glide;
    }
    return Struck(std::move(signal), tone.mAttack);
}

Signal Struck(Signal signal, f32 attack)
{
    // Spreads the fall of 60 decibels over the whole length, so a longer signal fades more slowly.
    const f32 fall = DecibelsToGain(kDiedAway / f32(signal.size()));
    const f32 rest = DecibelsToGain(kDiedAway); // subtracted, so that the signal ends at 0
    f32 gain = 1;
    for (u32 i = 0; i < signal.size(); ++i)
    {
        gain *= fall;
        signal[i] *= (gain - rest) * SmoothStep(0, attack * kSignalRate, f32(i));
    }
    return signal;
}

Signal Filtered(const Signal &signal, Pass pass, f32 hertz, f32 sharpness)
{
    return Filtered(signal, pass, Signal(signal.size(), hertz), sharpness);
}

// Two trapezoidal integrators, which stay stable while the frequency changes.
Signal Filtered(const Signal &signal, Pass pass, const Signal &hertz, f32 sharpness)
{
    const f32 damping = 1 / sharpness;
    Signal result(signal.size());
    f32 bandState = 0, lowState = 0;
    const auto filterFrom = [&](size_t first)
    {
        for (size_t i = first; i < signal.size(); ++i)
        {
            const f32 angle = kPi * hertz[i] / kSignalRate;
            // The first two terms of the series of the tangent. At a tenth of the sample rate,
            // this gives 0.3245 instead of 0.3249.
            const f32 rate = angle * (1 + angle * angle / 3); // approximates the tangent
            // Solves for the high band directly, since it depends on the other two bands of the
            // same sample.
            const f32 high = (signal[i] - (damping + rate) * bandState - lowState) / (1 + rate * (damping + rate));
            const f32 band = bandState + rate * high;
            const f32 low = lowState + rate * band;
            bandState = band + rate * high;
            lowState = low + rate * band;
            // The damping brings the gain at the centre of the band to 1, whatever the sharpness.
            result[i] = pass == Pass::Low ? low : pass == Pass::Band ? band * damping : high;
        }
    };
    // This run only prepares the two states; the second one overwrites its results. Signals
    // shorter than half a second are run twice in full.
    filterFrom(signal.size() - std::min<size_t>(signal.size(), kSignalRate / 2)); // so that the start continues the end
    filterFrom(0);
    return result;
}

// The gains must be at least as long as the signal.
Signal Multiplied(Signal signal, const Signal &gains)
{
    for (size_t i = 0; i < signal.size(); ++i)
    {
        signal[i] *= gains[i];
    }
    return signal;
}

void MixInto(Signal &signal, const Signal &part, f32 gain, f32 startSeconds)
{
    // The signal must not be empty. In a signal of 1 s, a part of 0.5 s placed at 0.8 s fills the
    // last 0.2 s and the first 0.3 s.
    size_t place = CountSamples(startSeconds) % signal.size();
    for (const f32 sample : part)
    {
        signal[place] += sample * gain;
        place = place + 1 < signal.size() ? place + 1 : 0;
    }
}

static Signal Scaled(Signal signal, f32 gain)
{
    for (f32 &sample : signal)
    {
        sample *= gain;
    }
    return signal;
}

// Sets the root of the mean square, which is closer to perceived loudness than the peak. The
// signal must not be silent, as its level is a divisor.
Signal WithLevel(Signal signal, f32 decibels)
{
    f64 energy = 0;
    for (const f32 sample : signal)
    {
        energy += sample * sample;
    }
    const f32 level = f32(std::sqrt(energy / f64(signal.size())));
    return Scaled(std::move(signal), DecibelsToGain(decibels) / level);
}

Signal WithPeak(Signal signal, f32 decibels)
{
    // The largest swing may be on the negative side, so both extremes are needed.
    const auto [lowest, highest] = std::ranges::minmax(signal);
    return Scaled(std::move(signal), DecibelsToGain(decibels) / std::max(-lowest, highest));
}

// Interleaves the channels and keeps one sample in each step. The first channel sets the length,
// so the others must not be shorter, and the step must be above 0.
std::vector<i16> ToPcm(Span<const Signal> channels, u32 step)
{
    std::vector<i16> pcm;
    for (size_t i = 0; i < channels[0].size(); i += step)
    {
        for (const Signal &channel : channels)
        {
            // Clamping comes first because a value above 1 wouldn't fit into 16 bits.
            pcm.push_back(i16(std::lround(ClampValue(channel[i], -1, 1) * 32767)));
        }
    }
    return pcm;
}
}
