/*
 * Builds a PNG image from RGBA rows: header fields and rows are gathered in memory, zlib packs the
 * rows in one go, then the signature and three chunks are written. Nothing reaches the caller's
 * stream before the packing has succeeded.
 */
#include "resources/textures/png_file.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"

#include <zlib.h>

namespace Kovra
{
static void WriteBigEndian(Stream &stream, u32 value)
{
    WriteStreamU32(stream, __builtin_bswap32(value));
}

static void WritePngChunk(Stream &stream, const char (&type)[5], Span<const u8> data)
{
    // The checksum covers type and data but not the length. An empty chunk keeps this sum, since
    // crc32 returns 0 for a null pointer instead of continuing.
    const uLong typeSum = crc32(0, reinterpret_cast<const u8 *>(type), 4);
    WriteBigEndian(stream, data.mCount);
    WriteStreamBytes(stream, 4, type);
    WriteStreamBytes(stream, data.mCount, data.mData);
    WriteBigEndian(stream, static_cast<u32>(data.mCount == 0 ? typeSum : crc32(typeSum, data.mData, data.mCount)));
}

bool WritePngFile(Stream &stream, const u8 *rgba, u32 width, u32 height)
{
    static constexpr u8 kSignature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
    static constexpr u8 kFormat[] = {8, 6, 0, 0, 0}; // 8 bits, RGBA, deflated, plain filters, not interlaced
    constexpr u8 kNoFilter = 0;

    MemoryStream header;
    WriteBigEndian(header, width);
    WriteBigEndian(header, height);
    WriteStreamBytes(header, sizeof(kFormat), kFormat);
    MemoryStream rows;
    // Each row starts with its filter byte, so 2 x 2 pixels give 2 * (1 + 8) = 18 bytes.
    for (u32 y = 0; y < height; ++y)
    {
        WriteStreamU8(rows, kNoFilter);
        WriteStreamBytes(rows, width * 4, rgba + static_cast<u64>(y) * width * 4);
    }
    // The upper limit of the packed size, so one call is enough; compress replaces it with the
    // real length.
    uLongf size = compressBound(rows.GetData().mCount);
    DynamicArray<u8> packed;
    if (header.HasFailed() || rows.HasFailed() || !packed.ReserveArray(static_cast<u32>(size)) ||
        compress(packed.GetData(), &size, rows.GetData().mData, rows.GetData().mCount) != Z_OK)
    {
        return false;
    }
    WriteStreamBytes(stream, sizeof(kSignature), kSignature);
    WritePngChunk(stream, "IHDR", header.GetData());
    WritePngChunk(stream, "IDAT", {packed.GetData(), static_cast<u32>(size)});
    WritePngChunk(stream, "IEND", {});
    return !stream.HasFailed();
}
}
