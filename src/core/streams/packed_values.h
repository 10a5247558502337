#pragma once

// Numbers, ids, positions and directions in a bit stream (bit_stream.h). Each pair fixes a layout that other machines
// read, so none may change. What a reader gives for a damaged stream is always a value of its range, never "not a
// number".

#include "core/maths/quaternion.h"
#include "core/streams/bit_stream.h"

namespace Kovra
{
// Whole numbers

/// 4 bits up to 3, 14 up to 2047, then 20 and 26. Only 24 bits of the value travel.
void WriteVarUInt(BitWriter &writer, u32 value);
u32 ReadVarUInt(BitReader &reader);
/// 2 bits for -1, 8 up to 63, 14 for two bytes below 64, else 34.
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

// Numbers with a fraction

/// 13 to 23 bits, the finer the nearer to 0: a 1024th below 1, a 16th from 512 on, and 65535 at most.
void WritePackedFloat(BitWriter &writer, f32 value);
f32 ReadPackedFloat(BitReader &reader);
void WritePackedVector3(BitWriter &writer, const Vector3 &value);
Vector3 ReadPackedVector3(BitReader &reader);
/// 16 bits: 10 before the point, 5 behind it, the sign. Beyond 1023 only the fraction is right.
void WriteFixedFloat16(BitWriter &writer, f32 value);
f32 ReadFixedFloat16(BitReader &reader);
/// Evenly spread over the range; with 32 bits exact.
void WriteRangedFloat(BitWriter &writer, f32 value, f32 minimum, f32 maximum, u32 bits);
f32 ReadRangedFloat(BitReader &reader, f32 minimum, f32 maximum, u32 bits);
/// What QuantizeValue has made.
f32 DequantiseWithEnds(u32 code, f32 minimum, f32 maximum, u32 bits);

// Directions and turns

/// totalBits: odd, half of them for x and z each.
void WriteUnitVectorBits(BitWriter &writer, const Vector3 &direction, u32 totalBits);
Vector3 ReadUnitVectorBits(BitReader &reader, u32 totalBits);
/// 18 bits, 1 for a zero vector.
void WriteDirectionBits(BitWriter &writer, const Vector3 &direction);
Vector3 ReadDirectionBits(BitReader &reader);
/// A coarse one, in 15 bits. It comes back about as long as it was.
u16 PackDirection16(const Vector3 &direction);
Vector3 UnpackDirection16(u16 code);
/// Only its turn about the vertical.
u16 EncodeYaw16(const Quaternion &rotation);
Quaternion DecodeYaw16(u16 code);
void WriteQuaternion32(BitWriter &writer, const Quaternion &rotation);
Quaternion ReadQuaternion32(BitReader &reader);

// Positions

/// How many bits a position takes on the wire. All machines of a game have the same.
struct PositionBitWidths
{
    u32 mX = 9, mY = 5, mZ = 9; // whole metres
    u32 mFraction = 6;          // 64ths
};
inline constexpr PositionBitWidths kPlayPositionWidths{14, 12, 13, 6};
/// False, and nothing changes, when a number of a position would take more than 32 bits.
bool SetPositionBitWidths(const PositionBitWidths &widths);
const PositionBitWidths &GetPositionBitWidths();

void WritePackedPosition(BitWriter &writer, const Vector3 &position);
Vector3 ReadPackedPosition(BitReader &reader);

// 25 fixed values

/// The next larger one, in 5 bits.
void WriteQuantisedValue5(BitWriter &writer, u32 value);
u32 ReadQuantisedValue5(BitReader &reader);
}
