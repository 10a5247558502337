#include "game/objects/trap.h"

#include "core/maths/finite.h"
#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/message_router.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/objects/explosion.h"
#include "game/objects/impacts.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/weapons/item.h"
#include "game/weapons/item_definition.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kTrapVersion = 2;
static constexpr u32 kTripmineVersion = 0;
static constexpr u32 kCollisionMask = 0xFFFFFFC1; // characters and vehicles walk over them

Trap::Trap(u16 classId, EntityId id) : ExplosiveObject(classId, id)
{
    SetPhysicsComponent(CreatePhysicsComponent(BodyKind::Fixed));
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyFlag(BodyPassesOwnerMoved, true);
        physics->SetPhysicsBodyFlag(BodyPassesOthers, true);
        physics->SetPhysicsBodyCollisionMask(kCollisionMask);
    }
    RemoveFromSyncTable(*this); // nothing about it changes
}

Trap::~Trap() = default;

void Trap::SetPlacer(const Actor &placer)
{
    SetOwnerId(placer.GetId());
    SetTeam(placer.GetTeam());
    NoteOwnerPlayer();
}

void Trap::InitFromPlacement(const PlacementRecord &record)
{
    SetTransform(record.mPosition, MatrixFromQuaternion(record.mRotation), false);
}

void Trap::ApplyBlueprint(const Blueprint &blueprint)
{
    using namespace TrapAttribute;
    mHasBox = GetBlueprintBool(&blueprint, kHasBox, mHasBox);
    for (u32 side = 0; side < 6 && mHasBox; ++side)
    {
        f32 &value = side & 1 ? mBox[side / 2].mMax : mBox[side / 2].mMin;
        value = GetBlueprintFloat(&blueprint, kBox[side], value);
    }
    mArmingDelay = GetBlueprintFloat(&blueprint, kArmingDelay, mArmingDelay);
    const f32 health = GetBlueprintFloat(&blueprint, kHealth, -1);
    if (health >= 0)
    {
        SetHealth(health, health);
        SetDamageable(health != 0);
    }
    mEffect = GetBlueprintInt(&blueprint, kEffect, mEffect);
    mDamageType = GetBlueprintInt(&blueprint, ThrownAttribute::kExplosionDamageType, mDamageType);
    mInnerRadius = GetBlueprintFloat(&blueprint, ThrownAttribute::kInnerRadius, mInnerRadius);
    mOuterRadius = GetBlueprintFloat(&blueprint, ThrownAttribute::kOuterRadius, mOuterRadius);
    mDamage = GetBlueprintFloat(&blueprint, ThrownAttribute::kExplosionDamage, mDamage);
    mImpulse = GetBlueprintFloat(&blueprint, ThrownAttribute::kExplosionImpulse, 1);
    if (const NameHash skin = GetBlueprintInt(&blueprint, ThrownAttribute::kModel, 0))
    {
        SetModelPartWord(skin, 0);
        RebuildCollisionShape();
    }
    mKind = static_cast<u32>(GetBlueprintInteger(&blueprint, kKind, static_cast<i32>(mKind)));
    mPlacementTime = gFrameTimer.mScaledTime;
}

// Waiting

OrientedBox Trap::GetTriggerVolume() const
{
    return MakeOrientedBox(mBox, TransposeMatrix3ToRows(GetOrientation()), GetPosition());
}

bool Trap::IsArmed() const
{
    return mKind != static_cast<u32>(TrapKind::Satchel) && gFrameTimer.mScaledTime > mPlacementTime + mArmingDelay;
}

static bool GetBodyBox(const GamePhysicalObject &object, OrientedBox &outBox)
{
    const PhysicsComponent *physics = object.GetPhysicsComponent();
    const EntityCollisionShape *shape = physics ? physics->GetPhysicsComponentShape() : nullptr;
    if (shape)
    {
        outBox =
            MakeOrientedBox(shape->GetBounds(), TransposeMatrix3ToRows(object.GetOrientation()), object.GetPosition());
    }
    return shape != nullptr;
}

/// Players share a team, but in a match they may be rivals.
bool Trap::IsEnemy(const Actor &character) const
{
    return IsAdversarialGame() && mOwnerPlayer != kNoEntity ? AreRivals(character.mPlayer, mOwnerPlayer)
                                                            : character.GetTeam() != GetTeam();
}

