#include "render/models/model_attachment.h"

#include "core/time/frame_timer.h"
#include "entity/core/client_object.h"

namespace Kovra
{
static ModelPlace MakePlace(const BoneTransform &place)
{
    return {place.mPosition, MatrixFromQuaternion(place.mRotation)};
}

ModelAttachment::ModelAttachment(const ModelAttachment &source)
    : mFlags(source.mFlags), mGroup(source.mGroup), mSetDrawFlags(source.mSetDrawFlags),
      mClearDrawFlags(source.mClearDrawFlags), mLocator(source.mLocator), mPart(source.mPart), mBone(source.mBone),
      mOffset(source.mOffset), mPlace(source.mPlace)
{
}

/// Returns true if the carrier is itself attached to `carried`, directly or through others. Attaching would make a
/// circle.
static bool IsCarriedBy(const ModelInstance &carrier, const ModelInstance *carried)
{
    const ModelInstance *instance = &carrier;
    while (carried && instance && instance != carried)
    {
        instance = instance->GetParent();
    }
    return carried && instance;
}

void ModelAttachment::LinkTo(ModelInstance &instance, bool owned)
{
    mParent = &instance;
    mNext = instance.mAttachments;
    instance.mAttachments = this;
    mPoseStamp = kNoStamp;
    SetFlag(Owned, owned);
    if (ModelInstance *carried = GetCarriedInstance())
    {
        SetParent(*carried, &instance);
    }
    if (instance.mHidesAttachments)
    {
        SetHidden(true);
    }
}

bool ModelAttachment::AttachToLocator(ModelInstance &instance, NameHash key, bool owned)
{
    if (mParent || IsCarriedBy(instance, GetCarriedInstance()))
    {
        return false;
    }
    for (u32 part = 0; part < ModelInstance::kParts; ++part)
    {
        const ModelResource *model = instance.GetPart(part);
        if (const ModelLocator *locator = model ? model->FindLocator(key) : nullptr)
        {
            mLocator = static_cast<i32>(locator - model->mLocators.GetData());
            mPart = part;
            LinkTo(instance, owned);
            return true;
        }
    }
    for (ModelAttachment *other = instance.mAttachments; other; other = other->mNext)
    {
        ModelInstance *carried = other->GetCarriedInstance();
        if (carried && carried != &instance && AttachToLocator(*carried, key, false))
        {
            SetFlag(Owned, owned);
            return true;
        }
    }
    if (owned)
    {
        delete this;
    }
    return false;
}

bool ModelAttachment::AttachToBone(ModelInstance &instance, const BoneTransform &offset, i32 bone, bool owned)
{
    if (mParent || IsCarriedBy(instance, GetCarriedInstance()) ||
        (bone != kNoBone && static_cast<u32>(bone) >= instance.GetBoneCount()))
    {
        return false;
    }
    mLocator = -1;
    mBone = bone;
    SetAttachmentOffset(offset);
    LinkTo(instance, owned);
    return true;
}

void ModelAttachment::Detach()
{
    if (mParent)
    {
        for (ModelAttachment **link = &mParent->mAttachments; *link; link = &(*link)->mNext)
        {
            if (*link == this)
            {
                *link = mNext;
                break;
            }
        }
    }
    if (ModelInstance *carried = GetCarriedInstance())
    {
        SetParent(*carried, nullptr);
    }
    mParent = nullptr;
    mNext = nullptr;
    mLocator = -1;
    if (mFlags & Owned)
    {
        delete this;
    }
}

bool ModelAttachment::ReattachToLocator(ModelInstance &instance, NameHash key, bool owned)
{
    mFlags &= ~Owned; // it must outlive its move
    if (mParent)
    {
        Detach();
    }
    return AttachToLocator(instance, key, owned);
}

static const ModelLocator *GetLocator(const ModelInstance &instance, u32 part, i32 locator)
{
    const ModelResource *model = instance.GetPart(part);
    return model && static_cast<u32>(locator) < model->mLocators.GetCount() ? &model->mLocators[locator] : nullptr;
}

i32 ModelAttachment::GetLocatorBone() const
{
    const ModelLocator *locator = mParent ? GetLocator(*mParent, mPart, mLocator) : nullptr;
    return locator ? locator->mBone : mParent && mLocator < 0 ? mBone : kNoBone;
}

void ModelAttachment::StorePlace(const BoneTransform &place, bool isInWorld)
{
    mPlace.mPosition = mFlags & KeepsPosition ? mPlace.mPosition : place.mPosition;
    mPlace.mRotation = mFlags & KeepsRotation ? mPlace.mRotation : place.mRotation;
    mPoseStamp = mParent->mTree.mBonesStamp;
    SetFlag(IsInWorld, isInWorld);
}

bool ModelAttachment::UpdateFromPose(Span<const BoneTransform> bones, bool isInWorld)
{
    const ModelLocator *locator = mParent ? GetLocator(*mParent, mPart, mLocator) : nullptr;
    if (!mParent || (mLocator >= 0 && !locator))
    {
        return false;
    }
    BoneTransform place;
    if (locator)
    {
        place = {locator->mPosition, QuaternionFromMatrix3(locator->mOrientation)};
    }
    const i32 bone = GetLocatorBone();
    const bool hasBone = static_cast<u32>(bone) < bones.mCount;
    if (hasBone)
    {
        place = bones[bone] * place;
    }
    StorePlace(mFlags & HasOffset ? place * mOffset : place, isInWorld && hasBone);
    return true;
}

bool ModelAttachment::RefreshPlace()
{
    if (!mParent)
    {
        return false;
    }
    mParent->GetAnimatedPose();
    if (mPoseStamp != mParent->mTree.mBonesStamp)
    {
        mParent->PassPoseToAttachments();
    }
    return mPoseStamp == mParent->mTree.mBonesStamp;
}

bool ModelAttachment::GetAttachmentTransform(ModelPlace &outPlace)
{
    if (!RefreshPlace())
    {
        return false;
    }
    const BoneTransform world = mParent->GetPlace() * mPlace;
    outPlace = MakePlace({mFlags & (KeepsPosition | IsInWorld) ? mPlace.mPosition : world.mPosition,
                          mFlags & (KeepsPosition | KeepsRotation | IsInWorld) ? mPlace.mRotation : world.mRotation});
    return true;
}

bool ModelAttachment::GetAttachmentLocalTransform(ModelPlace &outPlace)
{
    if (!RefreshPlace())
    {
        return false;
    }
    const BoneTransform local = ToParentFrame(mParent->GetPlace(), mPlace);
    outPlace = MakePlace({mFlags & (KeepsPosition | IsInWorld) ? local.mPosition : mPlace.mPosition,
                          mFlags & (KeepsPosition | KeepsRotation | IsInWorld) ? local.mRotation : mPlace.mRotation});
    return true;
}

void ModelAttachment::SetAttachmentOffset(const BoneTransform &offset)
{
    mOffset = offset;
    mFlags |= HasOffset;
    mPoseStamp = kNoStamp;
}

bool ModelAttachment::BeginTick(bool force)
{
    if (!force && mTickFrame == gFrameTimer.mFrameCounter)
    {
        return false;
    }
    mTickFrame = gFrameTimer.mFrameCounter;
    return true;
}

void ReleaseAttachment(ModelAttachment &attachment)
{
    attachment.mFlags |= ModelAttachment::Owned;
    attachment.Detach();
}

InstanceAttachment::InstanceAttachment(ModelInstance *instance, bool ownsInstance) : mInstance(instance)
{
    mFlags = IsHitByRays;
    SetFlag(OwnsContent, ownsInstance);
}

InstanceAttachment::InstanceAttachment(const InstanceAttachment &source)
    : ModelAttachment(source), mAppliesRootMotion(source.mAppliesRootMotion),
      mInstance(source.mInstance ? new ModelInstance(*source.mInstance) : nullptr)
{
    mFlags |= OwnsContent;
}

InstanceAttachment::~InstanceAttachment()
{
    ReleaseContent();
}

void InstanceAttachment::ReleaseContent()
{
    if (mInstance && (mFlags & OwnsContent))
    {
        // Its destructor would look for this attachment.
        ModelInstance *instance = mInstance;
        mInstance = nullptr;
        SetParent(*instance, nullptr);
        delete instance;
    }
}

void InstanceAttachment::SetHidden(bool hidden)
{
    for (ModelAttachment *other = mInstance ? mInstance->GetAttachments() : nullptr; other; other = other->GetNext())
    {
        other->SetHidden(hidden);
    }
}

void InstanceAttachment::SyncCarriedEntity()
{
    ModelPlace place;
    if (!mInstance)
    {
        return;
    }
    PlacedClientObject *object = mInstance->mOwner == kNoEntity ? nullptr : FindPlacedObject(mInstance->mOwner);
    if (object && GetAttachmentTransform(place))
    {
        object->SetTransform(place.mPosition, place.mOrientation);
    }
    for (ModelAttachment *other = mInstance->GetAttachments(); other; other = other->GetNext())
    {
        other->SyncCarriedEntity();
    }
}

bool InstanceAttachment::RayTest(const ModelPlace &place, const RayQuery &query, RayHit &hit)
{
    return mInstance && mInstance->RayTestModel(place.mPosition, place.mOrientation, query, hit);
}

void InstanceAttachment::Tick(f32 dt, bool force)
{
    if (mInstance && BeginTick(force))
    {
        const f32 step = mNextTimeStep >= 0 ? mNextTimeStep : dt;
        mNextTimeStep = -1;
        mInstance->GetModelPose(step);
    }
}

void InstanceAttachment::SetTransform(const ModelPlace &place, u32 drawFlags)
{
    if (mInstance)
    {
        mInstance->SetModelTransform(place.mPosition, place.mOrientation);
        mInstance->UpdateModelInstance(drawFlags);
    }
}

void InstanceAttachment::Visit(void (*visit)(ModelInstance &instance, void *argument), void *argument)
{
    if (mInstance)
    {
        visit(*mInstance, argument);
    }
}

void InstanceAttachment::SetUserWord(f32 word, bool propagate)
{
    if (mInstance)
    {
        mInstance->SetModelUserWord(word, propagate);
    }
}

void InstanceAttachment::SetLightColour(const Vector3 &colour, bool propagate)
{
    if (mInstance)
    {
        mInstance->SetModelLightColour(colour, propagate);
    }
}

void InstanceAttachment::PlaceCarriedInstance()
{
    ModelPlace place;
    if (mInstance && GetAttachmentTransform(place))
    {
        mInstance->SetModelTransform(place.mPosition, place.mOrientation);
    }
}

void InstanceAttachment::AddRootMotion()
{
    if (!mInstance || !mAppliesRootMotion)
    {
        return;
    }
    SyncAnimationTreePose(mInstance->GetAnimationTree());
    const Pose &pose = mInstance->GetAnimationTree().GetPose();
    if (pose.mFlags & Pose::HasRootTransform)
    {
        const BoneTransform moved = mPlace * BoneTransform{pose.mRootPosition, pose.mRootOrientation};
        mPlace.mPosition = mFlags & KeepsPosition ? mPlace.mPosition : moved.mPosition;
        mPlace.mRotation = mFlags & KeepsRotation ? mPlace.mRotation : moved.mRotation;
    }
}

bool InstanceAttachment::UpdateFromPose(Span<const BoneTransform> bones, bool isInWorld)
{
    if (!ModelAttachment::UpdateFromPose(bones, isInWorld))
    {
        return false;
    }
    AddRootMotion();
    PlaceCarriedInstance();
    return true;
}

bool InstanceAttachment::GetBoundingSphere(Vector3 &outCentre, f32 &outRadius) const
{
    if (!mInstance)
    {
        return false;
    }
    const ModelBounds &bounds = mInstance->GetModelBoundingSphere();
    outCentre = bounds.mCentre;
    outRadius = bounds.mRadius;
    return outRadius >= 0;
}

PinnedInstanceAttachment::PinnedInstanceAttachment(ModelInstance *instance, bool ownsInstance, i32 bone,
                                                   const Vector3 &worldPoint)
    : InstanceAttachment(instance, ownsInstance), mBone(bone), mPoint(worldPoint)
{
}

void PinnedInstanceAttachment::Tick(f32 dt, bool force)
{
    if (!mInstance || !mParent || !BeginTick(force))
    {
        return;
    }
    ModelPlace bone;
    if (!mHasPoint && mInstance->GetBoneModelSpaceTransform(mBone, bone, true))
    {
        mPoint = ToLocal(bone.mOrientation, mPoint - bone.mPosition);
        mHasPoint = true;
    }
    if (force)
    {
        mInstance->GetModelPose(mNextTimeStep >= 0 ? mNextTimeStep : dt);
        mNextTimeStep = -1;
    }
    if (!mHasRotation)
    {
        mKeptRotation = ConjugateQuaternion(mParent->GetRotation()) * mInstance->GetRotation();
        mHasRotation = true;
    }
}

bool PinnedInstanceAttachment::UpdateFromPose(Span<const BoneTransform> bones, bool isInWorld)
{
    ModelPlace bone;
    if (!mHasPoint || !mHasRotation || !mInstance || !mInstance->GetBoneModelSpaceTransform(mBone, bone, false))
    {
        return InstanceAttachment::UpdateFromPose(bones, isInWorld);
    }
    // The held point comes to lie on the locator.
    BoneTransform held;
    const ModelLocator *locator = GetLocator(*mParent, mPart, mLocator);
    if (locator)
    {
        held = {locator->mPosition, QuaternionFromMatrix3(locator->mOrientation)};
        held = static_cast<u32>(locator->mBone) < bones.mCount ? bones[locator->mBone] * held : held;
    }
    if (isInWorld && locator)
    {
        held = ToParentFrame(mParent->GetPlace(), held);
    }
    const Vector3 point = bone.mPosition + ToWorld(bone.mOrientation, mPoint);
    StorePlace({held.mPosition - RotateVector3ByQuaternion(mKeptRotation, point), mKeptRotation}, false);
    PlaceCarriedInstance();
    return true;
}

bool AttachInstanceToLocator(ModelInstance &parent, ModelInstance *child, NameHash key, bool ownsChild, i32 group)
{
    auto *attachment = new InstanceAttachment(child, ownsChild);
    attachment->mGroup = group;
    return attachment->AttachToLocator(parent, key, true);
}
}
