#pragma once

// The end of a level for a single player: over a black screen, a page says whether he has reached his goal. The level
// waits until he has chosen what comes next.

#include "core/types.h"

namespace Kovra
{
void StartResultPages();

/// A step of the flow.
void OnLevelEnd();
/// Returns true after a level, until the player goes on.
bool IsShowingResults();
/// Returns the next mission for the lobby, once after each co-op mission that was won; otherwise 0.
NameHash TakeNextLevelTogether();
/// Opens the page for a player who has died before the level's end.
void OpenDeathPage();
}
