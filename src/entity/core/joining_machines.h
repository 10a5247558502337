#pragma once

// Host: machines that come and go while a game runs. Whoever lets one in adds it and its players (machine_table.h) by
// ids from here.

#include "core/types.h"

namespace Kovra
{
/// For a player who joins. Those of who has left rest for a while, since late messages still mean him.
EntityId AllotPlayerId();
/// It has gone, and its players are none any more. Their characters: DismissMachine (game/characters/players.h).
void RemoveMachine(i32 slot);
}
