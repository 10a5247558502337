#include "physics/collision/collision_mesh.h"
#include "physics/collision/oriented_box.h"
#include "render/models/model_attachment.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void ModelInstance::SetRayExcluded(u32 bone, bool excluded)
{
    if (bone < kMaxBones)
    {
        excluded ? mRayExclusions.Add(bone) : mRayExclusions.Remove(bone);
    }
}

/// Transforms the query into the space of a bone.
static RayQuery MakeLocalQuery(const RayQuery &query, const ModelPlace &place)
{
    RayQuery local = query;
    local.mStart = ToLocal(place.mOrientation, query.mStart - place.mPosition);
    local.mDirection = ToLocal(place.mOrientation, query.mDirection);
    return local;
}

static bool RayTestBone(const ModelResource &part, u32 bone, const RayQuery &local, RayHit &hit)
{
    if (bone < part.mBoneMeshes.GetCount() && part.mBoneMeshes[bone])
    {
        return RayTestCollisionMesh(*part.mBoneMeshes[bone], local, hit);
    }
    Bounds bounds;
    RayBoxHit found;
    if (!part.GetBoneBounds(bone, bounds) ||
        !IntersectRayBox(local.mStart, local.mDirection, GrowBounds(bounds, local.mRadius), found) ||
        found.mDistance >= hit.mDistance)
    {
        return false;
    }
    hit.mDistance = found.mDistance;
    hit.mNormal = Normalised(found.mNormal);
    hit.mStartsInside = found.mStartsInside;
    return true;
}

/// Returns how far the parts that are skinned to the bone reach from it.
static f32 GetBoneReach(Span<const ModelResource *const> parts, u32 bone)
{
    f32 longest = 0; // squared
    for (const ModelResource *part : parts)
    {
        Bounds box;
        if (part && part->GetBoneBounds(bone, box))
        {
            const Vector3 corner = {std::max(-box.x.mMin, box.x.mMax),
                                    std::max(-box.y.mMin, box.y.mMax),
                                    std::max(-box.z.mMin, box.z.mMax)};
            longest = std::max(longest, Dot3(corner, corner));
        }
    }
    return std::sqrt(longest);
}

/// Allows for rounding, and for the corners of boxes that grow by the ray's radius.
static bool PassesBoneBy(const RayQuery &query, const Vector3 &bone, f32 reach, f32 limit)
{
    f32 distance;
    return !IntersectRaySphere(
               query.mStart, query.mDirection, bone, reach * 1.001f + 0.001f + 2 * query.mRadius, distance) ||
           distance > limit;
}

bool ModelInstance::RayTestBones(const RayQuery &query, RayHit &hit)
{
    const Pose &pose = mTree.GetPose();
    if (!(pose.mFlags & Pose::HasBones) || pose.GetBoneCount() == 0)
    {
        return false;
    }
    const bool isInWorld = pose.mFlags & Pose::InWorldSpace;
    const Skeleton &skeleton = mParts[0]->mSkeleton;
    const u32 count = std::min(GetBoneCount(), kMaxBones);
    BoneTransform bones[kMaxBones];
    bool isHit = false;
    for (u32 bone = 0; bone < count; ++bone)
    {
        const BoneTransform &entry = pose.mBones[bone < pose.GetBoneCount() ? bone : 0];
        bones[bone] = isInWorld   ? entry
                      : bone == 0 ? BoneTransform{mPosition, mRotation} * entry
                                  : bones[skeleton.mParents[bone]] * entry;
        if (mRayExclusions.Has(bone) ||
            PassesBoneBy(query, bones[bone].mPosition, GetBoneReach({mParts, kParts}, bone), hit.mDistance))
        {
            continue;
        }
        const ModelPlace place = {bones[bone].mPosition, MatrixFromQuaternion(bones[bone].mRotation)};
        const RayQuery local = MakeLocalQuery(query, place);
        for (const ModelResource *part : mParts)
        {
            RayHit found(hit.mDistance);
            if (part && RayTestBone(*part, bone, local, found))
            {
                found.mNormal = ToWorld(place.mOrientation, found.mNormal);
                found.mBone = static_cast<i32>(bone);
                hit = found;
                isHit = true;
            }
        }
    }
    return isHit;
}

bool ModelInstance::RayTestModel(const Vector3 &position, const Matrix3 &orientation, const RayQuery &query,
                                 RayHit &hit)
{
    if (!mParts[0])
    {
        return false;
    }
    SetModelTransform(position, orientation);
    GetAnimatedPose();
    UpdateModelBoundingSphere();
    f32 distance;
    const bool meetsSphere =
        IntersectRaySphere(query.mStart, query.mDirection, mBounds.mCentre, mBounds.mRadius + query.mRadius, distance);
    bool isHit = false;
    if (meetsSphere && query.mDetail == RayDetail::Spheres)
    {
        if (distance < hit.mDistance)
        {
            hit = RayHit(distance);
            hit.mNormal = Normalised(query.mStart + distance * query.mDirection - mBounds.mCentre);
            isHit = true;
        }
    }
    else if (meetsSphere && distance < hit.mDistance)
    {
        isHit = RayTestBones(query, hit);
    }
    for (ModelAttachment *attachment = mAttachments; attachment; attachment = attachment->mNext)
    {
        ModelPlace place;
        if ((attachment->mFlags & ModelAttachment::IsHitByRays) && attachment->GetAttachmentTransform(place) &&
            attachment->RayTest(place, query, hit))
        {
            hit.mBone = attachment->GetLocatorBone();
            hit.mPart = hit.mPart == -1 ? attachment->mGroup : hit.mPart;
            isHit = true;
        }
    }
    return isHit;
}
}
