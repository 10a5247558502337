#include "ai/navigation/nav_filter.h"

#include "ai/navigation/nav_graph.h"

#include <new>

namespace Kovra
{
static constexpr f32 kDirectionTolerance = 0.9848077f; // cosine of 10 degrees

static bool HasOpenLink(const NavNode &node)
{
    for (const NavLink &link : node.GetLinks())
    {
        if (!(link.mTypes & NavLink::Blocked))
        {
            return true;
        }
    }
    return false;
}

bool NavQueryFilter::AcceptNode(const NavNode &node) const
{
    if (mZone != 0xffff && node.mZone != mZone)
    {
        return false;
    }
    return !(node.mFlags & NavNode::IsGuidance) && (!mNeedsOpenLink || HasOpenLink(node)) &&
           (!mNeedsDirection || Dot3(GetNavNodeDirection(node), mDirection) >= kDirectionTolerance);
}

bool NavQueryFilter::AcceptLink(const NavLink &link) const
{
    return (link.mTypes & mLinkMask) == 0;
}

NavQueryFilter *NavQueryFilter::Clone() const
{
    return new (std::nothrow) NavQueryFilter(*this);
}
}
