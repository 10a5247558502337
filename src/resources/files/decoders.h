#pragma once

// The two decoders behind data files. Private to this folder: others read data files through data_file.h or
// data_stream.h, and single blocks through compressed.h.

#include "resources/files/compressed.h"

#include <zlib.h>

namespace Kovra
{
/// A data file's first bytes tell how it is stored.
inline constexpr u32 kMagicSize = 8;
const char *GetMagic(DataFileMode mode);

/// Letter case doesn't count.
bool HasMagic(const void *data, DataFileMode mode);

/// Gives a decoder its compressed bytes.
class CompressedSource
{
public:
    /// The next ones; none at the end and after a failure.
    virtual Span<const u8> NextPiece() = 0;

protected:
    ~CompressedSource() = default;
};

/// Stands in front of the code words of the program's own coder. A byte's code has 1 to 11 bits; codes are canonical:
/// the shortest come first, those of one length follow each other, and together they fill the code space.
struct CmpHeader
{
    static constexpr u32 kLongestCode = 11;

    u32 mCompressedSize; // of the code words
    u32 mSize;
    u32 mCounts[kLongestCode]; // codes of each length, from 1 bit on
    u8 mSymbols[256];          // the last one has the first code
};
static_assert(sizeof(CmpHeader) == 308);

/// Calls visit(symbol, length, code) for each code in turn. The code's first bit is its lowest, as in the stream.
/// False when the counts don't fill the code space.
template <class Visit>
bool ForEachCode(const CmpHeader &header, Visit visit)
{
    u32 code = 0; // its last bit is the lowest
    u32 index = 0;
    for (u32 length = 1; length <= CmpHeader::kLongestCode; ++length)
    {
        code <<= 1;
        for (u32 left = header.mCounts[length - 1]; left > 0; --left, ++index, ++code)
        {
            if (index == 256 || code >> length != 0)
            {
                return false;
            }
            u32 reversed = 0;
            for (u32 bit = 0; bit < length; ++bit)
            {
                reversed |= (code >> bit & 1) << (length - 1 - bit);
            }
            visit(header.mSymbols[255 - index], length, reversed);
        }
    }
    return code == 1 << CmpHeader::kLongestCode;
}

class CmpDecoder
{
public:
    /// False for a header that can't be right.
    [[nodiscard]] bool Start(const CmpHeader &header, CompressedSource &source);

    /// The number of bytes produced: all, unless the data is damaged.
    u32 Read(u8 *destination, u32 size);

private:
    bool ReadSlowly(u8 &symbol);

    /// What the stream's next bits say: one byte, and the following one as well if its code is among them.
    struct Entry
    {
        u8 mSymbols[2];
        u8 mLength;      // of all codes in it
        u8 mFirstLength; // less than mLength when there are two
    };
    Entry mTable[1 << CmpHeader::kLongestCode];

    CompressedSource *mSource;
    const u8 *mNext;
    const u8 *mEnd;
    u64 mBits; // the stream's next ones, from the lowest on
    u32 mBitCount;
};

/// Stands in front of a zlib stream, which has a window of at most 8 KB.
struct ZlbHeader
{
    static constexpr i32 kWindowBits = 13;

    u32 mUnused;
    u32 mCompressedSize;
    u32 mSize;
};

class ZlbDecoder
{
public:
    [[nodiscard]] bool Start(const ZlbHeader &header, CompressedSource &source);

    /// The number of bytes produced: all, unless the data is damaged. The last ones come only when the stream ends
    /// there and its checksum is right.
    u32 Read(u8 *destination, u32 size);

    void End();

private:
    CompressedSource *mSource;
    u32 mSizeLeft;
    bool mEnded;
    bool mStarted = false;
    z_stream mStream;
};
}
