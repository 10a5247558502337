#pragma once

// Data packed below the byte, for the network. Fields follow one another without tags or lengths, most significant bit
// first: a reader must ask for exactly what the writer wrote.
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
// packed_values.h has numbers, positions and directions. A stream belongs to one thread at a time.

#include "core/types.h"

namespace Kovra
{
class BitWriter
{
public:
    /// Without a buffer it takes nothing: see AllocBitStreamBuffer.
    BitWriter() = default;
    /// Writes into a caller's bytes, which it clears first.
    explicit BitWriter(Span<u8> buffer);
    ~BitWriter();
    BitWriter(const BitWriter &) = delete;
    BitWriter &operator=(const BitWriter &) = delete;

    /// A buffer of its own of so many bytes. False without memory.
    [[nodiscard]] bool AllocBitStreamBuffer(u32 capacity);
    /// Begins anew in the same buffer.
    void ResetBitWriter();
    /// Leaves room at the front of an empty stream for bytes that StoreByteAt fills later.
    void ReserveHeaderBytes(u32 count);
    void StoreByteAt(u32 index, u8 value);

    /// The low `count` bits of a value, 0 to 32.
    void PackBits(u32 value, u32 count);
    void WriteBool(bool value) { PackBits(value, 1); }
    /// One bit for 0, else 33.
    void WriteOptionalInt32(u32 value);
    void WriteStreamUInt16(u16 value) { PackBits(value, 16); }
    /// In 16 bits; -1 stands for none.
    void WriteIndexPlusOne(i32 index) { PackBits(static_cast<u32>(index + 1), 16); }

    u32 GetBitCount() const { return mBitCount; }
    u32 GetBytesUsed() const { return (mBitCount + 7) / 8; }
    u32 GetCapacity() const { return mCapacity; }
    /// Valid until the next write.
    Span<const u8> GetBitStreamBytes() const { return {mData, GetBytesUsed()}; }
    /// Something didn't fit. Nothing has been taken since, so what is there must not be sent.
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
    /// The bytes stay the caller's.
    explicit BitReader(Span<const u8> data) : mData(data.mData), mBitsLeft(data.mCount * 8) {}
    BitReader(const void *data, u32 size) : BitReader(Span<const u8>(static_cast<const u8 *>(data), size)) {}

    /// 0 to 32 bits. The first read past the end gives 0, and so do all after it.
    u32 ReadBits(u32 count);
    /// The same without taking them.
    u32 PeekBits(u32 count) const;
    bool ReadBool() { return ReadBits(1) != 0; }
    u32 ReadOptionalInt32() { return ReadBool() ? ReadBits(32) : 0; }
    u16 ReadUInt16Bits() { return static_cast<u16>(ReadBits(16)); }
    i32 ReadIndexPlusOne() { return static_cast<i32>(ReadBits(16)) - 1; }

    u32 GetBitsLeft() const { return mBitsLeft; }
    /// More was asked for than there was. Look at it once, after the last field.
    bool HasFailed() const { return mHasFailed; }

private:
    const u8 *mData;
    u32 mBitPosition = 0;
    u32 mBitsLeft;
    bool mHasFailed = false;
};

/// The streams of several machines, for what all of them get.
using BitStreamSet = Span<BitWriter *const>;
void WriteBitsToSet(BitStreamSet set, u32 value, u32 count);
}
