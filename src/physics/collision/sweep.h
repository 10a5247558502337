#pragma once

// How far a box, sphere or capsule can move before it touches something.
//
// SweepPhysicsWorld asks for everything: the static world and bodies. The other functions are the steps that it and the
// moves of bodies are made of; they run on any thread while nobody loads the world.

#include "physics/body_id.h"
#include "physics/collision/box_triangle.h"
#include "physics/collision/collision_shape.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
struct TriangleCache;

/// What moves keep between them and what they touched, metres.
inline constexpr f32 kSweepSkin = 0.005f;

enum SweepFlag : u16
{
    SweepStops = 0x1, // at the first touch; else it slides on along what it touches
    SweepFixedBodies = 0x2,
    SweepOwnerMovedBodies = 0x4,
    SweepFrameMovedBodies = 0x8,
    SweepWorld = 0x10, // the static triangles
    SweepFreeBodies = 0x20,
    SweepAllSurfaces = 0x40, // also those that bodies pass through
    SweepFrontFaces = 0x80,  // only what faces the motion
    SweepBodies = SweepFixedBodies | SweepOwnerMovedBodies | SweepFrameMovedBodies | SweepFreeBodies,
};

struct SweepQuery
{
    Vector3 mStart;
    Vector3 mDelta;
    OrientedBox mShape; // its centre is seen from the start
    BodyShapeKind mShapeKind = BodyShapeKind::Box;
    u16 mFlags = SweepStops | SweepWorld; // SweepFlag
    u16 mExcludeMask = 0;                 // surfaces with one of these flags don't count
    BodyId mIgnoredBodies[2] = {kNoBody, kNoBody};
    u32 mCategory = ~0u; // a body counts when each one's category meets the other's mask
    u32 mMask = ~0u;
};

struct SweepResult
{
    bool HitSomething() const { return !(mNormal == Vector3()); }

    Vector3 mTravel; // the motion made
    Vector3 mEnd;    // where the start has come to
    Vector3 mNormal; // of what was touched, towards the shape; zero when nothing was
    BodyId mBody = kNoBody;
    u16 mSurfaceFlags = 0;
};

/// Main thread, or from the jobs of the physics world.
SweepResult SweepPhysicsWorld(const SweepQuery &query);

/// How far a point can go along a unit direction before it touches something: kNothingHit when nothing stops it, or
/// only what `excuses` lets it pass. Those are flags of static surfaces; 0x400, 0x4000 and 0x2000 also excuse objects
/// that say so. startOffset: how far along the direction the probe begins; it counts as gone.
inline constexpr f32 kNothingHit = 999;
f32 ProbeDistance(const Vector3 &start, f32 length, const Vector3 &direction, u16 excuses, BodyId ignoredBody = kNoBody,
                  f32 startOffset = 0, Vector3 *outNormal = nullptr);

/// Where the first touch of a step is, and with what.
struct SweepHit
{
    static constexpr u32 kNoTriangle = ~0u;

    f32 mDistance; // that the shape is free to move, metres; begins as the length of the motion
    Vector3 mNormal;
    u32 mTriangle = kNoTriangle; // of the static world
    u16 mSurfaceFlags = 0;
};

/// The static part of a sweep, without slides. False when nothing nearer than what stands in `hit` was touched.
bool SweepStaticWorld(const SweepQuery &query, SweepHit &hit);

// Spheres, all equal: what a sphere or a capsule is to triangles.

struct SphereSet
{
    static constexpr u32 kMost = 4;

    u32 mCount = 0;
    f32 mRadius = 0;
    Vector3 mCentres[kMost];
};

SphereSet SphereSetFromShape(BodyShapeKind kind, const OrientedBox &shape);

struct TriangleTouch
{
    Vector3 mNormal;
    u32 mTriangle; // of the static world
    u16 mSurfaceFlags;
};

/// How far the spheres can move along a unit direction, a skin less when they touch something. 0 when they overlap a
/// triangle already. The first touch is the nearest; when that is on an outer edge, the other triangles of the edge
/// follow. The normal is round only on outer edges and corners, so that nothing catches where a surface goes on.
f32 SweepSpheresAgainstCache(const SphereSet &spheres, const Vector3 &direction, f32 distance,
                             const TriangleCache &cache, Span<TriangleTouch> touches, u32 &outCount);
}
