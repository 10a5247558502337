#pragma once

#include "core/types.h"

namespace Kovra
{
inline constexpr char kDataIdFile[] = "Envs\\Data.id";

/// Another number whenever the game's data was made from other contents: what was saved with one doesn't fit another.
/// 0 for data that has none.
u32 ReadDataId();
}
