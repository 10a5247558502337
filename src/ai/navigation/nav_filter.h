#pragma once

// Limits where an agent may go, and holds its preferences.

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
    /// Returns a copy that the caller owns, or null if out of memory.
    virtual NavQueryFilter *Clone() const;

    u32 mLinkMask = 0x0B; // links with any of these types are refused
    f32 mAgentRadius = 0.25f;
    bool mNeedsOpenLink = false;
    bool mNeedsDirection = false; // within 10 degrees of mDirection
    bool mAllowsScan = true;      // search all nodes if none is near
    Vector3 mDirection{0, -1, 0};
    u16 mZone = 0xffff;                              // 0xffff: any
    f32 mSearchBox[6] = {-10, 10, -10, 10, -10, 10}; // metres around a position: least and greatest x, y, z
};
}
