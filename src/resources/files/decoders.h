#pragma once

// The two decoders behind data files. Private to this folder: other code reads data files through data_file.h or
// data_stream.h, and single blocks through compressed.h.

#include "resources/files/compressed.h"

#include <zlib.h>

namespace Kovra
{
/// The first bytes of a data file identify its format.
inline constexpr u32 kMagicSize = 8;
const char *GetMagic(DataFileMode mode);

/// Ignores letter case.
bool HasMagic(const void *data, DataFileMode mode);

/// Supplies compressed bytes to a decoder.
class CompressedSource
{
public:
    /// Returns the next bytes. Empty at the end and after an error.
    virtual Span<const u8> NextPiece() = 0;

protected:
    ~CompressedSource() = default;
};

/// Precedes the code words of our own coder. A byte's code has 1 to 11 bits. Codes are canonical: they are sorted by
/// length, codes of the same length are consecutive, and together they fill the code space.
struct CmpHeader
{
    static constexpr u32 kLongestCode = 11;

    u32 mCompressedSize; // of the code words
    u32 mSize;
    u32 mCounts[kLongestCode]; // codes of each length, from 1 bit on
    u8 mSymbols[256];          // the last symbol has the first code
};
static_assert(sizeof(CmpHeader) == 308);

/// Calls visit(symbol, length, code) for each code in turn. The code's first bit is its lowest, as in the stream.
/// Returns false if the counts don't fill the code space.
template <class Visit>
bool ForEachCode(const CmpHeader &header, Visit visit)
{
    u32 code = 0; // the last bit is the lowest one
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
    /// Returns false if the header is invalid.
    [[nodiscard]] bool Start(const CmpHeader &header, CompressedSource &source);

    /// Returns the number of bytes written: all, unless the data is damaged.
    u32 Read(u8 *destination, u32 size);

private:
    bool ReadSlowly(u8 &symbol);

    /// Decodes the next bits of the stream: one byte, and the following one as well if its code fits.
    struct Entry
    {
        u8 mSymbols[2];
        u8 mLength;      // total length of the codes
        u8 mFirstLength; // less than mLength if there are two
    };
    Entry mTable[1 << CmpHeader::kLongestCode];

    CompressedSource *mSource;
    const u8 *mNext;
    const u8 *mEnd;
    u64 mBits; // next bits of the stream, from the lowest on
    u32 mBitCount;
};

/// Precedes a zlib stream, whose window has at most 8 KB.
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

    /// Returns the number of bytes written: all, unless the data is damaged. The last ones are only returned if the
    /// stream ends there and its checksum is correct.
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
