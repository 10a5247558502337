#pragma once

#include "core/types.h"

namespace Kovra
{
inline constexpr char kDataIdFile[] = "Envs\\Data.id";

/// Raise it before a release in which entities save something else than before. Checkpoints of the last release don't fit
/// then, and begin their level again.
inline constexpr u32 kSavedStateVersion = 0;

/// Another number whenever the game's data was made from other contents, or kSavedStateVersion was raised: what was saved
/// with one doesn't fit another. 0 for data that has none.
u32 ReadDataId();
}
