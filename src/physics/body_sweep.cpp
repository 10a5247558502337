/*
 * Finds the first thing that a moving shape runs into. A hit goes from test to test with the least
 * distance so far, and a touch shortens it for the tests that follow. Surroundings does this for a
 * frame-moved body, with its triangle cache and a given list of neighbours. FindFirstTouch does it
 * for general queries and asks the world for bodies piece by piece. SweepPhysicsWorld repeats that
 * to slide along what it meets, while the probes ask once and can excuse some bodies.
 */
#include "physics/body_sweep.h"

#include "core/maths/float4.h"
#include "physics/physics_world.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Kovra
{
static ProbedObject (*sFindProbedObject)(EntityId owner) = nullptr;

bool SweepAgainstBody(const ShapeSweep &sweep, const PhysicsBody &body, SweepHit &hit)
{
    bool isTouched = false;
    if (body.GetMesh())
    {
        // The |= doesn't stop at the first touch: a later triangle may lie nearer, so all that the
        // box lets through are tested.
        const auto touch = [&](const StaticTriangle &triangle) { isTouched |= sweep.TouchLoneTriangle(triangle, hit); };
        VisitMeshTriangles(body, sweep.GetBounds(hit.mDistance), touch);
    }
    else
    {
        isTouched = sweep.TouchShape(GetPlacedShape(body), hit);
    }
    hit.mSurfaceFlags = isTouched ? body.mSurfaceFlags : hit.mSurfaceFlags;
    return isTouched;
}

// Frame-moved bodies

namespace
{
/// Tells by their boxes which triangles a shape can't reach. Most of a move's time would go into those.
class TriangleCull
{
public:
    TriangleCull(const ShapeSweep &sweep, const Bounds &way)
        : mWay(way), mCore(GrowBounds(sweep.GetBounds(0), -sweep.GetRadius())), mRadius(sweep.GetRadius())
    {
    }

    // Keeps a triangle when its box meets the way's box and lies within radius plus distance of
    // the core. With 0.3 and 0.2, gaps of 0.4 on two axes give 0.32, above 0.25, and it is out,
    // though neither axis alone would tell. Boxes stand in for the triangles, so some are kept
    // that aren't reached.
    bool MayReach(const CachedTriangle &triangle, f32 distance) const
    {
        // The fourth number is what follows in the record, and doesn't count.
        Float4 a, b, c;
        // The corners must come first in the record and lie close together, with four more bytes
        // behind the third for its load to read.
        const char *corners = reinterpret_cast<const char *>(&triangle);
        std::memcpy(&a, corners, sizeof(a));
        std::memcpy(&b, corners + sizeof(Vector3), sizeof(b));
        std::memcpy(&c, corners + 2 * sizeof(Vector3), sizeof(c));
        const Float4 min = Min4(Min4(a, b), c), max = Max4(Max4(a, b), c);
        const Float4 gap = Max4(Max4(min - mCore.mMax, mCore.mMin - max), Float4{}), square = gap * gap;
        const bool isOnWay = (GetMaskBits((min <= mWay.mMax) & (mWay.mMin <= max)) & 7) == 7;
        return isOnWay & (square[0] + square[1] + square[2] <= (mRadius + distance) * (mRadius + distance));
    }

private:
    struct Box
    {
        explicit Box(const Bounds &b) : mMin{b.x.mMin, b.y.mMin, b.z.mMin, 0}, mMax{b.x.mMax, b.y.mMax, b.z.mMax, 0} {}

        Float4 mMin, mMax;
    };

    Box mWay, mCore;
    f32 mRadius;
};
}

/// Visits the triangles that the sweep may touch within the distance. visit(triangle) may lower that distance.
template <class Visit>
void Surroundings::VisitTriangles(const ShapeSweep &sweep, const f32 &distance, Visit &&visit) const
{
    constexpr f32 kMargin = 0.3f; // holds a step down, and lasts a walker for some frames
    // Taken once, for the distance at the start. A caller that lowers distance through its own hit
    // tightens only the test against the core.
    const Bounds way = sweep.GetBounds(distance);
    RefreshTriangleCache(mBody.mTriangleCache, way, kMargin);
    const TriangleCull cull(sweep, way);
    const u16 passes = mBody.mSurfaceMask;
    for (const CachedTriangle &triangle : mBody.mTriangleCache.mTriangles)
    {
        // Two triangles share a quad's flags: 10 and 11 both ask quad 5. A flag in common with the
        // body's surface mask lets the body pass through.
        if (cull.MayReach(triangle, distance) && !(passes && GetStaticQuadFlags(triangle.mTriangle / 2) & passes))
        {
            visit(triangle);
        }
    }
}

/// Shrinks the shape, so that it may reach a little into a free body before it stops. The solver needs that contact to
/// push the body.
static PlacedShape ShrinkForPush(PlacedShape shape)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        f32 &half = shape.mBox.mHalfExtents[axis];
        // A half thinner than three skins loses only half of itself, so it stays above zero.
        half = std::max(half - 1.5f * kSweepSkin, half / 2);
    }
    return shape;
}

