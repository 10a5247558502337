/*
 * Checks that fixed, growing and block-packed buffers give back the bytes written to them and
 * refuse what they can't take. Data enters through Write, through WriteAt as a later patch, or
 * through a SinkWriteStream, which lets the chunk functions write into a buffer. The growing and
 * packed buffers are finished before they are read back, raw or as chunks. Expected sizes include
 * the 8 byte file header "Kovra   ".
 */
#include "core/streams/primitives.h"
#include "resources/chunks/block_buffer_stream.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/chunk_file.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

namespace Kovra
{
static std::string GetBytes(const FixedBufferStream &buffer)
{
    return {reinterpret_cast<const char *>(buffer.GetData().mData), buffer.GetData().mCount};
}

TEST(BufferStreams, FixedOneRefusesWhatDoesNotFit)
{
    // The header alone fills the 8 bytes. A patch of 2 bytes at 7 would end at 9 and fails, at 6
    // it ends at exactly 8.
    FixedBufferStream full(8);
    EXPECT_EQ(GetBytes(full), "Kovra   ");
    EXPECT_FALSE(full.Write("a", 1));
    EXPECT_FALSE(full.WriteAt("ab", 2, 7));
    EXPECT_TRUE(full.WriteAt("ab", 2, 6));
    EXPECT_EQ(GetBytes(full), "Kovra ab");

    // The header doesn't fit into 7 bytes and is left out, so all 7 are free. Reset(true) asks for
    // it and fails.
    FixedBufferStream small(7);
    EXPECT_EQ(small.GetFreeSize(), 7u);
    EXPECT_TRUE(small.Write("abcde", 5));
    char text[8] = {};
    EXPECT_EQ(small.Read(text, 3), 3u);
    EXPECT_EQ(small.Read(text, 8), 2u);
    // The second read puts "de" over "ab" and leaves the "c" of the first.
    EXPECT_STREQ(text, "dec");
    EXPECT_FALSE(small.Reset(true));
}

TEST(BufferStreams, ChunksGoInAndOut)
{
    GrowableBufferStream buffer(1024);
    EXPECT_TRUE(buffer.Reset(true));
    EXPECT_EQ(buffer.GetFreeSize(), 1016u);
    SinkWriteStream sink(&buffer);
    // 1000 chunks of 16 + 4 bytes make 20000, so the buffer has to grow beyond its 1024.
    for (u32 i = 0; i < 1000; ++i)
    {
        BeginChunk(sink, ChunkCode("inpt"), 0, i);
        WriteStreamU32(sink, i * i);
        EndChunk(sink);
    }
    EXPECT_FALSE(sink.HasFailed());
    EXPECT_TRUE(buffer.Finish());
    // The first chunk starts at 8 and its size field at 12. The size is known only at EndChunk, so
    // this also checks the patch through the sink.
    EXPECT_EQ(GetBytes(buffer)[12], 20);

    static u32 sum;
    sum = 0;
    SetStateChunkReader(ChunkCode("inpt"), nullptr); // the program's own
    SetStateChunkReader(ChunkCode("inpt"),
                        [](const ChunkHeader &header, Stream &stream)
                        {
                            sum += ReadStreamU32(stream) == header.mFourth * header.mFourth;
                            return true;
                        });
    BufferReadStream source(buffer);
    EXPECT_TRUE(CheckStreamHeader(source));
    while (DispatchStateChunk(source))
    {
    }
    SetStateChunkReader(ChunkCode("inpt"), nullptr);
    EXPECT_EQ(sum, 1000u);
}

TEST(BufferStreams, FullSinkFailsTheWriter)
{
    // File header and chunk header take 8 + 16 = 24 bytes, so the chunk's first word is what
    // fails.
    FixedBufferStream buffer(24);
    SinkWriteStream sink(&buffer);
    BeginChunk(sink, ChunkCode("inpt"), 0, 0);
    EXPECT_FALSE(sink.HasFailed());
    WriteStreamU32(sink, 1);
    EXPECT_TRUE(sink.HasFailed());

    SinkWriteStream nowhere(nullptr);
    WriteStreamU32(nowhere, 1);
    EXPECT_TRUE(nowhere.HasFailed());
}

TEST(BufferStreams, PackedOnesReadAsTheyWereWritten)
{
    std::minstd_rand random(1);
    std::string text;
    while (text.size() < 100000)
    {
        text += std::to_string(random() % 1000) + (random() % 50 ? "," : std::string(300, '.'));
    }
    for (const BlockBufferStream::Packing packing : {BlockBufferStream::Packing::Zlib, BlockBufferStream::Packing::Cmp})
    {
        BlockBufferStream buffer(packing);
        // One buffer takes all sizes in turn, so Reset has to drop the previous contents.
        for (const u32 size : {40000u, 5u, 0u, static_cast<u32>(text.size())})
        {
            EXPECT_TRUE(buffer.Reset(true));
            EXPECT_TRUE(buffer.Write(text.data(), size));
            // Finish adds 16 zero bytes, which are read back like data.
            std::string expected = "Kovra   " + text.substr(0, size) + std::string(16, '\0');
            if (size > 100)
            {
                EXPECT_FALSE(buffer.WriteAt("patch", 5, 3));
                EXPECT_TRUE(buffer.WriteAt("patch", 5, size - 5000));
                // 8 + size bytes are written so far, and this patch would end at size + 9.
                EXPECT_FALSE(buffer.WriteAt("patch", 5, size + 4));
                expected.replace(size - 5000, 5, "patch");
            }
            EXPECT_TRUE(buffer.Finish());
            EXPECT_FALSE(buffer.Write("more", 4));
            // For 40000 bytes the packed size must be below 26666. For 5 and 0 bytes the bounds
            // are 3 and 0, and it must not be below them.
            EXPECT_EQ(buffer.GetPackedSize() < size * 2 / 3, size > 100);
            for (u32 run = 0; run < 2; ++run)
            {
                buffer.Rewind();
                std::string read(expected.size() + 10, ' ');
                EXPECT_EQ(buffer.Read(read.data(), 3), 3u);
                EXPECT_EQ(buffer.Read(read.data() + 3, static_cast<u32>(read.size())), expected.size() - 3);
                EXPECT_EQ(read.compare(0, expected.size(), expected), 0);
            }
            buffer.Rewind();
            EXPECT_EQ(buffer.Skip(1000000), expected.size());
        }
    }
}
}
