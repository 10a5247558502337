#include "core/streams/packed_values.h"

namespace Kovra
{
namespace
{
constexpr u32 kVarWidths[] = {2, 12, 18, 24};
constexpr u16 kFirstGameId = 0x8000;
constexpr u16 kFirstGameMessageCode = 217;
constexpr u16 kFirstGameClassCode = 98;

struct FloatRange
{
    f32 mEnd; // of the numbers without their sign
    u32 mBits;
    u32 mFractionBits;
    u32 mLargestWhole;
};
constexpr FloatRange kFloatRanges[] = {{1, 11, 10, 0}, {16, 13, 8, 15}, {512, 16, 6, 511}, {0, 21, 4, 65535}};

constexpr u32 kQuantisedValues[] = {128,   256,   384,    768,    1024,   8192,   10240, 12288, 12800,
                                    13056, 13312, 14336,  20480,  24576,  28672,  32768, 49152, 53248,
                                    65536, 81920, 131072, 163840, 180224, 196608, 196609};
constexpr u32 kQuantisedCount = sizeof(kQuantisedValues) / sizeof(kQuantisedValues[0]);

PositionBitWidths sPositionWidths;
}

static constexpr u32 LowBits(u32 count)
{
    return count == 0 ? 0 : ~0u >> (32 - count);
}

/// Returns the nearest code that fits into `bits`.
static u32 RoundToCode(f32 value, u32 bits)
{
    const f64 highest = LowBits(bits);
    const f64 rounded = __builtin_rint(value);
    return !(rounded > 0) ? 0 : rounded >= highest ? LowBits(bits) : static_cast<u32>(rounded);
}

// Whole numbers

void WriteVarUInt(BitWriter &writer, u32 value)
{
    const u32 size = value <= 3 ? 0 : value <= 2047 ? 1 : value <= 0x3FFFF ? 2 : 3;
    writer.PackBits(size, 2);
    writer.PackBits(value, kVarWidths[size]);
}

u32 ReadVarUInt(BitReader &reader)
{
    return reader.ReadBits(kVarWidths[reader.ReadBits(2)]);
}

void WriteVarInt(BitWriter &writer, i32 value)
{
    const auto bits = static_cast<u32>(value);
    if (value == -1)
    {
        writer.PackBits(0, 2);
    }
    else if (bits < 64)
    {
        writer.PackBits(1, 2);
        writer.PackBits(bits, 6);
    }
    else if ((bits & ~0x3F3Fu) == 0)
    {
        writer.PackBits(2, 2);
        writer.PackBits(bits & 0x3F, 6);
        writer.PackBits(bits >> 8, 6);
    }
    else
    {
        writer.PackBits(3, 2);
        writer.PackBits(bits, 32);
    }
}

i32 ReadVarInt(BitReader &reader)
{
    switch (reader.ReadBits(2))
    {
    case 0:
        return -1;
    case 1:
        return static_cast<i32>(reader.ReadBits(6));
    case 2:
    {
        const u32 low = reader.ReadBits(6);
        return static_cast<i32>(low | reader.ReadBits(6) << 8);
    }
    default:
        return static_cast<i32>(reader.ReadBits(32));
    }
}

void WriteVarUIntToSet(BitStreamSet set, u32 value)
{
    for (BitWriter *writer : set)
    {
        WriteVarUInt(*writer, value);
    }
}

void WriteVarIntToSet(BitStreamSet set, i32 value)
{
    for (BitWriter *writer : set)
    {
        WriteVarInt(*writer, value);
    }
}

// Ids

void WriteEntityIdBits(BitWriter &writer, EntityId id)
{
    writer.WriteBool(id != kNoEntity);
    if (id != kNoEntity)
    {
        WriteVarUInt(writer, id);
    }
}

EntityId ReadEntityIdBits(BitReader &reader)
{
    return reader.ReadBool() ? ReadVarUInt(reader) : kNoEntity;
}

// Ids of the engine and of the game lie far apart; as codes one follows the other.

static u32 IdToCode(u16 id, u16 firstGameCode)
{
    return id < kFirstGameId ? id : u32(id) - kFirstGameId + firstGameCode;
}

static u16 CodeToId(u32 code, u16 firstGameCode)
{
    return static_cast<u16>(code < firstGameCode ? code : code - firstGameCode + kFirstGameId);
}

void WriteMessageIdCode(BitWriter &writer, u16 id)
{
    writer.PackBits(IdToCode(id, kFirstGameMessageCode), 9);
}

u16 ReadMessageIdCode(BitReader &reader)
{
    return CodeToId(reader.ReadBits(9), kFirstGameMessageCode);
}

void WriteClassIdCode(BitWriter &writer, u16 id)
{
    writer.PackBits(IdToCode(id, kFirstGameClassCode), 8);
}

u16 ReadClassIdCode(BitReader &reader)
{
    return CodeToId(reader.ReadBits(8), kFirstGameClassCode);
}

// Numbers with a fraction: the sign in the lowest bit, then the fraction, then whole units.

static u32 PackSigned(f32 value, u32 fractionBits, u32 largestWhole)
{
    const f32 size = __builtin_fabsf(value);
    const u32 sign = value < 0 ? 1 : 0;
    if (!(size < 4e9f)) // also not a number
    {
        return (size > 0 ? largestWhole << (fractionBits + 1) : 0) | sign;
    }
    const auto whole = static_cast<u32>(size);
    const auto fraction = static_cast<u32>((size - static_cast<f32>(whole)) * static_cast<f32>(1u << fractionBits));
    return (whole < largestWhole ? whole : largestWhole) << (fractionBits + 1) | fraction << 1 | sign;
}

static f32 UnpackSigned(u32 field, u32 fractionBits)
{
    const u32 fraction = field >> 1 & LowBits(fractionBits);
    const f32 value = static_cast<f32>(u64(field) >> (fractionBits + 1)) +
                      static_cast<f32>(fraction) / static_cast<f32>(1u << fractionBits);
    return field & 1 ? -value : value;
}

void WritePackedFloat(BitWriter &writer, f32 value)
{
    const f32 size = __builtin_fabsf(value);
    const u32 code = size < 1 ? 0 : size < 16 ? 1 : size < 512 ? 2 : 3;
    const FloatRange &range = kFloatRanges[code];
    writer.PackBits(code, 2);
    writer.PackBits(PackSigned(value, range.mFractionBits, range.mLargestWhole), range.mBits);
}

f32 ReadPackedFloat(BitReader &reader)
{
    const FloatRange &range = kFloatRanges[reader.ReadBits(2)];
    return UnpackSigned(reader.ReadBits(range.mBits), range.mFractionBits);
}

void WritePackedVector3(BitWriter &writer, const Vector3 &value)
{
    WritePackedFloat(writer, value.x);
    WritePackedFloat(writer, value.y);
    WritePackedFloat(writer, value.z);
}

Vector3 ReadPackedVector3(BitReader &reader)
{
    const f32 x = ReadPackedFloat(reader);
    const f32 y = ReadPackedFloat(reader);
    return {x, y, ReadPackedFloat(reader)};
}

void WriteFixedFloat16(BitWriter &writer, f32 value)
{
    const f32 size = __builtin_fminf(__builtin_fabsf(value), 1e6f);
    const u32 whole = static_cast<u32>(size);
    writer.PackBits(whole < 1023 ? whole : 1023, 10);
    writer.PackBits(static_cast<u32>((size - static_cast<f32>(whole)) * 32), 5);
    writer.WriteBool(value < 0);
}

f32 ReadFixedFloat16(BitReader &reader)
{
    const u32 whole = reader.ReadBits(10);
    const f32 size = static_cast<f32>(whole) + static_cast<f32>(reader.ReadBits(5)) / 32;
    return reader.ReadBool() ? -size : size;
}

void WriteRangedFloat(BitWriter &writer, f32 value, f32 minimum, f32 maximum, u32 bits)
{
    if (bits == 32)
    {
        writer.PackBits(__builtin_bit_cast(u32, value), 32);
        return;
    }
    writer.PackBits(RoundToCode((value - minimum) * static_cast<f32>(LowBits(bits)) / (maximum - minimum), bits), bits);
}

f32 ReadRangedFloat(BitReader &reader, f32 minimum, f32 maximum, u32 bits)
{
    const u32 code = reader.ReadBits(bits);
    if (bits == 32)
    {
        const f32 value = __builtin_bit_cast(f32, code);
        return __builtin_isfinite(value) ? value : minimum;
    }
    return minimum + static_cast<f32>(code) * (maximum - minimum) / static_cast<f32>(LowBits(bits));
}

f32 DequantiseWithEnds(u32 code, f32 minimum, f32 maximum, u32 bits)
{
    const u32 highest = LowBits(bits);
    if (code == 0 || code >= highest)
    {
        return code == 0 ? minimum : maximum;
    }
    return minimum + (static_cast<f32>(code) - 0.5f) / static_cast<f32>(highest - 1) * (maximum - minimum);
}

// Directions and turns

void WriteUnitVectorBits(BitWriter &writer, const Vector3 &direction, u32 totalBits)
{
    const u32 bits = (totalBits - 1) / 2;
    WriteRangedFloat(writer, direction.x, -1, 1, bits);
    WriteRangedFloat(writer, direction.z, -1, 1, bits);
    writer.WriteBool(direction.y < 0);
}

Vector3 ReadUnitVectorBits(BitReader &reader, u32 totalBits)
{
    const u32 bits = (totalBits - 1) / 2;
    const f32 x = ReadRangedFloat(reader, -1, 1, bits);
    const f32 z = ReadRangedFloat(reader, -1, 1, bits);
    const f32 rest = 1 - x * x - z * z;
    const f32 y = rest > 0 ? __builtin_sqrtf(rest) : 0;
    return {x, reader.ReadBool() ? -y : y, z};
}

static constexpr u32 kDirectionBits = 17;

void WriteDirectionBits(BitWriter &writer, const Vector3 &direction)
{
    const bool isZero = direction == Vector3();
    writer.WriteBool(!isZero);
    if (!isZero)
    {
        WriteUnitVectorBits(writer, direction, kDirectionBits);
    }
}

Vector3 ReadDirectionBits(BitReader &reader)
{
    return reader.ReadBool() ? ReadUnitVectorBits(reader, kDirectionBits) : Vector3();
}

u16 PackDirection16(const Vector3 &direction)
{
    u32 code = 0;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 value = direction[axis];
        const u32 size = RoundToCode(__builtin_fminf(__builtin_fabsf(value) * 16, 15), 4);
        code |= (size | (value < 0 ? 16 : 0)) << (axis * 5);
    }
    return static_cast<u16>(code);
}