Obstacle Surroundings::SweepShapeThroughWorld(const PlacedShape &shape, const Vector3 &direction, f32 length,
                                              Walls walls) const
{
    const ShapeSweep sweep(shape, direction, TriangleSides::Front);
    const Bounds box = sweep.GetBounds(length);
    const Vector3 down = mBody.GetGravityDirection();
    // A unit normal's share along gravity is the sine of the lean: a wall that leans 5 degrees
    // gives 0.09 and is left out, one that leans 20 degrees gives 0.34 and counts. With 0 nothing
    // is left out. Bodies aren't asked.
    const f32 leastLevel = walls == Walls::Pass ? 0.17f : 0;
    Obstacle hit{{length, {}}};
    const auto touch = [&](const CachedTriangle &triangle)
    {
        if (std::fabs(Dot3(triangle.mNormal, down)) >= leastLevel && sweep.TouchTriangle(triangle, hit))
        {
            hit.mTriangle = triangle.mTriangle;
        }
    };
    VisitTriangles(sweep, hit.mDistance, touch);
    for (const auto &[other, bounds] : mOthers)
    {
        if (!bounds.Overlaps(box) || other->mId == mPassed)
        {
            continue;
        }
        const bool isTouched =
            other->mKind == BodyKind::Free
                ? SweepAgainstBody(ShapeSweep(ShrinkForPush(shape), direction, TriangleSides::Front), *other, hit)
                : SweepAgainstBody(sweep, *other, hit);
        hit.mBody = isTouched ? other : hit.mBody;
    }
    return hit;
}

Surroundings Surroundings::Without(BodyId body) const
{
    // Only one body can be passed: a second call on the copy replaces the first. The copy looks at
    // the same neighbours, which must outlive it.
    Surroundings others = *this;
    others.mPassed = body;
    return others;
}

void Surroundings::FindStaticOverlaps(ContactList &contacts) const
{
    const PlacedShape shape = GetPlacedShape(mBody);
    // A sweep that goes nowhere: this way the overlaps use the same cache, cull and surface mask
    // as the moves.
    VisitTriangles(ShapeSweep(shape, {}, TriangleSides::Front),
                   0,
                   [&](const CachedTriangle &triangle) { FindTriangleContacts(shape, triangle, contacts); });
}

void Surroundings::FindBodyOverlaps(const PhysicsBody &other, ContactList &contacts) const
{
    const PlacedShape shape = GetPlacedShape(mBody);
    if (other.GetMesh())
    {
        VisitMeshTriangles(other,
                           GetShapeBounds(shape),
                           [&](const StaticTriangle &triangle) { FindTriangleContacts(shape, triangle, contacts); });
    }
    else
    {
        FindShapeContacts(shape, GetPlacedShape(other), contacts);
    }
}

// All bodies

static bool CountsForSweep(const SweepQuery &query, const PhysicsBody &body)
{
    return body.mCategory & query.mMask && query.mCategory & body.mMask && body.mId != query.mIgnoredBodies[0] &&
           body.mId != query.mIgnoredBodies[1] && (query.mOnlyBody == kNoBody || body.mId == query.mOnlyBody);
}

namespace
{
/// Bodies that don't stop a probe, though they would a sweep.
struct ProbeExcuses
{
    bool Excuses(const PhysicsBody &body) const;

    u16 mFlags = 0;
    bool mPassesNobodys = false; // those without an object
    bool mPassesPhysicalObjects = false;
};
}

/// Finds the first touch, without slides and skin.
static Obstacle FindFirstTouch(const SweepQuery &query, const ProbeExcuses *excuses = nullptr)
{
    Vector3 direction = query.mDelta;
    // NormaliseVector3 makes direction a unit vector and gives back its old length, the furthest
    // that a touch may lie.
    Obstacle hit{{NormaliseVector3(direction), {}}};
    if (query.mFlags & SweepWorld)
    {
        SweepStaticWorld(query, hit);
    }
    if (!(query.mFlags & SweepBodies))
    {
        return hit;
    }
    PlacedShape shape{query.mShapeKind, query.mShape};
    shape.mBox.mCentre += query.mStart;
    const ShapeSweep sweep(
        shape, direction, query.mFlags & SweepFrontFaces ? TriangleSides::Front : TriangleSides::Both);

    // The grids refuse very large boxes, and a long slanting way has a box that is mostly empty: piece by piece.
    constexpr f32 kPiece = 64, kFurthest = 10000;
    DynamicArray<PhysicsBody *> bodies;
    // A touch ends the search after the piece that holds it. A way of 150 goes in pieces from 0,
    // 64 and 128, the last 22 long; with a touch at 50 only the first is asked. Distances still
    // count from the start, as shape moves on for the boxes alone.
    for (f32 done = 0; done < std::min(hit.mDistance, kFurthest); done += kPiece)
    {
        const Bounds box =
            ShapeSweep(shape, direction, TriangleSides::Both).GetBounds(std::min(hit.mDistance - done, kPiece));
        QueryBodiesInBox(bodies, box, query.mFlags);
        for (PhysicsBody *body : bodies)
        {
            // Tested on a copy, so that an excused body doesn't shorten hit and hide what is
            // behind it. Excuses comes last, so the lookup runs for touched bodies alone.
            Obstacle touch = hit;
            if (CountsForSweep(query, *body) && SweepAgainstBody(sweep, *body, touch) &&
                !(excuses && excuses->Excuses(*body)))
            {
                touch.mBody = body;
                hit = touch;
            }
        }
        shape.mBox.mCentre += kPiece * direction;
    }
    return hit;
}

