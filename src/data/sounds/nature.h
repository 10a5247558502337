#pragma once

// Air, fire and water. Each seed gives a different take of a sound. Levels are in decibels of full scale.

#include "data/sounds/synthesis.h"

namespace Kovra
{
struct Wind
{
    f32 mSeconds; // of the loop
    f32 mLevel;
    f32 mLullHertz, mGustHertz; // frequency limit of the roar, in lulls and in gusts
    f32 mHiss = -99;            // of leaves and needles; this level and the next are relative to the roar
    f32 mWhistle = -99;         // around edges
    f32 mWhistleHertz = 600;
};

/// A loop without high frequencies. `side`: takes with the same seed share their gusts.
Signal MakeWind(const Wind &wind, u32 seed, u32 side);

// Loops.
Signal MakeFire(f32 seconds, u32 seed);
Signal MakeBrook(f32 seconds, u32 seed);

/// A single drop that falls into water. `isInShaft`: with the echo of a well.
Signal MakeDrip(u32 seed, bool isInShaft);
}
