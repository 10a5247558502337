#pragma once

// The game's music: a dark piece in D minor, slow enough for a funeral. All its parts follow the same chords and are in
// step, so any of them may sound together.

#include "data/sounds/instruments.h"

namespace Kovra
{
/// Whole samples, so that parts stay in step for hours.
inline constexpr u32 kBeatSamples = 37896;
inline constexpr f32 kBeat = f32(kBeatSamples) / kSignalRate; // seconds; 76 a minute
inline constexpr f32 kPieceSeconds = 64 * kBeat;
inline constexpr f32 kDrumsSeconds = 16 * kBeat;

/// Low strings that hardly move, and now and then a struck one.
Stage PlayMist();
/// A march for the dead: basses and a muffled drum.
Stage PlayMarch();
/// Trombones and large drums.
Stage PlayBrass();
/// Strings that tremble, voices without words, and all drums.
Stage PlayTerror();
/// A fight that comes and goes. Only kDrumsSeconds long.
Stage PlayDrums();
/// Somebody sits alone at a piano, and a few violins answer. Over the mist.
Stage PlayEvening();
/// It is over, and the sun comes up. Doesn't loop.
Stage PlayDawn();
}
