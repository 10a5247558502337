#include "game/characters/damage_event.h"

#include "core/console/print.h"
#include "core/maths/finite.h"
#include "core/streams/packed_values.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/guest_requests.h"
#include "game/objects/game_physical_object.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprint_store.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/damage_types.h"

#include <cmath>

namespace Kovra
{
DamageEvent MakeDamageEvent(NameHash type, EntityId target, f32 amount, EntityId instigator)
{
    DamageEvent event;
    event.mType = type;
    event.mTarget = target;
    event.mAmount = amount;
    event.mInstigator = instigator;
    return event;
}

DamageRecord MakeDamageRecord(const DamageEvent &event)
{
    DamageRecord record;
    record.mType = event.mType;
    record.mWeapon = event.mWeapon;
    record.mInstigator = event.mInstigator;
    record.mSecondId = event.mSecondId;
    record.mShot = event.mShot;
    record.mAmount = event.mAmount;
    record.mPosition = event.mPosition;
    record.mDirection = event.mDirection;
    record.mNormal = event.mNormal;
    record.mSurfaceEffect = event.mSurfaceEffect;
    record.mTarget = event.mTarget;
    record.mImpulse = event.mImpulse;
    record.mAmmoEffect = event.mAmmoEffect;
    record.mBone = event.mBone;
    record.mSecondBone = event.mSecondBone;
    record.mPart = event.mPart;
    record.mIsSpecialTarget = event.mIsSpecialTarget;
    record.mHitsHead = event.mHitsHead;
    record.mHitsHeart = event.mHitsHeart;
    record.mHitsBelly = event.mHitsBelly;
    record.mDistance = event.mDistance;
    return record;
}

// Writes the fields that events and records end with. All machines must use the same order.
template <class T>
static void WriteDamageBase(BitWriter &writer, const T &event)
{
    writer.PackBits(GetDamageTypeNumber(event.mType), GetDamageTypeBits());
    writer.WriteOptionalInt32(event.mWeapon);
    WriteEntityIdBits(writer, event.mInstigator);
    WriteEntityIdBits(writer, event.mSecondId);
    writer.WriteStreamUInt16(static_cast<u16>(event.mShot));
    WritePackedFloat(writer, event.mAmount);
}
template <class T>
static void ReadDamageBase(BitReader &reader, T &event)
{
    event.mType = GetDamageTypeByNumber(reader.ReadBits(GetDamageTypeBits()));
    event.mWeapon = reader.ReadOptionalInt32();
    event.mInstigator = ReadEntityIdBits(reader);
    event.mSecondId = ReadEntityIdBits(reader);
    event.mShot = reader.ReadUInt16Bits();
    event.mAmount = ReadPackedFloat(reader);
}

/// Writes 1 bit for -1, else 33.
static void WriteOptionalIndex(BitWriter &writer, i32 index)
{
    writer.WriteBool(index != -1);
    if (index != -1)
    {
        writer.PackBits(static_cast<u32>(index), 32);
    }
}
static i32 ReadOptionalIndex(BitReader &reader)
{
    return reader.ReadBool() ? static_cast<i32>(reader.ReadBits(32)) : -1;
}

static void WriteNormalised(BitWriter &writer, const Vector3 &direction)
{
    const bool isUnit = std::fabs(1 - Dot3(direction, direction)) < 1e-5f;
    WriteDirectionBits(writer, isUnit ? direction : Normalised(direction));
}

static void WriteDamageEvent(BitWriter &writer, const DamageEvent &event)
{
    WriteEntityIdBits(writer, event.mTarget);
    writer.WriteOptionalInt32(event.mMuzzle);
    WritePackedVector3(writer, event.mPosition);
    WriteNormalised(writer, event.mDirection);
    WriteNormalised(writer, event.mNormal);
    WriteFixedFloat16(writer, event.mImpulse);
    writer.WriteOptionalInt32(event.mSurfaceEffect);
    writer.WriteOptionalInt32(event.mAmmoEffect);
    writer.WriteIndexPlusOne(event.mBone);
    writer.WriteIndexPlusOne(event.mSecondBone);
    WriteOptionalIndex(writer, event.mPart);
    for (const u8 flag : {event.mIsQuiet,
                          event.mUnused,
                          event.mIsSpecialTarget,
                          event.mIsScoped,
                          event.mHitsHead,
                          event.mHitsHeart,
                          event.mHitsBelly})
    {
        writer.WriteBool(flag != 0);
    }
    writer.WriteBool(event.mDistance >= 0);
    if (event.mDistance >= 0)
    {
        WritePackedFloat(writer, event.mDistance);
    }
    WriteDamageBase(writer, event);
}

static DamageEvent ReadPackedEvent(BitReader &reader)
{
    DamageEvent event;
    event.mTarget = ReadEntityIdBits(reader);
    event.mMuzzle = reader.ReadOptionalInt32();
    event.mPosition = ReadPackedVector3(reader);
    event.mDirection = ReadDirectionBits(reader);
    event.mNormal = ReadDirectionBits(reader);
    event.mImpulse = ReadFixedFloat16(reader);
    event.mSurfaceEffect = reader.ReadOptionalInt32();
    event.mAmmoEffect = reader.ReadOptionalInt32();
    event.mBone = reader.ReadIndexPlusOne();
    event.mSecondBone = reader.ReadIndexPlusOne();
    event.mPart = ReadOptionalIndex(reader);
    for (u8 *flag : {&event.mIsQuiet,
                     &event.mUnused,
                     &event.mIsSpecialTarget,
                     &event.mIsScoped,
                     &event.mHitsHead,
                     &event.mHitsHeart,
                     &event.mHitsBelly})
    {
        *flag = reader.ReadBool();
    }
    event.mDistance = reader.ReadBool() ? ReadPackedFloat(reader) : -1;
    ReadDamageBase(reader, event);
    return event;
}

static void WriteObjectDamageEvent(BitWriter &writer, const DamageRecord &record)
{
    WriteEntityIdBits(writer, record.mTarget);
    WriteFixedFloat16(writer, record.mImpulse);
    WriteFixedFloat16(writer, record.mSpare);
    WritePackedFloat(writer, 0);
    writer.WriteOptionalInt32(record.mAmmoEffect);
    writer.WriteIndexPlusOne(record.mBone);
    writer.WriteIndexPlusOne(record.mSecondBone);
    WriteOptionalIndex(writer, record.mPart);
    for (const u8 flag : {record.mIsSpecialTarget, record.mHitsHead, record.mHitsHeart, record.mHitsBelly})
    {
        writer.WriteBool(flag != 0);
    }
    WritePackedFloat(writer, record.mDistance);
    writer.WriteBool(record.mWasDown != 0);
    WritePackedVector3(writer, record.mPosition);
    WriteNormalised(writer, record.mDirection);
    WriteNormalised(writer, record.mNormal);
    writer.WriteOptionalInt32(record.mSurfaceEffect);
    WriteDamageBase(writer, record);
}

static DamageRecord ReadObjectDamageEvent(BitReader &reader)
{
    DamageRecord record;
    record.mTarget = ReadEntityIdBits(reader);
    record.mImpulse = ReadFixedFloat16(reader);
    record.mSpare = ReadFixedFloat16(reader);
    ReadPackedFloat(reader);
    record.mAmmoEffect = reader.ReadOptionalInt32();
    record.mBone = reader.ReadIndexPlusOne();
    record.mSecondBone = reader.ReadIndexPlusOne();
    record.mPart = ReadOptionalIndex(reader);
    for (u8 *flag : {&record.mIsSpecialTarget, &record.mHitsHead, &record.mHitsHeart, &record.mHitsBelly})
    {
        *flag = reader.ReadBool();
    }
    record.mDistance = ReadPackedFloat(reader);
    record.mWasDown = reader.ReadBool();
    record.mPosition = ReadPackedVector3(reader);
    record.mDirection = ReadDirectionBits(reader);
    record.mNormal = ReadDirectionBits(reader);
    record.mSurfaceEffect = reader.ReadOptionalInt32();
    ReadDamageBase(reader, record);
    return record;
}

/// Creates a message with the record as it lies in memory, or packed if other machines take part.
template <class T>
static EntityMessage *CreateDamageMessage(const T &record, MessageId plain, MessageId packed,
                                          void (*write)(BitWriter &, const T &))
{
    if (!IsMultiplayerGame())
    {
        return CreateEntityMessage(plain, record);
    }
    u8 buffer[sizeof(T)];
    BitWriter writer(buffer);
    write(writer, record);
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    EntityMessage *message = writer.HasOverflowed() ? nullptr : CreateEntityMessage(packed, bytes.mCount);
    if (message)
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
    }
    return message;
}

