#pragma once

#include "core/types.h"

namespace Kovra
{
/// What characters do with something in the world: blueprints of kLocomotionTuningCategory, for the game and for the
/// builder of its data. Metres.
namespace InteractionAttribute
{
// Of what is climbed over.
inline constexpr NameHash kStandOff = 0x175B182A; // from the obstacle, where the clip begins
inline constexpr NameHash kSide = 0xE0AE400F;
inline constexpr NameHash kForward = 0xE33B7BC6; // the clip's own way
inline constexpr NameHash kUp = 0xE7C735C8;
inline constexpr NameHash kAlignedAfter = 0x1FDF5DCF; // part of the clip

// Of a body that is picked up: where its bearer stands, and the clips of both.
inline constexpr NameHash kOffsetX = 0x4488FEC4, kOffsetY = 0x4488FEC5, kOffsetZ = 0x4488FEC6;
inline constexpr NameHash kYaw = 0x46445523; // against the body, degrees
inline constexpr NameHash kGrabClip = 0x50942464, kGrabbedClip = 0x1BA0DD29;
inline constexpr NameHash kPickupClip = 0xA89D4714, kPickedUpClip = 0x27372727;
}
}
