#pragma once

// The navigation graph: nodes, which are circles on the ground where agents can stand, and one-way links between them.
// A level has one graph, in its "NAV1" chunk. The routes of navigation.h find paths over it.
//
// Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
inline constexpr u16 kNoNavNode = 0xffff;

struct NavLink
{
    enum Types : u16
    {
        Blocked = 0x1, // set exactly while mBlockCount isn't 0
    };

    f32 GetCost() const { return mCost * 0.01f; }

    u16 mTarget = 0;
    u16 mTypes = 0;      // a bit each
    u16 mBlockCount = 0; // how many block it
    u16 mCost = 0;       // hundredths
};

struct NavNode
{
    enum Flags : u16
    {
        HasChanged = 0x2, // one of its links has, since the last UpdateNavigation
        IsGuidance = 0x20,
    };

    f32 GetRadius() const { return mRadius * 0.01f; }
    Span<NavLink> GetLinks() const { return {mLinks, mLinkCount}; }

    Vector3 mPosition;
    NavLink *mLinks = nullptr;
    u16 mZone = 0;
    u16 mFlags = 0;
    u8 mLinkCount = 0;
    u8 mDirection = 252; // index of the ground's up direction
    u16 mRadius = 0;     // centimetres
};

struct NavQueryFilter;

extern Span<const NavNode> gNavNodes; // the level's; nav_store.h has the graph itself

/// Returns null for an invalid index.
inline const NavNode *GetNavNode(u32 index)
{
    return index < gNavNodes.mCount ? &gNavNodes.mData[index] : nullptr;
}
inline u32 GetNavNodeCount()
{
    return gNavNodes.mCount;
}
u16 GetNavNodeIndex(const NavNode &node);

/// Returns kNoNavNode if there is none. Large nodes win over small ones at the same distance.
u16 FindNearestNavNode(const Vector3 &position, const NavQueryFilter &filter);
/// Updates a node that the caller keeps. Looks only at its neighbours while it is still valid.
void UpdateNearestNavNode(const Vector3 &position, u16 &node, const NavQueryFilter &filter);
/// Moves a position onto the nearest node. Returns false if there is none.
bool ClampToNavNode(Vector3 &position, const NavQueryFilter &filter);
/// Moves a position that no node reaches to the nearest one where somebody can stand: not behind a wall, nor on the
/// floor above. Returns kNoNavNode, and leaves the position, if there is none nearby.
u16 StepBesideNavGoal(Vector3 &position, const NavQueryFilter &filter);
bool IsPositionOnNavGraph(const Vector3 &position, const NavQueryFilter &filter);
/// Returns true if the point is within the node's circle and not below its ground.
bool IsPointOnNavNode(const NavNode &node, const Vector3 &point, f32 *outSquaredDistance = nullptr);
/// Returns the eyes of somebody who stands there.
Vector3 GetNavNodeEyePoint(const NavNode &node);

/// Each call with `true` needs one with `false`. Routes that pass there restart.
void SetNavLinkBlocked(u16 node, u32 link, bool isBlocked);

// How far one can see from a node, and how far one can go, in eight directions: metres, 0 if the graph has no such
// table.
u32 NavOctantOfDirection(const Vector3 &direction);
f32 GetNavSightInOctant(u16 node, u32 octant);
f32 GetNavClearanceInOctant(u16 node, u32 octant);
bool IsNavSightBlocked(u16 from, u16 to);

/// Returns one of 255 unit vectors. Index 255 doesn't exist and counts as up.
Vector3 GetNavDirection(u8 index);
/// Returns the up direction of the ground there.
inline Vector3 GetNavNodeDirection(const NavNode &node)
{
    return GetNavDirection(node.mDirection);
}
}