void Trap::Update()
{
    NoteOwnerPlayer(); // unknown after a checkpoint
    if (!IsArmed())
    {
        return;
    }
    const OrientedBox volume = GetTriggerVolume();
    for (const Actor *actor : GetActors())
    {
        OrientedBox body;
        if (IsEntityLive(*actor) && actor->GetHealth() > 0 && IsEnemy(*actor) && !actor->IsDown() &&
            GetBodyBox(*actor, body) && IntersectOrientedBoxes(volume, body))
        {
            Detonate();
            return;
        }
    }
    for (const Vehicle *vehicle : GetVehicles())
    {
        OrientedBox body;
        if (IsEntityLive(*vehicle) && !vehicle->IsDestroyed() && vehicle->GetTeam() != GetTeam() &&
            GetBodyBox(*vehicle, body) && IntersectOrientedBoxes(volume, body))
        {
            Detonate();
            return;
        }
    }
}

ExplosiveObject::Charge Trap::GetCharge() const
{
    return {mDamageType, mDamage, mImpulse, mInnerRadius, mOuterRadius};
}

void Trap::EndExploded()
{
    MarkForDestroy();
    SendToClientObjects(*this, CreateEntityMessage(MessageId::Destroy, FlagPayload{1}, GetClassId()));
}

// Stored record

void Trap::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kTrapVersion);
    GamePhysicalObject::TransferFields(fields);
    const EntityId owner = fields.Value(GetOwnerId());
    fields(mEffect, mDamageType, mBox, mFlag, mHasBox, mHasExploded, mInnerRadius, mOuterRadius);
    fields.Unused(version == 0 ? 4 : 0);
    fields(mDamage);
    // Stored in seconds before the checkpoint, since the clock restarts with the program.
    const f32 placementTime = fields.Value(mPlacementTime - gFrameTimer.mScaledTime);
    fields(mArmingDelay);
    fields.Unused(version <= 1 ? 4 : 0);
    fields(mKind);
    if (fields.IsReading())
    {
        Trap &trap = fields.Edit(*this);
        trap.SetOwnerId(owner);
        trap.mPlacementTime = gFrameTimer.mScaledTime + std::fmin(placementTime, 0);
        trap.mImpulse = GetBlueprintFloat(FindObjectBlueprint(*this), ThrownAttribute::kExplosionImpulse, 1);
    }
}

void Trap::WriteReplicatedState(Stream &stream) const
{
    GamePhysicalObject::WriteReplicatedState(stream);
    WriteStreamU32(stream, FindOwner());
    WriteStreamF32(stream, mPlacementTime);
}

// The wire

void Tripmine::InitFromPlacement(const PlacementRecord &record)
{
    Trap::InitFromPlacement(record);
    mWireEnd = record.mWireEnd;
    mPegRotation = record.mPegRotation;
}

OrientedBox Tripmine::GetTriggerVolume() const
{
    constexpr f32 kHalfWidth = 0.025f;
    constexpr f32 kHeight = 0.2f; // above the ground
    const Vector3 position = GetPosition();
    Vector3 direction = mWireEnd - position;
    const f32 length = NormaliseVector3(direction);
    const Matrix3 axes = MatrixFromDirection(direction);
    return {{kHalfWidth, kHalfWidth, length / 2 + kHalfWidth},
            position + axes.GetForward() * (length / 2) + kWorldUp * kHeight,
            TransposeMatrix3ToRows(axes)};
}

void Tripmine::TransferFields(RecordFields &fields) const
{
    fields.Value(kTripmineVersion); // all versions are alike
    Trap::TransferFields(fields);
    fields(mWireEnd, mPegRotation);
}

void Tripmine::WriteReplicatedState(Stream &stream) const
{
    Trap::WriteReplicatedState(stream);
    WriteStreamVector3(stream, mWireEnd);
    WriteQuaternion(stream, mPegRotation);
}

// Placement by characters

static bool IsSound(const Quaternion &rotation)
{
    const f32 length =
        rotation.x * rotation.x + rotation.y * rotation.y + rotation.z * rotation.z + rotation.w * rotation.w;
    return length > 0.5f && length < 2; // false for NaN
}

