#include "ai/navigation/nav_graph.h"

#include "ai/navigation/nav_filter.h"
#include "ai/navigation/nav_store.h"
#include "core/containers/resize_array.h"
#include "physics/collision/navigation_rays.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr i32 kFirstRevision = 100;

Span<const NavNode> gNavNodes;
static NavGraph sGraph;
static DynamicArray<u16> sChanged;
static i32 sRevision = kFirstRevision;

const NavGraph &GetNavGraph()
{
    return sGraph;
}

void SetNavGraph(NavGraph &&graph)
{
    sGraph = std::move(graph);
    gNavNodes = sGraph.mNodes;
}

i32 GetNavRevision()
{
    return sRevision;
}

Span<const u16> TakeNavChanges()
{
    sRevision += !sChanged.IsEmpty();
    return sChanged;
}

void FinishNavChanges()
{
    for (const u16 node : sChanged)
    {
        sGraph.mNodes[node].mFlags &= static_cast<u16>(~NavNode::HasChanged);
    }
    sChanged.TruncateArray(0);
}

void ResetNavGraph()
{
    SetNavGraph(NavGraph());
    sChanged.ClearBuffer();
    sRevision = kFirstRevision;
}

u16 GetNavNodeIndex(const NavNode &node)
{
    return static_cast<u16>(&node - sGraph.mNodes.GetData());
}

static f32 GetSquaredDistance(const Vector3 &a, const Vector3 &b)
{
    const Vector3 way = a - b;
    return Dot3(way, way);
}

namespace
{
/// Keeps the best node so far, the one with the least d^2 / r.
struct NearestNode
{
    const Vector3 &mPosition;
    const NavQueryFilter &mFilter;
    f32 mScore = 1e30f;
    u16 mNode = kNoNavNode;

    void Try(u32 index)
    {
        const NavNode &node = sGraph.mNodes[index];
        const f32 radius = node.GetRadius();
        const f32 squared = GetSquaredDistance(mPosition, node.mPosition);
        if (squared < mScore * radius && mFilter.AcceptNode(node))
        {
            mScore = squared / radius;
            mNode = static_cast<u16>(index);
        }
    }
};
}

u16 FindNearestNavNode(const Vector3 &position, const NavQueryFilter &filter)
{
    const f32 *box = filter.mSearchBox;
    const Bounds bounds = {{position.x + box[0], position.x + box[1]},
                           {position.y + box[2], position.y + box[3]},
                           {position.z + box[4], position.z + box[5]}};
    NearestNode nearest = {position, filter};
    BoxWalkWorldTree(sGraph.mTree, bounds, [&](u32 index) { nearest.Try(index); });
    for (u32 i = 0; nearest.mNode == kNoNavNode && filter.mAllowsScan && i < sGraph.mNodes.GetCount(); ++i)
    {
        nearest.Try(i);
        if (nearest.mNode != kNoNavNode)
        {
            while (++i < sGraph.mNodes.GetCount())
            {
                nearest.Try(i);
            }
        }
    }
    return nearest.mNode;
}

void UpdateNearestNavNode(const Vector3 &position, u16 &node, const NavQueryFilter &filter)
{
    constexpr f32 kOtherLevel = 0.8f; // metres: the character has fallen off the stairs, and no link leads down there
    const NavNode *cached = GetNavNode(node);
    if (!cached || !filter.AcceptNode(*cached) || cached->mRadius == 0 ||
        std::fabs(position.y - cached->mPosition.y) > kOtherLevel)
    {
        node = FindNearestNavNode(position, filter);
        return;
    }
    f32 score = GetSquaredDistance(position, cached->mPosition) / cached->GetRadius();
    for (const NavLink &link : cached->GetLinks())
    {
        const NavNode *target = filter.AcceptLink(link) ? GetNavNode(link.mTarget) : nullptr;
        const f32 squared = target ? GetSquaredDistance(position, target->mPosition) : 0;
        if (target && squared < target->GetRadius() * score && filter.AcceptNode(*target))
        {
            score = squared / target->GetRadius();
            node = link.mTarget;
        }
    }
}

