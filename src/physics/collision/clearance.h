#pragma once

// Tests whether there is room for a box.

#include "physics/collision/sweep.h"

namespace Kovra
{
/// Obstacles that count.
struct ClearanceFilter
{
    static constexpr u16 kAllSurfaces = 0xffff;

    u16 mSurfaces = kAllSurfaces; // static triangles with one of these flags; all of them, also without flags
    u16 mBodies = SweepBodies;    // SweepFlag
    BodyId mIgnoredBody = kNoBody;
};

/// Main thread.
bool IsOrientedBoxClear(const OrientedBox &box, const ClearanceFilter &filter = {});

/// bounds: relative to the position.
inline bool IsBoxClear(const Vector3 &position, const Bounds &bounds, const ClearanceFilter &filter = {})
{
    return IsOrientedBoxClear(MakeOrientedBox(bounds, {}, position), filter);
}

/// Tests only the static world, which may reach into the box as far as the tolerance, in metres.
bool IsBoxClearOfStaticTriangles(const Vector3 &position, const Bounds &bounds, f32 tolerance);
}
