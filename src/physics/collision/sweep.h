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
struct CachedTriangle;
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
    SweepAllSurfaces = 0x40,    // also those that bodies pass through
    SweepFrontFaces = 0x80,     // only what faces the motion
    SweepPassingBodies = 0x100, // with the free and the frame-moved ones those that pass others; not for sweeps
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

/// Main thread. The result tells of the first touch, also when the shape has slid on from there.
SweepResult SweepPhysicsWorld(const SweepQuery &query);

// Probes: what moves ask about their surroundings. Main thread.

inline constexpr u16 kProbeExcludeMask = 0x904; // probes pass through these surfaces
inline constexpr f32 kNothingHit = 999;

/// How far a point can go along a unit direction before it touches the static world, or a fixed or owner-moved body:
/// kNothingHit when nothing stops it, or what `excuses` lets it pass. Those are flags of static surfaces, and of
/// ProbedObject. startOffset: how far along the direction the probe begins; it counts as gone.
f32 ProbeDistance(const Vector3 &start, f32 length, const Vector3 &direction, u16 excuses, BodyId ignoredBody = kNoBody,
                  f32 startOffset = 0, Vector3 *outNormal = nullptr, bool excusesPhysicalObjects = false);

/// True when a box is clear: it can move a centimetre forward, or is stopped by an object that `excuses` lets it pass.
/// Static surfaces with those flags don't count either. bounds: as seen from the position. flags: SweepFlag.
bool TestOrientedBoxSweep(const Bounds &bounds, const Vector3 &position, const Matrix3 &orientation, u16 excuses,
                          BodyId ignoredBody = kNoBody, u16 flags = SweepWorld | SweepBodies);

/// What the owner of a body is to probes.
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

/// Entered by the subsystem that has the objects. Without one no owner is an object.
void SetProbedObjectLookup(ProbedObject (*lookup)(EntityId owner));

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

/// direction: of unit length. False when nothing is touched before hit.mDistance; else sets that and the normal.
bool SweepSpheresAgainstTriangle(const SphereSet &spheres, const Vector3 &direction, const CachedTriangle &triangle,
                                 SweepHit &hit);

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
