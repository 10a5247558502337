/*
 * Keeps bytes in one heap block with two positions: mReadSize stays within mWrittenSize, and that
 * within mCapacity. Write appends through Reserve, which asks the virtual MakeRoom for space; a
 * fixed buffer refuses there, a growable one moves to a larger block. SinkWriteStream turns the
 * buffer's success or failure into byte counts.
 */
#include "resources/chunks/buffer_streams.h"

#include "core/memory/aligned.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static constexpr char kMagic[] = "Kovra   ";
static constexpr u32 kMagicSize = 8;

FixedBufferStream::FixedBufferStream(u32 capacity) : mData(static_cast<u8 *>(AllocHeap(capacity)))
{
    mCapacity = mData ? capacity : 0;
    Reset(mCapacity >= kMagicSize);
}

FixedBufferStream::~FixedBufferStream()
{
    FreeHeap(mData);
}

bool FixedBufferStream::Write(const void *source, u32 size)
{
    u8 *destination = Reserve(size);
    if (destination && size > 0)
    {
        std::memcpy(destination, source, size);
    }
    return destination != nullptr;
}

bool FixedBufferStream::WriteAt(const void *source, u32 size, u32 position)
{
    // The position is checked first, so the subtraction can't wrap: with 20 bytes written,
    // position 16 allows at most 4.
    if (size == 0 || position > mWrittenSize || size > mWrittenSize - position)
    {
        return false;
    }
    std::memcpy(mData + position, source, size);
    return true;
}

u32 FixedBufferStream::Read(void *destination, u32 size)
{
    // Taken before Skip moves mReadSize past these bytes.
    const u8 *source = mData + mReadSize;
    size = Skip(size);
    if (size > 0)
    {
        std::memcpy(destination, source, size);
    }
    return size;
}

u32 FixedBufferStream::Skip(u32 size)
{
    size = std::min(size, mWrittenSize - mReadSize);
    mReadSize += size;
    return size;
}

bool FixedBufferStream::Reset(bool withMagic)
{
    mWrittenSize = 0;
    mReadSize = 0;
    return !withMagic || Write(kMagic, kMagicSize);
}

bool FixedBufferStream::Finish()
{
    const u8 zeros[16] = {};
    return Write(zeros, sizeof(zeros));
}

u8 *FixedBufferStream::Reserve(u32 size)
{
    // Without the first test the sum could wrap to a small number, which MakeRoom would accept.
    if (size > ~0u - mWrittenSize || !MakeRoom(mWrittenSize + size))
    {
        return nullptr;
    }
    mWrittenSize += size;
    return mData + mWrittenSize - size;
}

bool GrowableBufferStream::MakeRoom(u32 capacity)
{
    if (capacity <= mCapacity)
    {
        return true;
    }
    // 64 bits, because doubling 2^31 in 32 bits would give 0 and never end. For 100 bytes and a
    // least capacity of 64 the result is 128.
    u64 larger = 1;
    while (larger < capacity || larger < mLeastCapacity)
    {
        larger *= 2;
    }
    u8 *data = larger <= ~0u ? static_cast<u8 *>(AllocHeap(larger)) : nullptr;
    if (!data)
    {
        return false;
    }
    if (mWrittenSize > 0)
    {
        std::memcpy(data, mData, mWrittenSize);
    }
    // Pointers obtained from Reserve or GetData are invalid from here on.
    FreeHeap(mData);
    mData = data;
    mCapacity = static_cast<u32>(larger);
    return true;
}

u32 SinkWriteStream::Write(u32 size, const void *source)
{
    return mSink && mSink->Write(source, size) ? size : 0;
}

u32 SinkWriteStream::WriteAt(u32 size, const void *source, u32 position)
{
    return mSink && mSink->WriteAt(source, size, position) ? size : 0;
}
}
