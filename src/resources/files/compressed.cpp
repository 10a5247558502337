#include "resources/files/compressed.h"

#include "core/memory/aligned.h"
#include "platform/files/files.h"
#include "resources/files/decoders.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kByteValues = 256;

class MemorySource final : public CompressedSource
{
public:
    explicit MemorySource(Span<const u8> data) : mData(data) {}

    Span<const u8> NextPiece() override
    {
        const Span<const u8> piece = mData;
        mData = {};
        return piece;
    }

private:
    Span<const u8> mData;
};

struct ByteCount
{
    u32 mCount;
    u8 mValue;
};

/// Bytes that are to have a code, the rarest first.
struct UsedBytes
{
    ByteCount mBytes[kByteValues];
    u32 mCount = 0;
};
}

static UsedBytes CountBytes(Span<const u8> content)
{
    u32 counts[kByteValues] = {};
    for (const u8 value : content)
    {
        ++counts[value];
    }
    UsedBytes used;
    for (u32 value = 0; value < kByteValues; ++value)
    {
        if (counts[value] > 0)
        {
            used.mBytes[used.mCount++] = {counts[value], static_cast<u8>(value)};
        }
    }
    // The code space is full with two codes or more.
    for (u32 value = 0; used.mCount < 2; ++value)
    {
        if (counts[value] == 0)
        {
            used.mBytes[used.mCount++] = {0, static_cast<u8>(value)};
        }
    }
    std::stable_sort(used.mBytes,
                     used.mBytes + used.mCount,
                     [](const ByteCount &a, const ByteCount &b) { return a.mCount < b.mCount; });
    return used;
}

/// Huffman's lengths for the bytes of `used`. Returns the longest one.
static u32 FindCodeLengths(const UsedBytes &used, u8 (&lengths)[kByteValues])
{
    // Leaves, then the nodes over them, each with its parent. Both come in the order of their counts, so the two rarest
    // always stand at the front of one or the other.
    u32 counts[kByteValues * 2];
    u32 parents[kByteValues * 2];
    for (u32 leaf = 0; leaf < used.mCount; ++leaf)
    {
        counts[leaf] = used.mBytes[leaf].mCount;
    }
    u32 nextLeaf = 0;
    u32 nextNode = used.mCount;
    const u32 root = used.mCount * 2 - 2;
    for (u32 node = used.mCount; node <= root; ++node)
    {
        counts[node] = 0;
        for (u32 child = 0; child < 2; ++child)
        {
            const bool isLeaf = nextLeaf < used.mCount && (nextNode == node || counts[nextLeaf] <= counts[nextNode]);
            const u32 rarest = isLeaf ? nextLeaf++ : nextNode++;
            counts[node] += counts[rarest];
            parents[rarest] = node;
        }
    }
    u32 depths[kByteValues * 2];
    depths[root] = 0;
    for (u32 node = root; node-- > 0;)
    {
        depths[node] = depths[parents[node]] + 1;
    }
    std::copy(depths, depths + used.mCount, lengths);
    return *std::max_element(depths, depths + used.mCount);
}

/// The header for the content, but for the size of the code words.
static CmpHeader MakeCmpHeader(Span<const u8> content)
{
    UsedBytes used = CountBytes(content);
    u8 lengths[kByteValues];
    while (FindCodeLengths(used, lengths) > CmpHeader::kLongestCode)
    {
        // Brings the counts closer together, which makes the longest codes shorter.
        for (u32 index = 0; index < used.mCount; ++index)
        {
            used.mBytes[index].mCount = used.mBytes[index].mCount / 2 + 1;
        }
    }
    CmpHeader header = {};
    header.mSize = content.mCount;
    bool isUsed[kByteValues] = {};
    // The most frequent byte has the shortest code and stands last.
    u32 place = kByteValues - used.mCount;
    for (u32 index = 0; index < used.mCount; ++index)
    {
        const u8 value = used.mBytes[index].mValue;
        ++header.mCounts[lengths[index] - 1];
        header.mSymbols[place++] = value;
        isUsed[value] = true;
    }
    place = 0;
    for (u32 value = 0; value < kByteValues; ++value)
    {
        if (!isUsed[value])
        {
            header.mSymbols[place++] = static_cast<u8>(value);
        }
    }
    return header;
}

