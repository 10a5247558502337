#pragma once

// Building blocks of computed sounds: noise, tones and filters.
//
//     Signal rumble = Filtered(MakeNoise(4, 1), Pass::Low, 200);
//     MixInto(rumble, MakeTone({.mHertz = 880, .mDecay = 0.1f}), 0.3f, 3.9f);
//
// A signal is a ring. Filters continue at its start, and so does anything mixed in at its end, so every signal loops
// without a seam. The same arguments always give the same samples.

#include "core/types.h"

#include <vector>

namespace Kovra
{
/// Mono, kSignalRate samples a second, full scale at 1.
using Signal = std::vector<f32>;
inline constexpr u32 kSignalRate = 48000;

f32 DecibelsToGain(f32 decibels);

Signal MakeSilence(f32 seconds);
/// White noise.
Signal MakeNoise(f32 seconds, u32 seed);

/// A control signal, not a sound: wanders between two values, about `hertz` times a second.
Signal MakeSwell(f32 seconds, f32 hertz, u32 seed, f32 least, f32 most);

struct Tone
{
    f32 mHertz;
    f32 mDecay;           // seconds until it is 60 dB down and ends
    f32 mAttack = 0.002f; // seconds
    f32 mGlide = 1;       // factor for its pitch at the end
};
/// A sine that is struck and fades.
Signal MakeTone(const Tone &tone);

/// Shapes the signal as if struck: it rises in `attack` seconds, and fades until its end.
Signal Struck(Signal signal, f32 attack);

enum class Pass
{
    Low,
    Band,
    High,
};
/// `sharpness`: higher values resonate more at that frequency.
Signal Filtered(const Signal &signal, Pass pass, f32 hertz, f32 sharpness = 0.7f);
/// hertz: a frequency for each sample.
Signal Filtered(const Signal &signal, Pass pass, const Signal &hertz, f32 sharpness = 0.7f);

/// Multiplies sample by sample. Both must have the same length.
Signal Multiplied(Signal signal, const Signal &gains);
void MixInto(Signal &signal, const Signal &part, f32 gain = 1, f32 startSeconds = 0);

// Scales the signal to this level, in decibels of full scale.
Signal WithLevel(Signal signal, f32 decibels); // its mean power
Signal WithPeak(Signal signal, f32 decibels);

/// Interleaves the channels. `step`: keeps only every step-th sample, for signals without high frequencies.
std::vector<i16> ToPcm(Span<const Signal> channels, u32 step = 1);
}
