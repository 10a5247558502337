#pragma once

// Data files are stored in one of three formats, and are read the same way: uncompressed, compressed with our own
// coder, which is fast, or with zlib, which compresses better.
//
// Any thread.

#include "core/types.h"

namespace Kovra
{
enum class DataFileMode : u8
{
    Plain,
    Cmp, // "KovraCmp"
    Zlb, // "KovraZlb"
};

/// Writes a complete data file. The content must begin with the plain magic, as that of ChunkFileWriter does. Returns
/// false if it doesn't, or if the file can't be written; an existing file then stays.
[[nodiscard]] bool WriteDataFile(const char *path, Span<const u8> content, DataFileMode mode);

/// Compresses bytes into one block with our own coder. Returns the size of the block, or 0 if it doesn't fit.
[[nodiscard]] u32 EncodeCmpMemory(Span<const u8> content, Span<u8> block);

/// Compressed and uncompressed size of the block at the start of the data. 0 if there is no complete block.
struct CmpBlockSize
{
    u32 mBlock;
    u32 mContent;
};
CmpBlockSize GetCmpBlockSize(Span<const u8> block);

/// Decompresses a block. Returns the size of its content, or 0 if the block is damaged or its content doesn't fit.
[[nodiscard]] u32 DecodeCmpMemory(Span<const u8> block, Span<u8> content);
}
