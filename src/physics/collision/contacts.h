#pragma once

// Where two shapes touch: the points at which the solver holds them apart. Normals point towards the first shape. Any
// thread.

#include "physics/collision/collision_shape.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/triangle_cache.h"

namespace Kovra
{
/// Metres. Sides of bodies that are this close have contacts already, of negative depth. Without them the boxes of a
/// stack would lose and find each other from step to step, and never be still.
inline constexpr f32 kContactMargin = 0.004f;

/// What is this near to a triangle's normal lies on it: 8 degrees. Edges that bend so much are outer ones.
inline constexpr f32 kLyingCosine = 0.99f;

struct ContactPoint
{
    Vector3 mPoint;  // of the body
    Vector3 mNormal; // towards the body, of unit length
    f32 mDepth = 0;
};

struct ContactList
{
    static constexpr u32 kMost = 32;

    /// Of two that are all but the same the deeper one stays. A full list gives up its shallowest.
    void AddContact(const ContactPoint &contact);
    /// From one on: they were found with the shapes the other way round.
    void TurnNormals(u32 first);
    /// Not of an empty list.
    const ContactPoint &GetDeepest() const;
    Span<ContactPoint> GetContacts() { return {mContacts, mCount}; }

    u32 mCount = 0;
    ContactPoint mContacts[kMost];
};

/// A box, sphere or capsule by its box. A mesh counts as its box.
struct PlacedShape
{
    bool IsRound() const { return mKind == BodyShapeKind::Sphere || mKind == BodyShapeKind::Capsule; }

    BodyShapeKind mKind;
    OrientedBox mBox;
};

// All of these add to the list.

void FindShapeContacts(const PlacedShape &a, const PlacedShape &b, ContactList &contacts);

/// A triangle on its own, from its front.
void FindTriangleContacts(const PlacedShape &shape, const StaticTriangle &triangle, ContactList &contacts);

/// The shape's centre must be outside of the solid. Where a surface goes on nothing catches at its seams.
void FindWorldContacts(const PlacedShape &shape, const TriangleCache &cache, ContactList &contacts);

/// Part of that: where edges of a box cross outer edges of the static world, which no triangle or corner shows.
void AddEdgeContacts(const OrientedBox &box, const TriangleCache &cache, ContactList &contacts);
}
