#pragma once

// Bit-packed data for the network. Fields follow one another without tags or lengths, most significant bit first: a
// reader must read exactly the fields that the writer wrote.
//
//     u8 buffer[64];
//     BitWriter writer(buffer);
//     writer.PackBits(weapon, 5);
//     writer.WriteBool(isLoaded);
//     ... writer.GetBitStreamBytes() ...
//
//     BitReader reader(bytes);
//     const u32 weapon = reader.ReadBits(5);
//     if (reader.HasFailed()) ...
//
// For numbers, positions and directions see packed_values.h. A stream belongs to one thread at a time.

#include "core/types.h"

namespace Kovra
{
class BitWriter
{
public:
    /// Has no buffer, so all writes fail until AllocBitStreamBuffer.
    BitWriter() = default;
    /// Writes into the caller's buffer, which it clears first.
    explicit BitWriter(Span<u8> buffer);
    ~BitWriter();
    BitWriter(const BitWriter &) = delete;
    BitWriter &operator=(const BitWriter &) = delete;

    /// Allocates a buffer of `capacity` bytes. Returns false if out of memory.
    [[nodiscard]] bool AllocBitStreamBuffer(u32 capacity);
    /// Starts again with the same buffer, emptied.
    void ResetBitWriter();
    /// Reserves bytes at the front of an empty stream, to be filled by StoreByteAt later.
    void ReserveHeaderBytes(u32 count);
    void StoreByteAt(u32 index, u8 value);

    /// Writes the low `count` bits of a value, 0 to 32.
    void PackBits(u32 value, u32 count);
    void WriteBool(bool value) { PackBits(value, 1); }
    /// Takes 1 bit for 0, otherwise 33.
    void WriteOptionalInt32(u32 value);
    void WriteStreamUInt16(u16 value) { PackBits(value, 16); }
    /// Takes 16 bits; -1 means no index.
    void WriteIndexPlusOne(i32 index) { PackBits(static_cast<u32>(index + 1), 16); }

    u32 GetBitCount() const { return mBitCount; }
    u32 GetBytesUsed() const { return (mBitCount + 7) / 8; }
    u32 GetCapacity() const { return mCapacity; }
    /// Valid until the next write.
    Span<const u8> GetBitStreamBytes() const { return {mData, GetBytesUsed()}; }
    /// True if a value didn't fit. Nothing is written from then on, and the data must not be sent.
    bool HasOverflowed() const { return mHasOverflowed; }

private:
    u8 *mData = nullptr; // zero from the next bit on
    u32 mBitCount = 0;
    u32 mCapacity = 0; // bytes
    bool mIsOwned = false;
    bool mHasOverflowed = false;
};

class BitReader
{
public:
    /// Doesn't copy the bytes: they must stay valid.
    explicit BitReader(Span<const u8> data) : mData(data.mData), mBitsLeft(data.mCount * 8) {}
    BitReader(const void *data, u32 size) : BitReader(Span<const u8>(static_cast<const u8 *>(data), size)) {}

    /// Reads 0 to 32 bits. After the first read past the end, all reads return 0.
    u32 ReadBits(u32 count);
    /// Returns the next bits without consuming them.
    u32 PeekBits(u32 count) const;
    bool ReadBool() { return ReadBits(1) != 0; }
    u32 ReadOptionalInt32() { return ReadBool() ? ReadBits(32) : 0; }
    u16 ReadUInt16Bits() { return static_cast<u16>(ReadBits(16)); }
    i32 ReadIndexPlusOne() { return static_cast<i32>(ReadBits(16)) - 1; }

    u32 GetBitsLeft() const { return mBitsLeft; }
    /// True after a read past the end. Check it once, after the last field.
    bool HasFailed() const { return mHasFailed; }

private:
    const u8 *mData;
    u32 mBitPosition = 0;
    u32 mBitsLeft;
    bool mHasFailed = false;
};

/// The streams of several machines, for data that all of them get.
using BitStreamSet = Span<BitWriter *const>;
void WriteBitsToSet(BitStreamSet set, u32 value, u32 count);
}
