#pragma once

#include "core/types.h"

namespace Kovra
{
/// Seconds in which nothing hurts a player who has come back.
inline constexpr f32 kTimeToLookRound = 3;

class Actor;
class StartPoint;
struct Vector3;

/// Host: a new character for a player, at a start point or beside it. The one that he had goes. False when there is no
/// memory.
bool CreatePlayerCharacter(EntityId player, const StartPoint &point, const Vector3 &place);
/// Host: it goes, and what it held or used is free again.
void RemovePlayerCharacter(Actor &character);
/// kNoEntity when he has none.
EntityId FindPlayerCharacter(EntityId player);
/// Host: the character, or that which its player has now when it is gone. player: kNoEntity for nobody's.
EntityId FindPresentCharacter(EntityId character, EntityId player);

/// As if it had fallen too far.
void KillCharacter(EntityId character);
}
