#pragma once

// How patiently a game is looked for, and what a found one has to be like (automatch.h). The game's data may say it
// otherwise.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
inline constexpr NameHash kAutomatchCategory = HashName("Automatch");
inline constexpr NameHash kAutomatchTuningName = HashName("Automatch"); // blueprint of that category

struct AutomatchTuning
{
    // What a game must reach, from 0 to 1. Less and less is demanded.
    f32 mThreshold = 0.9f;
    f32 mThresholdStep = 0.15f;
    // How near the others must be for this machine to host, from 0 to 10
    i32 mHostLevel = 8;
    i32 mHostLevelStep = 3;

    // Seconds
    f32 mStaleResults = 10;
    f32 mSearchInterval = 30;
    f32 mHostsAlone = 60;
    f32 mHostsOthers = 300;
    f32 mFullTime = 60; // a host waits so long for a full lobby,
    f32 mRampTime = 30; // and is content with fewer and fewer after that
    f32 mGrace = 5;     // for who is just coming

    // A game is worth 1 up to the first distance, and 0 from the second on, in milliseconds.
    f32 mNear = 50;
    f32 mFar = 250;
    f32 mUnknownWorth = 0.8f; // who hasn't been measured may be near
};
extern AutomatchTuning gAutomatchTuning;

/// From the blueprint. What it lacks, or what can't be, has its first value.
void LoadAutomatchTuning();
}
