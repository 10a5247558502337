#include "game/objects/physical_object_client.h"

#include "core/streams/memory_stream.h"
#include "core/streams/packed_values.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/item_holder.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/hit_reactor.h"
#include "game/objects/impacts.h"
#include "game/objects/object_effect.h"
#include "game/objects/object_hooks.h"
#include "game/objects/object_moves.h"
#include "game/objects/object_states.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constinit ClassInstanceTable<PhysicalObjectClient> sObjects{256};

const ClassInstanceTable<PhysicalObjectClient> &GetPhysicalObjectClients()
{
    return sObjects;
}

PhysicalObjectClient *FindPhysicalObjectClient(EntityId id)
{
    return sObjects.FindClassInstance(id);
}

PhysicalObjectClient::PhysicalObjectClient(EntityId id) : PhysicalObjectClient(PhysicalObject::kClass, id) {}

PhysicalObjectClient::PhysicalObjectClient(u16 classId, EntityId id) : ModelClientObject(classId, id)
{
    sObjects.AddClassInstance(*this);
}

PhysicalObjectClient::~PhysicalObjectClient()
{
    delete mHitReactor;
    delete mEffect;
    DestroyPhysicsBody(mBody);
    sObjects.RemoveClassInstance(*this);
}

void PhysicalObjectClient::Shutdown()
{
    delete mHitReactor; // both are freed before the model
    mHitReactor = nullptr;
    delete mEffect;
    mEffect = nullptr;
    mObjectMoves = nullptr;
    ModelClientObject::Shutdown();
}

// Body and position

PhysicsComponent *PhysicalObjectClient::GetPhysicsComponent() const
{
    const PhysicalObject *entity = mBody ? nullptr : FindPhysicalObject(GetId());
    return entity ? entity->GetPhysicsComponent() : mBody;
}

void PhysicalObjectClient::SetClientBody(PhysicsComponent *body)
{
    DestroyPhysicsBody(mBody);
    mBody = body;
    if (body)
    {
        body->SetPhysicsBodyOwner(GetId());
    }
}

bool PhysicalObjectClient::MakeOwnBody(BodyKind kind)
{
    const EntityCollisionShape *shape = FindModelShape();
    if (RunsEntities() || mBody || !shape)
    {
        return false;
    }
    const Vector3 position = GetPosition();
    const Matrix3 orientation = GetOrientation();
    SetClientBody(CreatePhysicsComponent(kind));
    if (mBody)
    {
        mBody->SetPhysicsComponentShapeFromBox(shape);
        mBody->SetPhysicsBodyOrientation(orientation);
        mBody->SetPhysicsBodyPosition(position);
        mBody->SetPhysicsBodyInactive(
            mStateFlags & (PhysicalObject::CollisionsOff | PhysicalObject::Intangible | PhysicalObject::Absent));
    }
    return mBody != nullptr;
}

/// Returns true if the body follows the object. A character simulated here follows his body instead, also while one of
/// his moves holds it.
static bool FollowsObject(const PhysicsComponent *body, EntityId object)
{
    const ActorClient *character = body && body->GetKind() == BodyKind::OwnerMoved ? FindActorClient(object) : nullptr;
    return body && (body->GetKind() == BodyKind::OwnerMoved || body->GetKind() == BodyKind::Fixed) &&
           !(character && character->IsSimulatedHere());
}

/// Returns the body that determines the object's position. Returns null if the body follows the object, or there is
/// none.
const PhysicsComponent *PhysicalObjectClient::FindLeadingBody() const
{
    return GetAttachParent() == kNoEntity && !FollowsObject(mBody, GetId()) ? GetPhysicsComponent() : nullptr;
}

Vector3 PhysicalObjectClient::GetPosition() const
{
    const PhysicsComponent *physics = FindLeadingBody();
    return physics ? physics->GetDrawnPlace().mPosition : ModelClientObject::GetPosition();
}

Matrix3 PhysicalObjectClient::GetOrientation() const
{
    const PhysicsComponent *physics = FindLeadingBody();
    return physics ? physics->GetDrawnPlace().mOrientation : ModelClientObject::GetOrientation();
}

Vector3 PhysicalObjectClient::GetVelocity() const
{
    const PhysicsComponent *physics = FindLeadingBody();
    return physics ? physics->GetPhysicsBodyVelocity() : mVelocityEstimate.GetVelocity();
}

void PhysicalObjectClient::SetTransform(const Vector3 &position, const Matrix3 &rotation)
{
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyOrientation(rotation);
        physics->SetPhysicsBodyPosition(position);
    }
    mVelocityEstimate.Reset();
    ModelClientObject::SetTransform(position, rotation);
}

