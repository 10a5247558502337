#include "animation/skeleton.h"

namespace Kovra
{
bool SetSkeletonBoneCount(Skeleton &skeleton, u32 count)
{
    skeleton.mParents.TruncateArray(0);
    skeleton.mReference.TruncateArray(0);
    skeleton.mMirror.TruncateArray(0);
    skeleton.mBoneNames.TruncateArray(0);
    if (count > kMaxBones || !skeleton.mParents.ReserveArray(count) || !skeleton.mReference.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        skeleton.mParents.AppendToArray(i == 0 ? kNoBone : 0);
        skeleton.mReference.AppendToArray({});
    }
    return true;
}

/// Returns false if the bone's parents form a circle instead of leading to the root.
static bool ReachesRoot(const Skeleton &skeleton, u32 bone)
{
    u32 steps = 0;
    while (bone != 0 && steps++ < skeleton.GetBoneCount())
    {
        bone = u32(skeleton.mParents[bone]);
    }
    return bone == 0;
}

void CheckSkeletonBones(Skeleton &skeleton)
{
    const u32 count = skeleton.GetBoneCount();
    for (u32 i = 0; i < count; ++i)
    {
        i32 &parent = skeleton.mParents[i];
        parent = i == 0 ? kNoBone : u32(parent) < count ? parent : 0;
    }
    for (u32 i = 1; i < count; ++i)
    {
        if (!ReachesRoot(skeleton, i))
        {
            skeleton.mParents[i] = 0;
        }
    }
    for (u32 i = 0; i < skeleton.mMirror.GetCount(); ++i)
    {
        skeleton.mMirror[i] = skeleton.mMirror[i] < count ? skeleton.mMirror[i] : i;
    }
}

u32 GetMirroredBone(const Skeleton &skeleton, u32 bone)
{
    return bone < skeleton.mMirror.GetCount() ? skeleton.mMirror[bone] : bone;
}

/// Returns true for a bone that only one side has, such as an object in the right hand.
static bool HangsOnOneSide(const Skeleton &skeleton, u32 bone)
{
    if (skeleton.mMirror.IsEmpty() || GetMirroredBone(skeleton, bone) != bone)
    {
        return false;
    }
    for (i32 parent = skeleton.mParents[bone]; parent > 0; parent = skeleton.mParents[u32(parent)])
    {
        if (GetMirroredBone(skeleton, u32(parent)) != u32(parent))
        {
            return true;
        }
    }
    return false;
}

BoneTransform GetMirroredTransform(const Skeleton &skeleton, u32 bone, const BoneTransform &transform)
{
    if (HangsOnOneSide(skeleton, bone))
    {
        return transform;
    }
    const Vector3 &p = transform.mPosition;
    const Quaternion &q = transform.mRotation;
    return {{-p.x, p.y, p.z}, {q.x, -q.y, -q.z, q.w}};
}

void ComputeSkeletonReferenceMatrices(const Skeleton &skeleton, DynamicArray<Matrix4> &outMatrices,
                                      DynamicArray<Matrix4> &outInverses)
{
    const u32 count = skeleton.GetBoneCount();
    outMatrices.TruncateArray(0);
    outInverses.TruncateArray(0);
    if (!outMatrices.ReserveArray(count) || !outInverses.ReserveArray(count))
    {
        return;
    }
    for (u32 i = 0; i < count; ++i)
    {
        BoneTransform place = skeleton.mReference[i];
        for (i32 parent = skeleton.mParents[i]; parent >= 0; parent = skeleton.mParents[u32(parent)])
        {
            place = skeleton.mReference[u32(parent)] * place;
        }
        outMatrices.AppendToArray(AffineFromQuaternion(place.mRotation, place.mPosition));
        outInverses.AppendToArray(InvertRigidAffine(outMatrices[i]));
    }
}
}
