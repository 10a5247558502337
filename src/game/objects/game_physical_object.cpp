#include "game/objects/game_physical_object.h"

#include "audio/space/occlusion.h"
#include "core/streams/memory_stream.h"
#include "core/streams/packed_values.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/property_names.h"
#include "game/objects/object_hooks.h"
#include "game/objects/object_states.h"
#include "game/objects/physical_object_client.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kRecordVersion = 9;
constexpr u32 kMostStateBytes = 292;
constexpr f32 kBottomOfWorld = 25; // +y is down
constexpr u16 kTaggedEvent = 10000;

constexpr NameHash kTeamCategory = 0x03B215FE;

constinit ClassInstanceTable<GamePhysicalObject> sObjects{256};
}

const ClassInstanceTable<GamePhysicalObject> &GetGamePhysicalObjects()
{
    return sObjects;
}

GamePhysicalObject *FindGamePhysicalObject(EntityId id)
{
    return sObjects.FindClassInstance(id);
}

GamePhysicalObject::GamePhysicalObject(u16 classId, EntityId id)
    : PhysicalObject(classId, id), mTeam(HashName("Neutral"))
{
    mBlueprintCategory = HashName("PhysicalObject");
    sObjects.AddClassInstance(*this);
}

GamePhysicalObject::~GamePhysicalObject()
{
    sObjects.RemoveClassInstance(*this);
}

// Position and motion. Values are also stored, for objects without a body.

Vector3 GamePhysicalObject::GetPosition() const
{
    return GetPhysicsComponent() ? PhysicalObject::GetPosition() : mPosition;
}

Matrix3 GamePhysicalObject::GetOrientation() const
{
    return GetPhysicsComponent() ? PhysicalObject::GetOrientation() : mOrientation;
}

Vector3 GamePhysicalObject::GetVelocity() const
{
    return GetPhysicsComponent() ? PhysicalObject::GetVelocity() : mVelocity;
}

void GamePhysicalObject::SetVelocity(const Vector3 &velocity)
{
    PhysicalObject::SetVelocity(velocity);
    mVelocity = velocity;
}

void GamePhysicalObject::SetPosition(const Vector3 &position)
{
    PhysicalObject::SetPosition(position);
    mPreviousPosition = mPosition;
    mPosition = position;
}

void GamePhysicalObject::SetOrientation(const Matrix3 &orientation)
{
    PhysicalObject::SetOrientation(orientation);
    mOrientation = orientation;
}

void GamePhysicalObject::SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify)
{
    mPosition = position;
    mOrientation = orientation;
    PhysicalObject::SetTransform(position, orientation, notify);
}

void GamePhysicalObject::Teleport(const Vector3 &position, const Quaternion &rotation)
{
    SetTransform(position, MatrixFromQuaternion(rotation), false);
    const TransformPayload place{position, rotation};
    SendToClientObjects(*this, CreateEntityMessage(MessageId::ObjectTeleported, place, GetClassId()));
}

void GamePhysicalObject::Kill()
{
    mPosition = GetPosition();
    mOrientation = GetOrientation();
    PhysicalObject::Kill();
}

bool GamePhysicalObject::RayTest(const RayQuery &query, RayHit &hit)
{
    return !(gBulletTest.mIsOn && HasStateFlag(PassesBullets)) && PhysicalObject::RayTest(query, hit);
}

bool GamePhysicalObject::GetTargetSphere(Vector3 &outCentre, f32 &outRadius) const
{
    const ModelClientObject *client = FindModelClientObject(GetId());
    if (client && client->GetModel())
    {
        const ModelBounds &sphere = client->GetModel()->GetModelBoundingSphere();
        outCentre = sphere.mCentre;
        outRadius = sphere.mRadius;
        return outRadius >= 0;
    }
    const EntityCollisionShape *shape =
        GetPhysicsComponent() ? GetPhysicsComponent()->GetPhysicsComponentShape() : nullptr;
    if (!shape)
    {
        return false;
    }
    outCentre = GetPosition() + ToWorld(GetOrientation(), shape->GetBounds().GetCentre());
    outRadius = shape->GetBoundingRadius();
    return true;
}

// Entity interface

void GamePhysicalObject::Activate()
{
    PhysicalObject::Activate();
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyInactive(!IsBodyWanted());
    }
}

void GamePhysicalObject::Deactivate()
{
    PhysicalObject::Deactivate();
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyInactive(true);
    }
}

