#include "game/objects/physical_object.h"

#include "core/time/frame_timer.h"
#include "entity/core/volume_base.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"
#include "game/objects/blocked_links.h"
#include "game/objects/explosion.h"
#include "game/objects/model_client_object.h"
#include "game/objects/object_hooks.h"
#include "game/spawners/spawn_controller.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "world/blast_definition.h"

namespace Kovra
{
namespace
{
constexpr u16 kKilledEvent = 3;

enum PropertyKey : NameHash
{
    HealthProperty = 0x4E55459D,
    IsDeadProperty = 0x727910FE,
    HealthPercentProperty = 0x9F6F5F1D,
    SpeedProperty = 0xCFA6242C,
    DamageableProperty = 0xDCC2CB82,
    MaximumHealthProperty = 0xDCCBC4D2,
    HasClientModelProperty = 0xEFFAEBDC,
};

constinit ClassInstanceTable<PhysicalObject> sObjects{1024};
}

ObjectHooks gObjectHooks;
BulletTest gBulletTest;

const ClassInstanceTable<PhysicalObject> &GetPhysicalObjects()
{
    return sObjects;
}

PhysicalObject *FindPhysicalObject(EntityId id)
{
    return sObjects.FindClassInstance(id);
}

PhysicalObject::PhysicalObject(u16 classId, EntityId id) : BaseEntity(classId, id)
{
    sObjects.AddClassInstance(*this);
}

PhysicalObject::~PhysicalObject()
{
    ReleaseEntityMessage(mPendingClientMessage);
    ReleaseEntityMessage(mAttachRequest);
    delete mAi;
    DestroyPhysicsBody(mPhysics);
    sObjects.RemoveClassInstance(*this);
}

void PhysicalObject::Shutdown()
{
    SetNavLinksBlocked(false);
    mBlockedLinks.ClearBuffer();
    SetPhysicsComponent(nullptr);
    DestroyAiController();
    NoteSpawnedEnd(GetId(), false);
    BaseEntity::Shutdown();
}

// Position and motion

bool PhysicalObject::GetPosition(Vector3 &outPosition) const
{
    outPosition = GetPosition();
    return true;
}

Vector3 PhysicalObject::GetPosition() const
{
    return mPhysics ? mPhysics->GetPhysicsBodyPosition() : Vector3();
}

Matrix3 PhysicalObject::GetOrientation() const
{
    return mPhysics ? mPhysics->GetPhysicsBodyOrientation() : Matrix3();
}

Vector3 PhysicalObject::GetVelocity() const
{
    return mPhysics ? mPhysics->GetPhysicsBodyVelocity() : Vector3();
}

Vector3 PhysicalObject::GetAngularVelocity() const
{
    Vector3 linear, angular;
    if (mPhysics)
    {
        mPhysics->GetPhysicsComponentVelocities(linear, angular);
    }
    return angular;
}

void PhysicalObject::SetPosition(const Vector3 &position)
{
    if (mPhysics)
    {
        mPhysics->SetPhysicsBodyPosition(position);
    }
}

void PhysicalObject::SetOrientation(const Matrix3 &orientation)
{
    if (mPhysics)
    {
        mPhysics->SetPhysicsBodyOrientation(orientation);
    }
}

void PhysicalObject::SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify)
{
    if (mPhysics)
    {
        mPhysics->SetPhysicsBodyOrientation(orientation);
        mPhysics->SetPhysicsBodyPosition(position);
    }
    if (notify)
    {
        const TransformPayload place{position, QuaternionFromMatrix3(orientation)};
        SendToClientObjects(*this, CreateEntityMessage(MessageId::SetTransform, place, GetClassId()));
    }
}

void PhysicalObject::SetVelocity(const Vector3 &velocity)
{
    if (!mPhysics)
    {
        return;
    }
    if (mPhysics->GetKind() == BodyKind::FrameMoved) // the usual velocity doesn't move such a body
    {
        mPhysics->SetFrameVelocity(velocity);
        return;
    }
    mPhysics->SetPhysicsComponentVelocities(velocity, GetAngularVelocity());
}

void PhysicalObject::SetAngularVelocity(const Vector3 &velocity)
{
    if (mPhysics)
    {
        mPhysics->SetPhysicsComponentVelocities(GetVelocity(), velocity);
    }
}

void PhysicalObject::AddVelocity(const Vector3 &velocity, bool isVelocityChange)
{
    if (mPhysics)
    {
        mPhysics->AddPhysicsBodyMotion(velocity, isVelocityChange);
    }
}

void PhysicalObject::ApplyImpulse(const Vector3 &impulse, const Vector3 &point, bool isVelocityChange)
{
    if (mPhysics)
    {
        mPhysics->ApplyImpulseAtPoint(impulse, point, isVelocityChange);
    }
}

