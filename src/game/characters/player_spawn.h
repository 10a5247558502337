#pragma once

#include "core/types.h"

namespace Kovra
{
class Actor;
class StartPoint;

/// Host: a new character for a player, at this place. The one that he had goes. False when there is no memory.
bool CreatePlayerCharacter(EntityId player, const StartPoint &place);
/// Host: it goes, and what it held or used is free again.
void RemovePlayerCharacter(Actor &character);
/// kNoEntity when he has none.
EntityId FindPlayerCharacter(EntityId player);

/// As if it had fallen too far.
void KillCharacter(EntityId character);
}
