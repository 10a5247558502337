#include "core/streams/buffered_stream.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
bool BufferedStream::FetchAll(u32 size, void *destination)
{
    mIsBroken = mIsBroken || Fetch(size, destination) != size;
    mFetched += mIsBroken ? 0 : size;
    return !mIsBroken;
}

/// Keeps what is unread.
bool BufferedStream::FillBuffer()
{
    const u32 unread = GetWindowLeft();
    if (unread > 0)
    {
        std::memmove(mBuffer.mData, mCursor, unread);
    }
    const u32 size = std::min(mBuffer.mCount - unread, GetSourceLeft());
    const bool isFilled = FetchAll(size, mBuffer.mData + unread);
    mCursor = mBuffer.mData;
    mWindowEnd = mBuffer.mData + (isFilled ? unread + size : 0);
    return isFilled;
}

u32 BufferedStream::ReadMore(u32 size, void *destination)
{
    if (size == 0 || size > GetBytesLeft())
    {
        return 0;
    }
    u8 *rest = static_cast<u8 *>(destination);
    const u32 buffered = GetWindowLeft();
    if (buffered > 0)
    {
        std::memcpy(rest, mCursor, buffered);
        mCursor += buffered;
        rest += buffered;
    }
    const u32 restSize = size - buffered;
    if (restSize >= mBuffer.mCount / 2)
    {
        return FetchAll(restSize, rest) ? size : 0;
    }
    if (!FillBuffer())
    {
        return 0;
    }
    std::memcpy(rest, mCursor, restSize);
    mCursor += restSize;
    return size;
}

u32 BufferedStream::SkipMore(u32 size)
{
    if (size == 0 || size > GetBytesLeft())
    {
        return 0;
    }
    const u32 restSize = size - GetWindowLeft();
    mCursor = mWindowEnd;
    mIsBroken = mIsBroken || !SkipSource(restSize);
    mFetched += mIsBroken ? 0 : restSize;
    return mIsBroken ? 0 : size;
}

bool BufferedStream::SkipSource(u32 size)
{
    while (size > 0)
    {
        const u32 piece = std::min(size, mBuffer.mCount);
        if (Fetch(piece, mBuffer.mData) != piece)
        {
            return false;
        }
        size -= piece;
    }
    return true;
}

u32 BufferedStream::PeekMore()
{
    u32 word = 0;
    if (GetBytesLeft() >= 4 && FillBuffer())
    {
        std::memcpy(&word, mCursor, 4);
    }
    return word;
}
}