// Rays

Vector3 FindBulletLead(const PhysicalObjectClient &object)
{
    if (!gBulletTest.mIsOn || gBulletTest.mLeadSpeed <= 0 || object.GetHealth() <= 0)
    {
        return {};
    }
    return object.GetVelocity() * (Length3(object.GetPosition() - gBulletTest.mMuzzle) / gBulletTest.mLeadSpeed);
}

bool PhysicalObjectClient::RayTest(const RayQuery &query, RayHit &hit)
{
    if (gBulletTest.mIsOn && mStateFlags & PhysicalObject::PassesBullets)
    {
        return false;
    }
    RayQuery led = query;
    led.mStart -= FindBulletLead(*this);
    return ModelClientObject::RayTest(led, hit);
}

// Appearing and disappearing

ObjectEffect *PhysicalObjectClient::SetObjectEffectBlueprint(NameHash blueprint)
{
    if (mEffect && mEffect->GetBlueprint() == blueprint)
    {
        return mEffect;
    }
    ObjectEffect *effect = ObjectEffect::Create(blueprint, GetModel());
    if (effect && mEffect && mEffect->GetSettings().mPriority > effect->GetSettings().mPriority)
    {
        delete effect;
        return nullptr;
    }
    delete mEffect;
    mEffect = effect;
    if (effect && effect->GetSettings().mBeginsAtOnce)
    {
        effect->SetEffectState(ObjectEffect::State::On);
        effect->FadeEffectOut(1, true);
    }
    else if (effect)
    {
        effect->FadeEffectIn(1, true);
    }
    return effect;
}

void PhysicalObjectClient::SetStatusEffect(NameHash effect)
{
    if (effect != mStatusEffect)
    {
        mStatusEffect = effect;
        SetObjectEffectBlueprint(effect);
    }
}

bool PhysicalObjectClient::IsDrawn() const
{
    return ModelClientObject::IsDrawn() && !(mEffect && mEffect->HidesModel());
}

void PhysicalObjectClient::UpdatePose()
{
    const bool isChanging = mEffect && mEffect->IsEffectShowing();
    if (isChanging)
    {
        PushDrawHook(*mEffect);
    }
    ModelClientObject::UpdatePose();
    if (isChanging)
    {
        PopDrawHook();
    }
}

/// Restarts the effect, which was made for the old model.
void PhysicalObjectClient::OnModelChanged()
{
    if (mEffect)
    {
        const NameHash blueprint = mEffect->GetBlueprint();
        delete mEffect;
        mEffect = nullptr;
        SetObjectEffectBlueprint(blueprint);
    }
}

// State written by the entity half

void PhysicalObjectClient::ReadStateBits(BitReader &reader, f32 time)
{
    ReplicatedObjectState state;
    state.mRotation = ReadQuaternion32(reader);
    state.mPosition = ReadPackedPosition(reader);
    state.mHealth = ReadPackedFloat(reader);
    for (NameHash &part : state.mModelParts)
    {
        part = reader.ReadOptionalInt32();
    }
    state.mAnimation = reader.ReadOptionalInt32();
    state.mAnimationFlags = reader.ReadBits(32);
    state.mAnimationTime = ReadPackedFloat(reader);
    state.mAnimationRate = ReadPackedFloat(reader);
    state.mStateFlags = reader.ReadBits(32);
    state.mAttachParent = ReadEntityIdBits(reader);
    state.mAttachParameter = reader.ReadOptionalInt32();
    state.mBlueprintName = reader.ReadOptionalInt32();
    state.mClockSpeed = reader.ReadUInt16Bits();
    state.mClockCycle = static_cast<u8>(reader.ReadBits(8));
    const NameHash category = reader.ReadOptionalInt32();
    const bool isDamageable = reader.ReadBool();
    const NameHash typeKey = reader.ReadOptionalInt32();
    const NameHash material = reader.ReadOptionalInt32();
    const NameHash team = reader.ReadOptionalInt32();
    const bool hasAi = reader.ReadBool();
    reader.ReadOptionalInt32(); // the linked entity
    const bool isTagged = reader.ReadBool();
    const EntityId ownerId = ReadEntityIdBits(reader);
    if (reader.HasFailed())
    {
        return;
    }
    if (mIsStateFrozen)
    {
        state.mAttachParent = kNoEntity;
        state.mAttachParameter = 0;
    }
    mBlueprintCategory = category;
    ApplyReplicatedObjectState(state, time, true);
    mIsDamageable = isDamageable;
    mTypeKey = typeKey;
    mSurfaceMaterial = material;
    mTeam = team;
    mIsTagged = isTagged;
    mOwnerId = ownerId;
    mStateFlags = state.mStateFlags;
    if (hasAi && !mMoveManager)
    {
        CreateMoves();
    }
    OnSpawnFlags(state.mStateFlags);
}

