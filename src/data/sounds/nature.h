#pragma once

// Air, fire and water. Another seed gives another take of the same sound. Levels are in decibels of full scale.

#include "data/sounds/synthesis.h"

namespace Kovra
{
struct Wind
{
    f32 mSeconds; // of the loop
    f32 mLevel;
    f32 mLullHertz, mGustHertz; // up to where it roars
    f32 mHiss = -99;            // of leaves and needles; this and the next relative to the roar
    f32 mWhistle = -99;         // around edges
    f32 mWhistleHertz = 600;
};

/// A loop without high tones. `side`: the takes of one seed have the same gusts.
Signal MakeWind(const Wind &wind, u32 seed, u32 side);

// Loops.
Signal MakeFire(f32 seconds, u32 seed);
Signal MakeBrook(f32 seconds, u32 seed);

/// One drop that falls into water. `isInShaft`: with the echoes of a well.
Signal MakeDrip(u32 seed, bool isInShaft);
}
