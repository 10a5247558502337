#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;

/// Returns true for an enemy who stands there, and whom nobody else holds.
bool CanBeKilledSilently(const ActorClient &killer, const ActorClient &other);
/// Returns true if nothing stands between them.
bool IsWayToCharacterFree(const ActorClient &from, const ActorClient &to);

/// Finds an enemy who hasn't noticed the character behind him. Sets the action.
bool FindStealthKillTarget(CharacterLocomotion &loco);
}
