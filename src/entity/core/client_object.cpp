#include "entity/core/client_object.h"

#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/core/shown_changes.h"
#include "entity/core/transform_interpolator.h"
#include "entity/messages/message_router.h"
#include "physics/collision/object_tree.h"

namespace Kovra
{
ClientObject::ClientObject(u16 classId, EntityId id) : EntityObject(classId, id)
{
    mStateApplied = true;
    JoinAllClientObjects(*this);
    if (IsNetworkGame() && gEntityHooks.mClientCreated)
    {
        gEntityHooks.mClientCreated(id);
    }
}

ClientObject::~ClientObject()
{
    LeaveAllClientObjects(*this);
    GetEntityLists().mUpdatedClientObjects.Leave(*this);
    if (gEntityHooks.mForgetReplication)
    {
        gEntityHooks.mForgetReplication(GetId());
    }
    NoteDestroyed(gFrameTimer.mGameClock);
}

void ClientObject::NoteDestroyed(f32 time)
{
    if (!mDestructionNoted && IsNetworkGame() && gEntityHooks.mClientDestroyed)
    {
        mDestructionNoted = true;
        gEntityHooks.mClientDestroyed(GetId(), time);
    }
}

void ClientObject::MarkForDestroy()
{
    EntityObject::MarkForDestroy();
    NoteDestroyed(gFrameTimer.mGameClock);
}

bool ClientObject::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::Destroy)
    {
        NoteDestroyed(message.mTimeStamp);
    }
    return EntityObject::HandleMessage(message);
}

void ClientObject::Activate()
{
    if (mWasUpdated)
    {
        JoinClientUpdateList();
    }
}

void ClientObject::Deactivate()
{
    const bool wasUpdated = mWasUpdated || mIsResting || GetEntityLists().mUpdatedClientObjects.Has(*this);
    LeaveClientUpdateList();
    mWasUpdated = wasUpdated;
}

void ClientObject::JoinClientUpdateList()
{
    mWasUpdated = mIsResting = false;
    GetEntityLists().mUpdatedClientObjects.Join(*this);
}

void ClientObject::LeaveClientUpdateList()
{
    mWasUpdated = mIsResting = false;
    GetEntityLists().mUpdatedClientObjects.Leave(*this);
}

PlacedClientObject::PlacedClientObject(u16 classId, EntityId id) : ClientObject(classId, id)
{
    GetEntityLists().mPlacedObjects.Join(*this);
    JoinShownList();
}

PlacedClientObject::~PlacedClientObject()
{
    StopInterpolation();
    GetEntityLists().mPlacedObjects.Leave(*this);
    LeaveShownList();
}

void PlacedClientObject::Activate()
{
    ClientObject::Activate();
    SetHidden(HiddenWhileInactive, false);
}

void PlacedClientObject::Deactivate()
{
    ClientObject::Deactivate();
    SetHidden(HiddenWhileInactive, true);
}

bool PlacedClientObject::GetPosition(Vector3 &outPosition) const
{
    outPosition = GetPosition();
    return true;
}

void PlacedClientObject::Refresh() const
{
    if (!mInterpolator || mRefreshedFrame == gFrameTimer.mFrameCounter)
    {
        return;
    }
    mRefreshedFrame = gFrameTimer.mFrameCounter;
    Quaternion rotation;
    if (mInterpolator->GetShownTransform(mPosition, rotation, mVelocity))
    {
        mRotation = MatrixFromQuaternion(rotation);
    }
}

Vector3 PlacedClientObject::GetPosition() const
{
    Refresh();
    return mPosition;
}

Matrix3 PlacedClientObject::GetOrientation() const
{
    Refresh();
    return mRotation;
}

Vector3 PlacedClientObject::GetVelocity() const
{
    Refresh();
    return mInterpolator ? mVelocity : Vector3();
}

void PlacedClientObject::SetTransform(const Vector3 &position, const Matrix3 &rotation)
{
    if (Length3(position - mPosition) > kObjectTreeMargin)
    {
        NoteObjectsMoved();
    }
    if (mInterpolator)
    {
        mInterpolator->AddSample(position, QuaternionFromMatrix3(rotation), gFrameTimer.mGameClock);
        mRefreshedFrame = ~0u;
        return;
    }
    mPosition = position;
    mRotation = rotation;
    mVelocity = {};
}

bool PlacedClientObject::StartInterpolation()
{
    if (!mInterpolator)
    {
        mInterpolator = new (std::nothrow) TransformInterpolator;
    }
    return mInterpolator != nullptr;
}

void PlacedClientObject::StopInterpolation()
{
    delete mInterpolator;
    mInterpolator = nullptr;
}

void PlacedClientObject::SetHidden(u8 bit, bool hidden)
{
    const bool wasHidden = IsHidden();
    mHideBits = u8(hidden ? mHideBits | bit : mHideBits & ~bit);
    if (IsHidden() == wasHidden)
    {
        return;
    }
    IsHidden() ? LeaveShownList() : JoinShownList();
    OnVisibilityChanged();
}

void PlacedClientObject::JoinShownList()
{
    GetEntityLists().mShownObjects.Join(*this);
    gShownChanges.Add(*this, true);
}

void PlacedClientObject::LeaveShownList()
{
    if (!GetEntityLists().mShownObjects.Has(*this))
    {
        return;
    }
    GetEntityLists().mShownObjects.Leave(*this);
    gShownChanges.Add(*this, false);
}

static constinit ClassInstanceTable<PlayerObjectBase> sPlayerObjects{4};

PlacedClientObject *FindPlacedObject(EntityId id)
{
    ClientObject *client = FindClientObject(id);
    return client && GetEntityLists().mPlacedObjects.Has(*client) ? static_cast<PlacedClientObject *>(client) : nullptr;
}

void PlaceObjectWithQuaternion(EntityId id, const Vector3 &position, const Quaternion &rotation)
{
    if (PlacedClientObject *object = FindPlacedObject(id))
    {
        object->SetTransform(position, MatrixFromQuaternion(rotation));
    }
}

PlayerObjectBase::PlayerObjectBase(u16 classId, EntityId id, bool announce)
    : EntityObject(classId, id == kNoEntity ? AllocateLocalPlayerId() : id)
{
    sPlayerObjects.AddClassInstance(*this);
    if (!announce)
    {
        return;
    }
    if (EntityMessage *message = CreateEntityMessage(MessageId::PlayerReady, WordPayload{GetId()}))
    {
        message->mAddress = ToGameSystem;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

PlayerObjectBase::~PlayerObjectBase()
{
    sPlayerObjects.RemoveClassInstance(*this);
}

const ClassInstanceTable<PlayerObjectBase> &GetPlayerObjects()
{
    return sPlayerObjects;
}
}
