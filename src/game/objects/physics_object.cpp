#include "game/objects/physics_object.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/objects/object_states.h"
#include "physics/physics_component.h"
#include "world/model_object.h"

namespace Kovra
{
namespace
{
constexpr u32 kRecordVersion = 6;
constexpr u32 kSettingsVersion = 5;
constexpr u16 kPassedSurface = 0x200; // bodies of props go through these

/// Payload of MessageId::ClassState.
struct PhysicsObjectPayload
{
    ObjectStatePayload mObject;
    u8 mPasses400 = 0;
    u8 mPasses4000 = 0;
    u8 mPasses2000 = 1;
    u8 mUnused = 0;
};
static_assert(sizeof(PhysicsObjectPayload) == 72);
}

PhysicsObject::PhysicsObject(EntityId id) : GamePhysicalObject(kClass, id)
{
    SetPhysicalObjectFlags(AnimationFollowsBody | AnimationMayFollowBody);
}

void PhysicsObject::SetBodyKind(BodyKind kind, bool updateNavigation)
{
    PhysicsComponent *physics = GetPhysicsComponent();
    if (!physics || physics->GetKind() != kind)
    {
        if (physics)
        {
            physics->SetPhysicsComponentMode(kind);
        }
        else
        {
            SetPhysicsComponent(CreatePhysicsComponent(kind));
        }
        const bool isFixed = kind == BodyKind::Fixed;
        mIsAnnounced = mIsAnnounced && !isFixed;
        SetStateFlag(Fixed, isFixed);
        SetStateFlag(FixedInPlace, isFixed);
    }
    if (updateNavigation)
    {
        SetBlocksNavigation(kind == BodyKind::Fixed);
    }
}

void PhysicsObject::ReapplyState()
{
    GamePhysicalObject::ReapplyState();
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyFlag(BodyReportsImpacts, true);
        physics->SetPhysicsBodyFilterWord(physics->GetPhysicsBodyFilterWord() | kPassedSurface);
    }
}

void PhysicsObject::SetUpdated(bool isUpdated)
{
    GamePhysicalObject::SetUpdated(isUpdated);
    mIsToldIdle = false;
}

void PhysicsObject::Update()
{
    GamePhysicalObject::Update();
    if (IsIdle() && (mIsToldIdle || !IsInSyncTable(*this)))
    {
        Rest();
    }
}

// Stored record

void PhysicsObject::TransferBodySettings(RecordFields &fields) const
{
    const u32 version = fields.Value(kSettingsVersion);
    PhysicsComponent *body = GetPhysicsComponent();
    const BodyKind kind = body ? body->GetKind() : HasStateFlag(Fixed) ? BodyKind::Fixed : BodyKind::Free;
    const u32 stored = version >= 2 ? fields.Value(u32(kind)) : 1;
    if (fields.IsReading())
    {
        const BodyKind old = stored != 0 ? BodyKind::Fixed : BodyKind::Free;
        fields.Edit(*this).SetBodyKind(version >= 5 ? static_cast<BodyKind>(stored) : old, version != 1);
        body = GetPhysicsComponent();
        if (!body)
        {
            return fields.Fail("a body of an unknown kind");
        }
    }
    if (version < 3)
    {
        return;
    }
    const u32 shapeKind = fields.Value(body ? u32(body->GetPhysicsBodyShapeKind()) : 0u);
    const f32 gravityFactor = fields.Value(body ? body->GetGravityFactor() : 1);
    const f32 restitution = fields.Value(body ? body->GetRestitution() : 1);
    const f32 friction = fields.Value(body ? body->GetFriction() : 0.2f);
    const f32 linearDamping = fields.Value(body ? body->GetLinearDamping() : 1 - 0.999f);
    const f32 inverseMass = fields.Value(body ? body->GetPhysicsBodyInverseMass() : 1);
    const f32 angularDamping = version >= 4 ? fields.Value(body ? body->GetAngularDamping() : 1 - 0.99f) : 0;
    if (fields.IsReading())
    {
        body->SetPhysicsBodyShapeKind(static_cast<BodyShapeKind>(shapeKind));
        body->SetGravityFactor(gravityFactor);
        body->SetRestitution(restitution);
        body->SetFriction(friction);
        body->SetBodyLinearDamping(linearDamping);
        body->SetPhysicsBodyInverseMass(inverseMass > 0 ? inverseMass : 1);
        if (version >= 4)
        {
            body->SetBodyAngularDamping(angularDamping);
        }
    }
}

