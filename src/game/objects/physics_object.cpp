#include "game/objects/physics_object.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/objects/object_states.h"
#include "physics/physics_component.h"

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

void PhysicsObject::ReadBodySettings(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version < 2)
    {
        SetBodyKind(BodyKind::Fixed, version == 0);
        return;
    }
    const u32 kind = ReadStreamU32(stream);
    SetBodyKind(version >= 5 ? static_cast<BodyKind>(kind) : kind != 0 ? BodyKind::Fixed : BodyKind::Free);
    PhysicsComponent *physics = GetPhysicsComponent();
    if (!physics)
    {
        stream.Fail("a body of an unknown kind");
        return;
    }
    if (version < 3)
    {
        return;
    }
    physics->SetPhysicsBodyShapeKind(static_cast<BodyShapeKind>(ReadStreamU32(stream)));
    physics->SetGravityFactor(ReadStreamFiniteF32(stream));
    physics->SetRestitution(ReadStreamFiniteF32(stream));
    physics->SetFriction(ReadStreamFiniteF32(stream));
    physics->SetBodyLinearDamping(ReadStreamFiniteF32(stream));
    const f32 inverseMass = ReadStreamFiniteF32(stream);
    physics->SetPhysicsBodyInverseMass(inverseMass > 0 ? inverseMass : 1);
    if (version >= 4)
    {
        physics->SetBodyAngularDamping(ReadStreamFiniteF32(stream));
    }
}

void PhysicsObject::WriteBodySettings(Stream &stream) const
{
    const PhysicsComponent *physics = GetPhysicsComponent();
    const BodyKind kind = physics ? physics->GetKind() : HasStateFlag(Fixed) ? BodyKind::Fixed : BodyKind::Free;
    WriteStreamU32(stream, kSettingsVersion);
    WriteStreamU32(stream, static_cast<u32>(kind));
    WriteStreamU32(stream, physics ? static_cast<u32>(physics->GetPhysicsBodyShapeKind()) : 0);
    WriteStreamF32(stream, physics ? physics->GetGravityFactor() : 1);
    WriteStreamF32(stream, physics ? physics->GetRestitution() : 1);
    WriteStreamF32(stream, physics ? physics->GetFriction() : 0.2f);
    WriteStreamF32(stream, physics ? physics->GetLinearDamping() : 1 - 0.999f);
    WriteStreamF32(stream, physics ? physics->GetPhysicsBodyInverseMass(false) : 1);
    WriteStreamF32(stream, physics ? physics->GetAngularDamping() : 1 - 0.99f);
}

void PhysicsObject::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kRecordVersion)
    {
        stream.Fail("a loose object of a later version");
        return;
    }
    ReadBodySettings(stream);
    GamePhysicalObject::Read(stream);
    const auto readFlag = [&] { return version < 5 ? ReadStreamU32(stream) != 0 : ReadStreamBool(stream); };
    mProbePasses.m400 = version >= 1 && readFlag();
    mProbePasses.m4000 = version >= 4 && readFlag();
    mFlagA = version < 2 || ReadStreamBool(stream);
    mBlocksView = version >= 3 && ReadStreamBool(stream);
    mProbePasses.m2000 = version < 6 || ReadStreamBool(stream);
    const PhysicsComponent *physics = GetPhysicsComponent();
    if (!stream.HasFailed() && (physics && physics->GetKind() == BodyKind::Fixed) != HasStateFlag(Fixed))
    {
        SetBodyKind(HasStateFlag(Fixed) ? BodyKind::Fixed : BodyKind::Free);
    }
}

void PhysicsObject::Write(Stream &stream) const
{
    WriteStreamU32(stream, kRecordVersion);
    WriteBodySettings(stream);
    GamePhysicalObject::Write(stream);
    WriteStreamBool(stream, mProbePasses.m400);
    WriteStreamBool(stream, mProbePasses.m4000);
    WriteStreamBool(stream, mFlagA);
    WriteStreamBool(stream, mBlocksView);
    WriteStreamBool(stream, mProbePasses.m2000);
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
            ApplyClassState(copy.mObject, message.mTimeStamp, true);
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
