#pragma once

// The numbers on the pages at a level's end. Three belong to the kind of game; of six others three show at a time, for
// some seconds. Each has an id, and the text "Stat.1011" names it.

#include "resources/levels/game_modes.h"

namespace Kovra
{
/// 0 for ids that count nothing in the game that runs.
u32 GetStatValue(u32 id);
/// Null when it has no name.
const char16_t *GetStatName(u32 id);
/// By its column, 0 to 2. 0: none.
u32 GetResultStatId(GameMode mode, u32 column);

/// When a level with friends is over: each of them reads what the others have done.
void TellResultStatistics();

void RegisterResultStatistics();
}
