#pragma once

// Poses of characters.

#include "core/maths/quaternion.h"
#include "data/people/body_plan.h"

namespace Kovra
{
struct BodyPose
{
    Quaternion mTurns[kPeopleBones]; // from the bind pose, relative to the parent
    Vector3 mHips;                   // position of the hip joint, relative to the root
};

struct JointPlace
{
    Vector3 mPlace;
    Quaternion mTurn;
};

struct PosedBody
{
    JointPlace mJoints[kPeopleBones]; // relative to the ground below the character

    Vector3 ToWorld(u32 bone, const Vector3 &local) const
    {
        return mJoints[bone].mPlace + RotateVector3ByQuaternion(mJoints[bone].mTurn, local);
    }
};

BodyPose GetBindPose(const BodyPlan &plan);
PosedBody PlaceJoints(const BodyPlan &plan, const BodyPose &pose);
}
