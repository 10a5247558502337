#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// A file can have another beside it for what differs by language, "Test.en" for "Test.pc". It says so in a chunk of
/// its own, which loads that file at once. Loader thread.
bool ReadFileInfoChunk(const ChunkHeader &header, Stream &stream);
void WriteFileInfoChunk(Stream &stream, bool hasLanguageFile);
}
