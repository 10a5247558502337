#pragma once

// Rays against moving objects that are more than a body: characters, vehicles, pickups. Each object tests the ray
// itself; a tree over their boxes finds out which ones to ask.
//
//     AddCollidableObject(this);         // when it appears
//     CastRay(query, hit);               // ray_cast.h: asks the static world and then the objects
//     RemoveCollidableObject(this);      // before it is deleted
//
// Main thread. The tree follows the objects once a frame, with the first ray, and again after the physics world has
// moved them. In between, an object may move by up to kObjectTreeMargin; call NoteObjectsMoved after moving one
// further.

#include "core/containers/dynamic_array.h"
#include "physics/collision/moving_box_tree.h"
#include "physics/collision/ray_query.h"

namespace Kovra
{
struct OrientedBox;
struct ObjectPlaces;

class CollidableObject
{
public:
    virtual EntityId GetRayEntity() const = 0;
    /// Its entity class.
    virtual u16 GetRayKind() const = 0;
    /// Bounds of everything that its ray test may hit; for coarse rays that is a sphere.
    virtual Bounds GetRayBounds() const = 0;
    /// Replaces `hit`, including its entity, if there is a nearer one. Returns false if there is none.
    virtual bool RayTest(const RayQuery &query, RayHit &hit) = 0;

protected:
    ~CollidableObject() = default;

private:
    friend void AddCollidableObject(CollidableObject *object);
    friend void RemoveCollidableObject(CollidableObject *object);
    friend ObjectPlaces GetDynamicObjectTree();
    u32 mPlace = 0; // index among the objects
};

void AddCollidableObject(CollidableObject *object);
void RemoveCollidableObject(CollidableObject *object);

inline constexpr f32 kObjectTreeMargin = 0.5f; // metres
/// Makes the next ray update the tree.
void NoteObjectsMoved();

/// Objects that a ray passes through, besides the query's own entity.
struct RayFilter
{
    Span<const u16> mExcludedKinds;
    Span<const EntityId> mExcludedEntities;
};

/// Finds the nearest hit of an object that is nearer than the one in `hit`.
bool RayTestObjects(const RayQuery &query, RayHit &hit, const RayFilter &filter = {});

/// Replaces the list with the objects whose bounds meet the box.
void CollectTreeLeaves(DynamicArray<CollidableObject *> &outObjects, const OrientedBox &box);
/// Returns the entity of an object whose bounds meet the box, or kNoEntity.
EntityId FindTreeLeafOwner(const OrientedBox &box);

// Data of the walks below. The tree holds the first mTreeCount objects; those that were added since its last update
// follow. Removed ones are null until the next update.
struct ObjectPlaces
{
    const WorldTree &mTree;
    u32 mTreeCount;
    Span<CollidableObject *const> mObjects;
};
ObjectPlaces GetDynamicObjectTree();

/// Calls visit(object) for the objects whose boxes the ray meets before `limit`, which it may lower; near ones first.
template <class Visit>
void RayWalkObjects(const Vector3 &start, const Vector3 &direction, const f32 &limit, Visit &&visit)
{
    const ObjectPlaces places = GetDynamicObjectTree();
    const auto visitPlace = [&](u32 place)
    {
        if (places.mObjects[place])
        {
            visit(*places.mObjects[place]);
        }
    };
    RayWalkWorldTree(places.mTree, RaySetup4(start, direction), limit, visitPlace);
    for (u32 place = places.mTreeCount; place < places.mObjects.mCount; ++place)
    {
        visitPlace(place);
    }
}

/// Calls visit(object) for the objects whose boxes meet the given one.
template <class Visit>
void BoxWalkObjects(const Bounds &box, Visit &&visit)
{
    const ObjectPlaces places = GetDynamicObjectTree();
    const auto visitPlace = [&](u32 place)
    {
        if (places.mObjects[place] && places.mObjects[place]->GetRayBounds().Overlaps(box))
        {
            visit(*places.mObjects[place]);
        }
    };
    BoxWalkWorldTree(places.mTree, box, visitPlace);
    for (u32 place = places.mTreeCount; place < places.mObjects.mCount; ++place)
    {
        visitPlace(place);
    }
}
}