template <class T>
static bool ReadDamageMessage(const EntityMessage &message, MessageId packed, T (*read)(BitReader &), T &outRecord)
{
    if (message.mId == packed)
    {
        BitReader reader(message.mPayload, message.mPayloadSize);
        outRecord = read(reader);
        if (reader.HasFailed())
        {
            return false;
        }
    }
    else if (message.mPayloadSize == sizeof(T))
    {
        __builtin_memcpy(&outRecord, message.mPayload, sizeof(T));
    }
    else
    {
        return false;
    }
    return std::isfinite(outRecord.mAmount) && std::isfinite(outRecord.mImpulse) &&
           std::isfinite(outRecord.mDistance) && IsFinite(outRecord.mPosition) && IsFinite(outRecord.mDirection) &&
           IsFinite(outRecord.mNormal);
}

/// Other machines may only cause damage in the name of their own player's character.
static bool MayHurt(const EntityMessage &message, const DamageEvent &event)
{
    return IsSentByHost(message) ||
           (MayActForPlayer(message, FindPlayerBehind(event.mInstigator)) && IsPossibleHit(event));
}

bool ReadDamageEvent(const EntityMessage &message, DamageEvent &outEvent)
{
    return ReadDamageMessage(message, MessageId::PackedDamage, ReadPackedEvent, outEvent) && MayHurt(message, outEvent);
}

