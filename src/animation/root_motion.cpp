#include "animation/root_motion.h"

#include "render/models/model_instance.h"

namespace Kovra
{
static constexpr f32 kPhysicsStep = 1.0f / 90; // seconds

bool GetRootMotionTransform(AnimationTree &tree, BoneTransform &outTransform)
{
    SyncAnimationTreePose(tree);
    const Pose &pose = tree.GetPose();
    if (!(pose.mFlags & Pose::HasRootTransform))
    {
        return false;
    }
    outTransform = {pose.mRootPosition, pose.mRootOrientation};
    return true;
}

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

static Vector3 ToRootFrame(AnimationTree &tree, const Vector3 &vector)
{
    BoneTransform root;
    return GetRootMotionTransform(tree, root) ? RotateVector3ByQuaternion(ConjugateQuaternion(root.mRotation), vector)
                                              : vector;
}

Vector3 GetRootVelocityInRootFrame(AnimationTree &tree)
{
    Vector3 velocity;
    return GetRootVelocity(tree, velocity) ? ToRootFrame(tree, velocity) : Vector3{};
}

f32 GetRootAngularVelocityInRootFrame(AnimationTree &tree, Vector3 &outAxis)
{
    f32 speed;
    outAxis = {0, 1, 0};
    if (!GetRootAngularVelocity(tree, outAxis, speed))
    {
        return 0;
    }
    outAxis = ToRootFrame(tree, outAxis);
    return speed;
}

bool PredictLocatorVelocity(const ModelInstance &model, NameHash locator, Vector3 &outVelocity)
{
    // A copy that is one step of physics ahead. The model itself stays as it is.
    ModelInstance now(model);
    ModelPlace before, after;
    now.SetModelTransform(model.GetPosition(), model.GetOrientation());
    if (!now.FindModelLocator(locator, before, true))
    {
        return false;
    }
    const Vector3 velocity = GetRootVelocityInRootFrame(now.GetAnimationTree());
    now.GetModelPose(kPhysicsStep, false);
    now.SetModelTransform(model.GetPosition() + ToWorld(model.GetOrientation(), velocity) * kPhysicsStep,
                          model.GetOrientation());
    if (!now.FindModelLocator(locator, after, true))
    {
        return false;
    }
    outVelocity = (after.mPosition - before.mPosition) / kPhysicsStep;
    return true;
}
}
