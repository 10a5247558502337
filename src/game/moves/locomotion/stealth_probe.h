#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;

/// An enemy who stands there, free to be taken.
bool CanBeKilledSilently(const ActorClient &killer, const ActorClient &other);
/// Nothing stands between them.
bool IsWayToCharacterFree(const ActorClient &from, const ActorClient &to);

/// Somebody who hasn't noticed the character that stands behind him. Sets the action.
bool FindStealthKillTarget(CharacterLocomotion &loco);

/// Whether a direction lies within the angles, each from end to end in radians, ahead of a character.
bool IsWithinAimLimits(const ActorClient &character, const Vector3 &direction, f32 yaw, f32 pitch);
}
