#pragma once

// The matches that a host plays one after the other, each with its map, its mode and its limits. Server admins set them
// up from the console:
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

/// Returns false if there is no such map, or no room for it.
bool AddMapToRotation(const char16_t *name, GameMode mode, i32 timeLimit, i32 scoreLimit, u8 teams);
/// Returns the index of the entry that is played now or next.
u32 RemoveRotationEntry(u32 index);
void RotateToNextMap();
/// Call when a server opens its lobby. Its first match comes from the rotation, if that has any by then.
void BeginMapRotation();
/// Call when the host is back in his lobby. Selects the next entry, or the one that was chosen while the last match
/// ran.
void RotateAfterMatch();

/// Returns Solo past the last entry.
GameMode GetRotationEntryMode(u32 index);
i32 GetRotationEntryTimeLimit(u32 index);
const LevelEntry *GetRotationEntryLevel(u32 index);

void RegisterMapRotationCommands();
}