void PhysicsObject::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kRecordVersion);
    TransferBodySettings(fields);
    GamePhysicalObject::TransferFields(fields);
    const auto transferFlag = [&](const bool &flag)
    { version < 5 ? fields.Set(flag, fields.Value(0u) != 0) : fields(flag); };
    if (version >= 1)
    {
        transferFlag(mProbePasses.m400);
    }
    if (version >= 4)
    {
        transferFlag(mProbePasses.m4000);
    }
    fields.If(version >= 2, mFlagA);
    fields.If(version >= 3, mBlocksView);
    fields.If(version >= 6, mProbePasses.m2000);
    const PhysicsComponent *physics = GetPhysicsComponent();
    const bool isFixed = physics && physics->GetKind() == BodyKind::Fixed;
    if (fields.IsReading() && !fields.HasFailed() && isFixed != HasStateFlag(Fixed))
    {
        fields.Edit(*this).SetBodyKind(HasStateFlag(Fixed) ? BodyKind::Fixed : BodyKind::Free);
    }
}

// State for client halves

void PhysicsObject::SendState()
{
    const bool isStill = IsResting() || (HasStateFlag(Fixed) && mHealth != 0);
    mIsToldIdle = IsIdle();
    if (isStill && !IsNetworkGame() && mIsAnnounced)
    {
        return;
    }
    mIsAnnounced = true;
    const PhysicsObjectPayload state{.mObject = GetObjectState(),
                                     .mPasses400 = mProbePasses.m400,
                                     .mPasses4000 = mProbePasses.m4000,
                                     .mPasses2000 = mProbePasses.m2000};
    SendEntityMessage(*this, CreateEntityMessage(MessageId::ClassState, state, GetClassId()), ToClientObjects);
}

void PhysicsObject::WriteReplicatedState(Stream &stream) const
{
    GamePhysicalObject::WriteReplicatedState(stream);
    const PhysicsComponent *physics = GetPhysicsComponent();
    WriteStreamU8(stream, physics ? static_cast<u8>(physics->GetPhysicsBodyShapeKind()) : 0);
    WriteStreamBool(stream, mProbePasses.m400);
    WriteStreamBool(stream, mProbePasses.m4000);
    WriteStreamBool(stream, mProbePasses.m2000);
}

void PhysicsObjectClient::ReadSpawnData(Stream &stream, f32 time)
{
    PhysicalObjectClient::ReadSpawnData(stream, time);
    const u8 shapeKind = ReadStreamU8(stream);
    if (GetClientBody())
    {
        GetClientBody()->SetPhysicsBodyShapeKind(static_cast<BodyShapeKind>(shapeKind));
    }
    mProbePasses.m400 = ReadStreamBool(stream);
    mProbePasses.m4000 = ReadStreamBool(stream);
    mProbePasses.m2000 = ReadStreamBool(stream);
}

void PhysicsObjectClient::Update()
{
    PhysicalObjectClient::Update();
    if (IsIdle())
    {
        Rest();
    }
}

bool PhysicsObjectClient::RayTest(const RayQuery &query, RayHit &hit)
{
    const PhysicalObject *entity = gIsSightTest ? FindPhysicalObject(GetId()) : nullptr; // AIs are on the host
    const bool isSeenThrough = entity && !static_cast<const PhysicsObject *>(entity)->mBlocksView;
    return !isSeenThrough && PhysicalObjectClient::RayTest(query, hit);
}

void PhysicsObjectClient::OnSpawnFlags(u32 stateFlags)
{
    MakeOwnBody(stateFlags & PhysicalObject::Fixed ? BodyKind::Fixed : BodyKind::OwnerMoved);
}

bool PhysicsObjectClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::ClassState)
    {
        if (const auto *state = message.GetPayload<PhysicsObjectPayload>())
        {
            const PhysicsObjectPayload copy = *state;
            ApplyClassState(copy.mObject, message.mTimeStamp);
            mProbePasses = {copy.mPasses400 != 0, copy.mPasses4000 != 0, copy.mPasses2000 != 0};
        }
        return true;
    }
    return PhysicalObjectClient::HandleMessage(message);
}

extern const EntityClass KovraEntityClass_PhysicsObject = {
    .mId = PhysicsObject::kClass,
    .mName = "KovraEntityClass_PhysicsObject",
    .mCreate = CreateEntity<PhysicsObject>,
    .mOnCreate = CreateClientFromMessage<PhysicsObjectClient, EntityMessage>,
};
}