Vector3 UnpackDirection16(u16 code)
{
    Vector3 direction;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const u32 part = u32(code) >> (axis * 5);
        const f32 size = static_cast<f32>(part & 15) / 16;
        direction[axis] = part & 16 ? -size : size;
    }
    return direction;
}

u16 EncodeYaw16(const Quaternion &rotation)
{
    f32 yaw = QuaternionToEulerAngles(rotation).y;
    yaw += yaw < 0 ? 2 * kPi : yaw >= 2 * kPi ? -2 * kPi : 0;
    const auto code = static_cast<u32>(yaw / (2 * kPi) * 32768) & 0x7FFF;
    return static_cast<u16>(code << 1 | (rotation.y < 0 ? 1 : 0));
}

Quaternion DecodeYaw16(u16 code)
{
    const f32 half = static_cast<f32>(code >> 1) * kPi / 32768;
    const f32 sign = code & 1 ? -1.0f : 1.0f;
    return {0, __builtin_sinf(half) * sign, 0, __builtin_cosf(half) * sign};
}

void WriteQuaternion32(BitWriter &writer, const Quaternion &rotation)
{
    writer.PackBits(PackQuaternion32(rotation), 32);
}

Quaternion ReadQuaternion32(BitReader &reader)
{
    return DecodeQuaternion32(reader.ReadBits(32));
}

