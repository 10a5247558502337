#include "game/objects/impacts.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "audio/space/occlusion.h"
#include "core/streams/packed_values.h"
#include "effects/effects.h"
#include "effects/world/effect_attachment.h"
#include "entity/messages/entity_message.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/objects/explosion.h"
#include "game/objects/model_client_object.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "render/materials/material.h"
#include "render/materials/material_table.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/damage_types.h"
#include "resources/data_names.h"

namespace Kovra
{
static constexpr f32 kAlwaysShownWithin = 10; // metres of the camera

void (*gSpawnDecal)(const DecalRequest &request) = nullptr;

// Over the network

static void WriteBase(BitWriter &writer, const ImpactBase &impact)
{
    WritePackedVector3(writer, impact.mPosition);
    WriteDirectionBits(writer, Normalised(impact.mDirection));
    WriteDirectionBits(writer, Normalised(impact.mNormal));
    writer.WriteOptionalInt32(impact.mEffect);
    writer.PackBits(GetDamageTypeNumber(impact.mDamageType), GetDamageTypeBits());
    writer.WriteOptionalInt32(impact.mWeapon);
    WriteEntityIdBits(writer, impact.mShooter);
    WriteEntityIdBits(writer, impact.mSecondId);
    writer.WriteStreamUInt16(static_cast<u16>(impact.mShot));
    WritePackedFloat(writer, impact.mAmount);
}

static void ReadBase(BitReader &reader, ImpactBase &impact)
{
    impact.mPosition = ReadPackedVector3(reader);
    impact.mDirection = ReadDirectionBits(reader);
    impact.mNormal = ReadDirectionBits(reader);
    impact.mEffect = reader.ReadOptionalInt32();
    impact.mDamageType = GetDamageTypeByNumber(reader.ReadBits(GetDamageTypeBits()));
    impact.mWeapon = reader.ReadOptionalInt32();
    impact.mShooter = ReadEntityIdBits(reader);
    impact.mSecondId = ReadEntityIdBits(reader);
    impact.mShot = reader.ReadUInt16Bits();
    impact.mAmount = ReadPackedFloat(reader);
}

static void WriteRecord(BitWriter &writer, const ImpactRecord &record)
{
    writer.WriteOptionalInt32(record.mMaterial);
    writer.WriteStreamUInt16(record.mSurfaceFlags);
    writer.WriteOptionalInt32(record.mEffect);
    writer.WriteOptionalInt32(record.mCameraShake);
    WriteBase(writer, record);
}

static void ReadRecord(BitReader &reader, ImpactRecord &record)
{
    record.mMaterial = reader.ReadOptionalInt32();
    record.mSurfaceFlags = reader.ReadUInt16Bits();
    reader.ReadOptionalInt32(); // the effect, which is stored again below
    record.mCameraShake = reader.ReadOptionalInt32();
    ReadBase(reader, record);
}

static void WriteRecord(BitWriter &writer, const EntityImpactRecord &record)
{
    WriteEntityIdBits(writer, record.mTarget);
    writer.WriteOptionalInt32(record.mMaterialEffect);
    WriteBase(writer, record);
}

static void ReadRecord(BitReader &reader, EntityImpactRecord &record)
{
    record.mTarget = ReadEntityIdBits(reader);
    record.mMaterialEffect = reader.ReadOptionalInt32();
    ReadBase(reader, record);
}

template <class Record>
static bool ReadEitherForm(const EntityMessage &message, bool isPacked, Record &outRecord)
{
    if (!isPacked)
    {
        const auto *record = message.GetPayload<Record>();
        outRecord = record ? *record : Record();
        return record != nullptr;
    }
    BitReader reader(message.mPayload, message.mPayloadSize);
    outRecord = {};
    ReadRecord(reader, outRecord);
    return !reader.HasFailed();
}

template <class Record>
static EntityMessage *CreateMessage(MessageId plain, MessageId packed, const Record &record)
{
    if (!IsMultiplayerGame())
    {
        return CreateEntityMessage(plain, record);
    }
    u8 buffer[2 * sizeof(Record)];
    BitWriter writer(buffer);
    WriteRecord(writer, record);
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    EntityMessage *message = CreateEntityMessage(packed, bytes.mCount);
    if (message)
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
    }
    return message;
}

