#pragma once

// Flags and tags as the player sees them: what has become of them, where they are, and how many he has.
//
// Each machine works it out of what it sees: the flags, who carries one, and the scores.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RegisterModeNotices();
void ResetModeNotices();
/// Each frame of a match.
void UpdateModeNotices();
}