bool ReadDamageRecord(const EntityMessage &message, DamageRecord &outRecord)
{
    return ReadDamageMessage(message, MessageId::PackedDamageTaken, ReadObjectDamageEvent, outRecord);
}

EntityMessage *CreateDamageRecordMessage(const DamageRecord &record)
{
    return CreateDamageMessage(record, MessageId::DamageTaken, MessageId::PackedDamageTaken, WriteObjectDamageEvent);
}

// Events that couldn't be sent yet.
static constexpr u32 kMostWaiting = 10;
static DamageEvent sWaiting[kMostWaiting];
static u32 sWaitingCount;

EntityMessage *CreateDamageEventMessage(const DamageEvent &event)
{
    EntityMessage *message = CreateDamageMessage(event, MessageId::Damage, MessageId::PackedDamage, WriteDamageEvent);
    if (message)
    {
        message->mAddress = event.mTarget;
        message->mSecondId = event.mInstigator;
        message->mReliable = true;
    }
    return message;
}

static bool PostDamageEvent(const DamageEvent &event)
{
    EntityMessage *message = CreateDamageEventMessage(event);
    PostEntityMessage(message);
    return message != nullptr;
}

void SendDamageEvent(const DamageEvent &event)
{
    if (PostDamageEvent(event))
    {
        return;
    }
    if (sWaitingCount < kMostWaiting)
    {
        sWaiting[sWaitingCount++] = event;
    }
    else
    {
        ConsolePrint(u"There is no room for damage to %d", event.mTarget);
    }
}

void SendWaitingDamageEvents()
{
    // Sending an event may add new ones to the list.
    DamageEvent events[kMostWaiting];
    const u32 count = sWaitingCount;
    for (u32 i = 0; i < count; ++i)
    {
        events[i] = sWaiting[i];
    }
    sWaitingCount = 0;
    for (u32 i = 0; i < count; ++i)
    {
        SendDamageEvent(events[i]);
    }
}

void DropWaitingDamageEvents()
{
    sWaitingCount = 0;
}

f32 LookupDamageTableMultiplier(NameHash table, NameHash type)
{
    const Blueprint *factors = FindBlueprint(kDamageTableCategory, table);
    const Blueprint *known = FindBlueprint(kDamageTypeCategory, type);
    while (known && !FindBlueprintEntry(factors, known->mName))
    {
        known = known->mParent;
    }
    return GetBlueprintFloat(factors, known ? known->mName : type, 0);
}

f32 GetDamageTypeMultiplier(const EntityObject &target, NameHash type, bool hitsHead)
{
    const Blueprint *blueprint = FindObjectBlueprint(target);
    const NameHash normal = GetBlueprintInt(blueprint, ActorAttribute::kDamageTable, 0);
    const NameHash table = hitsHead ? GetBlueprintInt(blueprint, ActorAttribute::kHeadDamageTable, normal) : normal;
    return table != 0 ? LookupDamageTableMultiplier(table, type) : 1;
}

void ApplyDamageEvent(const DamageEvent &event)
{
    if (GamePhysicalObject *target = FindGamePhysicalObject(event.mTarget))
    {
        DamageEvent scaled = event;
        scaled.mAmount *= GetDamageTypeMultiplier(*target, event.mType, event.mHitsHead != 0);
        target->TakeDamage(scaled, false, true);
    }
}
}
