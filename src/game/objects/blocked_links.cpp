#include "game/objects/blocked_links.h"

#include "ai/navigation/nav_graph.h"
#include "core/containers/dynamic_array.h"
#include "game/objects/physical_object.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/volume_shapes.h"
#include "physics/physics_component.h"

namespace Kovra
{
static constexpr Vector3 kKnee = kWorldUp * 0.45f; // characters step over anything lower

/// Returns true if the box is in the way, also for paths that start inside it: nodes there with open links between them
/// would look reachable.
static bool IsWayThrough(const OrientedBox &box, const Vector3 &from, const Vector3 &to)
{
    RayBoxHit hit;
    return IntersectRayOrientedBox(from + kKnee, to - from, box, hit) && (hit.mStartsInside || hit.mDistance <= 1);
}

static bool IsWayThrough(const VolumeShapeSet &shapes, const Vector3 &from, const Vector3 &to)
{
    constexpr f32 kStep = 0.2f; // metres
    const u32 steps = 1 + static_cast<u32>(Length3(to - from) / kStep);
    for (u32 step = 0; step <= steps; ++step)
    {
        if (shapes.ContainsPoint(LerpVector3(from, to, f32(step) / f32(steps)) + kKnee))
        {
            return true;
        }
    }
    return false;
}

/// isBlocked(from, to): tests a connection within reach of the box. Returns false if out of memory.
template <class IsBlocked>
static bool CollectLinks(const Bounds &box, DynamicArray<NavLinkPlace> &outLinks, IsBlocked &&isBlocked)
{
    constexpr f32 kLongestLink = 5; // metres
    const Bounds reach = GrowBounds(box, kLongestLink);
    outLinks.TruncateArray(0);
    for (u32 index = 0; index < GetNavNodeCount(); ++index)
    {
        const NavNode &node = *GetNavNode(index);
        const Vector3 &place = node.mPosition;
        if (!reach.Overlaps({{place.x, place.x}, {place.y, place.y}, {place.z, place.z}}))
        {
            continue;
        }
        for (u32 link = 0; link < node.mLinkCount; ++link)
        {
            const NavNode *target = GetNavNode(node.mLinks[link].mTarget);
            if (target && isBlocked(node.mPosition, target->mPosition) &&
                !outLinks.GrowAndAppend({static_cast<u16>(index), static_cast<u16>(link)}))
            {
                return false;
            }
        }
    }
    return true;
}

bool CollectBlockedLinks(const PhysicsComponent &body, DynamicArray<NavLinkPlace> &outLinks)
{
    constexpr f32 kWalkerRadius = 0.25f;
    const EntityCollisionShape *shape = body.GetPhysicsComponentShape();
    if (!shape || GetNavNodeCount() == 0)
    {
        outLinks.TruncateArray(0);
        return false;
    }
    const OrientedBox box = MakeOrientedBox(GrowBounds(shape->GetBounds(), kWalkerRadius),
                                            TransposeMatrix3ToRows(body.GetPhysicsBodyOrientation()),
                                            body.GetPhysicsBodyPosition());
    return CollectLinks(GetOrientedBoxBounds(box),
                        outLinks,
                        [&](const Vector3 &from, const Vector3 &to) { return IsWayThrough(box, from, to); });
}

bool CollectLinksThrough(const VolumeShapeSet &shapes, DynamicArray<NavLinkPlace> &outLinks)
{
    return CollectLinks(shapes.GetBounds(),
                        outLinks,
                        [&](const Vector3 &from, const Vector3 &to) { return IsWayThrough(shapes, from, to); });
}

void SetLinkBlocked(NavLinkPlace link, bool isBlocked)
{
    SetNavLinkBlocked(link.mNode, link.mLink, isBlocked);
}
}
