#include "data/clips/steps.h"

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
FootStance FootTrack::Find(f32 time) const
{
    constexpr f32 kLift = 0.075f; // metres
    FootStance foot = mStart;
    for (const FootStep &step : mSteps)
    {
        if (time <= step.mUp)
        {
            break;
        }
        const f32 share = ClampToUnit((time - step.mUp) / (step.mDown - step.mUp));
        const f32 way = share * share * (3 - 2 * share);
        foot.mRight = BlendValue(foot.mRight, step.mRight, way);
        foot.mForward = BlendValue(foot.mForward, step.mForward, way);
        foot.mYaw = BlendValue(foot.mYaw, step.mYaw, way);
        foot.mPitch = BlendValue(foot.mPitch, 0, way) - 16 * std::sin(kPi * share) * (1 - share);
        foot.mUp = kLift * std::sin(kPi * share);
    }
    return foot;
}

FootStance SeeFoot(const FootStance &foot, const Vector3 &rootPlace, f32 rootYaw)
{
    FootStance seen = foot;
    const f32 angle = rootYaw * kPi / 180;
    const f32 x = foot.mRight - rootPlace.x;
    const f32 z = foot.mForward - rootPlace.z;
    seen.mRight = x * std::cos(angle) - z * std::sin(angle);
    seen.mForward = z * std::cos(angle) + x * std::sin(angle);
    seen.mYaw -= rootYaw;
    return seen;
}
}
