/*
 * Packs values into bytes from the highest bit down and reads them back the same way. PackBits and
 * ReadBits do the work for the other calls, and their failure flags stay set, so one check at the
 * end covers a whole sequence.
 */
#include "core/streams/bit_stream.h"

#include "core/memory/aligned.h"

namespace Kovra
{
BitWriter::BitWriter(Span<u8> buffer) : mData(buffer.mData), mCapacity(buffer.mCount)
{
    ResetBitWriter();
}

BitWriter::~BitWriter()
{
    if (mIsOwned)
    {
        FreeHeap(mData);
    }
}

bool BitWriter::AllocBitStreamBuffer(u32 capacity)
{
    // Allocated before the old buffer is freed, so the writer stays usable if this fails.
    auto *data = static_cast<u8 *>(AllocHeap(capacity));
    if (!data)
    {
        return false;
    }
    if (mIsOwned)
    {
        FreeHeap(mData);
    }
    mData = data;
    mCapacity = capacity;
    mIsOwned = true;
    ResetBitWriter();
    return true;
}

void BitWriter::ResetBitWriter()
{
    if (mCapacity != 0)
    {
        // PackBits only sets bits and skips zero bytes at the end, so the buffer must start as
        // zeros.
        __builtin_memset(mData, 0, mCapacity);
    }
    mBitCount = 0;
    mHasOverflowed = false;
}

void BitWriter::ReserveHeaderBytes(u32 count)
{
    mHasOverflowed = count > mCapacity;
    mBitCount = mHasOverflowed ? 0 : count * 8;
}

void BitWriter::StoreByteAt(u32 index, u8 value)
{
    if (index < mCapacity)
    {
        mData[index] = value;
    }
}

void BitWriter::PackBits(u32 value, u32 count)
{
    const u32 position = mBitCount;
    if (count == 0)
    {
        return;
    }
    if (mHasOverflowed || count > 32 || position + count > mCapacity * 8)
    {
        mHasOverflowed = true;
        return;
    }
    // Example: value 5 in 3 bits at position 6 puts 10 into the last two bits of the first byte
    // and 1 at the top of the next, which becomes 0x80.
    mBitCount = position + count;
    // The new bits are at the top of a word, after room for the bits that the first byte already has.
    u64 bits = (u64(value) << (64 - count)) >> (position % 8);
    u8 *byte = mData + position / 8;
    *byte = u8(*byte | bits >> 56);
    while ((bits <<= 8) != 0)
    {
        *++byte = u8(bits >> 56);
    }
}

void BitWriter::WriteOptionalInt32(u32 value)
{
    WriteBool(value != 0);
    if (value != 0)
    {
        PackBits(value, 32);
    }
}

u32 BitReader::PeekBits(u32 count) const
{
    // A count of 0 wraps around and returns 0 here too, which avoids a shift by 64 below.
    if (count - 1 > 31 || count > mBitsLeft)
    {
        return 0;
    }
    const u8 *byte = mData + mBitPosition / 8;
    const u32 shift = mBitPosition % 8;
    u64 bits = 0;
    for (u32 taken = 0; taken < shift + count; taken += 8)
    {
        bits = bits << 8 | *byte++;
    }
    // Bits read beyond the field. With shift 5 and count 6, two bytes are taken and 16 - 11 = 5
    // bits are dropped.
    const u32 behind = (8 - (shift + count) % 8) % 8;
    return static_cast<u32>(bits >> behind & (~0ull >> (64 - count)));
}

u32 BitReader::ReadBits(u32 count)
{
    if (count > mBitsLeft)
    {
        // With no bits left, later reads of 1 or more bits fail as well.
        mBitsLeft = 0;
        mHasFailed = true;
        return 0;
    }
    const u32 value = PeekBits(count);
    mBitsLeft -= count;
    mBitPosition += count;
    return value;
}

void WriteBitsToSet(BitStreamSet set, u32 value, u32 count)
{
    for (BitWriter *writer : set)
    {
        writer->PackBits(value, count);
    }
}
}
