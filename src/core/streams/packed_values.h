#pragma once

// Numbers, ids, positions and directions in a bit stream (bit_stream.h). Each pair of functions defines a layout that
// other machines read, so none may change. From a damaged stream, readers still return a value in range, never NaN.

#include "core/maths/quaternion.h"
#include "core/streams/bit_stream.h"

namespace Kovra
{
// Integers

/// 4 bits up to 3, 14 up to 2047, then 20 and 26. Only the low 24 bits are sent.
void WriteVarUInt(BitWriter &writer, u32 value);
u32 ReadVarUInt(BitReader &reader);
/// 2 bits for -1, 8 up to 63, 14 if both low bytes are below 64 and the others 0, otherwise 34.
void WriteVarInt(BitWriter &writer, i32 value);
i32 ReadVarInt(BitReader &reader);
void WriteVarUIntToSet(BitStreamSet set, u32 value);
void WriteVarIntToSet(BitStreamSet set, i32 value);

// Ids

/// 1 bit for kNoEntity.
void WriteEntityIdBits(BitWriter &writer, EntityId id);
EntityId ReadEntityIdBits(BitReader &reader);
/// 9 bits.
void WriteMessageIdCode(BitWriter &writer, u16 id);
u16 ReadMessageIdCode(BitReader &reader);
/// 8 bits.
void WriteClassIdCode(BitWriter &writer, u16 id);
u16 ReadClassIdCode(BitReader &reader);

// Fractional numbers

/// 13 to 23 bits, more precise near 0: steps of 1/1024 below 1, 1/16 from 512 on. Clamped to 65535.
void WritePackedFloat(BitWriter &writer, f32 value);
f32 ReadPackedFloat(BitReader &reader);
void WritePackedVector3(BitWriter &writer, const Vector3 &value);
Vector3 ReadPackedVector3(BitReader &reader);
/// 16 bits: 10 before the point, 5 after it, the sign. Above 1023 only the fraction is right.
void WriteFixedFloat16(BitWriter &writer, f32 value);
f32 ReadFixedFloat16(BitReader &reader);
/// Equal steps over the range; exact with 32 bits.
void WriteRangedFloat(BitWriter &writer, f32 value, f32 minimum, f32 maximum, u32 bits);
f32 ReadRangedFloat(BitReader &reader, f32 minimum, f32 maximum, u32 bits);
/// Decodes a result of QuantizeValue.
f32 DequantiseWithEnds(u32 code, f32 minimum, f32 maximum, u32 bits);

// Directions and rotations

/// totalBits: odd; x and z take half of the others each.
void WriteUnitVectorBits(BitWriter &writer, const Vector3 &direction, u32 totalBits);
Vector3 ReadUnitVectorBits(BitReader &reader, u32 totalBits);
/// 18 bits, 1 for a zero vector.
void WriteDirectionBits(BitWriter &writer, const Vector3 &direction);
Vector3 ReadDirectionBits(BitReader &reader);
/// A coarse direction in 15 bits. Its length is kept approximately.
u16 PackDirection16(const Vector3 &direction);
Vector3 UnpackDirection16(u16 code);
/// Keeps only the rotation about the vertical.
u16 EncodeYaw16(const Quaternion &rotation);
Quaternion DecodeYaw16(u16 code);
void WriteQuaternion32(BitWriter &writer, const Quaternion &rotation);
Quaternion ReadQuaternion32(BitReader &reader);

// Positions

/// Number of bits of a position in network messages. Must be the same on all machines of a game.
struct PositionBitWidths
{
    u32 mX = 9, mY = 5, mZ = 9; // whole metres
    u32 mFraction = 6;          // 64ths
};
inline constexpr PositionBitWidths kPlayPositionWidths{14, 12, 13, 6};
/// Returns false and changes nothing if a coordinate would take more than 32 bits.
bool SetPositionBitWidths(const PositionBitWidths &widths);
const PositionBitWidths &GetPositionBitWidths();

void WritePackedPosition(BitWriter &writer, const Vector3 &position);
Vector3 ReadPackedPosition(BitReader &reader);

// 25 fixed values

/// Rounds up to the next value and sends its index in 5 bits.
void WriteQuantisedValue5(BitWriter &writer, u32 value);
u32 ReadQuantisedValue5(BitReader &reader);
}
