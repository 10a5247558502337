#pragma once

// Where a bullet is, by the distance that it has flown since the start of its leg. A wobble can be added to the path:
// cameras swing along it around the bullet.
//
// There is one flight at a time, as there is one bullet camera. Angles in radians. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
struct BulletPathSegment;

/// Sets a path through the points of first to last; those that lie close together count as one. Clears the wobble.
/// Returns the path's length, 0 if it has none.
f32 SetFlight(Span<const BulletPathSegment> segments, u32 first, u32 last);
/// Returns the direction from the first to the last point: a unit vector, or zero.
Vector3 GetFlightDirection();

/// Distances beyond the path give its ends.
Vector3 GetBulletPosition(f32 distance, bool hasWobble = false);

/// How the camera swings around the line of flight.
struct Wobble
{
    static constexpr u32 kMostSwings = 3;

    f32 mStart = 0;     // metres from the start of the path
    f32 mEndOffset = 0; // from its end
    f32 mFirstRadius = 0, mLastRadius = 0;
    f32 mFirstAngle = 0, mLastAngle = 0;
    f32 mSwingAngle = 0;
    u32 mSwingCount = 0;
    bool mIsZero[kMostSwings + 2] = {}; // ends of swings that stay on the line
};

/// length: of the path, in metres.
void SetStageWobble(const Wobble &wobble, f32 length);
}
