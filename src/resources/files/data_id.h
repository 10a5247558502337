#pragma once

#include "core/types.h"

namespace Kovra
{
inline constexpr char kDataIdFile[] = "Envs\\Data.id";

/// Increase this before a release in which entities save different data. Checkpoints of the previous release are then
/// rejected, and their level starts from the beginning.
inline constexpr u32 kSavedStateVersion = 3;

/// Returns an id that changes whenever the game's data was built from different content, or kSavedStateVersion was
/// increased. Menus, texts, sounds and films don't count. States saved with another id are incompatible. Returns 0 if
/// the data has no id.
u32 ReadDataId();
}
