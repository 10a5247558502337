#pragma once

// Boxes against single triangles.

#include "physics/collision/oriented_box.h"
#include "physics/collision/static_world.h"

namespace Kovra
{
/// Returns false for a triangle without area.
bool BoxOverlapsTriangle(const OrientedBox &box, const StaticTriangle &triangle);

struct BoxTriangleOverlap
{
    Vector3 mNormal; // unit vector towards the box
    f32 mDepth = 0;  // how far the box would have to move along it
};

/// Finds the shortest way out of an overlap. Returns false if there is none, and for a box that could only leave
/// through the back.
bool BoxTriangleContact(const OrientedBox &box, const StaticTriangle &triangle, BoxTriangleOverlap &out);

struct BoxTouch
{
    f32 mFraction = 1; // of the motion
    Vector3 mNormal;   // unit vector towards the moving box
};

enum class TriangleSides : u8
{
    Both,
    Front, // only for motions against the normal
};

/// Returns true if the motion touches the triangle before out.mFraction; at 0 if they overlap from the start.
/// `axisHint` is a number that the caller keeps for the triangle, 0 at first: the next test begins with the axis that
/// kept the two apart.
bool SweepBoxAgainstTriangle(const OrientedBox &box, const Vector3 &motion, const StaticTriangle &triangle,
                             TriangleSides sides, u32 &axisHint, BoxTouch &out);

/// Returns true if the motion touches another box, which stands still, before out.mFraction.
bool SweepBoxAgainstBox(const OrientedBox &moving, const OrientedBox &still, const Vector3 &motion, BoxTouch &out);
}
