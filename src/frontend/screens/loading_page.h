#pragma once

// The page that is seen while a level loads: what its mission is about, and a hint. A player who has come from the
// menus may read on when all is loaded: the level waits for him.
//
// Main thread.

namespace Kovra
{
/// The next level that loads waits for its player.
void RequestBriefing();
bool IsBriefingWanted();
/// A level begins to load.
void ResetLoadingPage();
/// All is there. Once it is true he wants to begin, or nobody has to be asked.
bool IsBriefingOver();
/// The page asks for a key.
bool IsWaitingForPlayer();

void RegisterLoadingPage();
}
