#include "world/world_object.h"

#include "core/time/frame_timer.h"
#include "physics/collision/still_boxes.h"
#include "render/world/visibility.h"
#include "world/compound_object.h"
#include "world/container_record.h"
#include "world/object_store.h"

namespace Kovra
{
static constexpr f32 kSmallestMove = 1e-6f;

WorldObject::WorldObject(ObjectTemplate &objectTemplate, ContainerRecord &record)
    : mTemplate(objectTemplate), mRecord(record), mTypes(TypeBit(objectTemplate.mType)),
      mSeenFrame(gFrameTimer.mFrameCounter)
{
    ++record.mObjectCount;
}

WorldObject::~WorldObject()
{
    --mRecord.mObjectCount;
}

ObjectReference WorldObject::GetReference() const
{
    return {mRecord.GetId(), mPath};
}

void WorldObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    mPosition = position;
    mOrientation = orientation;
    mFlags |= Placed;
}

void WorldObject::MoveTo(const Vector3 &position, const Matrix3 &orientation)
{
    SetTransformEx(position, orientation, true);
}

void WorldObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    mPosition = position;
    mOrientation = orientation;
    if (updateOuter && BoundsMayChange())
    {
        RecomputeOuterBounds();
    }
}

void WorldObject::RecomputeOuterBounds()
{
    for (WorldObject *outer = mOuter; outer; outer = outer->mOuter)
    {
        outer->RefreshBounds();
    }
}

void WorldObject::SetHidden(bool isHidden)
{
    if (isHidden == Has(Hidden))
    {
        return;
    }
    SetFlag(Hidden, isHidden);
    NoteStillObjectsMoved();
    isHidden ? OnHidden() : OnShownAgain();
}

void WorldObject::StartHidden(bool isWanted)
{
    const WorldObjectSwitches &switches = gWorldObjectSwitches;
    SetFlag(Hidden, isWanted && (switches.mIsRebuilding || switches.mIsRestoring));
}

void WorldObject::OnShownAgain()
{
    mSeenFrame = gFrameTimer.mFrameCounter;
}

void WorldObject::Attach(WorldObject *outer, AttachContext &context)
{
    mOuter = outer;
    mPath = !outer && mPath == kNoPath ? 0 : mPath;
    mOwnerEntity = context.mOwner;
    mFlags |= Attached;
}

void WorldObject::TakeMasks(const WorldObject &inner)
{
    mFeatures |= inner.mFeatures;
    mTypes |= inner.mTypes;
    mCapabilities |= inner.mCapabilities;
}

bool WorldObject::IsInView()
{
    Bounds box;
    if (!GetBounds(box) || !IsBoxVisible(box, true, false))
    {
        return false;
    }
    mSeenFrame = gFrameTimer.mFrameCounter;
    if (mOuter)
    {
        mOuter->mSeenFrame = mSeenFrame;
    }
    return true;
}

void DestroyWorldObject(WorldObject *object)
{
    if (!object)
    {
        return;
    }
    // The one that is there now: a newer one may have taken its place.
    ObjectTemplate *objectTemplate = FindTypedRecordById(object->mTemplate.mId);
    if (objectTemplate && objectTemplate->mUseCount > 0)
    {
        --objectTemplate->mUseCount;
    }
    ForgetObject(object->GetReference());
    delete object;
}

bool IsSamePlace(const Vector3 &position, const Matrix3 &orientation, const Vector3 &otherPosition,
                 const Matrix3 &otherOrientation)
{
    const Vector3 way = position - otherPosition;
    return Dot3(way, way) < kSmallestMove && Matrix3x3NearlyEqual(orientation, otherOrientation, kSmallestMove);
}
}
