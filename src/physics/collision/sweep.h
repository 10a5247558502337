#pragma once

// How far a box, sphere or capsule can move before it touches something.
//
// SweepPhysicsWorld tests everything: the static world and bodies. The other functions are the steps that it and the
// moves of bodies are made of; they run on any thread while the world isn't being loaded.

#include "physics/body_id.h"
#include "physics/collision/box_triangle.h"
#include "physics/collision/collision_shape.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
struct CachedTriangle;
struct TriangleCache;

/// Distance that moves keep from everything that they touch, metres.
inline constexpr f32 kSweepSkin = 0.005f;

enum SweepFlag : u16
{
    SweepStops = 0x1, // at the first touch; else it slides on along what it touches
    SweepFixedBodies = 0x2,
    SweepOwnerMovedBodies = 0x4,
    SweepFrameMovedBodies = 0x8,
    SweepWorld = 0x10, // the static triangles
    SweepFreeBodies = 0x20,
    SweepAllSurfaces = 0x40,    // also those that bodies pass through
    SweepFrontFaces = 0x80,     // only what faces the motion
    SweepPassingBodies = 0x100, // adds free and frame-moved bodies that pass others; not for sweeps
    SweepBodies = SweepFixedBodies | SweepOwnerMovedBodies | SweepFrameMovedBodies | SweepFreeBodies,
};

struct SweepQuery
{
    Vector3 mStart;
    Vector3 mDelta;
    OrientedBox mShape; // its centre is relative to the start
    BodyShapeKind mShapeKind = BodyShapeKind::Box;
    u16 mFlags = SweepStops | SweepWorld; // SweepFlag
    u16 mExcludeMask = 0;                 // surfaces with one of these flags don't count
    BodyId mIgnoredBodies[2] = {kNoBody, kNoBody};
    u32 mCategory = ~0u; // a body counts when each one's category meets the other's mask
    u32 mMask = ~0u;
    BodyId mOnlyBody = kNoBody; // if set, no other body counts
};

struct SweepResult
{
    bool HitSomething() const { return !(mNormal == Vector3()); }

    Vector3 mTravel; // the motion made
    Vector3 mEnd;    // the start, moved by mTravel
    Vector3 mNormal; // of what was touched, towards the shape; zero when nothing was
    BodyId mBody = kNoBody;
    u16 mSurfaceFlags = 0;
};

/// Main thread. The result describes the first touch, even if the shape has slid on from there.
SweepResult SweepPhysicsWorld(const SweepQuery &query);

// Probes: how moves query their surroundings. Main thread.

inline constexpr u16 kProbeExcludeMask = 0x904; // probes pass through these surfaces
inline constexpr f32 kNothingHit = 999;

/// Returns how far a point can move along a unit direction before it touches the static world, or a fixed or
/// owner-moved body. kNothingHit if nothing stops it, or something that `excuses` lets it pass: flags of static
/// surfaces, and of ProbedObject. startOffset: how far along the direction the probe begins; the result includes it.
f32 ProbeDistance(const Vector3 &start, f32 length, const Vector3 &direction, u16 excuses, BodyId ignoredBody = kNoBody,
                  f32 startOffset = 0, Vector3 *outNormal = nullptr, bool excusesPhysicalObjects = false);

/// Returns true if a box is clear: it can move a centimetre forward, or is stopped by an object that `excuses` lets it
/// pass. Static surfaces with those flags don't count either. bounds: relative to the position. flags: SweepFlag.
bool TestOrientedBoxSweep(const Bounds &bounds, const Vector3 &position, const Matrix3 &orientation, u16 excuses,
                          BodyId ignoredBody = kNoBody, u16 flags = SweepWorld | SweepBodies);

/// How probes see the owner of a body.
struct ProbedObject
{
    enum class Kind : u8
    {
        None, // ProbeDistance passes its body
        WorldObject,
        PhysicalObject,
    };

    Kind mKind = Kind::None;
    u16 mExcusedBy = 0; // of 0x400, 0x2000 and 0x4000
};

/// Set by the subsystem that has the objects. Without it no owner is an object.
void SetProbedObjectLookup(ProbedObject (*lookup)(EntityId owner));

/// The first touch of a step.
struct SweepHit
{
    static constexpr u32 kNoTriangle = ~0u;

    f32 mDistance; // that the shape can move, metres; starts as the length of the motion
    Vector3 mNormal;
    u32 mTriangle = kNoTriangle; // of the static world
    u16 mSurfaceFlags = 0;
};

/// The static part of a sweep, without slides. Returns false if it touches nothing nearer than `hit`.
bool SweepStaticWorld(const SweepQuery &query, SweepHit &hit);

// Equal spheres that replace a sphere or a capsule in tests against triangles.

struct SphereSet
{
    static constexpr u32 kMost = 4;

    u32 mCount = 0;
    f32 mRadius = 0;
    Vector3 mCentres[kMost];
};

SphereSet SphereSetFromShape(BodyShapeKind kind, const OrientedBox &shape);

/// direction: a unit vector. Returns false if nothing is touched before hit.mDistance; otherwise sets that and the
/// normal.
bool SweepSpheresAgainstTriangle(const SphereSet &spheres, const Vector3 &direction, const CachedTriangle &triangle,
                                 SweepHit &hit);

struct TriangleTouch
{
    Vector3 mNormal;
    u32 mTriangle; // of the static world
    u16 mSurfaceFlags;
};

/// Returns how far the spheres can move along a unit direction, less the skin if they touch something. 0 if they
/// overlap a triangle already. The first touch is the nearest; if that is on an outer edge, the other triangles of the
/// edge follow. The normal is round only on outer edges and corners, so that nothing catches where a surface continues.
f32 SweepSpheresAgainstCache(const SphereSet &spheres, const Vector3 &direction, f32 distance,
                             const TriangleCache &cache, Span<TriangleTouch> touches, u32 &outCount);
}
