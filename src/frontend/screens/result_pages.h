#pragma once

// How a level ends for a lone player: over the black picture a page says whether he has reached his goal. The level
// waits until he has chosen what comes next.

namespace Kovra
{
void StartResultPages();

/// A step of the flow.
void OnLevelEnd();
/// After a level, until the player goes on.
bool IsShowingResults();
/// The player has died, and the level hasn't ended.
void OpenDeathPage();
}
