#pragma once

#include "animation/pose.h"

namespace Kovra
{
inline constexpr i32 kNoBone = -1;

/// Only the bones, so that clips and poses work without a model. A model resource owns and fills one.
struct Skeleton
{
    u32 mId = 0; // clips of another skeleton match bones by name; 0: unknown, tracks match by index

    DynamicArray<i32> mParents;             // kNoBone for the root, which is bone 0; others may be in any order
    DynamicArray<BoneTransform> mReference; // relative to the parent
    DynamicArray<u32> mMirror;              // index of the bone's counterpart on the other side; empty: none
    DynamicArray<NameHash> mBoneNames;      // may be empty

    u32 GetBoneCount() const { return mParents.GetCount(); }
};

/// Creates bones under the root, with identity transforms and no mirror map. Returns false if out of memory, or count
/// exceeds kMaxBones.
bool SetSkeletonBoneCount(Skeleton &skeleton, u32 count);

/// Replaces invalid parents by the root and invalid mirrored bones by the bone itself, and breaks cycles of parents.
/// Call it once after reading a skeleton from a file.
void CheckSkeletonBones(Skeleton &skeleton);

/// Returns the bone itself if there is no mirror map.
u32 GetMirroredBone(const Skeleton &skeleton, u32 bone);
/// Mirrors the transform of the counterpart on the other side for use on this bone.
BoneTransform GetMirroredTransform(const Skeleton &skeleton, u32 bone, const BoneTransform &transform);

/// Computes the bones' matrices in model space from the reference pose.
void ComputeSkeletonReferenceMatrices(const Skeleton &skeleton, DynamicArray<Matrix4> &outMatrices,
                                      DynamicArray<Matrix4> &outInverses);
}
