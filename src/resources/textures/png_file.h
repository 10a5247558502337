#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// Writes a PNG image. `rgba`: 4 bytes per pixel, rows from the top. Returns false if out of memory or room. Any
/// thread.
[[nodiscard]] bool WritePngFile(Stream &stream, const u8 *rgba, u32 width, u32 height);
}
