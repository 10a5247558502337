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

/// Each frame: who plays alone and has died goes back to the last checkpoint, or to the level's beginning.
void UpdateDeadPlayer();
/// When a level ends.
void ForgetDeadPlayer();
}
