/*
 * Collects written bytes in a circular window of two blocks and compresses the oldest block when
 * space runs out, so that WriteAt can still change the newer bytes. Finish compresses the rest and
 * switches from writing to reading; Read then unpacks into the same window. Only Reset leads back
 * to writing, also after a failure. With zlib, one z_stream_s serves first as the compressor and
 * then as the decompressor, and mState tells which it is.
 */
#include "resources/chunks/block_buffer_stream.h"

#include "resources/files/compressed.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <zlib.h>

namespace Kovra
{
// Small values save memory at the cost of compression. The decompressor needs at least as many
// window bits as the compressor.
static constexpr int kZlibWindowBits = 10;
static constexpr int kZlibMemoryLevel = 4;

BlockBufferStream::BlockBufferStream(Packing packing) : mPacking(packing), mPacked(kBlockSize)
{
    Reset(true);
}

BlockBufferStream::~BlockBufferStream()
{
    EndZlib();
}

void BlockBufferStream::EndZlib()
{
    if (mZlib)
    {
        (mState == State::Finished ? inflateEnd : deflateEnd)(mZlib);
        delete mZlib;
        mZlib = nullptr;
    }
}

bool BlockBufferStream::Reset(bool withMagic)
{
    // Must come before the state is changed, because EndZlib chooses between inflateEnd and
    // deflateEnd by it.
    EndZlib();
    mState = State::Writing;
    mPacked.Reset(false);
    mPackedEnd = 0;
    mWrittenSize = 0;
    mReadSize = 0;
    mUnpacked = {};
    if (mPacking == Packing::Zlib)
    {
        mZlib = new (std::nothrow) z_stream_s{};
        if (!mZlib ||
            deflateInit2(
                mZlib, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kZlibWindowBits, kZlibMemoryLevel, Z_DEFAULT_STRATEGY) !=
                Z_OK)
        {
            mState = State::Failed;
        }
    }
    return mState == State::Writing && (!withMagic || Write("Kovra   ", 8));
}

bool BlockBufferStream::Write(const void *source, u32 size)
{
    const u8 *bytes = static_cast<const u8 *>(source);
    while (size > 0 && mState == State::Writing)
    {
        // Packs only when another byte needs the space, so the latest 16 KB always remain open to
        // WriteAt.
        if (mWrittenSize - mPackedEnd == kWindowSize && !Pack(kBlockSize, false))
        {
            break;
        }
        const u32 place = mWrittenSize % kWindowSize;
        // Stops at the end of the array and before the oldest unpacked byte. With 40960 bytes
        // written and 16384 packed, the place is 8192 and only 8192 bytes are free.
        const u32 piece = std::min({size, kWindowSize - place, kWindowSize - (mWrittenSize - mPackedEnd)});
        std::memcpy(mWindow + place, bytes, piece);
        bytes += piece;
        size -= piece;
        mWrittenSize += piece;
    }
    return size == 0 && mState == State::Writing;
}

bool BlockBufferStream::WriteAt(const void *source, u32 size, u32 position)
{
    // Comparing with the difference avoids an overflow of position + size. Bytes can be replaced
    // but not appended.
    if (mState != State::Writing || position < mPackedEnd || position > mWrittenSize || size > mWrittenSize - position)
    {
        return false;
    }
    for (u32 i = 0; i < size; ++i)
    {
        mWindow[(position + i) % kWindowSize] = static_cast<const u8 *>(source)[i];
    }
    return true;
}

/// Packs the oldest bytes of the window, which begin at one of its halves.
bool BlockBufferStream::Pack(u32 size, bool isLast)
{
    const Span<const u8> bytes(mWindow + mPackedEnd % kWindowSize, size);
    if (!(mPacking == Packing::Zlib ? PackZlib(bytes, isLast) : PackCmp(bytes)))
    {
        mState = State::Failed;
        return false;
    }
    mPackedEnd += size;
    return true;
}

bool BlockBufferStream::PackCmp(Span<const u8> bytes)
{
    // A byte's code has 11 bits at most. The block's header is short.
    u8 block[kBlockSize * 3 / 2 + 512];
    const u32 size = EncodeCmpMemory(bytes, block);
    return size > 0 && mPacked.Write(block, size);
}

bool BlockBufferStream::PackZlib(Span<const u8> bytes, bool isLast)
{
    u8 packed[4096];
    mZlib->next_in = const_cast<u8 *>(bytes.mData);
    mZlib->avail_in = bytes.mCount;
    do
    {
        mZlib->next_out = packed;
        mZlib->avail_out = sizeof(packed);
        // Z_BUF_ERROR only means that there was nothing left to do, so it isn't a failure. A full
        // output buffer means that more may be waiting.
        if (deflate(mZlib, isLast ? Z_FINISH : Z_NO_FLUSH) == Z_STREAM_ERROR ||
            !mPacked.Write(packed, sizeof(packed) - mZlib->avail_out))
        {
            return false;
        }
    } while (mZlib->avail_out == 0);
    return true;
}

bool BlockBufferStream::Finish()
{
    const u8 zeros[16] = {};
    if (!Write(zeros, sizeof(zeros)))
    {
        return false;
    }
    // Up to two blocks can be waiting, and they may wrap around the window's end. Packing a whole
    // block first leaves a contiguous rest: 20016 bytes become 16384 and 3632.
    if (mWrittenSize - mPackedEnd > kBlockSize && !Pack(kBlockSize, false))
    {
        return false;
    }
    if (!Pack(mWrittenSize - mPackedEnd, true))
    {
        return false;
    }
    if (mZlib)
    {
        deflateEnd(mZlib);
        *mZlib = {};
        mState = inflateInit2(mZlib, kZlibWindowBits) == Z_OK ? State::Finished : State::Failed;
    }
    else
    {
        mState = State::Finished;
    }
    Rewind();
    return mState == State::Finished;
}

void BlockBufferStream::Rewind()
{
    if (mState != State::Finished)
    {
        return;
    }
    mReadSize = 0;
    mNextBlock = 0;
    mUnpacked = {};
    if (mZlib)
    {
        inflateReset(mZlib);
        // Reading has moved the input pointer, so it is set back to the start of the packed data.
        mZlib->next_in = const_cast<u8 *>(mPacked.GetData().mData);
        mZlib->avail_in = mPacked.GetWrittenSize();
    }
}

/// Leaves mUnpacked empty if there is no more.
void BlockBufferStream::UnpackNext()
{
    mUnpacked = {};
    if (mZlib)
    {
        // All written bytes are packed by now, so the window is free to hold the output.
        mZlib->next_out = mWindow;
        mZlib->avail_out = kWindowSize;
        inflate(mZlib, Z_NO_FLUSH);
        mUnpacked = {mWindow, kWindowSize - mZlib->avail_out};
        return;
    }
    const Span<const u8> packed = mPacked.GetData();
    const Span<const u8> rest(packed.mData + mNextBlock, packed.mCount - mNextBlock);
    mNextBlock += GetCmpBlockSize(rest).mBlock;
    mUnpacked = {mWindow, DecodeCmpMemory(rest, mWindow)};
}

u32 BlockBufferStream::Read(void *destination, u32 size)
{
    u8 *bytes = static_cast<u8 *>(destination);
    u32 count = 0;
    while (count < size && mState == State::Finished)
    {
        if (mUnpacked.IsEmpty())
        {
            UnpackNext();
        }
        const u32 piece = std::min(size - count, mUnpacked.mCount);
        if (piece == 0)
        {
            break;
        }
        if (bytes)
        {
            std::memcpy(bytes + count, mUnpacked.mData, piece);
        }
        mUnpacked = {mUnpacked.mData + piece, mUnpacked.mCount - piece};
        count += piece;
    }
    mReadSize += count;
    return count;
}

u32 BlockBufferStream::Skip(u32 size)
{
    // Skipped bytes still have to be unpacked to reach those after them.
    return Read(nullptr, size);
}
}
