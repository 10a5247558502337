#pragma once

// How somebody holds himself.

#include "core/maths/quaternion.h"
#include "data/people/body_plan.h"

namespace Kovra
{
struct BodyPose
{
    Quaternion mTurns[kPeopleBones]; // away from the bind pose, against the parent
    Vector3 mHips;                   // their joint, against the root
};

struct JointPlace
{
    Vector3 mPlace;
    Quaternion mTurn;
};

struct PosedBody
{
    JointPlace mJoints[kPeopleBones]; // against the ground below the person

    Vector3 ToWorld(u32 bone, const Vector3 &local) const
    {
        return mJoints[bone].mPlace + RotateVector3ByQuaternion(mJoints[bone].mTurn, local);
    }
};

BodyPose GetBindPose(const BodyPlan &plan);
PosedBody PlaceJoints(const BodyPlan &plan, const BodyPose &pose);
}
