#pragma once

// Where agents can stand and go: nodes, which are circles on the ground, and one-way links between them. A level brings
// one graph, in its "NAV1" chunk.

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

/// Of 255 directions. The last one, 255, isn't there and counts as up.
Vector3 GetNavDirection(u8 index);
/// Up, for who stands there.
inline Vector3 GetNavNodeDirection(const NavNode &node)
{
    return GetNavDirection(node.mDirection);
}
}