bool ReadImpactRecord(const EntityMessage &message, ImpactRecord &outRecord)
{
    return ReadEitherForm(message, message.mId == MessageId::PackedHitRecord, outRecord);
}

bool ReadImpactRecord(const EntityMessage &message, EntityImpactRecord &outRecord)
{
    return ReadEitherForm(message, message.mId == MessageId::PackedEntityHit, outRecord);
}

EntityMessage *CreateImpactMessage(const ImpactRecord &record)
{
    return CreateMessage(MessageId::HitRecord, MessageId::PackedHitRecord, record);
}

EntityMessage *CreateImpactMessage(const EntityImpactRecord &record)
{
    return CreateMessage(MessageId::EntityHit, MessageId::PackedEntityHit, record);
}

// Marks

const Blueprint *FindStruckSurface(const DecalRequest &request)
{
    const Blueprint *surface =
        request.mEffect == kFleshSurface
            ? FindBlueprint(kSurfaceCategory, kFleshSurface)
            : FindBlueprint(kSurfaceCategory, request.mDecalSet ? request.mDecalSet : request.mMaterial);
    return surface ? surface : FindBlueprint(kSurfaceCategory, kDefaultSurface);
}

static void PlaySurfaceSound(const DecalRequest &request, f32 volume = 1)
{
    constexpr NameHash kSound = HashName("ImpactSound");
    PlaySound({.mEvent = FindSoundEvent(GetBlueprintInt(FindStruckSurface(request), kSound, 0)),
               .mPosition = &request.mPosition,
               .mVolume = volume});
}

/// Spawns dust, splinters, sparks or blood. Blood keeps flowing out of a falling body.
static void SpawnImpactEffect(const DecalRequest &request)
{
    constexpr NameHash kEffect = HashName("ImpactEffect");
    constexpr NameHash kRicochet = HashName(Names::kRicochetEffect);
    const NameHash effect = GetBlueprintInt(FindStruckSurface(request), kEffect, 0);
    PlaySurfaceSound(request);
    if (request.mEffect == kRicochet)
    {
        PlaySound({.mEvent = FindSoundEvent(kRicochet), .mPosition = &request.mPosition});
    }
    const ModelClientObject *struck = request.mBone >= 0 ? FindModelClientObject(request.mStruck) : nullptr;
    if (!struck || !struck->GetModel() ||
        !AttachEffectAtBone(*struck->GetModel(), effect, request.mBone, request.mPosition, request.mNormal))
    {
        SpawnEffectAt(request.mPosition, request.mNormal, effect);
    }
}

void ShowImpact(const DecalRequest &request)
{
    SpawnImpactEffect(request);
    if (gSpawnDecal)
    {
        gSpawnDecal(request);
    }
}

static DecalRequest DescribeSurface(const Vector3 &position, const Vector3 &direction, const Vector3 &normal,
                                    NameHash effect, NameHash material, EntityId instigator)
{
    const MaterialRecord *record = FindMaterial(material);
    return {.mPosition = position,
            .mDirection = direction,
            .mNormal = normal,
            .mEffect = effect,
            .mDecalSet = record ? record->mPhysicalClass : 0,
            .mMaterial = material,
            .mInstigator = instigator};
}

void SpawnSurfaceDecal(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                       NameHash material, EntityId instigator)
{
    ShowImpact(DescribeSurface(position, direction, normal, effect, material, instigator));
}

void SpawnSurfaceMark(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                      NameHash material, EntityId instigator, f32 volume)
{
    const DecalRequest request = DescribeSurface(position, direction, normal, effect, material, instigator);
    if (gSpawnDecal)
    {
        gSpawnDecal(request);
    }
    if (volume > 0)
    {
        PlaySurfaceSound(request, volume);
    }
}

void ShowImpactRecord(const ImpactRecord &record)
{
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, record.mDamageType);
    if (GetBlueprintBool(type, DamageTypeAttribute::kIsExplosive, false))
    {
        ShowExplosion(record.mPosition, record.mNormal, record.mEffect);
    }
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
    StartCameraShakeAt(record.mCameraShake, record.mPosition);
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