u32 EncodeCmpMemory(Span<const u8> content, Span<u8> block)
{
    struct Code
    {
        u32 mBits;
        u32 mLength;
    };
    Code codes[kByteValues] = {};
    CmpHeader header = MakeCmpHeader(content);
    ForEachCode(header, [&](u8 symbol, u32 length, u32 code) { codes[symbol] = {code, length}; });

    u64 totalBits = 0;
    for (const u8 value : content)
    {
        totalBits += codes[value].mLength;
    }
    const u64 wordBytes = (totalBits + 31) / 32 * 4;
    if (content.IsEmpty() || sizeof(header) + wordBytes > block.mCount)
    {
        return 0;
    }
    header.mCompressedSize = static_cast<u32>(wordBytes);
    std::memcpy(block.mData, &header, sizeof(header));

    u8 *next = block.mData + sizeof(header);
    u64 bits = 0;
    u32 bitCount = 0;
    for (const u8 value : content)
    {
        bits |= static_cast<u64>(codes[value].mBits) << bitCount;
        bitCount += codes[value].mLength;
        if (bitCount >= 32)
        {
            std::memcpy(next, &bits, 4);
            next += 4;
            bits >>= 32;
            bitCount -= 32;
        }
    }
    if (bitCount > 0)
    {
        std::memcpy(next, &bits, 4);
    }
    return static_cast<u32>(sizeof(header) + wordBytes);
}

CmpBlockSize GetCmpBlockSize(Span<const u8> block)
{
    CmpHeader header;
    if (block.mCount < sizeof(header))
    {
        return {};
    }
    std::memcpy(&header, block.mData, sizeof(header));
    if (header.mCompressedSize > block.mCount - sizeof(header))
    {
        return {};
    }
    return {static_cast<u32>(sizeof(header)) + header.mCompressedSize, header.mSize};
}

u32 DecodeCmpMemory(Span<const u8> block, Span<u8> content)
{
    const CmpBlockSize size = GetCmpBlockSize(block);
    if (size.mContent == 0 || size.mContent > content.mCount)
    {
        return 0;
    }
    CmpHeader header;
    std::memcpy(&header, block.mData, sizeof(header));
    MemorySource source({block.mData + sizeof(header), header.mCompressedSize});
    CmpDecoder decoder;
    const bool isWhole = decoder.Start(header, source) && decoder.Read(content.mData, header.mSize) == header.mSize;
    return isWhole ? header.mSize : 0;
}

/// The zlib stream of the content. 0 when it doesn't fit.
static u32 EncodeZlib(Span<const u8> content, Span<u8> packed)
{
    z_stream stream = {};
    if (deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, ZlbHeader::kWindowBits, 9, Z_DEFAULT_STRATEGY) != Z_OK)
    {
        return 0;
    }
    stream.next_in = const_cast<u8 *>(content.mData);
    stream.avail_in = content.mCount;
    stream.next_out = packed.mData;
    stream.avail_out = packed.mCount;
    const bool isWhole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    deflateEnd(&stream);
    return isWhole ? packed.mCount - stream.avail_out : 0;
}

/// Writes everything after the magic number. Returns 0 if it doesn't fit.
static u32 EncodeContent(Span<const u8> content, DataFileMode mode, Span<u8> packed)
{
    if (mode == DataFileMode::Cmp)
    {
        return EncodeCmpMemory(content, packed);
    }
    ZlbHeader header = {};
    header.mSize = content.mCount;
    header.mCompressedSize =
        EncodeZlib(content, {packed.mData + sizeof(header), packed.mCount - static_cast<u32>(sizeof(header))});
    std::memcpy(packed.mData, &header, sizeof(header));
    return header.mCompressedSize == 0 ? 0 : static_cast<u32>(sizeof(header)) + header.mCompressedSize;
}

bool WriteDataFile(const char *path, Span<const u8> content, DataFileMode mode)
{
    if (content.mCount < kMagicSize || !HasMagic(content.mData, DataFileMode::Plain))
    {
        return false;
    }
    if (mode == DataFileMode::Plain)
    {
        return WriteWholeFile(path, content.mData, content.mCount);
    }
    // Content that can't be packed grows: by an eighth at most with the own coder, whose codes may be unlucky.
    const u64 capacity = kMagicSize + 1024 + content.mCount + static_cast<u64>(content.mCount) / 8;
    u8 *file = capacity <= ~0u ? static_cast<u8 *>(AllocHeap(capacity)) : nullptr;
    if (!file)
    {
        return false;
    }
    std::memcpy(file, GetMagic(mode), kMagicSize);
    const u32 size = EncodeContent(content, mode, {file + kMagicSize, static_cast<u32>(capacity) - kMagicSize});
    const bool written = size > 0 && WriteWholeFile(path, file, kMagicSize + size);
    FreeHeap(file);
    return written;
}
}
