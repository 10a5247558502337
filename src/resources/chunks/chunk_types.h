#pragma once

#include "resources/chunks/chunk_file.h"

namespace Kovra
{
// The rows of all chunk types; readers are entered in them. For the dispatcher and its tests.
Span<ChunkType> GetChunkTypes();
Span<ChunkType> GetStateChunkTypes();
}
