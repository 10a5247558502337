#pragma once

// Textures that stay small in memory: each block of 4 x 4 texels keeps two ends of a range, and where between them its
// texels lie.

#include "core/types.h"

#include <vector>

namespace Kovra
{
/// Texels of 4 bytes (blue, green, red, alpha), row by row. A side below 4 counts as one block.
/// Half a byte a texel. Where alpha is below a half there is a hole.
void CompressColours(const u8 *texels, u32 side, std::vector<u8> &outBlocks);
/// A byte a texel for two channels, half a byte for red alone.
void CompressChannels(const u8 *texels, u32 side, bool hasGreen, std::vector<u8> &outBlocks);
}
