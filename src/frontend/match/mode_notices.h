#pragma once

// Flags, tags and zones as the player sees them: what has become of them, where they are, and how many he has.
//
// Each machine works it out of what it sees: the flags, who carries one, whose each zone is, and the scores.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RegisterModeNotices();
void ResetModeNotices();

/// Where one team defends a flag: seconds until who has it has won it, or until it goes home from where it lies. Where
/// zones are fought over: until the team that has all of them has won. False while nothing of that is about to happen.
bool GetModeTimeLeft(f32 &outSeconds);
/// And what this machine's player has to do or to know meanwhile: key of a text, or null.
const char *GetModeOrder();
/// Each frame of a match.
void UpdateModeNotices();
}
