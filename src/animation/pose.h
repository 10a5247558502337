#pragma once

// The output of animation nodes: a transform for each bone of a skeleton, and the root's motion.
//
// A bone of a pose is either absolute (relative to its parent) or additive, a change on top of the pose below. In the
// root's pose, unwritten bones finally get the skeleton's reference.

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

/// Concatenates transforms: world = parent * child.
constexpr BoneTransform operator*(const BoneTransform &parent, const BoneTransform &child)
{
    return {RotateVector3ByQuaternion(parent.mRotation, child.mPosition) + parent.mPosition,
            parent.mRotation * child.mRotation};
}

/// The inverse: converts a world transform to the parent's frame.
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
        /// Bones are in world space instead of relative to their parents: written by a ragdoll.
        InWorldSpace = 0x2,
        HasRootTranslation = 0x8,
        HasRootRotation = 0x10,
        HasRootTransform = 0x20,
        /// Some value was left out, because the bone below was of the other kind (absolute or additive) or unwritten.
        IsIncomplete = 0x40,
    };

    u8 mFlags = 0;
    BoneMask mWritten;
    BoneMask mAdditive = {{~u64(0), ~u64(0)}}; // valid for written bones

    // The motion from the clips' root tracks.
    Vector3 mRootTranslation; // units per second
    Vector3 mRootRotationAxis{0, 0, 1};
    f32 mRootRotationAngle = 0; // radians per second
    Vector3 mRootPosition;
    Quaternion mRootOrientation;

    DynamicArray<BoneTransform> mBones;

    u32 GetBoneCount() const { return mBones.GetCount(); }
    bool IsWritten(u32 bone) const { return mWritten.Has(bone); }
    bool IsAdditive(u32 bone) const { return mAdditive.Has(bone); }
    /// True if no written bone is absolute.
    bool IsAllAdditive() const
    {
        return (mWritten.mWords[0] & ~mAdditive.mWords[0]) == 0 && (mWritten.mWords[1] & ~mAdditive.mWords[1]) == 0;
    }
};

/// A change of the count leaves all bones unwritten. Empties the pose and returns false if out of memory.
bool ResizePose(Pose &pose, u32 boneCount);
/// Frees the bones.
void EmptyPose(Pose &pose);
/// Marks everything as unwritten, but keeps the bones' memory.
void ResetPoseForUpdate(Pose &pose);
void CopyPose(Pose &pose, const Pose &source);

/// Normalised linear interpolation, along the shorter arc.
Quaternion NlerpQuaternion(const Quaternion &a, const Quaternion &b, f32 t);

void MarkBoneWritten(Pose &pose, u32 bone, bool additive);

// These blend a value over the bone's current one. Below full weight both must be of the same kind. Positions don't
// mark the bone as written, so blend them before the rotation.
void BlendBonePosition(Pose &pose, u32 bone, const Vector3 &position, bool additive, f32 weight);
void BlendBoneRotation(Pose &pose, u32 bone, const Quaternion &rotation, bool additive, f32 weight);
void BlendBoneTransform(Pose &pose, u32 bone, const BoneTransform &transform, bool additive, f32 weight);

// These add a change to the bone's current value.
void ApplyAdditivePosition(Pose &pose, u32 bone, const Vector3 &position, f32 weight);
void ApplyAdditiveRotation(Pose &pose, u32 bone, const Quaternion &rotation, f32 weight);
void ApplyAdditiveTransform(Pose &pose, u32 bone, const BoneTransform &delta, f32 weight);

/// Does nothing if the bone is already absolute.
void SetBoneToReference(Pose &pose, u32 bone, const BoneTransform &reference);
void FillUnwrittenBones(Pose &pose, const Skeleton &skeleton, u32 first, u32 last);

// The same operations for the root's motion. separateSpeed: blends direction and speed separately, so that a blend of
// two opposite walks doesn't stop in between.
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
