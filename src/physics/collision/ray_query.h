#pragma once

#include "core/maths/vector.h"
#include "physics/collision/surface.h"

namespace Kovra
{
/// How exactly a ray tests moving objects. The static world is always tested by its triangles.
enum class RayDetail : u8
{
    Triangles, // of objects that have some, else their box
    Boxes,
    Spheres,
};

/// A ray and what counts as a hit. Distances are in units of the direction, so use a unit vector for metres.
struct RayQuery
{
    static constexpr u32 kAnySurface = ~0u;

    Vector3 mStart;
    Vector3 mDirection{0, 0, 1};
    f32 mLength = 1e30f;
    f32 mRadius = 0; // only some objects use it
    EntityId mIgnoredEntity = kNoEntity;
    RayDetail mDetail = RayDetail::Triangles;
    bool mHitsBackFaces = false;
    u16 mExcludeMask = 8;           // surfaces with one of these flags don't count
    u32 mIncludeMask = kAnySurface; // nor do surfaces without any of these
};

/// The nearest hit so far. Further tests only look for nearer ones.
struct RayHit
{
    static constexpr u32 kNoTriangle = ~0u;
    static constexpr u32 kNoPlacedMesh = ~0u;

    explicit RayHit(f32 length = 1e30f) : mDistance(length) {}

    bool HitSomething() const { return mHitWorld || mEntity != kNoEntity; }

    f32 mDistance;   // the ray's length as long as nothing is hit
    Vector3 mNormal; // unit vector
    bool mHitWorld = false;
    EntityId mEntity = kNoEntity;
    i32 mBone = -1;
    i32 mPart = -1;
    bool mStartsInside = false;      // of the box that was hit
    u32 mTriangle = kNoTriangle;     // two for each quad of the mesh that was hit
    u32 mPlacedMesh = kNoPlacedMesh; // which of the placed meshes; none for the level's own triangles and for objects
    NameHash mSurface = 0;           // the material
    u16 mSurfaceFlags = 0;
};

/// Returns whether a surface passes the masks of a query.
inline bool CountsForRay(const RayQuery &query, u16 surfaceFlags)
{
    return !(surfaceFlags & query.mExcludeMask) &&
           (query.mIncludeMask == RayQuery::kAnySurface || surfaceFlags & query.mIncludeMask);
}
}
