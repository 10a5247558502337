#pragma once

// Texts in data files: tables of them, and notes in other files which tables they need.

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

/// The first table of a category stays. One of another language than the current is refused.
bool ReadTextChunk(const ChunkHeader &header, Stream &stream);
void WriteTextChunk(Stream &stream, NameHash category, u32 language, Span<const TextData> texts);

/// Loads the table that the chunk names.
bool ReadTextFileChunk(const ChunkHeader &header, Stream &stream);
/// name: as LoadTextTable takes it, "Menu\Menu".
void WriteTextFileChunk(Stream &stream, const char *name, NameHash category);
}
