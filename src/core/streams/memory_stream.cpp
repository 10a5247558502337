#include "core/streams/memory_stream.h"

#include "core/memory/aligned.h"

#include <cstring>

namespace Kovra
{
MemoryStream::MemoryStream(const void *data, u32 size) : mData(static_cast<const u8 *>(data)), mReadOnly(true)
{
    mCursor = mData;
    mWindowEnd = mData + size;
}

MemoryStream::~MemoryStream()
{
    FreeHeap(mOwned);
}

u32 MemoryStream::Write(u32 size, const void *source)
{
    const u32 position = GetPosition();
    if (WriteAt(size, source, position) != size)
    {
        return 0;
    }
    mCursor = mData + position + size;
    return size;
}

u32 MemoryStream::WriteAt(u32 size, const void *source, u32 position)
{
    if (mReadOnly || size == 0 || position > GetData().mCount || size > ~0u - position || !ReserveMore(position + size))
    {
        return 0;
    }
    std::memcpy(mOwned + position, source, size);
    if (position + size > GetData().mCount)
    {
        mWindowEnd = mData + position + size;
    }
    return size;
}

bool MemoryStream::SetPosition(u32 position)
{
    if (position > GetData().mCount)
    {
        return false;
    }
    mCursor = mData + position;
    return true;
}

bool MemoryStream::ReserveMore(u32 end)
{
    if (end <= mCapacity)
    {
        return true;
    }
    u64 capacity = mCapacity ? mCapacity : 256;
    while (capacity < end)
    {
        capacity *= 2;
    }
    u8 *grown = capacity <= ~0u ? static_cast<u8 *>(AllocHeap(capacity)) : nullptr;
    if (!grown)
    {
        return false;
    }
    const u32 position = GetPosition();
    const u32 size = GetData().mCount;
    if (size > 0)
    {
        std::memcpy(grown, mOwned, size);
    }
    FreeHeap(mOwned);
    mOwned = grown;
    mData = grown;
    mCursor = grown + position;
    mWindowEnd = grown + size;
    mCapacity = static_cast<u32>(capacity);
    return true;
}

void MemoryStream::Clear()
{
    mCursor = mData;
    mWindowEnd = mReadOnly ? mWindowEnd : mData;
    mChunk = {};
    mFailure = nullptr;
}

u32 CountingStream::Write(u32 size, const void *)
{
    mCount += size;
    return size;
}

MemoryStream &GetScratchStream()
{
    static MemoryStream stream;
    stream.Clear();
    return stream;
}
}
