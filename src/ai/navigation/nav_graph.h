#pragma once

// Where agents can stand and go: nodes, which are circles on the ground, and one-way links between them. A level brings
// one graph, in its "NAV1" chunk. Ways over it are found by the routes of navigation.h.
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
        Blocked = 0x1, // exactly while somebody blocks it
    };

    f32 GetCost() const { return mCost * 0.01f; }

    u16 mTarget = 0;
    u16 mTypes = 0;      // a bit each
    u16 mBlockCount = 0; // who blocks it
    u16 mCost = 0;       // hundredths
};

struct NavNode
{
    enum Flags : u16
    {
        HasChanged = 0x2, // a link of it, since the last UpdateNavigation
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

/// Null for an index that is none.
inline const NavNode *GetNavNode(u32 index)
{
    return index < gNavNodes.mCount ? &gNavNodes.mData[index] : nullptr;
}
inline u32 GetNavNodeCount()
{
    return gNavNodes.mCount;
}
u16 GetNavNodeIndex(const NavNode &node);

/// kNoNavNode when there is none. Large nodes win over small ones at the same distance.
u16 FindNearestNavNode(const Vector3 &position, const NavQueryFilter &filter);
/// For who keeps his node: looks only at its neighbours, as long as it is any good.
void UpdateNearestNavNode(const Vector3 &position, u16 &node, const NavQueryFilter &filter);
/// Moves a place onto the nearest node. False when there is none.
bool ClampToNavNode(Vector3 &position, const NavQueryFilter &filter);
/// Moves a place that no node reaches to where one can stand beside it: not behind a wall, nor on the floor above.
/// kNoNavNode, and it stays, when there is nothing near.
u16 StepBesideNavGoal(Vector3 &position, const NavQueryFilter &filter);
bool IsPositionOnNavGraph(const Vector3 &position, const NavQueryFilter &filter);
/// Within its circle and not below its ground.
bool IsPointOnNavNode(const NavNode &node, const Vector3 &point, f32 *outSquaredDistance = nullptr);
/// Of somebody who stands there.
Vector3 GetNavNodeEyePoint(const NavNode &node);

/// Each call with `true` needs one with `false`. Routes that pass there begin anew.
void SetNavLinkBlocked(u16 node, u32 link, bool isBlocked);

// How far one sees from a node, and how far one can go, in eight directions: metres, 0 without that table.
u32 NavOctantOfDirection(const Vector3 &direction);
f32 GetNavSightInOctant(u16 node, u32 octant);
f32 GetNavClearanceInOctant(u16 node, u32 octant);
bool IsNavSightBlocked(u16 from, u16 to);

/// Of 255 directions. The last one, 255, isn't there and counts as up.
Vector3 GetNavDirection(u8 index);
/// Up, for who stands there.
inline Vector3 GetNavNodeDirection(const NavNode &node)
{
    return GetNavDirection(node.mDirection);
}
}
