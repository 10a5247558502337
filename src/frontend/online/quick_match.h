#pragma once

// The shortest way into a game with others: the best one that is open is joined, and where there is none the player
// opens his own. "Frontend.Browse.FindQuickmatch"
//
// Main thread.

namespace Kovra
{
void RegisterQuickMatch();
void DeleteQuickMatchBox();
}