bool ReadPlacementRecord(const EntityMessage &message, PlacementRecord &outRecord)
{
    const bool hasWire = message.mPayloadSize == sizeof(outRecord);
    if (!hasWire && message.mPayloadSize != kPlacementSizeWithoutWire)
    {
        return false;
    }
    outRecord = {};
    __builtin_memcpy(static_cast<void *>(&outRecord), message.mPayload, message.mPayloadSize);
    outRecord.mWireEnd = hasWire ? outRecord.mWireEnd : outRecord.mPosition;
    return IsFinite(outRecord.mPosition) && IsFinite(outRecord.mWireEnd) && IsSound(outRecord.mRotation) &&
           IsSound(outRecord.mPegRotation);
}

Trap *PlaceExplosive(const PlacementRecord &record, Actor &placer)
{
    Item *item = placer.mItems.FindItem(kItemGroup, record.mItem);
    const Blueprint *data = FindBlueprint(kItemCategory, record.mItem);
    if (!data || !item || item->IsEmpty() || item->GetKind() != ItemKind::Placeable)
    {
        return nullptr;
    }
    const bool hasWire = GetBlueprintInteger(data, TrapAttribute::kKind, 3) == static_cast<i32>(TrapKind::Tripmine);
    Trap *trap = hasWire ? new (std::nothrow) Tripmine(kNoEntity) : new (std::nothrow) Trap(kNoEntity);
    if (trap)
    {
        item->RemoveCount(1);
        trap->SetPlacer(placer);
        trap->mBlueprintName = record.mItem;
        trap->InitFromPlacement(record);
        trap->ApplyBlueprint(*data);
        trap->ReapplyState();
        trap->ReplicateState(kNoEntity, true);
    }
    return trap;
}

void RemoveTrapsOf(EntityId player)
{
    for (BaseEntity *entity : WalkEntities())
    {
        const bool isTrap = entity->GetClassId() == Trap::kClass || entity->GetClassId() == Tripmine::kClass;
        if (isTrap && static_cast<const Trap *>(entity)->GetPlacerPlayer() == player)
        {
            DestroyEntityAndNotify(*entity);
        }
    }
}

// Client half

TrapClient::TrapClient(u16 classId, EntityId id) : PhysicalObjectClient(classId, id)
{
    mBlueprintCategory = kItemCategory;
}

TrapClient::~TrapClient()
{
    ReleaseEffect(mArmedEffect);
}

void TrapClient::ReadSpawnData(Stream &stream, f32 time)
{
    PhysicalObjectClient::ReadSpawnData(stream, time);
    mPlacer = ReadStreamU32(stream);
    SkipStreamBytes(stream, 4); // when it was laid
    if (GetClassId() != Tripmine::kClass)
    {
        PlaceGroundDecal(GetPosition(), GetOrientation().GetDown());
    }
    const NameHash model = GetBlueprintInt(FindObjectBlueprint(*this), TrapAttribute::kFriendlyModel, 0);
    if (model != 0 && GetModel() && IsFriendly())
    {
        GetModel()->SetModelPart(model, 0);
    }
    if (const NameHash effect = GetBlueprintInt(FindObjectBlueprint(*this), TrapAttribute::kArmedEffect, 0))
    {
        ReleaseEffect(mArmedEffect);
        mArmedEffect = SpawnEffect(GetPosition(), GetOrientation(), effect);
    }
}

bool TrapClient::IsFriendly()
{
    if (const ActorClient *placer = FindActorClient(mPlacer))
    {
        mPlacerPlayer = placer->GetPlayerId();
    }
    const PlayerObjectBase *player = GetLocalPlayerObject();
    const PlayerInfoRecord *own = player ? FindPlayerRecord(player->GetId()) : nullptr;
    const PlayerInfoRecord *other = FindPlayerRecord(mPlacerPlayer);
    return own && other && (own == other || (own->mTeamSlot != kNoTeam && own->mTeamSlot == other->mTeamSlot));
}

