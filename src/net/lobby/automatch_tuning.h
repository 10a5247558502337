#pragma once

// Timing and requirements of the automatic search (automatch.h). The game's data may override them.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
inline constexpr NameHash kAutomatchCategory = HashName("Automatch");
inline constexpr NameHash kAutomatchTuningName = HashName("Automatch"); // blueprint of that category

struct AutomatchTuning
{
    // The minimum rating of a game, 0 to 1, and how much it drops after each failed attempt.
    f32 mThreshold = 0.9f;
    f32 mThresholdStep = 0.15f;
    // How near the other players must be for this machine to host, 0 to 10, and how much that drops
    i32 mHostLevel = 8;
    i32 mHostLevelStep = 3;

    // Seconds
    f32 mStaleResults = 10;
    f32 mSearchInterval = 30;
    f32 mHostsAlone = 60;
    f32 mHostsOthers = 300;
    f32 mFullTime = 60; // a host waits this long for a full lobby,
    f32 mRampTime = 30; // then accepts fewer and fewer players over this time
    f32 mGrace = 5;     // for players who are just joining

    // Games are rated 1 up to a ping of mNear, falling to 0 at mFar. Milliseconds.
    f32 mNear = 50;
    f32 mFar = 250;
    f32 mUnknownWorth = 0.8f; // rating of games without a measured ping
};
extern AutomatchTuning gAutomatchTuning;

/// Loads the values from the blueprint. Missing or invalid ones get their defaults.
void LoadAutomatchTuning();
}