void GamePhysicalObject::ApplyBlueprint(const Blueprint &blueprint)
{
    PhysicalObject::ApplyBlueprint(blueprint);
    mSurfaceMaterial = GetBlueprintInt(&blueprint, kSurfaceCategory, mSurfaceMaterial);
    mTypeKey = GetBlueprintInt(&blueprint, ActorAttribute::kTypeKey, mTypeKey);
    mTeam = GetBlueprintInt(&blueprint, ActorAttribute::kTeam, mTeam);
}

void GamePhysicalObject::DestroyFallen()
{
    FireDestroyedEvent();
    DestroyEntityAndNotify(*this);
}

void GamePhysicalObject::Update()
{
    PhysicalObject::Update();
    const PhysicsComponent *physics = GetPhysicsComponent();
    if (physics && !physics->IsPhysicsBodyAtRest() && GetPosition().y > kBottomOfWorld)
    {
        DestroyFallen();
        return;
    }
    ApplyDamageOverTime();
    if (mHealthChange.mIsRunning)
    {
        RefillGauge(gFrameTimer.mScaledFrameTime);
    }
}

bool GamePhysicalObject::IsIdle() const
{
    return PhysicalObject::IsIdle() && mBurnTimeLeft <= 0 && !mHealthChange.mIsRunning;
}

bool GamePhysicalObject::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case CharacterProperty::kIsPlayer:
        outValue.AssignBoolValue(false);
        return true;
    case 0xEAC16301:
        outValue.AssignAttributeRefValue({kTeamCategory, GetTeam()});
        return true;
    default:
        return PhysicalObject::GetProperty(key, outValue, query);
    }
}

// Messages

/// Asks the game's rules to tag it. They answer with MessageId::Tag.
void GamePhysicalObject::AskForTag()
{
    if (!IsEntityLive(*this) || IsPlayerSide() || GetHealth() <= 0 || mIsTagged)
    {
        return;
    }
    const TagPayload tag{.mTarget = GetId(), .mFlags = 1};
    SendEntityMessage(*this, CreateEntityMessage(MessageId::Tag, tag, GetClassId()), ToGameSystem);
}

void GamePhysicalObject::ApplyTag(const TagPayload &tag)
{
    const bool wasTagged = mIsTagged;
    mIsTagged = tag.mFlags & 1;
    if (mIsTagged && !wasTagged)
    {
        FireEvent(kTaggedEvent);
    }
}

bool GamePhysicalObject::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Hide:
        PhysicalObject::HandleMessage(message);
        // An object that is hidden twice has no body the second time, but must get it back all the same. Inactive
        // objects have no active body either.
        mWasSolidWhenHidden =
            mWasSolidWhenHidden ||
            (GetPhysicsComponent() && (IsActive() ? !GetPhysicsComponent()->IsPhysicsBodyInactive() : IsBodyWanted()));
        SetCollisionsOff(true);
        return true;
    case MessageId::Unhide:
        PhysicalObject::HandleMessage(message);
        if (std::exchange(mWasSolidWhenHidden, false))
        {
            SetCollisionsOff(false);
        }
        return true;
    case MessageId::CollisionsOn:
    case MessageId::CollisionsOff:
        PhysicalObject::HandleMessage(message);
        RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
        return true;
    case MessageId::TagObject:
        AskForTag();
        return true;
    case MessageId::Tag:
        if (const auto *tag = message.GetPayload<TagPayload>())
        {
            ApplyTag(*tag);
        }
        return true;
    case MessageId::SetLinkedEntity:
        if (const auto *entity = message.GetPayload<WordPayload>())
        {
            mLinkedId = entity->mValue;
            RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
        }
        return true;
    case MessageId::SetStatusEffect:
        if (const auto *effect = message.GetPayload<WordPayload>())
        {
            mStatusEffect = effect->mValue;
        }
        return true;
    case MessageId::HitRecord:
    case MessageId::PackedHitRecord:
        RepostEntityMessage(message, ToAllMachines);
        return true;
    case MessageId::EntityHit:
    case MessageId::PackedEntityHit:
        RepostEntityMessage(message, ToClientObjects, GetId());
        return true;
    default:
        return HandleDamageMessage(message) || PhysicalObject::HandleMessage(message);
    }
}

// State from which the client half is created. PhysicalObjectClient reads it in the same order.

