#include "world/placement_holder.h"

#include "physics/collision/ray_query.h"
#include "world/model_object.h"

#include <new>

namespace Kovra
{
PlacementHolder::PlacementHolder(u32 templateId, const StateWords &words, EntityId owner)
    : mTemplateId(templateId), mWords(words), mOwner(owner)
{
    mRecord.mIsWorn = true;
}

PlacementHolder::~PlacementHolder()
{
    ReleasePlacement();
}

void PlacementHolder::ReleasePlacement()
{
    const SwitchScope scope(gWorldObjectSwitches.mIsUpdatingPlacement);
    mRecord.mTop = nullptr;
    DestroyWorldObject(mObject);
    mObject = nullptr;
}

void PlacementHolder::RebuildPlacement()
{
    if (mObject && (mObject->mTemplate.mId != mTemplateId || mWords.IsOff()))
    {
        ReleasePlacement();
    }
    if (!mObject && !mWords.IsOff())
    {
        mObject = CreateWorldObject(mTemplateId, mRecord, nullptr);
        mRecord.mTop = mObject;
    }
    if (!mObject)
    {
        return;
    }
    {
        const SwitchScope scope(gWorldObjectSwitches.mIsUpdatingPlacement);
        mObject->SetIdList(mWords);
        mObject->MarkDirty();
    }
    AttachContext context;
    context.mOwner = mOwner;
    mObject->Attach(nullptr, context);
    ApplyInactive();
}

/// Puts it there when it exists afterwards.
void PlacementHolder::ShowPlacement(const ModelPlace &place)
{
    if (IsHidden())
    {
        return ReleasePlacement();
    }
    RebuildPlacement();
    if (mObject)
    {
        mObject->SetTransform(place.mPosition, place.mOrientation);
    }
}

void PlacementHolder::SetPlacementIdList(const StateWords &words, const ModelPlace &place)
{
    if (!(words == mWords))
    {
        mWords = words;
        ShowPlacement(place);
    }
}

void PlacementHolder::SetPlacementOwnerHidden(bool isHidden, const ModelPlace &place)
{
    mIsOwnerHidden = isHidden;
    ShowPlacement(place);
}

void PlacementHolder::SetPlacementViewHidden(bool isHidden)
{
    mIsViewHidden = isHidden;
    if (IsHidden())
    {
        ReleasePlacement();
    }
    else if (!mObject)
    {
        RebuildPlacement();
    }
}

void PlacementHolder::SetHolderBodiesInactive(bool isInactive)
{
    if (mAreBodiesInactive != isInactive)
    {
        mAreBodiesInactive = isInactive;
        ApplyInactive();
    }
}

void PlacementHolder::ApplyInactive()
{
    if (mObject)
    {
        const auto apply = [this](WorldObject &object)
        { static_cast<ModelObject &>(object).SetInactive(mAreBodiesInactive); };
        VisitObjectsOfTypes(*mObject, TypeBit(WorldObjectType::Model), apply);
    }
}

void PlacementHolder::MovePlacement(const ModelPlace &place)
{
    if (mObject && !mObject->Has(WorldObject::Placed))
    {
        mObject->SetTransform(place.mPosition, place.mOrientation);
    }
    else if (mObject && !IsSamePlace(place.mPosition, place.mOrientation, mObject->mPosition, mObject->mOrientation))
    {
        mObject->SetTransformEx(place.mPosition, place.mOrientation, true);
    }
}

void PlacementHolder::DrawPlacement(u32 drawFlags)
{
    if (drawFlags & ModelInstance::MovesOnly && mIgnoresSkips)
    {
        drawFlags &= ~ModelInstance::MovesOnly;
    }
    if (mObject)
    {
        // All of them: what is worn doesn't count among the features of the object that it is a part of.
        mObject->UpdatePose(drawFlags | (mSkipsPoses ? u32(ModelInstance::MovesOnly) : 0), {});
    }
}

// On a model

bool ObjectAttachment::AttachToLocator(ModelInstance &instance, NameHash key, bool owned)
{
    if (!ModelAttachment::AttachToLocator(instance, key, owned))
    {
        return false;
    }
    mHolder.RebuildPlacement();
    return true;
}

bool ObjectAttachment::AttachToBone(ModelInstance &instance, const BoneTransform &offset, i32 bone, bool owned)
{
    if (!ModelAttachment::AttachToBone(instance, offset, bone, owned))
    {
        return false;
    }
    mHolder.RebuildPlacement();
    return true;
}

void ObjectAttachment::SetHidden(bool hidden)
{
    ModelPlace place;
    if (GetAttachmentTransform(place) || hidden)
    {
        mHolder.SetPlacementOwnerHidden(hidden, place);
    }
}

/// Also runs while nobody sees the model, because its lamp may light what is round a corner.
void ObjectAttachment::Tick(f32, bool force)
{
    ModelPlace place;
    if (BeginTick(force) && GetAttachmentTransform(place))
    {
        mHolder.MovePlacement(place);
    }
}

void ObjectAttachment::SetTransform(const ModelPlace &place, u32 drawFlags)
{
    mHolder.MovePlacement(place);
    mHolder.DrawPlacement(drawFlags);
}

void ObjectAttachment::Visit(void (*visit)(ModelInstance &instance, void *argument), void *argument)
{
    if (WorldObject *object = mHolder.GetObject())
    {
        object->VisitModel(visit, argument);
    }
}

bool ObjectAttachment::GetBoundingSphere(Vector3 &outCentre, f32 &outRadius) const
{
    Bounds box;
    WorldObject *object = mHolder.GetObject();
    if (!object || !object->GetBounds(box))
    {
        return false;
    }
    outCentre = box.GetCentre();
    outRadius = Length3(box.GetHalfExtents());
    return true;
}

bool ObjectAttachment::RayTest(const ModelPlace &, const RayQuery &query, RayHit &hit)
{
    return mHolder.GetObject() && mHolder.GetObject()->TestRay(query, hit);
}

/// The copy creates its own object once it is attached.
ModelAttachment *ObjectAttachment::Clone() const
{
    auto *copy = new (std::nothrow) ObjectAttachment(*this);
    if (copy)
    {
        copy->mHolder.RebuildPlacement();
    }
    return copy;
}
}
