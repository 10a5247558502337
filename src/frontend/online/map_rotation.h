#pragma once

// The matches that a host plays one after the other, each with its place, its mode and its limits. Whoever runs a
// server sets them up from the console:
//
//     MapRotation.AddMap "The fort" TDM TL=15 SL=50
//     MapRotation.ListMapRotation
//
// Main thread.

#include "resources/levels/game_modes.h"

namespace Kovra
{
struct LevelEntry;

inline constexpr i32 kPreviousLimit = -1; // as in the match before

/// False when there is no such place, or no room for it.
bool AddMapToRotation(const char16_t *name, GameMode mode, i32 timeLimit, i32 scoreLimit, u8 teams);
/// Returns the one that is played now or next.
u32 RemoveRotationEntry(u32 index);
void RotateToNextMap();
/// A server opens its lobby: its first match is one of them, when there are any by then.
void BeginMapRotation();
/// The host is back in his lobby: its next game is the next one, or what was chosen while the last one ran.
void RotateAfterMatch();

/// Solo behind the last.
GameMode GetRotationEntryMode(u32 index);
i32 GetRotationEntryTimeLimit(u32 index);
const LevelEntry *GetRotationEntryLevel(u32 index);

void RegisterMapRotationCommands();
}
