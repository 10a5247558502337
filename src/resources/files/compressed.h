#pragma once

// Data files are stored in one of three ways, and read the same: plain, packed with the program's own coder, which is
// fast, or with zlib, which packs better.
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

/// Writes a data file, content and all. The content begins with the plain magic, as ChunkFileWriter gives it.
/// False when it doesn't, and when the file can't be written; the old file is then still there.
[[nodiscard]] bool WriteDataFile(const char *path, Span<const u8> content, DataFileMode mode);

/// Packs bytes into one block of the program's own coder. The size of the block, 0 when it doesn't fit.
[[nodiscard]] u32 EncodeCmpMemory(Span<const u8> content, Span<u8> block);

/// The size of the block that begins there, packed and as content. 0 when there is no whole block.
struct CmpBlockSize
{
    u32 mBlock;
    u32 mContent;
};
CmpBlockSize GetCmpBlockSize(Span<const u8> block);

/// Unpacks a block. The size of its content, 0 when the block is damaged or its content doesn't fit.
[[nodiscard]] u32 DecodeCmpMemory(Span<const u8> block, Span<u8> content);
}
