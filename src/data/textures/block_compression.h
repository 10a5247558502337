#pragma once

// Compressed textures: each block of 4 x 4 texels stores the two ends of a range, and the position of each texel
// between them.

#include "core/types.h"

#include <vector>

namespace Kovra
{
/// Texels of 4 bytes (blue, green, red, alpha), row by row. A side below 4 counts as one block.
/// Half a byte per texel. Alpha below one half becomes a hole.
void CompressColours(const u8 *texels, u32 side, std::vector<u8> &outBlocks);
/// One byte per texel for two channels, half a byte for red alone.
void CompressChannels(const u8 *texels, u32 side, bool hasGreen, std::vector<u8> &outBlocks);
}
