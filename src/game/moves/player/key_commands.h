#pragma once

// What the player may put on keys of his choice, and which they are. The choice itself is kept by
// resources/blueprints/input_bindings.h, where all controls take it from.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// The first four are the ways to go, in the order of W, A, S and D.
inline constexpr u32 kKeyCommandCount = 36;

/// Its text is "Keys." and this, its line in the settings "Key." and this.
const char *GetKeyCommandName(u32 command);

/// "Move", "Aim", "Arms" or "Other".
const char *GetKeyCommandGroup(u32 command);

/// One key may do both, since they never count at the same time.
bool MayShareKey(u32 command, u32 other);

/// Its number among the keys that are stored (saves/profile/local_options.h).
u32 GetStoredKeyNumber(u32 command);

/// kNoInput for none.
u32 GetCommandKey(u32 command);

/// Counts at once, also for the player of a running level.
void SetCommandKey(u32 command, u32 key);

/// The data's keys, and its first layout of the pad.
void ResetCommandKeys();

/// After gControlChoice has changed.
void BindPlayerControls();
}
