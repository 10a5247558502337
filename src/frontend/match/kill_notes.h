#pragma once

// The kill feed of a match, for all players, and notes to the player about his killer or his victim.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RegisterKillNotes();
void ResetKillNotes();
/// Call each frame of a match. seconds: game time.
void UpdateKillNotes(f32 seconds);
}
