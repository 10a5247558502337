#include "game/objects/impacts.h"

#include "core/streams/packed_values.h"
#include "entity/messages/entity_message.h"
#include "render/core/view.h"
#include "render/materials/material.h"
#include "render/materials/material_table.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/damage_types.h"
#include "world/flow/game_rules.h"
#include "world/flow/game_settings.h"

namespace Kovra
{
static constexpr NameHash kWeaponCategory = 0x9372777F;
static constexpr f32 kAlwaysShownWithin = 10; // metres of the camera

void (*gSpawnDecal)(const DecalRequest &request) = nullptr;
void (*gStartCameraShakeAt)(NameHash shake, const Vector3 &position) = nullptr;

// Over the network

static void WriteImpactRecord(BitWriter &writer, const ImpactRecord &record)
{
    writer.WriteOptionalInt32(record.mMaterial);
    writer.WriteStreamUInt16(record.mSurfaceFlags);
    writer.WriteOptionalInt32(record.mCameraShake);
    WritePackedVector3(writer, record.mPosition);
    WriteDirectionBits(writer, Normalised(record.mDirection));
    WriteDirectionBits(writer, Normalised(record.mNormal));
    writer.WriteOptionalInt32(record.mEffect);
    writer.PackBits(GetDamageTypeNumber(record.mDamageType), GetDamageTypeBits());
    writer.WriteOptionalInt32(record.mWeapon);
    WriteEntityIdBits(writer, record.mShooter);
    WriteEntityIdBits(writer, record.mSecondId);
}

bool ReadImpactRecord(const EntityMessage &message, ImpactRecord &outRecord)
{
    if (message.mId == MessageId::HitRecord)
    {
        const auto *record = message.GetPayload<ImpactRecord>();
        outRecord = record ? *record : ImpactRecord();
        return record != nullptr;
    }
    BitReader reader(message.mPayload, message.mPayloadSize);
    ImpactRecord record;
    record.mMaterial = reader.ReadOptionalInt32();
    record.mSurfaceFlags = reader.ReadUInt16Bits();
    record.mCameraShake = reader.ReadOptionalInt32();
    record.mPosition = ReadPackedVector3(reader);
    record.mDirection = ReadDirectionBits(reader);
    record.mNormal = ReadDirectionBits(reader);
    record.mEffect = reader.ReadOptionalInt32();
    record.mDamageType = GetDamageTypeByNumber(reader.ReadBits(GetDamageTypeBits()));
    record.mWeapon = reader.ReadOptionalInt32();
    record.mShooter = ReadEntityIdBits(reader);
    record.mSecondId = ReadEntityIdBits(reader);
    outRecord = record;
    return !reader.HasFailed();
}

EntityMessage *CreateImpactMessage(const ImpactRecord &record)
{
    if (!IsMultiplayerGame())
    {
        return CreateEntityMessage(MessageId::HitRecord, record);
    }
    u8 buffer[sizeof(ImpactRecord)];
    BitWriter writer(buffer);
    WriteImpactRecord(writer, record);
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    EntityMessage *message = CreateEntityMessage(MessageId::PackedHitRecord, bytes.mCount);
    if (message)
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
    }
    return message;
}

// Marks

void SpawnSurfaceDecal(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                       NameHash material, EntityId instigator)
{
    if (!gSpawnDecal)
    {
        return;
    }
    const MaterialRecord *record = FindMaterial(material);
    gSpawnDecal({.mPosition = position,
                 .mDirection = direction,
                 .mNormal = normal,
                 .mEffect = effect,
                 .mDecalSet = record ? record->mPhysicalClass : 0,
                 .mMaterial = material,
                 .mInstigator = instigator});
}

void ShowImpactRecord(const ImpactRecord &record)
{
    const RenderView &view = GetCurrentView();
    const Vector3 way = record.mPosition - view.mPosition;
    if (!FindBlueprint(kWeaponCategory, record.mWeapon) || view.CanSee(record.mPosition) ||
        Dot3(way, way) <= kAlwaysShownWithin * kAlwaysShownWithin)
    {
        SpawnSurfaceDecal(record.mPosition,
                          Normalised(record.mDirection),
                          record.mNormal,
                          record.mEffect,
                          record.mMaterial,
                          record.mSecondId);
    }
    if (record.mCameraShake && gStartCameraShakeAt)
    {
        gStartCameraShakeAt(record.mCameraShake, record.mPosition);
    }
}

static bool HandleImpactMessage(const EntityMessage &message)
{
    if (ImpactRecord record; ReadImpactRecord(message, record))
    {
        ShowImpactRecord(record);
    }
    return true;
}

void StartImpacts()
{
    SetGameNotice(MessageId::HitRecord, HandleImpactMessage);
    SetGameNotice(MessageId::PackedHitRecord, HandleImpactMessage);
}
}
