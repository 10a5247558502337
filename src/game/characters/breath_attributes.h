#pragma once

#include "core/types.h"

namespace Kovra
{
/// Tuning of a player's heartbeat and breath: blueprints of the category "Player", for the game and for the builder of
/// its data.
inline constexpr NameHash kBreathTuning = 0x0C00AA26;
inline constexpr NameHash kMatchBreathTuning = 0xD037B7DA; // where players fight each other

/// In beats a minute unless noted.
namespace BreathAttribute
{
inline constexpr NameHash kRestingRate = 0xACDB004C;
inline constexpr NameHash kLowestRate = 0xE024C71B;   // while he concentrates
inline constexpr NameHash kFocusStart = 0x64D6A140;   // below it he concentrates from the start
inline constexpr NameHash kFocusEnd = 0x8FBD7927;     // and above it no longer
inline constexpr NameHash kHighestStart = 0x672863C3; // at most, to begin to hold his breath
inline constexpr NameHash kHighestHold = 0xAD94006A;  // at which he must breathe
inline constexpr NameHash kRunningRate = 0xA12F81C7, kSprintingRate = 0x58E1215E;
inline constexpr NameHash kRunningRise = 0xCA08354E, kSprintingRise = 0xB2A4EC77; // beats a minute, each second
/// How fast the rate falls back to rest, in beats a minute each second: standing, crouched, prone.
inline constexpr NameHash kFalls[] = {0x76FE3971, 0x74EEDC5A, 0x9A4A7DB5};
inline constexpr NameHash kLargestHit = 0x5A525441; // most that a hit adds
}
}
