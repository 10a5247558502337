#pragma once

// Texts in data files: text tables, and chunks in other files that name the tables they need.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct TextData
{
    NameHash mKey;
    const char16_t *mText;
};

/// Reads a text table. The first table of a category stays. Tables in other languages than the current one are skipped.
bool ReadTextChunk(const ChunkHeader &header, Stream &stream);
void WriteTextChunk(Stream &stream, NameHash category, u32 language, Span<const TextData> texts);

/// Loads the table that the chunk names.
bool ReadTextFileChunk(const ChunkHeader &header, Stream &stream);
/// name: as for LoadTextTable, such as "Menu\Menu".
void WriteTextFileChunk(Stream &stream, const char *name, NameHash category);
}
