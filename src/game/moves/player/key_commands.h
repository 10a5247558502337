#pragma once

// Commands that the player may assign to keys of his choice, and their keys. resources/blueprints/input_bindings.h
// keeps the choice, and all controls take it from there.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// The first four are the directions, in the order of W, A, S and D.
inline constexpr u32 kKeyCommandCount = 36;

/// Its text is "Keys." and this name, its line in the settings "Key." and this name.
const char *GetKeyCommandName(u32 command);

/// "Move", "Aim", "Arms" or "Other".
const char *GetKeyCommandGroup(u32 command);

/// Returns true if one key may do both, since they never count at the same time.
bool MayShareKey(u32 command, u32 other);

/// Returns its index among the stored keys (saves/profile/local_options.h).
u32 GetStoredKeyNumber(u32 command);

/// Returns kNoInput if it has none.
u32 GetCommandKey(u32 command);

/// Takes effect at once, also for the player of a running level.
void SetCommandKey(u32 command, u32 key);

/// Restores the data's keys.
void ResetCommandKeys();

/// Call it after gControlChoice has changed.
void BindPlayerControls();
}
