#include "game/characters/pose_fade.h"

#include "animation/animation_tree.h"
#include "core/maths/scalar.h"
#include "render/models/model_instance.h"

#include <algorithm>

namespace Kovra
{
PoseFade::PoseFade(ModelInstance &model, const Vector3 &position, const Matrix3 &orientation, f32 seconds)
    : BoneModifier(&model, true, true), mDuration(seconds)
{
    const Skeleton *skeleton = model.GetAnimationTree().mSkeleton;
    const u32 count = model.GetBoneCount();
    const BoneTransform home = {position, QuaternionFromMatrix3(orientation)};
    DynamicArray<BoneTransform> places;
    for (u32 bone = 0; bone < count && skeleton; ++bone)
    {
        ModelPlace place;
        if (!model.GetBoneModelSpaceTransform(static_cast<i32>(bone), place, true) ||
            !places.GrowAndAppend({place.mPosition, QuaternionFromMatrix3(place.mOrientation)}))
        {
            return;
        }
    }
    for (u32 bone = 0; bone < places.GetCount(); ++bone)
    {
        const i32 parent = skeleton->mParents[bone];
        const BoneTransform &under = parent >= 0 && u32(parent) < places.GetCount() ? places[u32(parent)] : home;
        const Quaternion back = ConjugateQuaternion(under.mRotation);
        mBones.GrowAndAppend({RotateVector3ByQuaternion(back, places[bone].mPosition - under.mPosition),
                              NormalisedQuaternion(back * places[bone].mRotation)});
    }
}

void PoseFade::Apply(u32 first, u32 last)
{
    Pose &pose = GetModel()->GetAnimationTree().GetPose();
    if (IsOver() || pose.mFlags & Pose::InWorldSpace)
    {
        return;
    }
    const f32 part = ClampToUnit(mTime / mDuration);
    const f32 share = part * part * (3 - 2 * part);
    const u32 end = std::min({last + 1, pose.GetBoneCount(), mBones.GetCount()});
    for (u32 bone = first; bone < end; ++bone)
    {
        BoneTransform &now = pose.mBones[bone];
        now = {LerpVector3(mBones[bone].mPosition, now.mPosition, share),
               SlerpQuaternion(mBones[bone].mRotation, now.mRotation, share)};
        MarkBoneWritten(pose, bone, false);
    }
}
}
