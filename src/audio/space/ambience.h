#pragma once

// Plays the ambient zones (ambient_zones.h) around the first listener: the two strongest, each on a streamed voice
// whose volume follows its zone's weight slowly.

namespace Kovra
{
/// Once a frame.
void UpdateAmbientZones();

/// At once. The next update begins anew.
void StopAmbience();

/// For DefaultAmbience::mYieldsToMusic. Set by the owner of the music; null: there is none.
extern bool (*gIsMusicPlaying)();
}
