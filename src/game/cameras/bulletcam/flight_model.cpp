#include "game/cameras/bulletcam/flight_model.h"

#include "core/maths/matrix.h"
#include "core/maths/spline.h"
#include "game/cameras/bulletcam/path_segments.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct RadiusKey
{
    f32 mStart, mEnd; // metres along the way
    f32 mFrom, mTo;
};

struct AngleKey
{
    f32 mStart, mEnd;
    f32 mFrom, mTo;
};

struct FlightModel
{
    static constexpr u32 kMostAngleKeys = 15;

    Spline mSpline;
    Vector3 mStart;
    Vector3 mDirection;
    f32 mLength = 0;
    RadiusKey mRadiusKey{};
    bool mHasWobble = false;
    AngleKey mAngleKeys[kMostAngleKeys];
    u32 mAngleKeyCount = 0;
    // Values at the last distance that lay within a key.
    f32 mRadius = 0, mAngle = 0;
};
}

static FlightModel sFlight;

static u32 CollectFlightPoints(Span<const BulletPathSegment> segments, u32 first, u32 last,
                               Vector3 (&outPoints)[kMostBulletSegments])
{
    constexpr f32 kApart = 15; // metres
    u32 count = 0;
    for (u32 i = first; i <= last && i < segments.mCount && count < kMostBulletSegments; ++i)
    {
        const Vector3 &point = segments[i].mPoint;
        if (count == 0 || Length3(point - outPoints[count - 1]) >= kApart)
        {
            outPoints[count++] = point;
        }
        else if (i == last)
        {
            count += count == 1;
            outPoints[count - 1] = point;
        }
    }
    return count;
}

f32 SetFlight(Span<const BulletPathSegment> segments, u32 first, u32 last)
{
    Vector3 points[kMostBulletSegments];
    const u32 count = CollectFlightPoints(segments, first, last, points);
    sFlight.mHasWobble = false;
    sFlight.mAngleKeyCount = 0;
    sFlight.mRadius = sFlight.mAngle = sFlight.mLength = 0;
    sFlight.mStart = count > 0 ? points[0] : Vector3();
    sFlight.mDirection = count > 1 ? Normalised(points[count - 1] - points[0]) : Vector3();
    if (count > 1 && SetSplinePoints(sFlight.mSpline, {points, count}))
    {
        sFlight.mLength = sFlight.mSpline.GetLength();
    }
    return sFlight.mLength;
}

Vector3 GetFlightDirection()
{
    return sFlight.mDirection;
}

/// Goes from 0 to 1, starting and ending slowly.
static f32 EaseIn(f32 x)
{
    return std::sqrt(std::max(x * x * x * (x * (6 * x - 15) + 10), 0.0f));
}

static void FollowKeys(f32 distance)
{
    const RadiusKey &radius = sFlight.mRadiusKey;
    if (distance >= radius.mStart && distance < radius.mEnd)
    {
        const f32 part = (distance - radius.mStart) / (radius.mEnd - radius.mStart);
        sFlight.mRadius = radius.mFrom + part * (radius.mTo - radius.mFrom);
    }
    for (u32 i = 0; i < sFlight.mAngleKeyCount; ++i)
    {
        const AngleKey &key = sFlight.mAngleKeys[i];
        if (distance >= key.mStart && distance < key.mEnd)
        {
            const f32 part = (distance - key.mStart) / (key.mEnd - key.mStart);
            sFlight.mAngle = key.mFrom + EaseIn(part) * (key.mTo - key.mFrom);
            return;
        }
    }
}

Vector3 GetBulletPosition(f32 distance, bool hasWobble)
{
    const Vector3 place = distance <= 0 || sFlight.mLength <= 0
                              ? sFlight.mStart
                              : GetSplinePoint(sFlight.mSpline, std::min(distance, sFlight.mLength));
    if (!hasWobble || !sFlight.mHasWobble)
    {
        return place;
    }
    FollowKeys(distance);
    const Vector3 aside = {sFlight.mRadius * std::sin(sFlight.mAngle), 0, sFlight.mRadius * std::cos(sFlight.mAngle)};
    return place + ToWorld(MatrixFromDirection(sFlight.mDirection), aside);
}

static void AddAngleKey(f32 start, f32 end, f32 from, f32 to)
{
    if (sFlight.mAngleKeyCount < FlightModel::kMostAngleKeys)
    {
        sFlight.mAngleKeys[sFlight.mAngleKeyCount++] = {start, end, from, to};
    }
}

/// Adds a swing. If only one of its ends is kept on the line of flight, it begins or ends in the middle.
static void AddSwing(f32 start, f32 length, f32 from, f32 to, bool isZeroBefore, bool isZeroAfter)
{
    from = isZeroBefore ? 0 : from;
    to = isZeroAfter ? 0 : to;
    if (isZeroBefore == isZeroAfter)
    {
        AddAngleKey(start, start + length, from, to);
        return;
    }
    const f32 middle = start + length / 2;
    AddAngleKey(start, middle, from, 0);
    AddAngleKey(middle, start + length, 0, to);
}

void SetStageWobble(const Wobble &wobble, f32 length)
{
    const f32 end = std::min(length + wobble.mEndOffset, length);
    const f32 step = (end - wobble.mStart) / static_cast<f32>(wobble.mSwingCount + 1);
    sFlight.mHasWobble = true;
    sFlight.mAngleKeyCount = 0;
    sFlight.mRadiusKey = {wobble.mStart, end, wobble.mFirstRadius, wobble.mLastRadius};
    f32 from = wobble.mFirstAngle;
    f32 to = from > 0 ? -wobble.mSwingAngle : from < 0 ? wobble.mSwingAngle : 0;
    for (u32 i = 0; i <= wobble.mSwingCount; ++i)
    {
        const bool isLast = i == wobble.mSwingCount;
        const f32 start = wobble.mStart + step * static_cast<f32>(i);
        AddSwing(start, step, from, isLast ? wobble.mLastAngle : to, wobble.mIsZero[i], wobble.mIsZero[i + 1]);
        from = to;
        to = -to;
    }
}
}
