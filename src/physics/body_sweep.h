#pragma once

// Sweeps that meet bodies. Private to this folder: others call SweepPhysicsWorld and the probes (collision/sweep.h).

#include "physics/body_shape.h"
#include "physics/collision/shape_sweep.h"

namespace Kovra
{
/// Like the tests of ShapeSweep.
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

/// What a frame-moved body can run into: the triangles of its cache, and bodies. On the thread that has its island.
class Surroundings
{
public:
    /// others: those that it may collide with, not itself.
    Surroundings(PhysicsBody &body, Span<const Neighbour> others) : mBody(body), mOthers(others) {}

    enum class Walls : u8
    {
        Count,
        Pass, // upright triangles of the static world are left out
    };

    /// With the exact distance, or the whole length. direction: of unit length. The shape may leave what it overlaps.
    Obstacle SweepShapeThroughWorld(const PlacedShape &shape, const Vector3 &direction, f32 length,
                                    Walls walls = Walls::Count) const;

    /// Of the body where it stands. All of them add to the list.
    void FindStaticOverlaps(ContactList &contacts) const;
    void FindBodyOverlaps(const PhysicsBody &other, ContactList &contacts) const;

    Span<const Neighbour> GetOthers() const { return mOthers; }

    /// The same, but sweeps pass through one body.
    Surroundings Without(BodyId body) const;

private:
    template <class Visit>
    void VisitTriangles(const ShapeSweep &sweep, const f32 &distance, Visit &&visit) const;

    PhysicsBody &mBody;
    Span<const Neighbour> mOthers;
    BodyId mPassed = kNoBody;
};
}
