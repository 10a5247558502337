#pragma once

// What computed sounds are made of: noise, tones and filters.
//
//     Signal rumble = Filtered(MakeNoise(4, 1), Pass::Low, 200);
//     MixInto(rumble, MakeTone({.mHertz = 880, .mDecay = 0.1f}), 0.3f, 3.9f);
//
// A signal is a ring. Filters come round to its start, and what is mixed in at its end goes on there, so each one loops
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
/// White.
Signal MakeNoise(f32 seconds, u32 seed);

/// No sound, but what steers one: it wanders between two values, up and down about so often in a second.
Signal MakeSwell(f32 seconds, f32 hertz, u32 seed, f32 least, f32 most);

struct Tone
{
    f32 mHertz;
    f32 mDecay;           // seconds until it is 60 dB down, and over
    f32 mAttack = 0.002f; // seconds
    f32 mGlide = 1;       // its pitch at the end, as a factor
};
/// A sine that is struck and dies away.
Signal MakeTone(const Tone &tone);

/// The signal as if struck: it rises in so many seconds, and dies away up to its end.
Signal Struck(Signal signal, f32 attack);

enum class Pass
{
    Low,
    Band,
    High,
};
/// `sharpness`: the larger, the more it rings at that frequency.
Signal Filtered(const Signal &signal, Pass pass, f32 hertz, f32 sharpness = 0.7f);
/// With a frequency for each sample.
Signal Filtered(const Signal &signal, Pass pass, const Signal &hertz, f32 sharpness = 0.7f);

/// Sample by sample. They are equally long.
Signal Multiplied(Signal signal, const Signal &gains);
void MixInto(Signal &signal, const Signal &part, f32 gain = 1, f32 startSeconds = 0);

// Louder or softer, to so many decibels of full scale.
Signal WithLevel(Signal signal, f32 decibels); // its mean power
Signal WithPeak(Signal signal, f32 decibels);

/// Frame after frame. `step`: only every so manyth is kept, which suits signals without high tones.
std::vector<i16> ToPcm(Span<const Signal> channels, u32 step = 1);
}
