#pragma once

// Readings of a telescopic sight or of binoculars, for this machine's player: distances, where a shot would hit, and
// the wind on its path. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
class Firearm;

struct ScopeReadings
{
    static constexpr u32 kMostRanges = 8;

    /// In metres; below 0 if there is none yet.
    f32 GetLastRange() const { return mRangeCount > 0 ? mRanges[mLast] : -1; }

    // For a shot fired now, with gravity and wind.
    bool mHits = false; // within its range
    Vector3 mImpact;
    f32 mFlightTime = 0; // seconds

    f32 mCrosswind = 0; // metres a second, from left to right

    // Distances that were measured, no two alike. mLast is the newest.
    f32 mRanges[kMostRanges] = {};
    u32 mRangeCount = 0;
    u32 mLast = 0;
    f32 mReadingTime = 0; // scaled time
};

const ScopeReadings &GetScopeReadings();
/// Each frame, for the weapon in the player's hands. Clears the readings while he doesn't look through a sight.
void UpdateScopeReadings(const Firearm &weapon);
}