void PhysicalObjectClient::ReadSpawnData(Stream &stream, f32 time)
{
    u8 buffer[512];
    const u32 size = ReadStreamCount(stream, 1);
    if (size > sizeof(buffer))
    {
        stream.Fail("the state of an object is too long");
        return;
    }
    if (size != 0 && ReadStreamBytes(stream, size, buffer))
    {
        BitReader reader(buffer, size);
        ReadStateBits(reader, time);
        if (reader.HasFailed())
        {
            stream.Fail("the state of an object is cut short");
        }
    }
}

void PhysicalObjectClient::ApplyClassState(const ObjectStatePayload &payload, f32 time)
{
    mIsDamageable = payload.mBits & ObjectIsDamageable;
    mStateFlags = payload.mStateFlags;
    SetStatusEffect(payload.mStatusEffect);
    ReplicatedObjectState state{.mPosition = payload.mPosition,
                                .mRotation = payload.mRotation,
                                .mHealth = payload.mHealth,
                                .mModelParts = {payload.mModel, 0, 0},
                                .mAnimation = payload.mAnimation,
                                .mAnimationFlags = payload.mAnimationFlags,
                                .mStateFlags = payload.mStateFlags,
                                .mAttachParent = payload.mAttachParent,
                                .mAttachParameter = payload.mAttachParameter,
                                .mBlueprintName = payload.mBlueprintName,
                                .mHasParts = false};
    ApplyReplicatedObjectState(state, time, true);
    if ((payload.mBits & ObjectHasAi) && !mMoveManager)
    {
        CreateMoves();
    }
}

void PhysicalObjectClient::ApplyBasicClassState(const BasicObjectStatePayload &payload, f32 time, bool force)
{
    mIsDamageable = payload.mBits & ObjectIsDamageable;
    mStateFlags = payload.mStateFlags;
    ApplyHealth(payload.mHealth, time);
    ApplyBlueprintName(payload.mBlueprintName);
    const ReplicatedObjectState state{.mPosition = payload.mPosition,
                                      .mRotation = payload.mRotation,
                                      .mStateFlags = payload.mStateFlags,
                                      .mAttachParent = payload.mAttachParent,
                                      .mAttachParameter = payload.mAttachParameter};
    if (force)
    {
        ApplyPlace(state, time, true);
    }
    ApplyAttachment(state, time);
}

void PhysicalObjectClient::ApplyFullClassState(const FullObjectStatePayload &payload, f32 time)
{
    mStateFlags = payload.mStateFlags;
    ApplyReplicatedObjectState({.mPosition = payload.mPosition,
                                .mRotation = payload.mRotation,
                                .mHealth = payload.mHealth,
                                .mModelParts = {payload.mModelParts[0], payload.mModelParts[1], payload.mModelParts[2]},
                                .mAnimation = payload.mAnimation,
                                .mAnimationFlags = payload.mAnimationFlags,
                                .mAnimationTime = payload.mAnimationTime,
                                .mAnimationRate = payload.mAnimationRate,
                                .mStateFlags = payload.mStateFlags,
                                .mAttachParent = payload.mAttachParent,
                                .mAttachParameter = payload.mAttachParameter,
                                .mBlueprintName = payload.mBlueprintName,
                                .mClockSpeed = payload.mClockSpeed,
                                .mClockCycle = payload.mClockCycle},
                               time,
                               true);
}

bool PhysicalObjectClient::CreateMoves()
{
    if (!mMoveManager)
    {
        mMoveManager = mObjectMoves = new (std::nothrow) ObjectMoveManager(*this);
        Wake();
    }
    return mMoveManager != nullptr;
}

// Hits

void PhysicalObjectClient::ApplyHit(const DamageRecord &record, f32 time)
{
    ModelClientObject::ApplyHit(record, time);
    const NameHash reaction = GetBlueprintInt(FindObjectBlueprint(*this), HitReactor::kAttribute, 0);
    if (reaction != 0 && !mHitReactor && GetAnimationEntries())
    {
        mHitReactor = new (std::nothrow) HitReactor(*GetAnimationEntries(), reaction);
    }
    if (mHitReactor)
    {
        mHitReactor->React();
    }
}