static Vector3 FindPlaceOnNode(const NavNode &node, const Vector3 &position, const NavQueryFilter &filter)
{
    const Vector3 up = GetNavNodeDirection(node);
    Vector3 way = position - node.mPosition;
    way -= up * Dot3(way, up);
    const f32 length = Length3(way);
    const f32 room = std::max(node.GetRadius() - filter.mAgentRadius, 0.0f);
    return node.mPosition + (length > room ? way * (room / length) : way);
}

bool ClampToNavNode(Vector3 &position, const NavQueryFilter &filter)
{
    const NavNode *node = GetNavNode(FindNearestNavNode(position, filter));
    position = node ? FindPlaceOnNode(*node, position, filter) : position;
    return node != nullptr;
}

/// True if no wall or floor blocks the view from one place to the other.
static bool IsInSight(const Vector3 &place, const Vector3 &other)
{
    constexpr f32 kEyes = 1.6f, kChest = 1; // metres
    const Vector3 eyes = place + kWorldUp * kEyes;
    Vector3 way = other + kWorldUp * kChest - eyes;
    const f32 distance = NormaliseVector3(way);
    RayHit wall;
    return !RayTestStaticWorld({.mStart = eyes, .mDirection = way, .mLength = distance}, wall);
}

u16 StepBesideNavGoal(Vector3 &position, const NavQueryFilter &filter)
{
    constexpr f32 kNear = 4; // metres
    const Vector3 goal = position;
    u16 best = kNoNavNode;
    f32 least = kNear;
    const auto test = [&](u32 index)
    {
        const NavNode &node = sGraph.mNodes[index];
        const Vector3 place = FindPlaceOnNode(node, goal, filter);
        const f32 distance = Length3(goal - place);
        if (distance < least && filter.AcceptNode(node) && IsInSight(place, goal))
        {
            least = distance;
            best = static_cast<u16>(index);
            position = place;
        }
    };
    BoxWalkWorldTree(sGraph.mTree, GrowBounds({{goal.x, goal.x}, {goal.y, goal.y}, {goal.z, goal.z}}, kNear), test);
    return best;
}

bool IsPositionOnNavGraph(const Vector3 &position, const NavQueryFilter &filter)
{
    const Bounds point = {{position.x, position.x}, {position.y, position.y}, {position.z, position.z}};
    bool isOn = false;
    BoxWalkWorldTree(sGraph.mTree,
                     point,
                     [&](u32 index)
                     {
                         const NavNode &node = sGraph.mNodes[index];
                         isOn = isOn || (filter.AcceptNode(node) && IsPointOnNavNode(node, position));
                     });
    return isOn;
}

bool IsPointOnNavNode(const NavNode &node, const Vector3 &point, f32 *outSquaredDistance)
{
    constexpr f32 kBelowGround = -0.0871557f;
    const Vector3 way = point - node.mPosition;
    const f32 squared = Dot3(way, way);
    if (outSquaredDistance)
    {
        *outSquaredDistance = squared;
    }
    return squared <= node.GetRadius() * node.GetRadius() && Dot3(GetNavNodeDirection(node), way) > kBelowGround;
}

Vector3 GetNavNodeEyePoint(const NavNode &node)
{
    return node.mPosition + GetNavNodeDirection(node);
}

void SetNavLinkBlocked(u16 node, u32 link, bool isBlocked)
{
    if (!GetNavNode(node) || link >= sGraph.mNodes[node].mLinkCount)
    {
        return;
    }
    NavNode &owner = sGraph.mNodes[node];
    NavLink &changed = owner.mLinks[link];
    const u16 before = changed.mBlockCount;
    changed.mBlockCount = static_cast<u16>(isBlocked ? std::min(before + 1, 0xffff) : std::max(before - 1, 0));
    if ((before != 0) == (changed.mBlockCount != 0))
    {
        return;
    }
    changed.mTypes ^= NavLink::Blocked;
    if (!(owner.mFlags & NavNode::HasChanged) && sChanged.GrowAndAppend(node))
    {
        owner.mFlags |= NavNode::HasChanged;
    }
}

