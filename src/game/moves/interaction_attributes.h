#pragma once

#include "core/types.h"

namespace Kovra
{
/// How characters interact with things in the world: blueprints of kLocomotionTuningCategory, for the game and for the
/// builder of its data. Metres.
namespace InteractionAttribute
{
// Obstacles that are climbed over.
inline constexpr NameHash kStandOff = 0x175B182A; // from the obstacle, where the clip begins
inline constexpr NameHash kSide = 0xE0AE400F;
inline constexpr NameHash kForward = 0xE33B7BC6; // the clip's own path
inline constexpr NameHash kUp = 0xE7C735C8;
inline constexpr NameHash kAlignedAfter = 0x1FDF5DCF; // part of the clip

// Bodies that are picked up: where the bearer stands, and the clips of both.
inline constexpr NameHash kOffsetX = 0x4488FEC4, kOffsetY = 0x4488FEC5, kOffsetZ = 0x4488FEC6;
inline constexpr NameHash kYaw = 0x46445523; // against the body, degrees
inline constexpr NameHash kGrabClip = 0x50942464, kGrabbedClip = 0x1BA0DD29;
inline constexpr NameHash kPickupClip = 0xA89D4714, kPickedUpClip = 0x27372727;
}
}
