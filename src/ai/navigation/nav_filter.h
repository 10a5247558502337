#pragma once

// Where an agent may go, and how it likes to.

#include "core/maths/vector.h"

namespace Kovra
{
struct NavLink;
struct NavNode;

struct NavQueryFilter
{
    virtual ~NavQueryFilter() = default;
    virtual bool AcceptNode(const NavNode &node) const;
    virtual bool AcceptLink(const NavLink &link) const;
    /// The caller's. Null without memory.
    virtual NavQueryFilter *Clone() const;

    u32 mLinkMask = 0x0B; // links with any of these types are refused
    f32 mAgentRadius = 0.25f;
    bool mNeedsOpenLink = false;
    bool mNeedsDirection = false; // within 10 degrees of mDirection
    bool mAllowsScan = true;      // of all nodes, when there is none near
    Vector3 mDirection{0, -1, 0};
    u16 mZone = 0xffff;                              // that: any
    f32 mSearchBox[6] = {-10, 10, -10, 10, -10, 10}; // around a place: x from and to, y, z
};

struct NavRoutePolicy
{
    bool mFirstFlag = false;
    f32 mRadius = 0.25f;
    f32 mDistance = 0.5f;
    bool mSecondFlag = false;
    Vector3 mDirection{0, -1, 0};
};
}