void GamePhysicalObject::WriteStateBits(BitWriter &writer) const
{
    WriteQuaternion32(writer, QuaternionFromMatrix3(GetOrientation()));
    WritePackedPosition(writer, GetPosition());
    WritePackedFloat(writer, mHealth);
    for (u32 part = 0; part < 3; ++part)
    {
        writer.WriteOptionalInt32(GetModelPart(part));
    }
    writer.WriteOptionalInt32(mAnimation);
    writer.PackBits(mAnimation ? mAnimationFlags : 0, 32);
    WritePackedFloat(writer, mAnimationTime);
    WritePackedFloat(writer, mAnimationRate);
    writer.PackBits(GetStateFlags(), 32);
    WriteEntityIdBits(writer, mAttachParent);
    writer.WriteOptionalInt32(mAttachParameter);
    writer.WriteOptionalInt32(mBlueprintName);
    writer.PackBits(mClockSpeed, 16);
    writer.PackBits(mClockCycle, 8);
    writer.WriteOptionalInt32(mBlueprintCategory);
    writer.WriteBool(IsDamageable());
    writer.WriteOptionalInt32(mTypeKey);
    writer.WriteOptionalInt32(mSurfaceMaterial);
    writer.WriteOptionalInt32(mTeam);
    writer.WriteBool(GetAi() != nullptr);
    writer.WriteOptionalInt32(mLinkedId);
    writer.WriteBool(mIsTagged);
    WriteEntityIdBits(writer, mOwnerId);
}

void GamePhysicalObject::WriteReplicatedState(Stream &stream) const
{
    u8 buffer[kMostStateBytes];
    BitWriter writer(buffer);
    WriteStateBits(writer);
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    WriteStreamU32(stream, bytes.mCount);
    WriteStreamBytes(stream, bytes.mCount, bytes.mData);
}

void GamePhysicalObject::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    WriteReplicatedState(data);
    SendCreationData(*this, data, player, reliable);
    if (FindMachineOfPlayer(player) <= 0)
    {
        return;
    }
    if (GetAi())
    {
        GetAi()->TellAnimationTo(player);
    }
    if (mAttachRequest)
    {
        const ForwardMessagesToPlayer forward(player);
        RepostEntityMessage(*mAttachRequest, ToClientObjects, GetId(), Reliability::Yes);
    }
}

ObjectStatePayload GamePhysicalObject::GetObjectState() const
{
    return {.mBits = (IsDamageable() ? ObjectIsDamageable : 0u) | (GetAi() ? ObjectHasAi : 0u) | ObjectStatusIsOver,
            .mRotation = QuaternionFromMatrix3(GetOrientation()),
            .mPosition = GetPosition(),
            .mHealth = mHealth,
            .mModel = GetModelPart(0),
            .mAnimation = mAnimation,
            .mAnimationFlags = mAnimationFlags,
            .mStateFlags = GetStateFlags(),
            .mAttachParent = mAttachParent,
            .mAttachParameter = mAttachParameter,
            .mBlueprintName = mBlueprintName,
            .mStatusEffect = mStatusEffect};
}

FullObjectStatePayload GamePhysicalObject::GetFullObjectState() const
{
    return {.mRotation = QuaternionFromMatrix3(GetOrientation()),
            .mPosition = GetPosition(),
            .mHealth = mHealth,
            .mModelParts = {GetModelPart(0), GetModelPart(1), GetModelPart(2)},
            .mAnimation = mAnimation,
            .mAnimationFlags = mAnimation ? mAnimationFlags : 0,
            .mAnimationTime = mAnimationTime,
            .mAnimationRate = mAnimationRate,
            .mStateFlags = GetStateFlags(),
            .mAttachParent = mAttachParent,
            .mAttachParameter = mAttachParameter,
            .mBlueprintName = mBlueprintName,
            .mClockSpeed = mClockSpeed,
            .mClockCycle = mClockCycle};
}

// Stored record

void GamePhysicalObject::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kRecordVersion);
    PhysicalObject::TransferFields(fields);
    fields.Set(mWasSolidWhenHidden, fields.Value(u32(mWasSolidWhenHidden)) & 1);
    fields.If(version >= 2, mTypeKey, mSurfaceMaterial);
    fields.If(version >= 3, mTeam);
    fields.If(version >= 5, mLinkedId);
    fields.If(version >= 7, mLastAttacker);
    fields.If(version >= 6, mIsTagged);
    fields.If(version >= 9, mOwnerId);
    if (version == 7 && mLastAttacker != kNoEntity && mLinkedId == kNoEntity)
    {
        fields.Set(mLinkedId, mLastAttacker);
        fields.Set(mLastAttacker, kNoEntity);
    }
}

extern const EntityClass KovraEntityClass_PhysicalObject = {
    .mId = PhysicalObject::kClass,
    .mName = "KovraEntityClass_PhysicalObject",
    .mCreate = CreateEntity<GamePhysicalObject>,
    .mOnCreate = CreateClientFromMessage<PhysicalObjectClient, EntityMessage>,
};
}
