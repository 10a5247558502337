#include "resources/files/decoders.h"

#include <cstring>

#include <strings.h>

namespace Kovra
{
const char *GetMagic(DataFileMode mode)
{
    constexpr const char *kMagics[] = {"Kovra   ", "KovraCmp", "KovraZlb"};
    return kMagics[static_cast<u32>(mode)];
}

bool HasMagic(const void *data, DataFileMode mode)
{
    return strncasecmp(static_cast<const char *>(data), GetMagic(mode), kMagicSize) == 0;
}

constexpr u32 kTableSize = 1 << CmpHeader::kLongestCode;

bool CmpDecoder::Start(const CmpHeader &header, CompressedSource &source)
{
    mSource = &source;
    mNext = mEnd = nullptr;
    mBits = 0;
    mBitCount = 0;
    // A code has at least one bit.
    if (header.mSize > static_cast<u64>(header.mCompressedSize) * 8 ||
        !ForEachCode(header,
                     [this](u8 symbol, u32 length, u32 code)
                     {
                         for (u32 index = code; index < kTableSize; index += 1 << length)
                         {
                             mTable[index] = {{symbol, 0}, static_cast<u8>(length), static_cast<u8>(length)};
                         }
                     }))
    {
        return false;
    }
    for (u32 index = kTableSize; index-- > 0;)
    {
        Entry &entry = mTable[index];
        const Entry next = mTable[index >> entry.mFirstLength];
        if (entry.mFirstLength + next.mFirstLength <= static_cast<i32>(CmpHeader::kLongestCode))
        {
            entry.mSymbols[1] = next.mSymbols[0];
            entry.mLength = entry.mFirstLength + next.mFirstLength;
        }
    }
    return true;
}

/// One code where the piece of compressed bytes ends.
bool CmpDecoder::ReadSlowly(u8 &symbol)
{
    while (mBitCount < CmpHeader::kLongestCode)
    {
        if (mNext == mEnd)
        {
            const Span<const u8> piece = mSource->NextPiece();
            if (piece.IsEmpty())
            {
                break;
            }
            mNext = piece.begin();
            mEnd = piece.end();
        }
        mBits |= static_cast<u64>(*mNext++) << mBitCount;
        mBitCount += 8;
    }
    const Entry entry = mTable[mBits % kTableSize];
    if (entry.mFirstLength > mBitCount)
    {
        return false;
    }
    mBits >>= entry.mFirstLength;
    mBitCount -= entry.mFirstLength;
    symbol = entry.mSymbols[0];
    return true;
}

u32 CmpDecoder::Read(u8 *destination, u32 size)
{
    constexpr u32 kLooksAtOnce = 5; // 55 bits
    u32 done = 0;
    while (done < size)
    {
        u64 bits = mBits;
        u32 bitCount = mBitCount;
        while (size - done >= kLooksAtOnce * 2 && mEnd - mNext >= 8)
        {
            // Fills up to 56 bits or more. Bits above the count come again with the next word, the same ones.
            u64 word;
            std::memcpy(&word, mNext, 8);
            bits |= word << bitCount;
            mNext += (63 - bitCount) / 8;
            bitCount |= 56;
            for (u32 look = 0; look < kLooksAtOnce; ++look)
            {
                const Entry entry = mTable[bits % kTableSize];
                bits >>= entry.mLength;
                bitCount -= entry.mLength;
                std::memcpy(destination + done, entry.mSymbols, 2);
                done += 1 + (entry.mLength != entry.mFirstLength);
            }
        }
        mBits = bits & ((1ull << bitCount) - 1);
        mBitCount = bitCount;
        if (done < size && !ReadSlowly(destination[done++]))
        {
            return done - 1;
        }
    }
    return done;
}

bool ZlbDecoder::Start(const ZlbHeader &header, CompressedSource &source)
{
    End();
    mSource = &source;
    mSizeLeft = header.mSize;
    mEnded = false;
    mStream = {};
    // Deflate makes at most 258 bytes of 2 bits.
    mStarted = header.mSize <= static_cast<u64>(header.mCompressedSize) * 1032 &&
               inflateInit2(&mStream, ZlbHeader::kWindowBits) == Z_OK;
    return mStarted;
}

u32 ZlbDecoder::Read(u8 *destination, u32 size)
{
    if (!mStarted || size > mSizeLeft)
    {
        return 0;
    }
    const bool isLast = size == mSizeLeft;
    mStream.next_out = destination;
    mStream.avail_out = size;
    while (!mEnded && (mStream.avail_out > 0 || isLast))
    {
        if (mStream.avail_in == 0)
        {
            const Span<const u8> piece = mSource->NextPiece();
            mStream.next_in = const_cast<u8 *>(piece.mData);
            mStream.avail_in = piece.mCount;
        }
        const i32 result = mStream.avail_in > 0 ? inflate(&mStream, Z_NO_FLUSH) : Z_BUF_ERROR;
        mEnded = result == Z_STREAM_END;
        if (result != Z_OK && !mEnded)
        {
            break;
        }
    }
    const u32 done = size - mStream.avail_out;
    mSizeLeft -= done;
    return mSizeLeft == 0 && !mEnded ? 0 : done;
}

void ZlbDecoder::End()
{
    if (mStarted)
    {
        inflateEnd(&mStream);
        mStarted = false;
    }
}
}
