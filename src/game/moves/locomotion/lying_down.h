#pragma once

// Room and ground for a character who lies down. His position is in the middle of his body: his legs are behind it, the
// rifle is before it.

#include "core/maths/bounds.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;

inline constexpr Bounds kLyingBody = {{-0.28f, 0.28f}, {-0.55f, 0}, {-0.9f, 0.8f}};

/// Returns true if he can lie down where he stands. Sets the action, with a position if he has to be moved for it.
bool ProbeLieDown(CharacterLocomotion &loco);
/// Returns true if he can fall on his back where he stands. outPosition: zero, or where he has to be moved for it.
bool CanLieDownAt(CharacterLocomotion &loco, Vector3 &outPosition);
/// Makes a character who was hit go down, away from a wall or an edge behind him if there is room.
void FallDown(ActorClient &character);

/// Returns the length of the path from the first obstacle on, in metres; 0 if all of it is free. Slopes are no
/// obstacle.
f32 BlockedLengthAlong(const CharacterLocomotion &loco, f32 length, const Vector3 &direction);
/// Returns true if the ground carries a body along the path. outMissing: metres from where it doesn't to the end; may
/// be null. Adds the normals of the ground to ioNormal.
bool GroundSupportAlong(const CharacterLocomotion &loco, const Vector3 &point, const Vector3 &direction, f32 length,
                        Vector3 &ioNormal, f32 *outMissing);
}
