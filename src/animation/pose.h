#pragma once

// What animation nodes write: a transform for each bone of a skeleton, and what the root does.
//
// A bone of a pose is either absolute (its place under its parent) or an added change on top of what lies below it.
// Bones that nobody wrote get the skeleton's reference at the end, in the root's pose.

#include "core/containers/dynamic_array.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
struct Skeleton;

/// A pose remembers for each bone whether it was written.
inline constexpr u32 kMaxBones = 128;

struct BoneTransform
{
    Vector3 mPosition;
    Quaternion mRotation;
};

/// The child's place where the parent's is: world = parent * child.
constexpr BoneTransform operator*(const BoneTransform &parent, const BoneTransform &child)
{
    return {RotateVector3ByQuaternion(parent.mRotation, child.mPosition) + parent.mPosition,
            parent.mRotation * child.mRotation};
}

/// The other way round: the place in the parent's frame.
constexpr BoneTransform ToParentFrame(const BoneTransform &parent, const BoneTransform &world)
{
    const Quaternion inverse = ConjugateQuaternion(parent.mRotation);
    return {RotateVector3ByQuaternion(inverse, world.mPosition - parent.mPosition), inverse * world.mRotation};
}

struct BoneMask
{
    u64 mWords[kMaxBones / 64] = {};

    constexpr bool Has(u32 bone) const { return mWords[bone / 64] >> (bone % 64) & 1; }
    constexpr void Add(u32 bone) { mWords[bone / 64] |= u64(1) << (bone % 64); }
    constexpr void Remove(u32 bone) { mWords[bone / 64] &= ~(u64(1) << (bone % 64)); }
};

struct Pose
{
    enum Flag : u8
    {
        HasBones = 0x1,
        /// Every bone is a place in the world instead of one under its parent: a ragdoll wrote it.
        InWorldSpace = 0x2,
        HasRootTranslation = 0x8,
        HasRootRotation = 0x10,
        HasRootTransform = 0x20,
        /// Something was left out: it needed a bone of the other kind below it, or one at all.
        IsIncomplete = 0x40,
    };

    u8 mFlags = 0;
    BoneMask mWritten;
    BoneMask mAdditive = {{~u64(0), ~u64(0)}}; // counts for written bones

    // What the clips' root tracks do.
    Vector3 mRootTranslation; // units per second
    Vector3 mRootRotationAxis{0, 0, 1};
    f32 mRootRotationAngle = 0; // radians per second
    Vector3 mRootPosition;
    Quaternion mRootOrientation;

    DynamicArray<BoneTransform> mBones;

    u32 GetBoneCount() const { return mBones.GetCount(); }
    bool IsWritten(u32 bone) const { return mWritten.Has(bone); }
    bool IsAdditive(u32 bone) const { return mAdditive.Has(bone); }
    /// No written bone is absolute.
    bool IsAllAdditive() const
    {
        return (mWritten.mWords[0] & ~mAdditive.mWords[0]) == 0 && (mWritten.mWords[1] & ~mAdditive.mWords[1]) == 0;
    }
};

/// The bones of a new count hold nothing yet. False when there is no memory; the pose is empty then.
bool ResizePose(Pose &pose, u32 boneCount);
/// Gives the bones' memory back.
void EmptyPose(Pose &pose);
/// Nothing is written any more. Keeps the bones.
void ResetPoseForUpdate(Pose &pose);
void CopyPose(Pose &pose, const Pose &source);

/// The straight way between two rotations, and the shorter one.
Quaternion NlerpQuaternion(const Quaternion &a, const Quaternion &b, f32 t);

void MarkBoneWritten(Pose &pose, u32 bone, bool additive);

// Blend a value over what the bone holds. Below full weight it must be of the same kind. Positions mark nothing, so
// they come before the rotation.
void BlendBonePosition(Pose &pose, u32 bone, const Vector3 &position, bool additive, f32 weight);
void BlendBoneRotation(Pose &pose, u32 bone, const Quaternion &rotation, bool additive, f32 weight);
void BlendBoneTransform(Pose &pose, u32 bone, const BoneTransform &transform, bool additive, f32 weight);

// Put a change on top of what the bone holds.
void ApplyAdditivePosition(Pose &pose, u32 bone, const Vector3 &position, f32 weight);
void ApplyAdditiveRotation(Pose &pose, u32 bone, const Quaternion &rotation, f32 weight);
void ApplyAdditiveTransform(Pose &pose, u32 bone, const BoneTransform &delta, f32 weight);

/// Unless the bone is absolute already.
void SetBoneToReference(Pose &pose, u32 bone, const BoneTransform &reference);
void FillUnwrittenBones(Pose &pose, const Skeleton &skeleton, u32 first, u32 last);

// The same for what the root does. separateSpeed: direction and speed are blended each for itself, so that two clips
// that walk in opposite directions don't stop in between.
void BlendRootTranslation(Pose &pose, const Vector3 &velocity, bool additive, f32 weight, bool separateSpeed);
void AddRootTranslation(Pose &pose, const Vector3 &velocity, f32 weight);
void FadeRootTranslation(Pose &pose, f32 weight);
void RotateRootTranslation(Pose &pose, const Quaternion &rotation);
void BlendRootRotation(Pose &pose, const Vector3 &axis, f32 speed, bool additive, f32 weight);
void AddRootRotation(Pose &pose, const Vector3 &axis, f32 speed, f32 weight);
void FadeRootRotation(Pose &pose, f32 weight);
void BlendRootTransform(Pose &pose, const BoneTransform &transform, bool additive, f32 weight);
void ComposeRootTransform(Pose &pose, const BoneTransform &transform, f32 weight);
void FadeRootTransform(Pose &pose, f32 weight);
}
