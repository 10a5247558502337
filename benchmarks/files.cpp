/*
 * Compares reading a 24 MB data file through the program's own streams with zlib inflating the
 * same content from memory, then times enciphering a block of memory. Each case writes the
 * generated level to one temporary path in its mode, then alternates between its read function and
 * PackedLevel::Inflate, keeping the best time of each. Both sides write to the same result buffer,
 * which has its full size from the start because none of the readers enlarges it.
 */
#include "bench.h"

#include "core/cipher/block_cipher.h"
#include "core/streams/stream.h"
#include "resources/files/compressed.h"
#include "resources/files/data_stream.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <random>
#include <vector>

#include <unistd.h>
#include <zlib.h>

namespace Kovra
{
namespace
{
// 25,165,824 bytes. ReadWords depends on this being a multiple of 4, or its last read would run
// past the buffer.
constexpr u32 kSize = 24 << 20;
constexpr u32 kRuns = 15;
constexpr char kPath[] = "/tmp/kovra_bench_file";

/// Much like a level: records whose fields differ little from one to the next, small numbers, some noise.
std::vector<u8> MakeLevel()
{
    // The fixed seed gives the same content, and so the same packing work, in each run of the
    // benchmark.
    std::mt19937 random(1);
    std::vector<u8> content(kSize);
    std::memcpy(content.data(), "Kovra   ", 8);
    f32 position = 0;
    // The first 8 bytes hold the text, so 786,431 whole records fit and the last 24 bytes of the
    // file stay zero.
    for (u32 offset = 8; offset + 32 <= kSize; offset += 32)
    {
        position += static_cast<f32>(random() % 100) * 0.01f;
        const f32 values[3] = {position, static_cast<f32>(random() % 16), 1.0f};
        // The record number wraps to 0 after 65,535. Floats and indices take 12 bytes each, the
        // noise byte lands at 24, and the remaining 7 bytes of a record stay zero.
        const u16 indices[6] = {static_cast<u16>(offset / 32), static_cast<u16>(random() % 300), 7, 0, 1, 2};
        std::memcpy(&content[offset], values, sizeof(values));
        std::memcpy(&content[offset + 12], indices, sizeof(indices));
        content[offset + 24] = static_cast<u8>(random());
    }
    return content;
}

void ReadWhole(std::vector<u8> &result)
{
    Stream *stream = OpenDataStream(kPath);
    stream->Read(kSize, result.data());
    CloseDataStream(stream);
}

void ReadWords(std::vector<u8> &result)
{
    Stream *stream = OpenDataStream(kPath);
    for (u32 offset = 0; offset < kSize; offset += 4)
    {
        // Makes 6,291,456 calls for the whole file, so the cost of a call to the stream dominates
        // here, where ReadWhole pays it once.
        stream->Read(4, &result[offset]);
    }
    CloseDataStream(stream);
}

/// The data for zlib itself: everything in memory, for a single call.
class PackedLevel
{
public:
    // The buffer starts at the size from compressBound and is cut down to what deflate really
    // wrote, so that Inflate can pass its size as the input length.
    explicit PackedLevel(const std::vector<u8> &content) : mPacked(compressBound(kSize))
    {
        z_stream stream = {};
        // 13 window bits mean a window of 8 KB with a zlib header. Inflate has to allow at least
        // as many, and passes the same number.
        deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, 13, 9, Z_DEFAULT_STRATEGY);
        stream.next_in = const_cast<u8 *>(content.data());
        stream.avail_in = kSize;
        stream.next_out = mPacked.data();
        stream.avail_out = static_cast<u32>(mPacked.size());
        deflate(&stream, Z_FINISH);
        mPacked.resize(stream.total_out);
        deflateEnd(&stream);
    }

    void Inflate(std::vector<u8> &result)
    {
        z_stream stream = {};
        inflateInit2(&stream, 13);
        stream.next_in = mPacked.data();
        stream.avail_in = static_cast<u32>(mPacked.size());
        stream.next_out = result.data();
        stream.avail_out = kSize;
        // Z_FINISH suits a single call: all the input is there and result has room for the whole
        // content.
        inflate(&stream, Z_FINISH);
        inflateEnd(&stream);
    }

private:
    std::vector<u8> mPacked;
};
}

void Bench_files()
{
    const std::vector<u8> content = MakeLevel();
    std::vector<u8> result(kSize);
    PackedLevel packed(content);
    struct
    {
        const char *mName;
        DataFileMode mMode;
        void (*mRead)(std::vector<u8> &result);
        f64 mTarget; // of zlib's own time
    } const kCases[] = {
        {"a KovraZlb file whole, beside inflate", DataFileMode::Zlb, ReadWhole, 1.1},
        {"a KovraZlb file by words, beside inflate", DataFileMode::Zlb, ReadWords, 1.3},
        {"a KovraCmp file whole, beside inflate", DataFileMode::Cmp, ReadWhole, 1.1},
        {"a plain file whole, beside inflate", DataFileMode::Plain, ReadWhole, 0.1},
        {"a plain file by words, beside inflate", DataFileMode::Plain, ReadWords, 0.2},
    };
    for (const auto &entry : kCases)
    {
        // The path is the same for all cases, so each one replaces the file of the case before.
        if (!WriteDataFile(kPath, {content.data(), kSize}, entry.mMode))
        {
            std::printf("%s can't be written\n", kPath);
            return;
        }
        // In turn, so that other work on the machine slows both.
        f64 ours = 1e30;
        f64 theirs = 1e30;
        for (u32 run = 0; run < kRuns; ++run)
        {
            ours = std::min(ours, MeasureSeconds(1, [&] { entry.mRead(result); }));
            theirs = std::min(theirs, MeasureSeconds(1, [&] { packed.Inflate(result); }));
        }
        ReportBenchmark(entry.mName, ours, theirs, entry.mTarget);
    }
    unlink(kPath);

    const CipherKey key = {{1, 2, 3, 4}};
    const u32 checkpoint = 3 << 20;
    // Enciphers the first 3 MB of result in place. Each run works on the output of the one before,
    // which is fine because the contents are no longer needed.
    ReportBenchmark("encipher a checkpoint of 3 MB",
                    MeasureSeconds(kRuns, [&] { EncipherBlocks(result.data(), checkpoint, key); }),
                    0,
                    0.02);
}
}
