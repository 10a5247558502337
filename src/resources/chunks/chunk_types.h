#pragma once

#include "resources/chunks/chunk_file.h"

namespace Kovra
{
// The tables of all chunk types, which also hold their readers. For the dispatcher and its tests.
Span<ChunkType> GetChunkTypes();
Span<ChunkType> GetStateChunkTypes();
}