SweepResult SweepPhysicsWorld(const SweepQuery &query)
{
    SweepResult result;
    SweepQuery rest = query;
    SlidePlanes planes;
    for (u32 slide = 0; slide < kMostSlides && Length3(rest.mDelta) >= kLeastMotion; ++slide)
    {
        const Obstacle hit = FindFirstTouch(rest);
        if (!hit.HitSomething())
        {
            result.mTravel += rest.mDelta;
            break;
        }
        if (!result.HitSomething())
        {
            result.mNormal = hit.mNormal;
            result.mBody = hit.mBody ? hit.mBody->mId : kNoBody;
            result.mSurfaceFlags = hit.mSurfaceFlags;
        }
        // Stops a skin before the touch, but never goes back when the touch is nearer than that.
        // What isn't travelled stays in the rest and slides.
        const Vector3 free = std::max(hit.mDistance - kSweepSkin, 0.0f) * Normalised(rest.mDelta);
        result.mTravel += free;
        rest.mStart += free;
        rest.mDelta = planes.Slide(rest.mDelta - free, hit.mNormal);
        // Compared with the motion first asked for: a rest that leads across it or back would make
        // a mover tremble in corners.
        if (query.mFlags & SweepStops || Dot3(rest.mDelta, query.mDelta) <= 0)
        {
            break;
        }
    }
    result.mEnd = query.mStart + result.mTravel;
    return result;
}

void SetProbedObjectLookup(ProbedObject (*lookup)(EntityId owner))
{
    sFindProbedObject = lookup;
}

bool ProbeExcuses::Excuses(const PhysicsBody &body) const
{
    const ProbedObject object = sFindProbedObject ? sFindProbedObject(body.mOwner) : ProbedObject();
    return object.mExcusedBy & mFlags || (object.mKind == ProbedObject::Kind::None && mPassesNobodys) ||
           (object.mKind == ProbedObject::Kind::PhysicalObject && mPassesPhysicalObjects);
}

f32 ProbeDistance(const Vector3 &start, f32 length, const Vector3 &direction, u16 excuses, BodyId ignoredBody,
                  f32 startOffset, Vector3 *outNormal, bool excusesPhysicalObjects)
{
    constexpr f32 kRadius = 0.001f;
    const ProbeExcuses passes{excuses, true, excusesPhysicalObjects};
    // The offset is skipped here and added back at the end: with length 10 and offset 2 the sweep
    // goes 8, and a touch at 3 gives 5 less a skin. That needs a unit direction.
    const SweepQuery query{.mStart = start + startOffset * direction,
                           .mDelta = std::max(length - startOffset, 0.0f) * direction,
                           .mShape = MakeUniformOrientedBox(kRadius),
                           .mShapeKind = BodyShapeKind::Sphere,
                           .mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies,
                           .mExcludeMask = u16(kProbeExcludeMask | excuses),
                           .mIgnoredBodies = {ignoredBody, kNoBody}};
    const Obstacle hit = Length3(query.mDelta) >= kLeastMotion ? FindFirstTouch(query, &passes) : Obstacle();
    if (!hit.HitSomething())
    {
        return kNothingHit;
    }
    if (outNormal)
    {
        *outNormal = hit.mNormal;
    }
    return std::max(hit.mDistance - kSweepSkin, 0.0f) + startOffset;
}

bool TestOrientedBoxSweep(const Bounds &bounds, const Vector3 &position, const Matrix3 &orientation, u16 excuses,
                          BodyId ignoredBody, u16 flags)
{
    constexpr f32 kStep = 0.01f;
    constexpr u16 kObjectExcuses = 0x400 | 0x4000;
    // Only two of the excuse bits apply to the objects of bodies, while the exclude mask gets them
    // all. Bodies without an object do stop this test, unlike ProbeDistance.
    const ProbeExcuses passes{u16(excuses & kObjectExcuses)};
    const SweepQuery query{.mStart = position,
                           .mDelta = kStep * orientation.GetForward(),
                           .mShape = MakeOrientedBox(bounds, TransposeMatrix3ToRows(orientation)),
                           .mFlags = u16(flags | SweepStops),
                           .mExcludeMask = u16(kProbeExcludeMask | excuses),
                           .mIgnoredBodies = {ignoredBody, kNoBody}};
    // True means that the box met nothing in its centimetre forwards.
    return !FindFirstTouch(query, &passes).HitSomething();
}
}