u32 NavOctantOfDirection(const Vector3 &direction)
{
    constexpr f32 kDiagonal = 0.70710677f;
    const f32 length = std::sqrt(direction.x * direction.x + direction.z * direction.z);
    if (!(length > 0))
    {
        return 0;
    }
    const f32 z = direction.z / length;
    if (direction.x > 0)
    {
        return z > kDiagonal ? 0 : z > 0 ? 1 : z > -kDiagonal ? 2 : 3;
    }
    if (direction.x < 0)
    {
        return z < -kDiagonal ? 4 : z < 0 ? 5 : z < kDiagonal ? 6 : 7;
    }
    return z > 0 ? 0 : 4;
}

f32 GetNavSightInOctant(u16 node, u32 octant)
{
    return node < sGraph.mSight.GetCount() ? sGraph.mSight[node].mSight[octant & 7] : 0;
}

f32 GetNavClearanceInOctant(u16 node, u32 octant)
{
    return node < sGraph.mSight.GetCount() ? sGraph.mSight[node].mClearance[octant & 7] : 0;
}

bool IsNavSightBlocked(u16 from, u16 to)
{
    const u32 known = sGraph.mSight.GetCount();
    if (from == to || from >= known || to >= known)
    {
        return false;
    }
    const Vector3 way = GetNavNodeEyePoint(sGraph.mNodes[to]) - GetNavNodeEyePoint(sGraph.mNodes[from]);
    const f32 distance = std::min(std::nearbyint(Length3(way)), 255.0f);
    const u32 octant = NavOctantOfDirection(way);
    return distance > GetNavSightInOctant(from, octant) || distance > GetNavSightInOctant(to, octant + 4);
}

Bounds GetNavNodeBounds(const NavNode &node)
{
    return GetCylinderBounds(MakeNodeCylinder(node.mPosition, GetNavNodeDirection(node), node.GetRadius()));
}

static void LinkNodes(NavGraph &graph)
{
    NavLink *next = graph.mLinks.GetData();
    for (NavNode &node : graph.mNodes)
    {
        node.mLinks = node.mLinkCount ? next : nullptr;
        next += node.mLinkCount;
    }
}

bool FinishNavGraph(NavGraph &graph)
{
    const u32 count = graph.mNodes.GetCount();
    LinkNodes(graph);
    DynamicArray<Bounds> boxes;
    DynamicArray<u32> places;
    NavGraph sorted;
    if (!boxes.ReserveArray(count) || !ResizeArray(places, count) || !sorted.mNodes.ReserveArray(count) ||
        !sorted.mLinks.ReserveArray(graph.mLinks.GetCount()) || !sorted.mSight.ReserveArray(graph.mSight.GetCount()))
    {
        return false;
    }
    for (const NavNode &node : graph.mNodes)
    {
        boxes.AppendToArray(GetNavNodeBounds(node));
    }
    if (count && !BuildNavigationTree(sorted.mTree, {boxes.GetData(), count}, places.GetData()))
    {
        return false;
    }
    DynamicArray<u32> order; // index of the node for each new position
    if (!ResizeArray(order, count))
    {
        return false;
    }
    for (u32 node = 0; node < count; ++node)
    {
        order[places[node]] = node;
    }
    for (const u32 node : order)
    {
        sorted.mNodes.AppendToArray(graph.mNodes[node]);
        for (NavLink link : graph.mNodes[node].GetLinks())
        {
            link.mTarget = link.mTarget < count ? static_cast<u16>(places[link.mTarget]) : kNoNavNode;
            sorted.mLinks.AppendToArray(link);
        }
        if (node < graph.mSight.GetCount())
        {
            sorted.mSight.AppendToArray(graph.mSight[node]);
        }
    }
    graph = std::move(sorted);
    LinkNodes(graph);
    return true;
}
}
