#pragma once

// The game's music: a dark piece in D minor at the pace of a funeral march. All parts follow the same chords in sync,
// so any of them may sound together.

#include "data/sounds/instruments.h"

namespace Kovra
{
/// A whole number of samples, so that the parts stay in sync for hours.
inline constexpr u32 kBeatSamples = 37896;
inline constexpr f32 kBeat = f32(kBeatSamples) / kSignalRate; // seconds; 76 a minute
inline constexpr f32 kPieceSeconds = 64 * kBeat;
inline constexpr f32 kDrumsSeconds = 16 * kBeat;

/// Low strings that hardly move, with an occasional struck string.
Stage PlayMist();
/// A march for the dead: basses and a muffled drum.
Stage PlayMarch();
/// Trombones and large drums.
Stage PlayBrass();
/// Tremolo strings, wordless voices, and all drums.
Stage PlayTerror();
/// A fight that comes and goes. Only kDrumsSeconds long.
Stage PlayDrums();
/// A lonely piano, answered by a few violins. Played over the mist.
Stage PlayEvening();
/// Victory and sunrise. Doesn't loop.
Stage PlayDawn();
}
