#pragma once

// What this machine's player learns through a telescopic sight or binoculars, for whoever shows it: how far it is,
// where a shot would end, and the wind on its way. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
class Firearm;

struct ScopeReadings
{
    static constexpr u32 kMostRanges = 8;

    /// Metres; below 0 when there is none yet.
    f32 GetLastRange() const { return mRangeCount > 0 ? mRanges[mLast] : -1; }

    // Of a shot that left now, with its fall and the wind.
    bool mHits = false; // within its range
    Vector3 mImpact;
    f32 mFlightTime = 0; // seconds

    f32 mCrosswind = 0; // metres a second, from left to right

    // Distances of what was looked at, no two alike. mLast is the newest.
    f32 mRanges[kMostRanges] = {};
    u32 mRangeCount = 0;
    u32 mLast = 0;
    f32 mReadingTime = 0; // scaled time
};

const ScopeReadings &GetScopeReadings();
/// Each frame, for the weapon in the player's hands. Without a sight at his eye the readings are gone.
void UpdateScopeReadings(const Firearm &weapon);
}
