#include "game/moves/framework/motion_record.h"

namespace Kovra
{
void MotionRecord::ApplyMotionPosition(f32 time, const Vector3 &position)
{
    mStepStart.mPosition = mPlace.mPosition;
    if (time > 0)
    {
        mVelocity = (position - mPlace.mPosition) / time;
    }
    mPlace.mPosition = position;
}

void MotionRecord::IntegrateMotionVelocity(f32 time, const Vector3 &velocity)
{
    mStepStart.mPosition = mPlace.mPosition;
    mVelocity = velocity;
    mPlace.mPosition += velocity * time;
}

void MotionRecord::SetMotionOrientation(const Quaternion &orientation)
{
    mStepStart.mOrientation = mPlace.mOrientation;
    mPlace.mOrientation = NormalisedQuaternion(orientation); // long moves add up the errors of many small turns
}
}
