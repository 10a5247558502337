#pragma once

// Room and ground for who lies. His place is in the middle of his body: behind it his legs, before it the rifle.

#include "core/maths/bounds.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;

inline constexpr Bounds kLyingBody = {{-0.28f, 0.28f}, {-0.55f, 0}, {-0.9f, 0.8f}};

/// Whether he can lie down where he stands. Sets the action, with a place when he has to be moved for it.
bool ProbeLieDown(CharacterLocomotion &loco);
/// Whether he can fall on his back where he stands. outPosition: zero, or where he has to be moved for it.
bool CanLieDownAt(CharacterLocomotion &loco, Vector3 &outPosition);
/// He is hit, and goes down; away from a wall or an edge behind him, if there is room.
void FallDown(ActorClient &character);

/// Metres of the way that aren't free. Slopes are no obstacle.
f32 BlockedLengthAlong(const CharacterLocomotion &loco, f32 length, const Vector3 &direction);
/// Whether the ground carries a body along the way. outMissing: from where it doesn't to the end, metres; may be null.
/// The normals of the ground are added to ioNormal.
bool GroundSupportAlong(const CharacterLocomotion &loco, const Vector3 &point, const Vector3 &direction, f32 length,
                        Vector3 &ioNormal, f32 *outMissing);
}
