/*
 * Times how fast a file of chunks comes through the chunk reader, beside a plain read of the same
 * bytes. A temporary file gets 64 chunks of 1 MB and is then loaded with two readers in turn: one
 * copies whole blocks, the other adds up single words. Both serve the same chunk code, so the
 * first is taken out before the second goes in.
 */
#include "bench.h"

#include "core/memory/aligned.h"
#include "core/streams/stored_arrays.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace Kovra
{
namespace
{
constexpr u32 kBlockSize = 1024 * 1024;
constexpr u32 kBlockCount = 64;

u32 sSum;
u8 *sMemory;
u32 sMemoryUsed;
}

// mSize includes the 16 bytes of the chunk's header. Blocks are put one behind another, so
// readFile has to reset sMemoryUsed before each load; a 65th block wouldn't fit.
static bool ReadBlocks(const ChunkHeader &header, Stream &stream)
{
    sSum += ReadStreamBytes(stream, header.mSize - 16, sMemory + sMemoryUsed);
    sMemoryUsed += header.mSize - 16;
    return true;
}

static bool ReadWords(const ChunkHeader &header, Stream &stream)
{
    // A local sum spares the loop a write to the static for each word.
    u32 sum = 0;
    ReadStreamNumbers<u32>(stream, (header.mSize - 16) / 4, [&](u32 word) { sum += word; });
    sSum += sum;
    return true;
}

void Bench_streams()
{
    char path[] = "/tmp/streams_XXXXXX";
    const int file = mkstemp(path);
    sMemory = static_cast<u8 *>(AllocHeap(kBlockCount * (kBlockSize + 16) + 12));
    std::memset(sMemory, 1, kBlockSize);
    u32 size;
    {
        ChunkFileWriter writer;
        for (u32 i = 0; i < kBlockCount; ++i)
        {
            BeginChunk(writer, ChunkCode("VISI"), 0, 0);
            writer.Write(kBlockSize, sMemory);
            EndChunk(writer);
        }
        const Span<const u8> data = writer.Finish();
        size = data.mCount;
        if (write(file, data.mData, size) != static_cast<ssize_t>(size))
        {
            std::printf("streams: no room for the file\n");
        }
    }

    const auto readFile = [&]
    {
        sMemoryUsed = 0;
        KeepResult(LoadChunkFile(path));
        KeepResult(sSum);
    };
    const f64 plain = MeasureSeconds(10, [&] { KeepResult(pread(file, sMemory, size, 0)); });
    SetChunkReader(ChunkCode("VISI"), ReadBlocks);
    ReportBenchmark("64 MB of chunks in blocks, beside the file", MeasureSeconds(10, readFile), plain, 1.3);
    SetChunkReader(ChunkCode("VISI"), nullptr);
    SetChunkReader(ChunkCode("VISI"), ReadWords);
    ReportBenchmark("64 MB of chunks word by word", MeasureSeconds(10, readFile), plain, 5);
    SetChunkReader(ChunkCode("VISI"), nullptr);
    close(file);
    unlink(path);
    FreeHeap(sMemory);
}
}
