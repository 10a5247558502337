#pragma once

// Who has killed whom in a match: the feed that all players see, and what the player himself is told of the one who has
// got him, or whom he has got.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RegisterKillNotes();
void ResetKillNotes();
/// Each frame of a match. seconds: of the game.
void UpdateKillNotes(f32 seconds);
}
