#pragma once

// Which parts of an entity's state travel, how they are packed, and when they count as changed. A state is the payload
// of a message, MessageId::State as a rule; its structure stands beside the entity's class, its descriptor in
// class_descriptors.cpp. Both ends must know the same ones.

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
    AxisVector, // changed when one of its axes is
    RawRotation,
    Yaw,
    Position,
    RangedFloat,
    LowBits, // of a byte or a word
    Rotation,
    BitRange, // of a word, lowest bit first
    Text,     // of 16-bit characters
    Id,
    SmallSigned,      // few bits near 0
    OptionalPosition, // one bit for the origin
    OptionalRotation, // one bit for none
};

enum class SendMode : u8
{
    WithAll,     // only when everything is sent
    WhenChanged, // at all
    BeyondTolerance,
    UnlessDefault, // 0, for numbers with a fraction the tolerance
    Never,
};

struct ReplicationField
{
    FieldType mType;
    u8 mBits; // on the wire, where the type leaves it open
    u8 mShift;
    u8 mStorageBits; // of one value
    u16 mOffset;
    SendMode mMode;
    f32 mTolerance; // of positions: squared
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

    /// Side by side. The tolerance is a distance, an angle's cosine or a number, by the type.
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
    const u16 mClass; // 0: all that send this message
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

/// Null when such messages travel whole.
const ReplicationDescriptor *FindReplicationDescriptor(MessageId message, u16 classId);

void WriteReplicatedField(BitWriter &writer, const ReplicationField &field, const u8 *state);
/// What is no number becomes 0.
void ReadReplicatedField(BitReader &reader, const ReplicationField &field, u8 *state);
bool IsFieldChanged(const ReplicationField &field, const u8 *state, const u8 *sentState);
/// From one state to another.
void CopyField(const ReplicationField &field, u8 *destination, const u8 *source);
}
