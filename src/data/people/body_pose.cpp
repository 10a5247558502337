#include "data/people/body_pose.h"

namespace Kovra
{
BodyPose GetBindPose(const BodyPlan &plan)
{
    BodyPose pose;
    pose.mHips = plan.mJoints[kHips];
    return pose;
}

/// Not all parents have lower numbers than their children.
static const u32 *GetBoneOrder()
{
    static const u32 *const order = []
    {
        static u32 bones[kPeopleBones];
        bool isDone[kPeopleBones] = {};
        u32 count = 0;
        while (count < kPeopleBones)
        {
            for (u32 bone = 0; bone < kPeopleBones; ++bone)
            {
                const i32 parent = GetParentBone(bone);
                if (!isDone[bone] && (parent < 0 || isDone[parent]))
                {
                    isDone[bone] = true;
                    bones[count++] = bone;
                }
            }
        }
        return bones;
    }();
    return order;
}

PosedBody PlaceJoints(const BodyPlan &plan, const BodyPose &pose)
{
    PosedBody body;
    for (u32 i = 0; i < kPeopleBones; ++i)
    {
        const u32 bone = GetBoneOrder()[i];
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
