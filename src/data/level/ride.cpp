#include "data/level/ride.h"

#include "core/maths/matrix.h"
#include "entity/classes/nodes/lift_path.h"
#include "entity/core/entity_record.h"

#include <algorithm>

namespace Kovra
{
static void WriteStop(Stream &file, EntityId id, const Vector3 &place, bool blocksWay)
{
    LiftNode node(id);
    node.mPosition = place;
    node.mLiftNodeFlags = LiftNode::StopsLift | (blocksWay ? u32(LiftNode::TakesLiftToRest) : 0);
    WriteEntityChunk(node, 0, file);
}

/// How much of the way is behind, over the time.
static void FillCurve(FloatCurve &curve, bool startsGently)
{
    constexpr u32 kSamples = 129;
    constexpr i32 kKeys = 12;
    InitCurveFromPoints(curve, kSamples, 0.0f, 1.0f, 0, 1);
    curve.mKeys.TruncateArray(0);
    for (i32 key = -1; key <= kKeys + 1; ++key) // one beyond each end shapes that
    {
        const f32 time = static_cast<f32>(key) / kKeys;
        InsertCurveKey(curve, startsGently ? time * time * (3 - 2 * time) : time * (2 - time), time);
    }
    ResampleCurve(curve);
}

void WriteRide(Stream &file, const Ride &ride)
{
    const u32 count = ride.mPlaces.mCount;
    WriteStop(file, ride.mStart, ride.mPlaces[0], ride.mBlocksWay);
    WriteStop(file, ride.mEnd, ride.mPlaces[count - 1], ride.mBlocksWay);
    LiftSpline path(ride.mPath);
    path.mStartNode = ride.mStart;
    path.mEndNode = ride.mEnd;
    path.mPathFlags = TimedPath::CurveOverTime | TimedPath::OtherDuration;
    path.mDuration = path.mOtherDuration = ride.mSeconds;
    FillCurve(path.mSpeed, ride.mStartsGently);
    if (!SetSplinePoints(path.mSpline, ride.mPlaces))
    {
        return;
    }
    for (u32 i = 0; i < count && ride.mTurns; ++i)
    {
        const Vector3 ahead = ride.mPlaces[std::min(i + 1, count - 1)] - ride.mPlaces[i > 0 ? i - 1 : 0];
        path.mSpline.mRotations.GrowAndAppend(QuaternionFromMatrix3(MatrixFromDirection(Normalised(ahead))));
    }
    WriteEntityChunk(path, 0, file);
}
}
