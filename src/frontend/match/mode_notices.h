#pragma once

// Shows the player flags, tags and zones: what has happened to them, where they are, and how many he has.
//
// Each machine derives this from what it sees: the flags, who carries one, who owns each zone, and the scores.
//
// Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
void RegisterModeNotices();
void ResetModeNotices();

/// Gets the seconds until something is decided. A defended flag: until its carrier has won it, or until a dropped one
/// returns. Zones: until the team that holds all of them has won. Returns false while nothing of that is about to
/// happen.
bool GetModeTimeLeft(f32 &outSeconds);
/// Returns what this machine's player should do or know meanwhile: key of a text, or null.
const char *GetModeOrder();
/// Returns where a team's flag is, whoever has it. Returns null if that isn't known, or if the mode has no flags.
const Vector3 *FindFlagPlace(u32 team);
/// Call each frame of a match.
void UpdateModeNotices();
}
