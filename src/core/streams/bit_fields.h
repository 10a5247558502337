#pragma once

// Records whose fields are packed one after the other into a block of bits. One function lists the fields for reading
// and writing:
//
//     template <class Fields, class Lamp>
//     static void PassLamp(Fields &fields, Lamp &lamp)
//     {
//         fields.Position(lamp.mPosition);
//         fields.Floats(lamp.mRadius, lamp.mIntensity);
//     }
//
//     WriteBitBlock<64>(stream, [&](auto &fields) { PassLamp(fields, lamp); }); // a const lamp
//     ReadBitBlock<64>(stream, [&](auto &fields) { PassLamp(fields, lamp); });

#include "core/maths/matrix.h"
#include "core/streams/packed_values.h"
#include "core/streams/primitives.h"

namespace Kovra
{
class BitFieldWriter
{
public:
    explicit BitFieldWriter(BitWriter &bits) : mBits(bits) {}

    template <class Number>
    void Bits(Number value, u32 count)
    {
        mBits.PackBits(static_cast<u32>(value), count);
    }
    void Flag(bool value) { mBits.WriteBool(value); }
    void Hash(u32 value) { mBits.WriteOptionalInt32(value); }
    void Id(u32 value) { WriteVarUInt(mBits, value); }
    void Position(const Vector3 &value) { WritePackedPosition(mBits, value); }
    void Rotation(const Quaternion &value) { WriteQuaternion32(mBits, value); }
    void Rotation(const Matrix3 &value) { Rotation(QuaternionFromMatrix3(value)); }
    void Vector(const Vector3 &value) { WritePackedVector3(mBits, value); }
    void ExactFloat(f32 value) { WriteRangedFloat(mBits, value, 0, 1, 32); }
    template <class... Values>
    void Floats(const Values &...values)
    {
        (WritePackedFloat(mBits, values), ...);
    }

private:
    BitWriter &mBits;
};

class BitFieldReader
{
public:
    explicit BitFieldReader(BitReader &bits) : mBits(bits) {}

    template <class Number>
    void Bits(Number &value, u32 count)
    {
        value = static_cast<Number>(mBits.ReadBits(count));
    }
    void Flag(bool &value) { value = mBits.ReadBool(); }
    void Hash(u32 &value) { value = mBits.ReadOptionalInt32(); }
    void Id(u32 &value) { value = ReadVarUInt(mBits); }
    void Position(Vector3 &value) { value = ReadPackedPosition(mBits); }
    void Rotation(Quaternion &value) { value = ReadQuaternion32(mBits); }
    void Rotation(Matrix3 &value) { value = MatrixFromQuaternion(ReadQuaternion32(mBits)); }
    void Vector(Vector3 &value) { value = ReadPackedVector3(mBits); }
    void ExactFloat(f32 &value) { value = ReadRangedFloat(mBits, 0, 1, 32); }
    template <class... Values>
    void Floats(Values &...values)
    {
        ((values = ReadPackedFloat(mBits)), ...);
    }

private:
    BitReader &mBits;
};

/// pass(fields) writes the fields. The block is preceded by its length; if the fields don't fit into kSize bytes, it is
/// written empty.
template <u32 kSize, class Pass>
void WriteBitBlock(Stream &stream, Pass &&pass)
{
    u8 buffer[kSize];
    BitWriter writer(buffer);
    BitFieldWriter fields(writer);
    pass(fields);
    const Span<const u8> bytes = writer.HasOverflowed() ? Span<const u8>() : writer.GetBitStreamBytes();
    WriteStreamU32(stream, bytes.mCount);
    WriteStreamBytes(stream, bytes.mCount, bytes.mData);
}

/// pass(fields) reads the fields, unless the block is empty.
template <u32 kSize, class Pass>
void ReadBitBlock(Stream &stream, Pass &&pass)
{
    u8 buffer[kSize];
    const u32 size = ReadStreamU32(stream);
    if (size > kSize || !ReadStreamBytes(stream, size, buffer))
    {
        stream.Fail("a block of bits is too long");
        return;
    }
    if (size != 0)
    {
        BitReader reader(buffer, size);
        BitFieldReader fields(reader);
        pass(fields);
        if (reader.HasFailed())
        {
            stream.Fail("a block of bits is cut short");
        }
    }
}
}
