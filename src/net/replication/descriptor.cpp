/*
 * Packs single fields of a state into a bit stream, unpacks them, and decides whether a field
 * differs enough from another state to be sent. The functions get a field's description and the
 * start of a state, and work on the raw bytes at the field's offset, so no state structure is
 * needed here. The stream holds values without types or offsets: both ends must go through the
 * same fields in the same order, and the switches for writing and reading must treat each type
 * alike. Nothing is remembered between calls; the caller keeps the states that are compared.
 */
#include "net/replication/descriptor.h"

#include "core/maths/quaternion.h"
#include "core/streams/packed_values.h"

#include <cmath>
#include <cstring>

namespace Kovra
{
// Copies bytes instead of casting the pointer, as a cast could break the language's rules on
// alignment and aliasing.
template <class T>
static T Load(const u8 *data)
{
    T value;
    memcpy(&value, data, sizeof value);
    return value;
}

template <class T>
static void Store(u8 *data, const T &value)
{
    memcpy(data, &value, sizeof value);
}

// Widens without regard to the sign: a SignedByte of -1 becomes 255. StoreInteger cuts it back to
// the same 8 bits, so the sign survives if all storage bits are sent.
static u32 LoadInteger(const ReplicationField &field, const u8 *data)
{
    switch (field.mStorageBits)
    {
    case 8:
        return *data;
    case 16:
        return Load<u16>(data);
    default:
        return Load<u32>(data);
    }
}

// Writes only the bytes that the field owns, because small fields can have neighbours in the same
// word.
static void StoreInteger(const ReplicationField &field, u8 *data, u32 value)
{
    switch (field.mStorageBits)
    {
    case 8:
        *data = u8(value);
        return;
    case 16:
        Store(data, u16(value));
        return;
    default:
        Store(data, value);
    }
}

static u32 GetRangeMask(const ReplicationField &field)
{
    // Shifting 1u by 32 is undefined, so a range that fills the word gets its mask separately. For
    // 5 bits with shift 0 the mask is 31.
    return (field.mBits >= 32 ? ~0u : (1u << field.mBits) - 1) << field.mShift;
}

// Ranged numbers: only the exact lower end arrives as the lower end

static void WriteRangedNumber(BitWriter &writer, const ReplicationField &field, f32 value)
{
    const f32 steps = f32((u64(1) << field.mBits) - 1);
    const f32 held = value < field.mMinimum ? field.mMinimum : value > field.mMaximum ? field.mMaximum : value;
    const f32 place = (held - field.mMinimum) / (field.mMaximum - field.mMinimum) * steps;
    // With 26 bits, steps should be 67108863, but an f32 rounds that to 67108864. Converting a
    // place at the upper end would then need a 27th bit, so the highest code is calculated with
    // integers.
    const u32 code = place >= steps ? u32((u64(1) << field.mBits) - 1) : u32(place);
    // The conversion above rounds down. With 8 bits for 0 to 255, a value of 0.4 gets code 0,
    // which is raised to 1 here and arrives as 1, so it can't be confused with a true 0.
    writer.PackBits(code == 0 && value != field.mMinimum ? 1 : code, field.mBits);
}

static f32 ReadRangedNumber(BitReader &reader, const ReplicationField &field)
{
    const f32 steps = f32((u64(1) << field.mBits) - 1);
    // Code 0 gives the minimum and the highest code the maximum. Values between are approximate:
    // with 8 bits for -1 to 1, 0 is sent as 127 and arrives as about -0.004.
    return f32(reader.ReadBits(field.mBits)) / steps * (field.mMaximum - field.mMinimum) + field.mMinimum;
}

// Texts: each character takes as many bits as the widest one needs

static u32 GetTextLength(const ReplicationField &field, const u8 *data)
{
    // For texts, mStorageBits holds bytes, not bits. 64 bytes have room for 31 characters and the
    // terminator. As the size is a u8, a length can't exceed 126 and fits into the 7 bits that
    // WriteText spends on it. The size must be at least 2, or the subtraction wraps round.
    const u32 most = field.mStorageBits / 2u - 1;
    u32 length = 0;
    while (length < most && Load<u16>(data + length * 2) != 0)
    {
        ++length;
    }
    return length;
}

// Indexed by the 2-bit width code. WriteText produces 0 to 2; the fourth entry keeps ReadText
// inside the table when it reads a 3.
static constexpr u32 kCharacterBits[] = {7, 8, 16, 16};

static void WriteText(BitWriter &writer, const ReplicationField &field, const u8 *data)
{
    const u32 length = GetTextLength(field, data);
    u32 width = 0;
    for (u32 i = 0; i < length; ++i)
    {
        const u16 character = Load<u16>(data + i * 2);
        const u32 wanted = character > 255 ? 2 : character > 127 ? 1 : 0;
        width = wanted > width ? wanted : width;
    }
    // Five ASCII characters take 7 + 2 + 5 * 7 = 44 bits. If one of them is above 255, all five
    // are sent with 16 bits, which makes 89.
    writer.PackBits(length, 7);
    writer.PackBits(width, 2);
    for (u32 i = 0; i < length; ++i)
    {
        writer.PackBits(Load<u16>(data + i * 2), kCharacterBits[width]);
    }
}

static void ReadText(BitReader &reader, const ReplicationField &field, u8 *data)
{
    const u32 most = field.mStorageBits / 2u - 1;
    const u32 length = reader.ReadBits(7);
    const u32 bits = kCharacterBits[reader.ReadBits(2)];
    for (u32 i = 0; i < length; ++i)
    {
        const u16 character = u16(reader.ReadBits(bits));
        // Characters without room are still read but dropped, so that the next field starts at the
        // right bit.
        if (i < most)
        {
            Store(data + i * 2, character);
        }
    }
    // Terminates the text even if it was cut short. The bytes behind the terminator keep their old
    // content, which IsDifferent ignores.
    Store(data + (length < most ? length : most) * 2, u16(0));
}

// Rotations that are usually the identity

static bool IsIdentity(const Quaternion &rotation)
{
    // The comparison is exact, so even a tiny turn is sent. The same rotation with w = -1 isn't
    // recognised and merely costs more bits.
    return rotation.x == 0 && rotation.y == 0 && rotation.z == 0 && rotation.w == 1;
}

static void WriteRawWords(BitWriter &writer, const ReplicationField &field, const u8 *data)
{
    for (u32 i = 0; i < field.mStorageBits / 32u; ++i)
    {
        writer.PackBits(Load<u32>(data + i * 4), 32);
    }
}

static void ReadRawNumbers(BitReader &reader, const ReplicationField &field, u8 *data)
{
    for (u32 i = 0; i < field.mStorageBits / 32u; ++i)
    {
        const u32 bits = reader.ReadBits(32);
        f32 value;
        memcpy(&value, &bits, sizeof value);
        // Comparisons with NaN are false, so a number or position that held one would no longer
        // count as beyond its tolerance.
        Store(data + i * 4, std::isfinite(value) ? value : 0.0f);
    }
}

void WriteReplicatedField(BitWriter &writer, const ReplicationField &field, const u8 *state)
{
    const u8 *data = state + field.mOffset;
    switch (field.mType)
    {
    case FieldType::UnsignedByte:
    case FieldType::SignedByte:
    case FieldType::Unsigned16:
    case FieldType::Signed16:
    case FieldType::Unsigned32:
    case FieldType::Signed32:
        writer.PackBits(LoadInteger(field, data), field.mStorageBits);
        return;
    case FieldType::Float:
    case FieldType::Vector:
    case FieldType::Vector2:
    case FieldType::AxisVector:
    case FieldType::RawRotation:
        WriteRawWords(writer, field, data);
        return;
    case FieldType::Yaw:
        writer.PackBits(EncodeYaw16(Load<Quaternion>(data)), 16);
        return;
    case FieldType::Position:
        WritePackedPosition(writer, Load<Vector3>(data));
        return;
    case FieldType::RangedFloat:
        WriteRangedNumber(writer, field, Load<f32>(data));
        return;
    case FieldType::LowBits:
        writer.PackBits(LoadInteger(field, data), field.mBits);
        return;
    case FieldType::Rotation:
        WriteQuaternion32(writer, Load<Quaternion>(data));
        return;
    case FieldType::BitRange:
        for (u32 i = 0; i < field.mBits; ++i)
        {
            writer.PackBits(Load<u32>(data) >> (field.mShift + i), 1);
        }
        return;
    case FieldType::Text:
        WriteText(writer, field, data);
        return;
    case FieldType::Id:
        WriteVarUInt(writer, Load<u32>(data));
        return;
    case FieldType::SmallSigned:
        WriteVarInt(writer, Load<i32>(data));
        return;
    case FieldType::OptionalPosition:
    {
        const auto position = Load<Vector3>(data);
        const bool isThere = position.x != 0 || position.y != 0 || position.z != 0;
        // The flag goes first, as it tells the reader whether a position follows.
        writer.WriteBool(isThere);
        if (isThere)
        {
            WritePackedPosition(writer, position);
        }
        return;
    }
    case FieldType::OptionalRotation:
    {
        const auto rotation = Load<Quaternion>(data);
        writer.WriteBool(!IsIdentity(rotation));
        if (!IsIdentity(rotation))
        {
            WriteQuaternion32(writer, rotation);
        }
        return;
    }
    }
}

void ReadReplicatedField(BitReader &reader, const ReplicationField &field, u8 *state)
{
    u8 *data = state + field.mOffset;
    switch (field.mType)
    {
    case FieldType::UnsignedByte:
    case FieldType::SignedByte:
    case FieldType::Unsigned16:
    case FieldType::Signed16:
    case FieldType::Unsigned32:
    case FieldType::Signed32:
        StoreInteger(field, data, reader.ReadBits(field.mStorageBits));
        return;
    case FieldType::Float:
    case FieldType::Vector:
    case FieldType::Vector2:
    case FieldType::AxisVector:
    case FieldType::RawRotation:
        ReadRawNumbers(reader, field, data);
        return;
    case FieldType::Yaw:
        Store(data, DecodeYaw16(reader.ReadUInt16Bits()));
        return;
    case FieldType::Position:
        Store(data, ReadPackedPosition(reader));
        return;
    case FieldType::RangedFloat:
        Store(data, ReadRangedNumber(reader, field));
        return;
    case FieldType::LowBits:
        StoreInteger(field, data, reader.ReadBits(field.mBits));
        return;
    case FieldType::Rotation:
        Store(data, ReadQuaternion32(reader));
        return;
    case FieldType::BitRange:
    {
        // Other fields may share this word, so only the bits of the range are replaced. For 3 bits
        // with shift 0 the upper 29 stay as they are.
        u32 value = Load<u32>(data) & ~GetRangeMask(field);
        for (u32 i = 0; i < field.mBits; ++i)
        {
            value |= reader.ReadBits(1) << (field.mShift + i);
        }
        Store(data, value);
        return;
    }
    case FieldType::Text:
        ReadText(reader, field, data);
        return;
    case FieldType::Id:
        Store(data, ReadVarUInt(reader));
        return;
    case FieldType::SmallSigned:
        Store(data, ReadVarInt(reader));
        return;
    case FieldType::OptionalPosition:
        Store(data, reader.ReadBool() ? ReadPackedPosition(reader) : Vector3());
        return;
    case FieldType::OptionalRotation:
        // A cleared flag still stores a value. Leaving the field alone would keep the rotation
        // from an earlier update.
        Store(data, reader.ReadBool() ? ReadQuaternion32(reader) : Quaternion());
        return;
    }
}

// Changes

static f32 GetSquaredDistance(const u8 *a, const u8 *b, u32 axes)
{
    // The result stays squared because AddDescriptorFields has squared the tolerance too. With
    // 0.01, stored as 0.0001, moves of 0.006 and 0.009 on two axes add up to 0.000117 and count as
    // a change, though neither axis has moved by 0.01.
    f32 sum = 0;
    for (u32 i = 0; i < axes; ++i)
    {
        const f32 difference = Load<f32>(a + i * 4) - Load<f32>(b + i * 4);
        sum += difference * difference;
    }
    return sum;
}

static bool IsAnyAxisBeyond(const u8 *a, const u8 *b, f32 tolerance)
{
    for (u32 i = 0; i < 3; ++i)
    {
        // Here the tolerance isn't squared and applies to each axis by itself: moves of 0.006 and
        // 0.009 stay within 0.01.
        if (std::abs(Load<f32>(a + i * 4) - Load<f32>(b + i * 4)) > tolerance)
        {
            return true;
        }
    }
    return false;
}

static bool IsRotationBeyond(const u8 *a, const u8 *b, f32 tolerance)
{
    f32 product = 0;
    for (u32 i = 0; i < 4; ++i)
    {
        product += Load<f32>(a + i * 4) * Load<f32>(b + i * 4);
    }
    // For unit quaternions the product is the cosine of half the angle between them. The sign is
    // dropped because a quaternion and its negative are the same rotation. A tolerance of 0.01 is
    // exceeded once the cosine falls below 0.99, at about 16 degrees.
    return std::abs(product) < 1 - tolerance;
}

static bool IsBeyondTolerance(const ReplicationField &field, const u8 *value, const u8 *sent)
{
    switch (field.mType)
    {
    case FieldType::Float:
    case FieldType::RangedFloat:
        return std::abs(Load<f32>(value) - Load<f32>(sent)) > field.mTolerance;
    case FieldType::Vector:
    case FieldType::Position:
    case FieldType::OptionalPosition:
        return GetSquaredDistance(value, sent, 3) > field.mTolerance;
    case FieldType::AxisVector:
        return IsAnyAxisBeyond(value, sent, field.mTolerance);
    case FieldType::RawRotation:
    case FieldType::Yaw:
    case FieldType::Rotation:
    case FieldType::OptionalRotation:
        return IsRotationBeyond(value, sent, field.mTolerance);
    case FieldType::Vector2:
        return GetSquaredDistance(value, sent, 2) > 0;
    default:
        // Integers, ids, bits and texts have no tolerance. With BeyondTolerance their changes
        // would go unnoticed, so they need another mode.
        return false;
    }
}

static bool IsDifferent(const ReplicationField &field, const u8 *value, const u8 *sent)
{
    if (field.mType == FieldType::BitRange)
    {
        // Masked, so that a change in a neighbouring field of the same word doesn't count for this
        // one.
        return ((Load<u32>(value) ^ Load<u32>(sent)) & GetRangeMask(field)) != 0;
    }
    if (field.mType == FieldType::Text)
    {
        // Compares only as far as the terminator, since what lies behind it may differ between
        // equal texts.
        const u32 length = GetTextLength(field, value);
        return length != GetTextLength(field, sent) || memcmp(value, sent, length * 2) != 0;
    }
    // Compares bytes, not numbers: a float that goes from 0 to -0 counts as different.
    return memcmp(value, sent, field.mStorageBits / 8u) != 0;
}

static bool IsDefault(const ReplicationField &field, const u8 *value)
{
    const bool isFraction = field.mType == FieldType::Float || field.mType == FieldType::RangedFloat;
    return isFraction ? Load<f32>(value) == field.mTolerance : LoadInteger(field, value) == 0;
}

bool IsFieldChanged(const ReplicationField &field, const u8 *state, const u8 *sentState)
{
    const u8 *value = state + field.mOffset;
    const u8 *sent = sentState + field.mOffset;
    switch (field.mMode)
    {
    case SendMode::WhenChanged:
        return IsDifferent(field, value, sent);
    case SendMode::BeyondTolerance:
        return IsBeyondTolerance(field, value, sent);
    case SendMode::UnlessDefault:
        // Doesn't look at the sent state. The field counts as changed on each call for as long as
        // it isn't at its default, even if it stays the same.
        return !IsDefault(field, value);
    default:
        // WithAll and Never end here, so a change in such a field doesn't cause it to be sent.
        return false;
    }
}

void CopyField(const ReplicationField &field, u8 *destination, const u8 *source)
{
    if (field.mType == FieldType::BitRange)
    {
        // Takes only the bits of this range from the source; the rest of the destination's word
        // may belong to fields that aren't being copied.
        const u32 mask = GetRangeMask(field);
        const u32 kept = Load<u32>(destination + field.mOffset) & ~mask;
        Store(destination + field.mOffset, kept | (Load<u32>(source + field.mOffset) & mask));
        return;
    }
    // The size of a text is already in bytes. Dividing it by 8 would copy only the start of the
    // text. The two states must not overlap, as memcpy doesn't allow it.
    const u32 size = field.mType == FieldType::Text ? field.mStorageBits : field.mStorageBits / 8u;
    memcpy(destination + field.mOffset, source + field.mOffset, size);
}
}