void PhysicalObjectClient::OnDamageEvent(const DamageRecord &record, bool)
{
    ShowImpact({.mPosition = record.mPosition,
                .mDirection = record.mDirection,
                .mNormal = record.mNormal,
                .mEffect = record.mSurfaceEffect,
                .mMaterial = GetSurfaceMaterial(),
                .mInstigator = record.mInstigator,
                .mStruck = GetId(),
                .mPart = record.mPart,
                .mBone = record.mBone});
}

void PhysicalObjectClient::HandleDamageNotice(const EntityMessage &message)
{
    DamageRecord record;
    if (!ReadDamageRecord(message, record))
    {
        return;
    }
    const bool isFinished = IsFinishedBy(record);
    if ((DefersDamage() || mIsDeathHandled) && !isFinished)
    {
        OnDamageEvent(record, false);
        return;
    }
    ApplyHit(record, message.mTimeStamp);
    ApplyHealth(isFinished ? 0 : mHealth - record.mAmount, message.mTimeStamp);
    const bool isFatal = isFinished || (!mIsDeathHandled && mHealth <= 0);
    OnDamageEvent(record, isFatal);
    if (isFatal)
    {
        OnKilled(record);
    }
}

void PhysicalObjectClient::OnHitEvent(const EntityImpactRecord &impact)
{
    ShowImpact({.mPosition = impact.mPosition,
                .mDirection = impact.mDirection,
                .mNormal = impact.mNormal,
                .mEffect = impact.mEffect,
                .mMaterial = impact.mMaterialEffect ? impact.mMaterialEffect : GetSurfaceMaterial(),
                .mInstigator = impact.mShooter,
                .mStruck = GetId()});
}

bool PhysicalObjectClient::IsIdle() const
{
    const bool isPlaced = FindLeadingBody() || (!GetInterpolator() && mVelocityEstimate.GetVelocity() == Vector3());
    return ModelClientObject::IsIdle() && isPlaced && !mHitReactor && !mEffect;
}

void PhysicalObjectClient::Update()
{
    if (mObjectMoves)
    {
        mObjectMoves->DriveObject();
    }
    if (mHitReactor)
    {
        mHitReactor->UpdateHitReactor(gFrameTimer.mScaledFrameTime);
    }
    ModelClientObject::Update();
    if (mBody && mBody->GetKind() == BodyKind::OwnerMoved && FollowsObject(mBody, GetId()))
    {
        mBody->SetPhysicsBodyOrientation(GetOrientation());
        mBody->SetPhysicsBodyPosition(GetPosition());
    }
    if (mEffect)
    {
        mEffect->StepEffectEmitter(gFrameTimer.mScaledFrameTime);
    }
    if (!FindLeadingBody())
    {
        mVelocityEstimate.UpdateVelocityEstimate(GetPosition(), gFrameTimer.mScaledFrameTime);
    }
}

bool PhysicalObjectClient::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::CollisionsOn:
    case MessageId::CollisionsOff:
        if (mBody)
        {
            mBody->SetPhysicsBodyInactive(message.mId == MessageId::CollisionsOff);
        }
        return true;
    case MessageId::ClassState:
        if (const auto *state = message.GetPayload<ObjectStatePayload>())
        {
            ApplyClassState(*state, message.mTimeStamp);
        }
        return true;
    case MessageId::CreateClient:
        if (!mIsCreated)
        {
            mIsCreated = true;
            MemoryStream stream(message.mPayload, message.mPayloadSize);
            ReadSpawnData(stream, message.mTimeStamp);
        }
        return true;
    case MessageId::RequestMove:
    case MessageId::EndMove:
        return CreateMoves() && mMoveManager->HandleMessage(message);
    case MessageId::Tag:
        if (const auto *tag = message.GetPayload<TagPayload>())
        {
            mIsTagged = tag->mFlags & 1;
        }
        return true;
    case MessageId::ObjectTeleported:
        if (const auto *place = message.GetPayload<TransformPayload>())
        {
            SetTransform(place->mPosition, MatrixFromQuaternion(NormalisedQuaternion(place->mRotation)));
        }
        return true;
    case MessageId::DamageTaken:
    case MessageId::PackedDamageTaken:
        HandleDamageNotice(message);
        return true;
    case MessageId::EntityHit:
    case MessageId::PackedEntityHit:
        if (EntityImpactRecord impact; ReadImpactRecord(message, impact))
        {
            OnHitEvent(impact);
        }
        return true;
    case MessageId::SelectItem:
    case MessageId::ChangeItem:
    case MessageId::ItemCount:
    case MessageId::ItemCleared:
        return GetItemHolder() && GetItemHolder()->DispatchItemMessage(message);
    default:
        return ModelClientObject::HandleMessage(message);
    }
}
}