void TrapClient::PlaceGroundDecal(const Vector3 &position, const Vector3 &down) const
{
    const NameHash decal = GetBlueprintInt(FindObjectBlueprint(*this), TrapAttribute::kGroundDecal, 0);
    RayQuery query;
    query.mStart = position - down * 0.25f;
    query.mDirection = down;
    query.mLength = 0.5f;
    query.mIgnoredEntity = GetId();
    RayHit ground;
    if (decal != 0 && RayTestStaticWorld(query, ground))
    {
        SpawnSurfaceMark(query.mStart + down * ground.mDistance, down, -down, decal, ground.mSurface, GetId(), 0);
    }
}

bool TrapClient::HandleMessage(const EntityMessage &message)
{
    const bool explodes = message.mId == MessageId::Destroy && message.mPayloadSize > 0 &&
                          *static_cast<const u8 *>(message.mPayload) != 0;
    if (explodes)
    {
        const Blueprint *data = FindObjectBlueprint(*this);
        ShowExplosion(GetPosition(), kWorldUp, GetBlueprintInt(data, TrapAttribute::kEffect, 0));
        StartCameraShakeAt(GetBlueprintInt(data, TrapAttribute::kCameraShake, 0), GetPosition());
    }
    return PhysicalObjectClient::HandleMessage(message);
}

void TripmineClient::ReadSpawnData(Stream &stream, f32 time)
{
    TrapClient::ReadSpawnData(stream, time);
    mWireEnd = ReadVector3(stream);
    mPegRotation = ReadQuaternion(stream);
    PlaceGroundDecal(mWireEnd, MatrixFromQuaternion(mPegRotation).GetDown());
}

void DrawWire(ModelRow &pieces, NameHash model, const Vector3 &from, const Vector3 &to)
{
    constexpr f32 kPiece = 0.25f; // metres
    constexpr u32 kMostPieces = 64;
    Vector3 direction = to - from;
    const f32 length = NormaliseVector3(direction);
    const Matrix3 orientation = MatrixFromDirection(direction);
    for (u32 i = 0; i < kMostPieces && static_cast<f32>(i) * kPiece < length; ++i)
    {
        // The last piece ends with the wire, so it overlaps the one before.
        const f32 start = std::fmax(std::fmin(static_cast<f32>(i) * kPiece, length - kPiece), 0);
        pieces.Draw(i, model, from + direction * start, orientation);
    }
}

void TripmineClient::UpdatePose()
{
    TrapClient::UpdatePose();
    constexpr Vector3 kHeight = kWorldUp * 0.2f;
    const Blueprint *data = FindObjectBlueprint(*this);
    const bool isFriendly = IsFriendly();
    const auto findModel = [&](NameHash friendly, NameHash any)
    {
        const NameHash model = GetBlueprintInt(data, any, 0);
        return isFriendly ? GetBlueprintInt(data, friendly, model) : model;
    };
    const NameHash peg = findModel(TrapAttribute::kFriendlyPegModel, TrapAttribute::kPegModel);
    const NameHash wire = findModel(TrapAttribute::kFriendlyWireModel, TrapAttribute::kWireModel);
    mPeg.Draw(0, peg, mWireEnd, MatrixFromQuaternion(mPegRotation));
    DrawWire(mWire, wire, GetPosition() + kHeight, mWireEnd + kHeight);
}

void TripmineClient::GetBounds(Bounds &outBounds) const
{
    TrapClient::GetBounds(outBounds);
    constexpr f32 kPegSize = 0.3f;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        outBounds[axis].mMin = std::fmin(outBounds[axis].mMin, mWireEnd[axis] - kPegSize);
        outBounds[axis].mMax = std::fmax(outBounds[axis].mMax, mWireEnd[axis] + kPegSize);
    }
}

extern const EntityClass DRAVIK2_ENTITYCLASS_TRAP = {
    .mId = Trap::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_TRAP",
    .mCreate = CreateEntity<Trap>,
    .mOnCreate = CreateClientFromMessage<TrapClient, EntityMessage>,
};

extern const EntityClass DRAVIK2_ENTITYCLASS_TRIPMINE = {
    .mId = Tripmine::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_TRIPMINE",
    .mCreate = CreateEntity<Tripmine>,
    .mOnCreate = CreateClientFromMessage<TripmineClient, EntityMessage>,
};
}