// Positions

bool SetPositionBitWidths(const PositionBitWidths &widths)
{
    const u32 wholes[] = {widths.mX, widths.mY, widths.mZ};
    for (const u32 whole : wholes)
    {
        if (whole > 31 || widths.mFraction > 31 || whole + widths.mFraction + 1 > 32)
        {
            return false;
        }
    }
    sPositionWidths = widths;
    return true;
}

const PositionBitWidths &GetPositionBitWidths()
{
    return sPositionWidths;
}

void WritePackedPosition(BitWriter &writer, const Vector3 &position)
{
    const u32 wholes[] = {sPositionWidths.mX, sPositionWidths.mY, sPositionWidths.mZ};
    const u32 fraction = sPositionWidths.mFraction;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        writer.PackBits(PackSigned(position[axis], fraction, LowBits(wholes[axis])), wholes[axis] + fraction + 1);
    }
}

Vector3 ReadPackedPosition(BitReader &reader)
{
    const u32 wholes[] = {sPositionWidths.mX, sPositionWidths.mY, sPositionWidths.mZ};
    const u32 fraction = sPositionWidths.mFraction;
    Vector3 position;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        position[axis] = UnpackSigned(reader.ReadBits(wholes[axis] + fraction + 1), fraction);
    }
    return position;
}

// Fixed values

void WriteQuantisedValue5(BitWriter &writer, u32 value)
{
    u32 index = 0;
    while (index + 1 < kQuantisedCount && kQuantisedValues[index] < value)
    {
        ++index;
    }
    writer.PackBits(index, 5);
}

u32 ReadQuantisedValue5(BitReader &reader)
{
    const u32 index = reader.ReadBits(5);
    return kQuantisedValues[index < kQuantisedCount ? index : kQuantisedCount - 1];
}
}
