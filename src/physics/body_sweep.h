#pragma once

// Sweeps that meet bodies. Private to this folder: others call SweepPhysicsWorld and the probes (collision/sweep.h).

#include "physics/body_shape.h"
#include "physics/collision/shape_sweep.h"

namespace Kovra
{
/// Works like the tests of ShapeSweep.
bool SweepAgainstBody(const ShapeSweep &sweep, const PhysicsBody &body, SweepHit &hit);

/// The first touch of a frame-moved body.
struct Obstacle : SweepHit
{
    bool HitSomething() const { return !(mNormal == Vector3()); }

    PhysicsBody *mBody = nullptr; // null for the static world
};

/// A body that stands still while another one moves.
struct Neighbour
{
    PhysicsBody *mBody;
    Bounds mBounds; // of its shape; the body's own are much wider for a capsule
};

/// Everything that a frame-moved body can run into: the triangles of its cache, and other bodies. Used on the thread
/// that has the body's island.
class Surroundings
{
public:
    /// others: the bodies that it may collide with, without itself.
    Surroundings(PhysicsBody &body, Span<const Neighbour> others) : mBody(body), mOthers(others) {}

    enum class Walls : u8
    {
        Count,
        Pass, // upright triangles of the static world are left out
    };

    /// Returns the first touch with its exact distance, or the whole length. direction: a unit vector. The shape may
    /// leave what it overlaps.
    Obstacle SweepShapeThroughWorld(const PlacedShape &shape, const Vector3 &direction, f32 length,
                                    Walls walls = Walls::Count) const;

    /// Add the overlaps of the body at its current place to the list.
    void FindStaticOverlaps(ContactList &contacts) const;
    void FindBodyOverlaps(const PhysicsBody &other, ContactList &contacts) const;

    Span<const Neighbour> GetOthers() const { return mOthers; }

    /// Returns a copy whose sweeps pass through one body.
    Surroundings Without(BodyId body) const;

private:
    template <class Visit>
    void VisitTriangles(const ShapeSweep &sweep, const f32 &distance, Visit &&visit) const;

    PhysicsBody &mBody;
    Span<const Neighbour> mOthers;
    BodyId mPassed = kNoBody;
};
}
