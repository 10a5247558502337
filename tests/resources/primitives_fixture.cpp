#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
// A record with everything that the primitives read: a text, a list of words, and nested records.

static void WriteRecord(Stream &stream, u32 depth)
{
    WriteStreamString(stream, "record");
    WriteStreamU32(stream, 3);
    for (u32 i = 0; i < 3; ++i)
    {
        WriteStreamU32(stream, i);
    }
    WriteStreamU8(stream, 7);
    AlignStreamWrite(stream);
    WriteStreamU32(stream, depth);
    for (u32 i = 0; i < depth; ++i)
    {
        WriteRecord(stream, depth - 1);
    }
}

static void ReadRecord(Stream &stream)
{
    RecordScope scope(stream);
    char name[8];
    ReadStreamString(stream, name, sizeof(name));
    const u32 wordCount = ReadStreamCount(stream, 4);
    void *words = AllocHeapArray(4, wordCount);
    ReadStreamBytes(stream, wordCount * 4, words);
    FreeHeap(words);
    ReadStreamU8(stream);
    AlignStreamRead(stream);
    for (u32 children = ReadStreamCount(stream, 16); children > 0 && !stream.HasFailed(); --children)
    {
        ReadRecord(stream);
    }
}

static bool ReadRecordChunk(const ChunkHeader &header, Stream &stream)
{
    for (u32 i = CheckStreamCount(stream, header.mFourth, 16); i > 0 && !stream.HasFailed(); --i)
    {
        ReadRecord(stream);
    }
    return !stream.HasFailed();
}

static void WriteRecordChunks(ChunkFileWriter &file)
{
    for (u32 count = 1; count < 3; ++count)
    {
        BeginChunk(file, ChunkCode("VISI"), 0, count);
        for (u32 i = 0; i < count; ++i)
        {
            WriteRecord(file, 3);
        }
        EndChunk(file);
    }
}

ReaderFixture Fixture_Primitives()
{
    return {[] { SetChunkReader(ChunkCode("VISI"), ReadRecordChunk); }, WriteRecordChunks};
}
}
