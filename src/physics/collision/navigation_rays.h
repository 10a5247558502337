#pragma once

// Rays through the places where characters can stand: upright cylinders over the nodes of the navigation graph.

#include "physics/collision/world_tree.h"

namespace Kovra
{
/// Closed at both ends.
struct NodeCylinder
{
    Vector3 mBase; // the middle of one end
    Vector3 mAxis; // unit vector towards the other end
    f32 mRadius = 0;
    f32 mLength = 0;
};

/// Returns the space of a node: from a metre below it to its radius above. up: a unit vector.
constexpr NodeCylinder MakeNodeCylinder(const Vector3 &position, const Vector3 &up, f32 radius)
{
    return {position - up, up, radius, radius + 1};
}

Bounds GetCylinderBounds(const NodeCylinder &cylinder);

struct CylinderHit
{
    f32 mEnter, mExit; // in units of the ray's direction; a ray that starts inside enters at 0
};

/// Returns false if the ray misses the cylinder or starts behind it.
bool RayTestCylinder(const Vector3 &origin, const Vector3 &direction, const NodeCylinder &cylinder,
                     CylinderHit &outHit);

/// Builds the tree for a graph's nodes. outPlaces: the new index of each node, by which the graph must reorder itself.
[[nodiscard]] bool BuildNavigationTree(WorldTree &tree, Span<const Bounds> nodes, u32 *outPlaces);

/// Finds where the ray is inside nodes. getCylinder(node, cylinder) gets a node's cylinder, or returns false to skip
/// it. Returns the number of hits; those that don't fit into `hits` are left out.
template <class GetCylinder>
u32 RayTestNavigationNodes(const WorldTree &tree, const Vector3 &origin, const Vector3 &direction, f32 length,
                           Span<CylinderHit> hits, GetCylinder &&getCylinder)
{
    u32 count = 0;
    const auto test = [&](u32 node)
    {
        NodeCylinder cylinder;
        CylinderHit hit;
        if (count < hits.mCount && getCylinder(node, cylinder) && RayTestCylinder(origin, direction, cylinder, hit) &&
            hit.mEnter <= length)
        {
            hits[count++] = hit;
        }
    };
    RayWalkWorldTree(tree, RaySetup4(origin, direction), length, test);
    return count;
}
}
