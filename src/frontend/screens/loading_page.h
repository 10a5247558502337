#pragma once

// The page that is shown while a level loads, with the mission's briefing and a hint. If the player has come from the
// menus, he may read on when everything is loaded: the level waits for him.
//
// Main thread.

namespace Kovra
{
/// The next level that loads will wait for its player.
void RequestBriefing();
bool IsBriefingWanted();
/// Call when a level begins to load.
void ResetLoadingPage();
/// Call when everything is loaded. Returns true once the player wants to begin, or if nobody has to be asked.
bool IsBriefingOver();
/// Returns true while the page asks for a key.
bool IsWaitingForPlayer();

void RegisterLoadingPage();
}
