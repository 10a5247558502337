// Where the bones, locators and bounds of an instance are.

#include "render/models/model_attachment.h"
#include "render/models/model_instance.h"

#include <algorithm>

namespace Kovra
{
static ModelPlace MakePlace(const BoneTransform &place)
{
    return {place.mPosition, MatrixFromQuaternion(place.mRotation)};
}

static bool HasBones(const Pose &pose)
{
    return (pose.mFlags & Pose::HasBones) && pose.GetBoneCount() > 0;
}

static const BoneTransform &GetPoseBone(const Pose &pose, u32 bone)
{
    return pose.mBones[bone < pose.GetBoneCount() ? bone : 0];
}

bool ModelInstance::GetBoneInModel(u32 bone, BoneTransform &outPlace) const
{
    const Pose &pose = mTree.GetPose();
    if (bone >= GetBoneCount() || !HasBones(pose))
    {
        return false;
    }
    outPlace = GetPoseBone(pose, bone);
    if (pose.mFlags & Pose::InWorldSpace)
    {
        outPlace = ToParentFrame(GetPlace(), outPlace);
        return true;
    }
    const Skeleton &skeleton = mParts[0]->mSkeleton;
    for (i32 parent = skeleton.mParents[bone]; parent != kNoBone; parent = skeleton.mParents[parent])
    {
        outPlace = GetPoseBone(pose, parent) * outPlace;
    }
    return true;
}

bool ModelInstance::GetBoneModelSpaceTransform(i32 bone, ModelPlace &outPlace, bool toWorld)
{
    GetAnimatedPose();
    BoneTransform place;
    if (bone < 0 || !GetBoneInModel(static_cast<u32>(bone), place))
    {
        return false;
    }
    outPlace = MakePlace(toWorld ? GetPlace() * place : place);
    return true;
}

bool ModelInstance::GetBoneTransform(const BoneTransform &place, i32 bone, BoneTransform &outPlace)
{
    GetAnimatedPose();
    BoneTransform parent;
    if (bone < 0 || !GetBoneInModel(static_cast<u32>(bone), parent))
    {
        return false;
    }
    outPlace = ToParentFrame(parent, place);
    return true;
}

bool ModelInstance::ComputeLocatorTransform(NameHash key, BoneTransform &outPlace) const
{
    for (const ModelResource *part : mParts)
    {
        const ModelLocator *locator = part ? part->FindLocator(key) : nullptr;
        if (locator)
        {
            outPlace = {locator->mPosition, QuaternionFromMatrix3(locator->mOrientation)};
            BoneTransform bone;
            if (locator->mBone >= 0 && GetBoneInModel(static_cast<u32>(locator->mBone), bone))
            {
                outPlace = bone * outPlace;
            }
            return true;
        }
    }
    return false;
}

bool ModelInstance::FindCachedLocatorTransform(NameHash key, ModelPlace &outPlace, bool toWorld)
{
    GetAnimatedPose();
    // A pose in the world stays where it is when the model moves.
    const bool isInWorld = mTree.GetPose().mFlags & Pose::InWorldSpace;
    CachedLocator *cached = mLocatorCache.FindHashEntry(key);
    if (!cached || cached->mStamp != mTree.mBonesStamp || isInWorld)
    {
        BoneTransform place;
        if (!ComputeLocatorTransform(key, place))
        {
            return false;
        }
        cached = cached ? cached : mLocatorCache.InsertHashEntry(key, {});
        if (!cached)
        {
            return false;
        }
        *cached = {place, mTree.mBonesStamp};
    }
    outPlace = MakePlace(toWorld ? GetPlace() * cached->mPlace : cached->mPlace);
    return true;
}

bool ModelInstance::FindModelLocator(NameHash key, ModelPlace &outPlace, bool toWorld, i32 group)
{
    if (!mParts[0])
    {
        return false;
    }
    if (group == kAnyGroup && FindCachedLocatorTransform(key, outPlace, toWorld))
    {
        return true;
    }
    for (ModelAttachment *attachment = mAttachments; attachment; attachment = attachment->mNext)
    {
        ModelInstance *carried = attachment->GetCarriedInstance();
        ModelPlace there, found;
        if (carried && (group == kAnyGroup || attachment->mGroup == group) &&
            carried->FindModelLocator(key, found, false) && attachment->GetAttachmentLocalTransform(there))
        {
            outPlace = {there.mPosition + ToWorld(there.mOrientation, found.mPosition),
                        there.mOrientation * found.mOrientation};
            if (toWorld)
            {
                outPlace = {mPosition + ToWorld(mOrientation, outPlace.mPosition),
                            mOrientation * outPlace.mOrientation};
            }
            return true;
        }
    }
    return false;
}

void ModelInstance::PassPoseToAttachments()
{
    const Pose &pose = mTree.GetPose();
    if (!mParts[0] || !mAttachments || !HasBones(pose))
    {
        return;
    }
    const bool isInWorld = pose.mFlags & Pose::InWorldSpace;
    const Skeleton &skeleton = mParts[0]->mSkeleton;
    const u32 count = std::min(GetBoneCount(), kMaxBones);
    BoneTransform bones[kMaxBones];
    bones[0] = pose.mBones[0];
    for (u32 bone = 1; bone < count; ++bone)
    {
        const BoneTransform &entry = GetPoseBone(pose, bone);
        bones[bone] = isInWorld ? entry : bones[skeleton.mParents[bone]] * entry;
    }
    for (ModelAttachment *attachment = mAttachments; attachment; attachment = attachment->mNext)
    {
        attachment->UpdateFromPose({bones, count}, isInWorld);
    }
}

/// Moves the box of the bind pose with the root, and extends it by what the clips ask for.
void ModelInstance::UpdateModelLocalBox()
{
    SampleTreeRootBone(mTree);
    const Pose &pose = mTree.GetPose();
    const bool isInWorld = pose.mFlags & Pose::InWorldSpace; // the box follows the pose then, not the model
    const bool isMoved = isInWorld && mBounds.mSeenTransformCount != mTransformCount;
    if (mBounds.mBoxStamp == mTree.mRootBoneStamp && mBounds.mRadius >= 0 && !isMoved)
    {
        return;
    }
    mBounds.mBoxStamp = mTree.mRootBoneStamp;
    mBounds.mBox = {};
    for (const ModelResource *part : mParts)
    {
        if (!part)
        {
            break;
        }
        Vector3 offset;
        if (pose.GetBoneCount() > 0)
        {
            const BoneTransform &root = pose.mBones[0];
            offset = (isInWorld ? ToParentFrame(GetPlace(), root) : root).mPosition -
                     mParts[0]->mSkeleton.mReference[0].mPosition;
        }
        const Bounds &box = part->mBox;
        mBounds.mBox.IncludeBounds({{box.x.mMin + offset.x, box.x.mMax + offset.x},
                                    {box.y.mMin + offset.y, box.y.mMax + offset.y},
                                    {box.z.mMin + offset.z, box.z.mMax + offset.z}});
    }
    mTree.mRoot->ExtendBounds(mBounds.mBox);
    Vector3 lift;
    if (mRig && mRig->GetBoxOffset(lift))
    {
        for (u32 axis = 0; axis < 3; ++axis)
        {
            mBounds.mBox[axis].mMin += lift[axis];
            mBounds.mBox[axis].mMax += lift[axis];
        }
    }
}

Vector3 ModelInstance::GetLitPlace()
{
    UpdateModelLocalBox();
    const bool isEmpty = mBounds.mBox.x.mMin > mBounds.mBox.x.mMax;
    return isEmpty ? mPosition : mPosition + ToWorld(mOrientation, mBounds.mBox.GetCentre());
}

/// Grows a sphere as little as it takes to hold another one.
static void IncludeSphere(Vector3 &centre, f32 &radius, const Vector3 &otherCentre, f32 otherRadius)
{
    const Vector3 way = otherCentre - centre;
    const f32 distance = Length3(way);
    if (distance + otherRadius <= radius)
    {
        return;
    }
    if (distance + radius <= otherRadius)
    {
        centre = otherCentre;
        radius = otherRadius;
        return;
    }
    const f32 shift = (distance + otherRadius - radius) / 2;
    centre += way * (shift / distance);
    radius = (radius + distance + otherRadius) / 2;
}

void ModelInstance::UpdateModelBoundingSphere()
{
    UpdateModelLocalBox();
    const bool isMoved = mBounds.mSeenTransformCount != mTransformCount;
    if (mBounds.mSeenBoxStamp == mBounds.mBoxStamp && !isMoved && mBounds.mRadius >= 0)
    {
        return;
    }
    mBounds.mSeenBoxStamp = mBounds.mBoxStamp;
    mBounds.mSeenTransformCount = mTransformCount;
    const bool isEmpty = mBounds.mBox.x.mMin > mBounds.mBox.x.mMax;
    mBounds.mRadius = isEmpty ? 0 : Length3(mBounds.mBox.GetHalfExtents());
    mBounds.mCentre = isEmpty ? mPosition : mPosition + ToWorld(mOrientation, mBounds.mBox.GetCentre());
    if (!mAttachments)
    {
        return;
    }
    const u32 before = mTree.mBonesStamp;
    GetAnimatedPose();
    if (mTree.mBonesStamp == before)
    {
        PassPoseToAttachments(); // they are where the model was
    }
    for (ModelAttachment *attachment = mAttachments; attachment; attachment = attachment->mNext)
    {
        Vector3 centre;
        f32 radius;
        if (attachment->GetBoundingSphere(centre, radius))
        {
            IncludeSphere(mBounds.mCentre, mBounds.mRadius, centre, radius);
        }
    }
}

const ModelBounds &ModelInstance::GetModelBoundingSphere()
{
    UpdateModelBoundingSphere();
    return mBounds;
}

void ModelInstance::GetModelBounds(Bounds &outBounds)
{
    UpdateModelBoundingSphere();
    const f32 radius = std::max(mBounds.mRadius, 0.0f);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        outBounds[axis] = {mBounds.mCentre[axis] - radius, mBounds.mCentre[axis] + radius};
    }
}
}
