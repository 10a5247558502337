#pragma once

// Boxes against single triangles.

#include "physics/collision/oriented_box.h"
#include "physics/collision/static_world.h"

namespace Kovra
{
/// False for a triangle without area.
bool BoxOverlapsTriangle(const OrientedBox &box, const StaticTriangle &triangle);

struct BoxTriangleOverlap
{
    Vector3 mNormal; // towards the box, of unit length
    f32 mDepth = 0;  // how far the box would have to move along it
};

/// The shortest way out of an overlap. False without one, and for a box that could only leave through the back.
bool BoxTriangleContact(const OrientedBox &box, const StaticTriangle &triangle, BoxTriangleOverlap &out);

struct BoxTouch
{
    f32 mFraction = 1; // of the motion
    Vector3 mNormal;   // towards the moving box, of unit length
};

enum class TriangleSides : u8
{
    Both,
    Front, // only for motions against the normal
};

/// The motion touches the triangle before out.mFraction; at 0 when they overlap from the start. `axisHint` is a number
/// that the caller keeps for the triangle, 0 at first: the next time the test begins with what kept the two apart.
bool SweepBoxAgainstTriangle(const OrientedBox &box, const Vector3 &motion, const StaticTriangle &triangle,
                             TriangleSides sides, u32 &axisHint, BoxTouch &out);

/// The same for another box, which stands still.
bool SweepBoxAgainstBox(const OrientedBox &moving, const OrientedBox &still, const Vector3 &motion, BoxTouch &out);
}
