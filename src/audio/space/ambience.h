#pragma once

// Plays the ambient zones (ambient_zones.h) around the first listener: the two strongest, each on a streamed voice
// whose volume slowly follows the zone's weight.

namespace Kovra
{
/// Once a frame.
void UpdateAmbientZones();

/// Stops the ambience at once. The next update restarts it.
void StopAmbience();

/// For DefaultAmbience::mYieldsToMusic. Set by the music system; null without music.
extern bool (*gIsMusicPlaying)();
}