// The body

void PhysicalObject::SetPhysicsComponent(PhysicsComponent *component)
{
    if (component != mPhysics)
    {
        DestroyPhysicsBody(mPhysics);
    }
    mPhysics = component;
    if (component)
    {
        component->SetPhysicsBodyOwner(GetId());
    }
}

void PhysicalObject::SetPhysicalObjectFlags(u32 flags)
{
    const u32 changed = mStateFlags ^ flags;
    mStateFlags = flags;
    if (mPhysics && (changed & (CollisionsOff | Absent)))
    {
        mPhysics->SetPhysicsBodyInactive(!IsBodyWanted() || !IsEntityLive(*this));
        mIsBodySuspended = IsBodyWanted() && !IsEntityLive(*this);
    }
    if (changed & Absent)
    {
        OnAbsenceChanged();
        SendState();
    }
}

void PhysicalObject::SetStateFlag(StateFlags flag, bool isSet)
{
    SetPhysicalObjectFlags(isSet ? mStateFlags | flag : mStateFlags & ~u32(flag));
}

bool PhysicalObject::IsBodyWanted() const
{
    return !(mStateFlags & (CollisionsOff | Intangible | Absent)) &&
           (mAttachParent == kNoEntity || HasStateFlag(LinkedToParent));
}

void PhysicalObject::SuspendBody()
{
    if (mPhysics && !mPhysics->IsPhysicsBodyInactive() && !HasStateFlag(CollisionsOff))
    {
        mIsBodySuspended = true;
        mPhysics->SetPhysicsBodyInactive(true);
        RefreshNavBlocking(false);
    }
}

void PhysicalObject::ResumeBody()
{
    if (mIsBodySuspended)
    {
        mIsBodySuspended = false;
        if (mPhysics)
        {
            mPhysics->SetPhysicsBodyInactive(!IsBodyWanted());
        }
    }
    RefreshNavBlocking(false);
}

const EntityCollisionShape *PhysicalObject::FindCollisionShape() const
{
    static const EntityCollisionShape sDefaultShape({{-0.5f, 0.5f}, {-0.5f, 0.5f}, {-0.5f, 0.5f}});
    const ModelResource *model = FindModelResource(mModelParts[0]);
    return model && model->mShape ? model->mShape : &sDefaultShape;
}

void PhysicalObject::RebuildCollisionShape()
{
    if (mPhysics)
    {
        if (!IsBodyWanted())
        {
            mPhysics->SetPhysicsBodyInactive(true);
        }
        mPhysics->SetPhysicsComponentShapeFromBox(FindCollisionShape());
    }
}

void PhysicalObject::SetCollisionShapeSource(i32 source)
{
    mShapeSource = source;
    RebuildCollisionShape();
}

void PhysicalObject::SetModelAndAnimation(NameHash model, NameHash animation)
{
    mModelParts[0] = model;
    mAnimation = animation;
    RebuildCollisionShape();
}

void PhysicalObject::SetModelPartWord(NameHash part, u32 index)
{
    mModelParts[index] = part;
    if (index == 0)
    {
        RebuildCollisionShape();
    }
}

bool PhysicalObject::RayTest(const RayQuery &query, RayHit &hit)
{
    const EntityCollisionShape *shape = mPhysics ? mPhysics->GetPhysicsComponentShape() : nullptr;
    if (!shape || query.mIgnoredEntity == GetId() || (mStateFlags & (Intangible | IntangibleToo | PassesRays)) ||
        !shape->RayTest(query, GetOrientation(), GetPosition(), hit))
    {
        return false;
    }
    hit.mEntity = GetId();
    return true;
}

// Navigation

bool PhysicalObject::UpdateBlockedNavLinks()
{
    DynamicArray<NavLinkPlace> links;
    const bool blocks = HasStateFlag(BlocksNavigation) && !(mStateFlags & (NeverBlocksNavigation | IntangibleToo));
    if (!mPhysics || (blocks && !CollectBlockedLinks(*mPhysics, links)))
    {
        return false;
    }
    SetNavLinksBlocked(false);
    bool isChanged = links.GetCount() != mBlockedLinks.GetCount();
    for (u32 i = 0; i < links.GetCount() && !isChanged; ++i)
    {
        isChanged = !(links[i] == mBlockedLinks[i]);
    }
    mBlockedLinks = std::move(links);
    return isChanged;
}

void PhysicalObject::RefreshNavBlocking(bool suspend)
{
    SetNavLinksBlocked(!suspend && HasStateFlag(BlocksNavigation) && !HasStateFlag(CollisionsOff) && mPhysics &&
                       !mPhysics->IsPhysicsBodyInactive());
}

