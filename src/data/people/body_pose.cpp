#include "data/people/body_pose.h"

namespace Kovra
{
BodyPose GetBindPose(const BodyPlan &plan)
{
    BodyPose pose;
    pose.mHips = plan.mJoints[kHips];
    return pose;
}

PosedBody PlaceJoints(const BodyPlan &plan, const BodyPose &pose)
{
    PosedBody body;
    for (u32 bone = 0; bone < kPeopleBones; ++bone) // parents come first
    {
        const i32 parent = GetParentBone(bone);
        JointPlace &joint = body.mJoints[bone];
        if (parent < 0)
        {
            joint = {{}, pose.mTurns[bone]};
            continue;
        }
        const Vector3 offset = bone == kHips ? pose.mHips : plan.GetOffset(bone);
        const JointPlace &above = body.mJoints[parent];
        joint.mPlace = above.mPlace + RotateVector3ByQuaternion(above.mTurn, offset);
        joint.mTurn = above.mTurn * pose.mTurns[bone];
    }
    return body;
}
}
