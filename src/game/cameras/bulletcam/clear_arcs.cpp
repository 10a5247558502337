#include "game/cameras/bulletcam/clear_arcs.h"

#include "game/cameras/bulletcam/bullet_cam_shot.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
Vector3 TurnAboutVertical(const Vector3 &direction, f32 angle)
{
    const f32 sine = std::sin(angle), cosine = std::cos(angle);
    return {direction.x * cosine + direction.z * sine, direction.y, direction.z * cosine - direction.x * sine};
}

static bool IsRayClear(const Vector3 &start, const Vector3 &direction, f32 length, EntityId ignored)
{
    RayQuery query;
    query.mStart = start;
    query.mDirection = direction;
    query.mLength = length;
    query.mIgnoredEntity = ignored;
    RayHit hit;
    return !CastRay(query, hit);
}

ClearArc FindWidestClearArc(const ClearArcSearch &search)
{
    constexpr f32 kStep = 0.05f; // radians
    constexpr f32 kHalfSize = 0.02f;
    const f32 span = std::fabs(search.mAngle);
    const f32 sign = search.mAngle < 0 ? -1.0f : 1.0f;
    const auto getCamera = [&](f32 angle)
    {
        const f32 part = span > 1e-6f ? angle / span : 0;
        return search.mCentre + TurnAboutVertical(search.mStartDirection, angle * sign) *
                                    Interpolate(search.mFirstDistance, search.mLastDistance, part);
    };
    ClearArc widest, arc;
    for (f32 angle = 0;; angle += kStep)
    {
        angle = std::min(angle, span);
        const Vector3 camera = getCamera(angle), next = getCamera(std::min(angle + kStep, span));
        Vector3 direction = camera - search.mCentre;
        const f32 distance = NormaliseVector3(direction);
        const bool isClear = IsRayClear(search.mCentre, direction, distance, search.mIgnored) &&
                             IsRayClear(camera, -direction, distance, search.mIgnored) &&
                             SweepFreePart(camera, next, kHalfSize, search.mIgnored) >= 1 &&
                             SweepFreePart(next, camera, kHalfSize, search.mIgnored) >= 1;
        if (!isClear)
        {
            arc = {};
        }
        else
        {
            arc.mStartAngle = arc.mSteps == 0 ? angle : arc.mStartAngle;
            arc.mEndAngle = angle;
            ++arc.mSteps;
            widest = widest.mSteps == 0 || arc.GetWidth() > widest.GetWidth() ? arc : widest;
        }
        if (angle >= span)
        {
            return widest;
        }
    }
}
}
