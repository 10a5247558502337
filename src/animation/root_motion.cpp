#include "animation/root_motion.h"

namespace Kovra
{
bool GetRootVelocity(AnimationTree &tree, Vector3 &outVelocity)
{
    SyncAnimationTreePose(tree);
    const Pose &pose = tree.GetPose();
    if (!(pose.mFlags & Pose::HasRootTranslation))
    {
        return false;
    }
    outVelocity = pose.mRootTranslation;
    return true;
}

bool GetRootAngularVelocity(AnimationTree &tree, Vector3 &outAxis, f32 &outSpeed)
{
    SyncAnimationTreePose(tree);
    const Pose &pose = tree.GetPose();
    if (!(pose.mFlags & Pose::HasRootRotation))
    {
        return false;
    }
    outAxis = pose.mRootRotationAxis;
    outSpeed = pose.mRootRotationAngle;
    return true;
}
}
