#include "game/objects/host_records.h"

#include "core/maths/quantize.h"
#include "core/streams/packed_values.h"
#include "effects/effects.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/system_messages.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Writes a single bit for the usual value, and the value itself only if it differs.
static void WriteUnlessUsual(BitWriter &writer, bool isUsual, f32 value, f32 maximum, u32 bits)
{
    writer.WriteBool(!isUsual);
    if (!isUsual)
    {
        writer.PackBits(QuantizeValue(value, 0, maximum, bits), bits);
    }
}

static f32 ReadUnlessUsual(BitReader &reader, f32 usual, f32 maximum, u32 bits)
{
    return reader.ReadBool() ? DequantiseWithEnds(reader.ReadBits(bits), 0, maximum, bits) : usual;
}

static Vector3 ReadCoarseDirection(BitReader &reader)
{
    return Normalised(UnpackDirection16(reader.ReadUInt16Bits()));
}

// Effects

static constexpr f32 kLargestScale = 10;

void WriteEffectEvent(BitWriter &writer, const EffectEvent &event)
{
    constexpr f32 kUnscaled[] = {0.99f, 1.01f};
    const f32 turn = std::fmod(event.mAngle, 2 * kPi), angle = turn < 0 ? turn + 2 * kPi : turn;
    writer.PackBits(event.mEffect, 32);
    writer.PackBits(event.mVariant, 7);
    WriteUnlessUsual(
        writer, event.mScale >= kUnscaled[0] && event.mScale <= kUnscaled[1], event.mScale, kLargestScale, 8);
    WriteUnlessUsual(writer, angle == 0, angle, 2 * kPi, 8);
    WritePackedPosition(writer, event.mPosition);
    writer.PackBits(PackDirection16(event.mDirection), 16);
    const bool hasSide = Dot3(event.mSide, event.mSide) > 0;
    writer.WriteBool(hasSide);
    if (hasSide)
    {
        writer.PackBits(PackDirection16(event.mSide), 16);
    }
}

EffectEvent ReadEffectEvent(BitReader &reader)
{
    EffectEvent event;
    event.mEffect = reader.ReadBits(32);
    event.mVariant = static_cast<u8>(reader.ReadBits(7));
    event.mScale = ReadUnlessUsual(reader, 1, kLargestScale, 8);
    event.mAngle = ReadUnlessUsual(reader, 0, 2 * kPi, 8);
    event.mPosition = ReadPackedPosition(reader);
    event.mDirection = ReadCoarseDirection(reader);
    event.mSide = reader.ReadBool() ? ReadCoarseDirection(reader) : Vector3();
    return event;
}

static bool ShowEffectEvent(const EntityMessage &message)
{
    BitReader reader(message.mPayload, message.mPayloadSize);
    const EffectEvent event = ReadEffectEvent(reader);
    if (!IsHost() && !reader.HasFailed())
    {
        const EffectHandle effect = SpawnEffectAt(event.mPosition, event.mDirection, event.mEffect);
        SetEffectScales(effect, {.mSize = event.mScale});
    }
    return true;
}

void StartEffectEvents()
{
    SetEngineMessageHandler(MessageId::EffectEvent, ShowEffectEvent);
}

// Changes

// Most objects have ids from here on, which take fewer bits.
static constexpr u32 kFirstShortObject = 100000, kShortObjectBits = 14;

static bool HasPlace(u32 flags)
{
    return flags & (ObjectChange::HasValue | ObjectChange::HasSource | ObjectChange::HasPosition);
}

static void WriteObjectChange(BitWriter &writer, const ObjectChange &change)
{
    using enum ObjectChange::Flag;
    const bool isShort =
        change.mMember == 0 && change.mKind <= 1 && change.mObject - kFirstShortObject < 1u << kShortObjectBits;
    writer.WriteBool(isShort);
    if (isShort)
    {
        writer.PackBits(change.mObject - kFirstShortObject, kShortObjectBits);
        writer.PackBits(change.mKind, 1);
    }
    else
    {
        WriteVarUInt(writer, change.mObject);
        WriteVarUInt(writer, change.mMember);
        writer.PackBits(std::min(change.mKind, 7u), 3);
    }
    const bool isFull = change.mFlags & (HasValue | HasSource);
    for (const u32 flag : {HasValue, HasSource, HasPosition, HasDirection, HasWeight})
    {
        if (flag <= HasSource || !isFull)
        {
            writer.WriteBool(change.mFlags & flag);
        }
    }
    const u32 flags = isFull ? change.mFlags & (HasValue | HasSource) : change.mFlags;
    if (flags & HasValue)
    {
        writer.PackBits(change.mValue, 32);
    }
    if (flags & (HasValue | HasWeight))
    {
        WriteUnlessUsual(writer, change.mWeight >= 0.99f, change.mWeight, 1, 7);
    }
    if (flags & HasSource)
    {
        writer.PackBits(change.mSource, 32);
        writer.WriteBool(change.mPart != ObjectChange::kNoPart);
        if (change.mPart != ObjectChange::kNoPart)
        {
            writer.PackBits(change.mPart, 16);
        }
    }
    if (HasPlace(flags))
    {
        WritePackedPosition(writer, change.mPosition);
    }
    if (flags & (HasSource | HasDirection))
    {
        writer.PackBits(PackDirection16(change.mDirection), 16);
    }
}

static ObjectChange ReadObjectChange(BitReader &reader)
{
    using enum ObjectChange::Flag;
    ObjectChange change;
    if (reader.ReadBool())
    {
        change.mObject = kFirstShortObject + reader.ReadBits(kShortObjectBits);
        change.mKind = reader.ReadBits(1);
    }
    else
    {
        change.mObject = ReadVarUInt(reader);
        change.mMember = ReadVarUInt(reader);
        change.mKind = reader.ReadBits(3);
    }
    for (const u32 flag : {HasValue, HasSource, HasPosition, HasDirection, HasWeight})
    {
        if (flag <= HasSource || !(change.mFlags & (HasValue | HasSource)))
        {
            change.mFlags |= reader.ReadBool() ? flag : 0;
        }
    }
    const u32 flags = change.mFlags;
    change.mValue = flags & HasValue ? reader.ReadBits(32) : 0;
    change.mWeight = flags & (HasValue | HasWeight) ? ReadUnlessUsual(reader, 1, 1, 7) : 1;
    if (flags & HasSource)
    {
        change.mSource = reader.ReadBits(32);
        change.mPart = reader.ReadBool() ? reader.ReadUInt16Bits() : ObjectChange::kNoPart;
    }
    change.mPosition = HasPlace(flags) ? ReadPackedPosition(reader) : Vector3();
    change.mDirection = flags & (HasSource | HasDirection) ? ReadCoarseDirection(reader) : Vector3();
    return change;
}

void WriteObjectChanges(BitWriter &writer, Span<const ObjectChange> changes)
{
    writer.PackBits(changes.mCount - 1, 5);
    for (const ObjectChange &change : changes)
    {
        WriteObjectChange(writer, change);
    }
}

u32 ReadObjectChanges(BitReader &reader, ObjectChange (&outChanges)[kMostObjectChanges])
{
    const u32 count = reader.ReadBits(5) + 1;
    for (u32 i = 0; i < count; ++i)
    {
        outChanges[i] = ReadObjectChange(reader);
    }
    return reader.HasFailed() ? 0 : count;
}
}