void PhysicalObject::SetNavLinksBlocked(bool isBlocked)
{
    if (isBlocked == mAreLinksBlocked)
    {
        return;
    }
    mAreLinksBlocked = isBlocked;
    for (const NavLinkPlace &link : mBlockedLinks)
    {
        SetLinkBlocked(link, isBlocked);
    }
}

// AI

ObjectAi *PhysicalObject::CreateAiControllerObject()
{
    return gObjectHooks.mCreateAi ? gObjectHooks.mCreateAi(*this) : nullptr;
}

void PhysicalObject::CreateAiController()
{
    if (mAi)
    {
        return;
    }
    mAi = CreateAiControllerObject();
    if (mAi)
    {
        mAi->Start();
    }
}

void PhysicalObject::DestroyAiController()
{
    if (mAi)
    {
        mAi->Stop();
        delete mAi;
        mAi = nullptr;
    }
}

/// Passes a message to the object's AI as if another entity had sent it, and releases it.
static void TellAi(PhysicalObject &object, EntityMessage *message)
{
    if (message && object.GetAi())
    {
        message->mAddress = message->mSecondId = object.GetId();
        object.GetAi()->QueueMessageCopy(*message);
    }
    ReleaseEntityMessage(message);
}

void PhysicalObject::SetAiPaused(bool isPaused)
{
    struct PausePayload
    {
        u32 mUnused = 0;
        u8 mIsPaused = 0;
        u8 mAlsoUnused[3] = {};
    };
    if (mAi)
    {
        TellAi(*this, CreateEntityMessage(MessageId::PauseAi, PausePayload{.mIsPaused = isPaused}));
    }
}

// Life and death

void PhysicalObject::SetHealth(f32 health, f32 maximum)
{
    mHealth = health;
    mMaximumHealth = maximum;
}

void PhysicalObject::Kill()
{
    mHealth = 0;
    if (mAi)
    {
        TellAi(*this, CreateEntityMessage(MessageId::Deactivate));
    }
    FireKilledEvent();
    NoteSpawnedEnd(GetId(), true);
}

void PhysicalObject::FireDestroyedEvent()
{
    FireEntityEvent(*this, EventDestroyed);
}

void PhysicalObject::FireKilledEvent()
{
    FireEntityEvent(*this, kKilledEvent);
}

void PhysicalObject::ApplyBlastImpulse(const Vector3 &origin, const Vector3 &offset, const BlastDefinition &blast)
{
    Vector3 direction = GetPosition() - origin;
    const f32 distance = NormaliseVector3(direction);
    const f32 impulse = blast.GetImpulse(distance);
    if (impulse != 0)
    {
        ApplyImpulse((distance > 0 ? direction : kWorldDown) * impulse, GetPosition() + offset);
    }
}

void PhysicalObject::HandleBlastRequest(const EntityMessage &message)
{
    const auto *payload = message.GetPayload<BlastPayload>();
    if (!payload)
    {
        return;
    }
    const BlastPayload request = *payload;
    Vector3 origin;
    BlastDefinition blast;
    if (FindBlastOrigin(message, request, GetPosition(), origin) && ReadBlastDefinition(request.mBlueprint, blast))
    {
        ApplyBlastImpulse(origin, request.mOffset, blast);
    }
}

// Entity interface

void PhysicalObject::ApplyInitialState(u8 state)
{
    if (mPhysics && !mPhysics->GetPhysicsComponentShape())
    {
        RebuildCollisionShape();
    }
    if (state == Enabled)
    {
        BaseEntity::ApplyInitialState(state);
        ResumeBody();
        if (mAi && IsAlive())
        {
            TellAi(*this, CreateEntityMessage(MessageId::Activate));
        }
        return;
    }
    const bool isFrozenInPlay = state == (Enabled | Frozen);
    if (mAi)
    {
        isFrozenInPlay ? SetAiPaused(true) : TellAi(*this, CreateEntityMessage(MessageId::Deactivate));
    }
    if (isFrozenInPlay)
    {
        // It was frozen when it was saved, but stays visible.
        mIsFrozenInPlay = true;
        BaseEntity::ApplyInitialState(Enabled);
        SuspendBody();
        ReplicateState(kNoEntity, true);
        return;
    }
    SuspendBody();
    BaseEntity::ApplyInitialState(state);
}

