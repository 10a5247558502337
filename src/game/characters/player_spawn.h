#pragma once

#include "core/types.h"

namespace Kovra
{
class StartPoint;

/// Host: a new character for a player, at this place. The one that he had goes. False when there is no memory.
bool CreatePlayerCharacter(EntityId player, const StartPoint &place);
/// kNoEntity when he has none.
EntityId FindPlayerCharacter(EntityId player);

/// As if it had fallen too far.
void KillCharacter(EntityId character);
}
