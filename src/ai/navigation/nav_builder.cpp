#include "ai/navigation/nav_builder.h"

#include "physics/collision/clearance.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// The ground is flooded from the start, cell by cell. A cell's node stands where there is most room in it: a plain grid
// would miss stairs and narrow doors. Two nodes are linked when a body can walk from one to the other: the floor is
// followed in short strides under its middle and both sides, and the body is swept over it.

namespace Kovra
{
namespace
{
constexpr f32 kStride = 0.12f;
constexpr f32 kReach = 0.7f;     // how far room is looked for around a node
constexpr f32 kCellHeight = 1;   // nodes of a cell with less between them are on one floor
constexpr u32 kMostInCell = 3;   // on one floor, where a wall divides it
constexpr f32 kFlattest = -0.6f; // a floor's normal

struct Place
{
    Vector3 mPosition;
    f32 mRoom = 0; // for the body's middle, on all sides
};

struct BuiltNode : Place
{
    i32 mX = 0, mZ = 0; // cell
    std::vector<u32> mLinks;
};

class Builder
{
public:
    explicit Builder(const NavBuildSettings &settings) : mSettings(settings) {}

    bool Flood();
    bool Store(NavGraph &graph) const;

private:
    static u64 MakeKey(u32 a, u32 b) { return u64{a} << 32 | b; }

    bool FindFloor(const Vector3 &point, f32 above, f32 below, Vector3 &outFloor) const;
    SweepQuery MakeSweep(const Vector3 &floor, const Vector3 &way) const;
    bool IsFree(const Vector3 &floor) const;
    f32 MeasureRoom(const Vector3 &floor) const;
    bool CanWalk(const Vector3 &from, const Vector3 &to) const;

    u32 AddNode(const Place &place, i32 x, i32 z);
    void Link(u32 from, u32 to);
    void ExploreCell(u32 from, i32 x, i32 z);

