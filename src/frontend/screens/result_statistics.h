#pragma once

// The statistics on the pages at a level's end. Three belong to the game mode; of six others three show at a time, for
// some seconds. Each has an id, and the text "Stat.1011" names it.

#include "resources/levels/game_modes.h"

namespace Kovra
{
/// Returns 0 for ids that count nothing in the running game.
u32 GetStatValue(u32 id);
/// Returns null if it has no name.
const char16_t *GetStatName(u32 id);
/// column: 0 to 2. Returns 0 if there is none.
u32 GetResultStatId(GameMode mode, u32 column);

/// Call when a co-op level is over: sends the player's statistics to the others.
void TellResultStatistics();

void RegisterResultStatistics();
}
