#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// A picture for people to look at. `rgba`: 4 bytes a pixel, rows from the top. False without memory or room. Any
/// thread.
[[nodiscard]] bool WritePngFile(Stream &stream, const u8 *rgba, u32 width, u32 height);
}
