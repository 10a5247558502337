#pragma once

#include "animation/pose.h"

namespace Kovra
{
inline constexpr i32 kNoBone = -1;

/// The bones alone, so that clips and poses work without a model. A model resource holds one and fills it.
struct Skeleton
{
    u32 mId = 0; // clips of another skeleton find their bones by name; 0: unknown, clips fit as they are

    DynamicArray<i32> mParents;             // kNoBone for the root, which is bone 0; others may stand in any order
    DynamicArray<BoneTransform> mReference; // of each bone, under its parent
    DynamicArray<u32> mMirror;              // the same bone on the other side; empty: none
    DynamicArray<NameHash> mBoneNames;      // may be empty

    u32 GetBoneCount() const { return mParents.GetCount(); }
};

/// Bones at their parents' places, without a mirror. False when there is no memory, or more than kMaxBones are wanted.
bool SetSkeletonBoneCount(Skeleton &skeleton, u32 count);

/// Parents and mirrored bones that don't exist become the root and the bone itself, and a circle of parents is cut.
/// Call it once when they were read from a file.
void CheckSkeletonBones(Skeleton &skeleton);

/// The bone itself without a mirror map.
u32 GetMirroredBone(const Skeleton &skeleton, u32 bone);
/// How the transform of the bone on the other side looks on this one.
BoneTransform GetMirroredTransform(const Skeleton &skeleton, u32 bone, const BoneTransform &transform);

/// Places in the model's space, from the reference pose.
void ComputeSkeletonReferenceMatrices(const Skeleton &skeleton, DynamicArray<Matrix4> &outMatrices,
                                      DynamicArray<Matrix4> &outInverses);
}
