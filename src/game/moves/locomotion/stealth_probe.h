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
}
