#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// A chunk file can have a companion file for language-specific data, such as "Test.en" for "Test.pc". This chunk
/// announces it, and reading the chunk loads that file at once. Loader thread.
bool ReadFileInfoChunk(const ChunkHeader &header, Stream &stream);
void WriteFileInfoChunk(Stream &stream, bool hasLanguageFile);
}
