#pragma once

// How a level ends for a lone player: over the black picture a page says whether he has reached his goal. The level
// waits until he has chosen what comes next.

#include "core/types.h"

namespace Kovra
{
void StartResultPages();

/// A step of the flow.
void OnLevelEnd();
/// After a level, until the player goes on.
bool IsShowingResults();
/// Once after each mission that was won with friends: the next one, for their lobby. 0: there is none.
NameHash TakeNextLevelTogether();
/// The player has died, and the level hasn't ended.
void OpenDeathPage();
}
