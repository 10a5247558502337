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

/// Cosine of 8 degrees. Directions this close to a triangle's normal count as equal to it, and edges that bend more are
/// outer ones.
inline constexpr f32 kLyingCosine = 0.99f;

struct ContactPoint
{
    Vector3 mPoint;  // of the body
    Vector3 mNormal; // unit vector towards the body
    f32 mDepth = 0;
};

struct ContactList
{
    static constexpr u32 kMost = 32;

    /// Keeps only the deeper one of two nearly equal contacts. A full list gives up its shallowest.
    void AddContact(const ContactPoint &contact);
    /// Reverses the normals from contact `first` on, which were found with the shapes swapped.
    void TurnNormals(u32 first);
    /// The list must not be empty.
    const ContactPoint &GetDeepest() const;
    Span<ContactPoint> GetContacts() { return {mContacts, mCount}; }

    u32 mCount = 0;
    ContactPoint mContacts[kMost];
};

/// A box, sphere or capsule, given by its box. A mesh counts as its box.
struct PlacedShape
{
    bool IsRound() const { return mKind == BodyShapeKind::Sphere || mKind == BodyShapeKind::Capsule; }

    BodyShapeKind mKind;
    OrientedBox mBox;
};

// All of these add to the list.

void FindShapeContacts(const PlacedShape &a, const PlacedShape &b, ContactList &contacts);

/// Finds contacts with the front of a single triangle.
void FindTriangleContacts(const PlacedShape &shape, const StaticTriangle &triangle, ContactList &contacts);

/// The shape's centre must be outside of the solid. Shapes don't catch on the seams of a continuous surface.
void FindWorldContacts(const PlacedShape &shape, const TriangleCache &cache, ContactList &contacts);

/// Part of FindWorldContacts: finds where edges of a box cross outer edges of the static world, which no triangle or
/// corner shows.
void AddEdgeContacts(const OrientedBox &box, const TriangleCache &cache, ContactList &contacts);
}
