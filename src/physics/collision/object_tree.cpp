/*
 * Keeps the list of objects that rays and boxes are tested against, and a tree over their grown
 * boxes. Adding and removing touch only the list; the first walk of a frame closes the gaps and
 * then updates the tree. Walks go through the tree first and then through the objects behind
 * sTreeCount, so a new object is found at once.
 */
#include "physics/collision/object_tree.h"

#include "core/time/frame_timer.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/still_boxes.h"

namespace Kovra
{
static DynamicArray<CollidableObject *> sObjects; // a removed one is null until the tree is brought up to date
static StillBoxes sBoxes;                         // theirs
static MovingBoxTree sTree;
static u32 sTreeCount = 0; // objects in the tree: the first ones
static u32 sTreeFrame = ~0u;

void AddCollidableObject(CollidableObject *object)
{
    if (sObjects.GrowArray())
    {
        object->mPlace = sObjects.GetCount();
        sObjects.AppendToArray(object);
    }
}

void RemoveCollidableObject(CollidableObject *object)
{
    // An object that was never added has place 0 too, so the comparison keeps it from removing
    // another one. The slot is emptied instead of closed, because the tree refers to objects by
    // place.
    if (object->mPlace < sObjects.GetCount() && sObjects[object->mPlace] == object)
    {
        sObjects[object->mPlace] = nullptr;
    }
}

void NoteObjectsMoved()
{
    sTreeFrame = ~0u;
}

ObjectPlaces GetDynamicObjectTree()
{
    if (sTreeFrame != gFrameTimer.mFrameCounter)
    {
        sTreeFrame = gFrameTimer.mFrameCounter;
        const auto move = [](u32 place)
        {
            // RemoveCollidableObject finds an object by this index, and the box kept for the place
            // was that of another object.
            sObjects[place]->mPlace = place;
            sBoxes.Renew(place);
        };
        // Must come before the refresh, whose callbacks use the objects without looking for null.
        FillHoles(sObjects, move);
        const auto getClass = [](u32 place) { return sObjects[place]->GetRayKind(); };
        const auto ask = [](u32 place) { return GrowBounds(sObjects[place]->GetRayBounds(), kObjectTreeMargin); };
        if (sBoxes.Refresh(sObjects.GetCount(), getClass, ask))
        {
            const Span<const Bounds> boxes = sBoxes.GetBoxes();
            // After a failed update, a count of 0 makes the walks go through the whole list.
            sTreeCount = sTree.Update(boxes) ? boxes.mCount : 0;
        }
    }
    return {sTree.GetTree(), sTreeCount, sObjects};
}

template <class T>
static bool Holds(const Span<const T> &values, T value)
{
    for (const T &other : values)
    {
        if (other == value)
        {
            return true;
        }
    }
    return false;
}

static bool PassesFilter(const CollidableObject &object, const RayQuery &query, const RayFilter &filter)
{
    const EntityId entity = object.GetRayEntity();
    // Objects without an entity pass here even if the query ignores kNoEntity, or a query that
    // ignores nobody would miss them all.
    return (entity != query.mIgnoredEntity || entity == kNoEntity) &&
           !Holds(filter.mExcludedKinds, object.GetRayKind()) && !Holds(filter.mExcludedEntities, entity);
}

bool RayTestObjects(const RayQuery &query, RayHit &hit, const RayFilter &filter)
{
    bool isHit = false;
    const auto test = [&](CollidableObject &object)
    {
        if (PassesFilter(object, query, filter) && object.RayTest(query, hit))
        {
            hit.mHitWorld = false;
            hit.mPlacedMesh = RayHit::kNoPlacedMesh;
            isHit = true;
        }
    };
    // The limit is the distance in `hit` itself, so each hit that an object writes there shortens
    // the rest of the walk.
    RayWalkObjects(query.mStart, query.mDirection, hit.mDistance, test);
    return isHit;
}

static bool MeetsBox(const CollidableObject &object, const OrientedBox &box)
{
    return IntersectOrientedBoxes(MakeOrientedBox(object.GetRayBounds()), box);
}

void CollectTreeLeaves(DynamicArray<CollidableObject *> &outObjects, const OrientedBox &box)
{
    outObjects.TruncateArray(0);
    const auto visit = [&](CollidableObject &object)
    {
        if (MeetsBox(object, box))
        {
            outObjects.GrowAndAppend(&object);
        }
    };
    BoxWalkObjects(GetOrientedBoxBounds(box), visit);
}

EntityId FindTreeLeafOwner(const OrientedBox &box)
{
    EntityId owner = kNoEntity;
    const auto visit = [&](const CollidableObject &object)
    {
        // The walk can't be stopped, so later objects are passed over once there is an owner. One
        // without an entity leaves the search open.
        if (owner == kNoEntity && MeetsBox(object, box))
        {
            owner = object.GetRayEntity();
        }
    };
    BoxWalkObjects(GetOrientedBoxBounds(box), visit);
    return owner;
}
}
