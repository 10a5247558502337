#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;
struct Vector3;

/// The way of a lift, whose two ends stop it.
struct Ride
{
    EntityId mPath = kNoEntity, mStart = kNoEntity, mEnd = kNoEntity;
    Span<const Vector3> mPlaces; // of the lift's origin
    f32 mSeconds = 1;
    bool mStartsGently = true;
    bool mTurns = false;    // the lift looks where it goes
    bool mBlocksWay = true; // of characters, while it stands at an end
};
void WriteRide(Stream &file, const Ride &ride);
}
