#pragma once

#include "animation/animation_tree.h"
#include "core/maths/random.h"
#include "core/text/name_hash.h"

#include <cmath>
#include <functional>

namespace Kovra
{
/// A chain of bones, each 1 above the one before it.
inline void MakeChain(Skeleton &skeleton, u32 boneCount)
{
    ASSERT_TRUE(SetSkeletonBoneCount(skeleton, boneCount));
    for (u32 i = 1; i < boneCount; ++i)
    {
        skeleton.mParents[i] = i32(i) - 1;
        skeleton.mReference[i].mPosition = {0, -1, 0};
    }
}

inline Quaternion TurnAbout(const Vector3 &axis, f32 degrees)
{
    return QuaternionFromAxisAngle(axis, degrees * kPi / 180);
}

/// Every bone turns about x from one angle to another, in degrees.
inline AnimationClip *MakeTurningClip(const char *name, u32 boneCount, f32 from, f32 to, f32 duration = 1,
                                      u32 flags = 0)
{
    AnimationClip *clip = new AnimationClip;
    clip->mName.AssignText(name);
    clip->mDuration = duration;
    clip->mFlags = flags;
    const RotationKey keys[] = {{TurnAbout({1, 0, 0}, from), 0}, {TurnAbout({1, 0, 0}, to), 1}};
    for (u32 i = 0; i < boneCount; ++i)
    {
        const Vector3 position{0, flags & AnimationClip::Additive || i == 0 ? 0.0f : -1.0f, 0};
        EXPECT_TRUE(AddClipTrack(*clip, keys, {&position, 1}));
    }
    return clip;
}

inline NameHash StoreClip(AnimationClip *clip)
{
    const AnimationClip *stored = StoreAnimationClip(clip);
    EXPECT_EQ(stored, clip);
    return stored->mNameHash;
}

/// Returns the rotation about x in degrees.
inline f32 GetPitch(const Quaternion &q)
{
    Vector3 axis;
    const f32 angle = QuaternionToAxisAngle(q, axis) * 180 / kPi;
    return axis.x < 0 ? -angle : angle;
}

/// Returns the number of heap allocations in `work`, or 0 under the sanitizers.
u32 CountAllocationsIn(const std::function<void()> &work);

class AnimationTest : public testing::Test
{
protected:
    void TearDown() override { ClearAnimationClips(); }
};
}
