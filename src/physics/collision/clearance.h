#pragma once

// Whether there is room for a box.

#include "physics/collision/sweep.h"

namespace Kovra
{
/// What may stand in the way.
struct ClearanceFilter
{
    static constexpr u16 kAllSurfaces = 0xffff;

    u16 mSurfaces = kAllSurfaces; // static triangles with one of these flags; all of them, also without flags
    u16 mBodies = SweepBodies;    // SweepFlag
    BodyId mIgnoredBody = kNoBody;
};

/// Main thread.
bool IsOrientedBoxClear(const OrientedBox &box, const ClearanceFilter &filter = {});

/// bounds: as seen from the position.
inline bool IsBoxClear(const Vector3 &position, const Bounds &bounds, const ClearanceFilter &filter = {})
{
    return IsOrientedBoxClear(MakeOrientedBox(bounds, {}, position), filter);
}

/// Only the static world, which may reach into the box as far as the tolerance.
bool IsBoxClearOfStaticTriangles(const Vector3 &position, const Bounds &bounds, f32 tolerance);
}
