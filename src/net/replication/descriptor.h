#pragma once

// Describes which fields of an entity's state are sent, how they are packed, and when they count as changed. A state is
// the payload of a message, usually MessageId::State. Its structure is defined beside the entity's class, its
// descriptor in class_descriptors.cpp. Both ends must have the same descriptors.

#include "core/streams/bit_stream.h"
#include "core/types.h"

namespace Kovra
{
enum class MessageId : u16;

enum class FieldType : u8
{
    UnsignedByte,
    SignedByte,
    Unsigned16,
    Signed16,
    Unsigned32,
    Signed32,
    Float,
    Vector,
    Vector2,
    AxisVector, // changed if any of its axes has changed
    RawRotation,
    Yaw,
    Position,
    RangedFloat,
    LowBits, // of a byte or a word
    Rotation,
    BitRange, // of a word, lowest bit first
    Text,     // of 16-bit characters
    Id,
    SmallSigned,      // fewer bits near 0
    OptionalPosition, // one bit if at the origin
    OptionalRotation, // one bit if not rotated
};

enum class SendMode : u8
{
    WithAll,     // only in full updates
    WhenChanged, // by any amount
    BeyondTolerance,
    UnlessDefault, // unless 0, or for floats, within the tolerance
    Never,
};

struct ReplicationField
{
    FieldType mType;
    u8 mBits; // size when sent, for types of variable size
    u8 mShift;
    u8 mStorageBits; // size in memory
    u16 mOffset;
    SendMode mMode;
    f32 mTolerance; // squared for positions
    f32 mMinimum, mMaximum;
};

class ReplicationDescriptor
{
public:
    static constexpr u32 kMostFields = 40;

    constexpr ReplicationDescriptor(MessageId message, u16 classId, u16 stateSize)
        : mMessage(message), mClass(classId), mStateSize(stateSize)
    {
    }

    /// Adds `count` adjacent fields. The tolerance is a distance, the cosine of an angle or a number, depending on the
    /// type.
    constexpr ReplicationDescriptor &AddDescriptorFields(FieldType type, u32 offset,
                                                         SendMode mode = SendMode::WhenChanged, f32 tolerance = 0,
                                                         u32 count = 1)
    {
        const bool isDistance = type == FieldType::Vector || type == FieldType::Vector2 ||
                                type == FieldType::Position || type == FieldType::OptionalPosition;
        for (u32 i = 0; i < count; ++i)
        {
            const u32 bits = GetStorageBits(type);
            AddField({type,
                      0,
                      0,
                      u8(bits),
                      u16(offset + i * bits / 8),
                      mode,
                      isDistance ? tolerance * tolerance : tolerance});
        }
        return *this;
    }
    constexpr ReplicationDescriptor &AddRangedFloatFields(u32 offset, u32 bits, f32 minimum, f32 maximum, SendMode mode,
                                                          f32 tolerance, u32 count = 1)
    {
        for (u32 i = 0; i < count; ++i)
        {
            AddField({FieldType::RangedFloat, u8(bits), 0, 32, u16(offset + i * 4), mode, tolerance, minimum, maximum});
        }
        return *this;
    }
    constexpr ReplicationDescriptor &AddIntFields(u32 offset, u32 storageBits, u32 bits)
    {
        AddField({FieldType::LowBits, u8(bits), 0, u8(storageBits), u16(offset), SendMode::WhenChanged});
        return *this;
    }
    constexpr ReplicationDescriptor &AddBitfieldField(u32 offset, u32 bits, u32 shift = 0)
    {
        AddField({FieldType::BitRange, u8(bits), u8(shift), 32, u16(offset), SendMode::WhenChanged});
        return *this;
    }
    constexpr ReplicationDescriptor &AddText(u32 offset, u32 size)
    {
        AddField({FieldType::Text, 0, 0, u8(size), u16(offset), SendMode::WhenChanged});
        return *this;
    }

    constexpr Span<const ReplicationField> GetFields() const { return {mFields, mFieldCount}; }

    const MessageId mMessage;
    const u16 mClass; // 0: all classes that send this message
    const u16 mStateSize;

private:
    static constexpr u32 GetStorageBits(FieldType type)
    {
        constexpr u8 kBits[] = {8,   8,  16, 16, 32,  32, 32, 96, 64, 96, 128,
                                128, 96, 32, 32, 128, 32, 0,  32, 32, 96, 128};
        return kBits[u32(type)];
    }
    constexpr void AddField(const ReplicationField &field) { mFields[mFieldCount++] = field; }

    ReplicationField mFields[kMostFields] = {};
    u32 mFieldCount = 0;
};

/// Returns null if such messages are sent unchanged.
const ReplicationDescriptor *FindReplicationDescriptor(MessageId message, u16 classId);

void WriteReplicatedField(BitWriter &writer, const ReplicationField &field, const u8 *state);
/// Replaces values that aren't finite by 0.
void ReadReplicatedField(BitReader &reader, const ReplicationField &field, u8 *state);
bool IsFieldChanged(const ReplicationField &field, const u8 *state, const u8 *sentState);
/// Copies a field from one state to another.
void CopyField(const ReplicationField &field, u8 *destination, const u8 *source);
}