void PhysicalObject::OnStateChanged(u8 before, u8 now)
{
    if (now == Enabled)
    {
        mIsFrozenInPlay = false;
        BaseEntity::OnStateChanged(before, now);
        if (!IsActive())
        {
            return; // the events that this has fired have changed it again
        }
        ResumeBody();
        if (mAi && IsAlive())
        {
            if (!mAi->IsRunning())
            {
                mAi->Start();
                TellAi(*this, CreateEntityMessage(MessageId::Activate));
            }
            SetAiPaused(false);
        }
        return;
    }
    if (before == Enabled)
    {
        SetAiPaused(true);
        SuspendBody();
    }
    if (before == Enabled && now == (Enabled | Frozen))
    {
        mIsFrozenInPlay = true; // its client halves stay
    }
    else if (mIsFrozenInPlay)
    {
        mIsFrozenInPlay = false;
        BaseEntity::OnStateChanged(Enabled, now);
    }
    else
    {
        BaseEntity::OnStateChanged(before, now);
    }
}

void PhysicalObject::FollowParent()
{
    if (mAttachParent != kNoEntity && !FindEntity(mAttachParent))
    {
        Detach();
    }
    if (mAttachParent == kNoEntity)
    {
        return;
    }
    const ModelClientObject *client = FindModelClientObject(GetId());
    if (client && client->GetAttachParent() == mAttachParent && client->GetModel())
    {
        const Vector3 position = client->GetPosition();
        const Matrix3 orientation = client->GetOrientation();
        constexpr f32 kNearlyNothing = 1e-6f;
        if (!QuaternionsNearlyEqual(
                QuaternionFromMatrix3(orientation), QuaternionFromMatrix3(GetOrientation()), kNearlyNothing))
        {
            SetOrientation(orientation);
        }
        const Vector3 way = position - GetPosition();
        if (Dot3(way, way) >= kNearlyNothing)
        {
            SetPosition(position);
        }
    }
    else if (const PhysicalObject *parent = FindPhysicalObject(mAttachParent))
    {
        SetPosition(parent->GetPosition());
    }
}

void PhysicalObject::Update()
{
    if (mAnimation)
    {
        mAnimationTime += gFrameTimer.mScaledFrameTime;
    }
    FollowParent();
    if (mPendingClientMessage && FindClientObject(GetId()))
    {
        EntityMessage *message = mPendingClientMessage;
        mPendingClientMessage = nullptr;
        SendEntityMessage(*this, message, ToClientObjects);
    }
}

bool PhysicalObject::IsIdle() const
{
    return !mAnimation && mAttachParent == kNoEntity && !mPendingClientMessage &&
           (!mPhysics || mPhysics->IsPhysicsBodyAtRest() || mPhysics->IsPhysicsBodyInactive());
}

void PhysicalObject::ApplyBlueprint(const Blueprint &blueprint)
{
    if (mAi)
    {
        mAi->ApplyBlueprint(blueprint);
    }
}

/// Gets the position of the model's locator that the query names.
static bool GetLocatorPosition(const PhysicalObject &object, const TypedValue *query, TypedValue &outValue)
{
    i32 locator = 0;
    const ModelClientObject *client =
        query && query->GetIntValue(locator) && locator != 0 ? FindModelClientObject(object.GetId()) : nullptr;
    ModelPlace place;
    if (!client || !client->GetModel() || !client->GetModel()->FindModelLocator(u32(locator), place, true))
    {
        return false;
    }
    outValue.AssignVector3Value(place.mPosition);
    return true;
}

bool PhysicalObject::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if ((mAi && mAi->GetProperty(key, outValue, query)) ||
        (key == PositionProperty && GetLocatorPosition(*this, query, outValue)) ||
        GetPlaceProperty(key, GetPosition(), GetOrientation(), outValue))
    {
        return true;
    }
    switch (key)
    {
    case HealthProperty:
        outValue.AssignFloatValue(GetHealth());
        return true;
    case IsDeadProperty:
        outValue.AssignBoolValue(GetHealth() <= 0);
        return true;
    case HealthPercentProperty:
    {
        const f32 percent = mMaximumHealth > 0 ? GetHealth() / mMaximumHealth * 100 : 0;
        outValue.AssignFloatValue(percent < 0 ? 0 : percent > 100 ? 100 : percent);
        return true;
    }
    case SpeedProperty:
        outValue.AssignFloatValue(Length3(GetVelocity()));
        return true;
    case DamageableProperty:
        outValue.AssignBoolValue(mIsDamageable);
        return true;
    case MaximumHealthProperty:
        outValue.AssignFloatValue(mMaximumHealth);
        return true;
    case HasClientModelProperty:
    {
        const ModelClientObject *client = FindModelClientObject(GetId());
        outValue.AssignBoolValue(client && client->GetModel());
        return true;
    }
    default:
        return BaseEntity::GetProperty(key, outValue, query);
    }
}

bool PhysicalObject::SetProperty(NameHash key, const TypedValue &value)
{
    return (mAi && mAi->SetProperty(key, value)) || BaseEntity::SetProperty(key, value);
}
}
