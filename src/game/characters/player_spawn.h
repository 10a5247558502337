#pragma once

#include "core/types.h"

namespace Kovra
{
/// Seconds for which a player can't be hurt after a respawn.
inline constexpr f32 kTimeToLookRound = 3;

class Actor;
class StartPoint;
struct Vector3;

/// Host: creates a character for a player, at a start point or beside it, and removes his old one. Returns false if out
/// of memory.
bool CreatePlayerCharacter(EntityId player, const StartPoint &point, const Vector3 &place);
/// Host: removes the character, and frees what it held or used.
void RemovePlayerCharacter(Actor &character);
/// Returns kNoEntity if he has none.
EntityId FindPlayerCharacter(EntityId player);
/// Host: returns the character, or, if that is gone, the one that its player has now. player: kNoEntity if no player
/// controls it.
EntityId FindPresentCharacter(EntityId character, EntityId player);

/// Kills it like a fall from too high.
void KillCharacter(EntityId character);
}