    const NavBuildSettings &mSettings;
    std::vector<BuiltNode> mNodes;
    std::unordered_map<u64, std::vector<u32>> mCells;
    std::unordered_set<u64> mTried; // pairs of nodes
};

bool Builder::FindFloor(const Vector3 &point, f32 above, f32 below, Vector3 &outFloor) const
{
    RayHit hit;
    const RayQuery query = {
        .mStart = point + kWorldUp * above, .mDirection = kWorldDown, .mLength = above + below, .mHitsBackFaces = true};
    if (!RayTestStaticWorld(query, hit) || hit.mNormal.y > kFlattest)
    {
        return false;
    }
    outFloor = query.mStart + kWorldDown * hit.mDistance;
    return true;
}

/// The body without what it lifts its feet over.
SweepQuery Builder::MakeSweep(const Vector3 &floor, const Vector3 &way) const
{
    const f32 half = (mSettings.mBodyHeight - mSettings.mStep) / 2;
    SweepQuery query;
    query.mStart = floor + kWorldUp * (mSettings.mStep + half);
    query.mDelta = way;
    query.mShape = {{mSettings.mBodyRadius, half, mSettings.mBodyRadius}, {}, {}};
    query.mShapeKind = BodyShapeKind::Capsule;
    return query;
}

bool Builder::IsFree(const Vector3 &floor) const
{
    const f32 side = mSettings.mBodyRadius * 0.8f;
    return IsBoxClearOfStaticTriangles(
        floor, {{-side, side}, {-mSettings.mBodyHeight, -mSettings.mStep}, {-side, side}}, 0.01f);
}

f32 Builder::MeasureRoom(const Vector3 &floor) const
{
    f32 room = kReach;
    for (u32 direction = 0; direction < 8 && room > 0; ++direction)
    {
        const f32 angle = static_cast<f32>(direction) * kPi / 4;
        const Vector3 way = {std::sin(angle), 0, std::cos(angle)};
        SweepHit hit = {.mDistance = room};
        if (SweepStaticWorld(MakeSweep(floor, way * room), hit))
        {
            room = std::max(hit.mDistance, 0.0f);
        }
        Vector3 end;
        while (room > 0 && !FindFloor(floor + way * room, 0.6f, 0.6f, end))
        {
            room -= kStride;
        }
    }
    return room;
}

bool Builder::CanWalk(const Vector3 &from, const Vector3 &to) const
{
    const Vector3 way = {to.x - from.x, 0, to.z - from.z};
    const f32 length = Length3(way);
    const Vector3 side = length > 0 ? Vector3{way.z, 0, -way.x} * (mSettings.mBodyRadius * 0.6f / length) : Vector3();
    const u32 strides = static_cast<u32>(std::ceil(length / kStride));
    const f32 step = mSettings.mStep;
    Vector3 feet = from;
    for (u32 i = 1; i <= strides; ++i)
    {
        Vector3 next = from + way * (static_cast<f32>(i) / static_cast<f32>(strides));
        next.y = feet.y;
        Vector3 flank;
        if (!FindFloor(next, step, step, next) || !FindFloor(next + side, step, step, flank) ||
            !FindFloor(next - side, step, step, flank))
        {
            return false;
        }
        SweepHit hit = {.mDistance = Length3(next - feet)};
        if (SweepStaticWorld(MakeSweep(feet, next - feet), hit))
        {
            return false;
        }
        feet = next;
    }
    return std::fabs(feet.y - to.y) < step;
}

u32 Builder::AddNode(const Place &place, i32 x, i32 z)
{
    const u32 index = static_cast<u32>(mNodes.size());
    mNodes.push_back({place, x, z, {}});
    mCells[MakeKey(static_cast<u32>(x), static_cast<u32>(z))].push_back(index);
    return index;
}

void Builder::Link(u32 from, u32 to)
{
    mNodes[from].mLinks.push_back(to);
    mNodes[to].mLinks.push_back(from);
}

void Builder::ExploreCell(u32 from, i32 x, i32 z)
{
    const Vector3 start = mNodes[from].mPosition;
    u32 neighbours = 0;
    bool isLinked = false;
    for (const u32 other : mCells[MakeKey(static_cast<u32>(x), static_cast<u32>(z))])
    {
        if (std::fabs(mNodes[other].mPosition.y - start.y) > kCellHeight)
        {
            continue;
        }
        ++neighbours;
        const bool isNew = mTried.insert(MakeKey(std::min(from, other), std::max(from, other))).second;
        if (isNew && CanWalk(start, mNodes[other].mPosition))
        {
            Link(from, other);
        }
        isLinked |=
            std::find(mNodes[from].mLinks.begin(), mNodes[from].mLinks.end(), other) != mNodes[from].mLinks.end();
    }
    if (isLinked || neighbours >= kMostInCell || mNodes.size() >= kMostNavNodes)
    {
        return;
    }
    std::vector<Place> places;
    for (i32 spot = 0; spot < 9; ++spot)
    {
        const f32 size = mSettings.mCellSize;
        const Vector3 middle = {(static_cast<f32>(x) + 0.5f + static_cast<f32>(spot % 3 - 1) / 3) * size,
                                start.y,
                                (static_cast<f32>(z) + 0.5f + static_cast<f32>(spot / 3 - 1) / 3) * size};
        Place place;
        if (FindFloor(middle, 0.9f, 0.9f, place.mPosition) &&
            mSettings.mArea.Overlaps({{place.mPosition.x, place.mPosition.x},
                                      {place.mPosition.y, place.mPosition.y},
                                      {place.mPosition.z, place.mPosition.z}}) &&
            IsFree(place.mPosition))
        {
            place.mRoom = MeasureRoom(place.mPosition);
            places.push_back(place);
        }
    }
    std::stable_sort(
        places.begin(), places.end(), [](const Place &a, const Place &b) { return a.mRoom > b.mRoom + 0.02f; });
    for (const Place &place : places)
    {
        if (CanWalk(start, place.mPosition))
        {
            const u32 node = AddNode(place, x, z);
            mTried.insert(MakeKey(std::min(from, node), std::max(from, node)));
            Link(from, node);
            return;
        }
    }
}

bool Builder::Flood()
{
    Place start;
    if (!FindFloor(mSettings.mStart, 1, 2, start.mPosition))
    {
        return false;
    }
    start.mRoom = MeasureRoom(start.mPosition);
    const f32 size = mSettings.mCellSize;
    AddNode(start,
            static_cast<i32>(std::floor(start.mPosition.x / size)),
            static_cast<i32>(std::floor(start.mPosition.z / size)));
    for (u32 node = 0; node < mNodes.size(); ++node)
    {
        for (i32 side = 0; side < 9; ++side)
        {
            if (side != 4)
            {
                ExploreCell(node, mNodes[node].mX + side % 3 - 1, mNodes[node].mZ + side / 3 - 1);
            }
        }
    }
    return true;
}

/// Along the middle of each eighth of the circle and beside it: the longest of the three, or the shortest.
f32 LookAround(const Vector3 &eye, u32 octant, bool isLongest)
{
    f32 distance = isLongest ? 0 : 255;
    for (u32 ray = 1; ray <= 3; ++ray)
    {
        const f32 angle = (static_cast<f32>(octant) + static_cast<f32>(ray) / 4) * kPi / 4;
        RayHit hit(255);
        RayTestStaticWorld({.mStart = eye, .mDirection = {std::sin(angle), 0, std::cos(angle)}, .mLength = 255}, hit);
        distance = isLongest ? std::max(distance, hit.mDistance) : std::min(distance, hit.mDistance);
    }
    return distance;
}

bool Builder::Store(NavGraph &graph) const
{
    constexpr f32 kKneeHeight = 0.5f;
    u32 links = 0;
    for (const BuiltNode &node : mNodes)
    {
        links += static_cast<u32>(node.mLinks.size());
    }
    const u32 count = static_cast<u32>(mNodes.size());
    if (!graph.mNodes.ReserveArray(count) || !graph.mLinks.ReserveArray(links) || !graph.mSight.ReserveArray(count))
    {
        return false;
    }
    for (const BuiltNode &built : mNodes)
    {
        NavNode node;
        node.mPosition = built.mPosition;
        node.mRadius = static_cast<u16>((built.mRoom + mSettings.mBodyRadius) * 100);
        node.mLinkCount = static_cast<u8>(std::min<size_t>(built.mLinks.size(), 255));
        graph.mNodes.AppendToArray(node);
        for (u32 i = 0; i < node.mLinkCount; ++i)
        {
            NavLink link;
            link.mTarget = static_cast<u16>(built.mLinks[i]);
            link.mCost = static_cast<u16>(Length3(mNodes[link.mTarget].mPosition - built.mPosition) * 100);
            graph.mLinks.AppendToArray(link);
        }
        NavNodeSight sight;
        for (u32 octant = 0; octant < 8; ++octant)
        {
            sight.mSight[octant] = static_cast<u8>(LookAround(GetNavNodeEyePoint(node), octant, true));
            sight.mClearance[octant] =
                static_cast<u8>(LookAround(built.mPosition + kWorldUp * kKneeHeight, octant, false));
        }
        graph.mSight.AppendToArray(sight);
    }
    return FinishNavGraph(graph);
}
}

bool BuildNavGraph(NavGraph &graph, const NavBuildSettings &settings)
{
    Builder builder(settings);
    return builder.Flood() && builder.Store(graph);
}
}
