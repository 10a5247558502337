#include "ai/navigation/nav_builder.h"

#include "ai/navigation/navigation.h"
#include "core/threads/parallel_for.h"
#include "physics/collision/clearance.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <queue>
#include <unordered_map>
#include <vector>

// The builder flood-fills the ground from the start, cell by cell. A cell's node stands where there is most room in it:
// a plain grid would miss stairs and narrow doors. Two nodes are linked when a body can walk from one to the other: the
// builder follows the floor in short strides under the body's middle and both sides, and sweeps the body over it.
//
// Nodes are processed in waves: all nodes that one wave found look around in parallel. The graph is still the same as
// if they had done so one after the other. First they look for links to existing nodes, then for new nodes in each
// cell, where they do take turns.
//
// Last come the short cuts between existing nodes: over low walls, down from ledges, and back up for characters who can
// leap.

namespace Kovra
{
namespace
{
constexpr f32 kStride = 0.12f;
constexpr f32 kReach = 0.7f;      // how far from a node room is measured
constexpr f32 kCellHeight = 1;    // nodes of a cell that are closer in height are on one floor
constexpr u32 kMostInCell = 3;    // on one floor, if a wall divides the cell
constexpr f32 kSteepest = -0.71f; // of a floor's normal: bodies slide on slopes of 45 degrees and more

// Short cuts, metres.
constexpr f32 kLowestWall = 1.1f, kHighestWall = 1.36f; // of walls that can be vaulted
constexpr f32 kThickestWall = 0.75f;
constexpr f32 kVault = 1.3f; // from the wall's front to the landing point
constexpr f32 kLowestLedge = 0.6f, kHighestLedge = 2.8f;
constexpr f32 kLeastLeap = 2, kFarthestLeap = 6;
constexpr f32 kDetour = 3; // a short cut must save at least this much

struct Place
{
    Vector3 mPosition;
    f32 mRoom = 0; // free radius around the body's middle
};

struct ShortCut
{
    u32 mTarget;
    u16 mType; // NavLinkType
    f32 mCost;
};

struct BuiltNode : Place
{
    i32 mX = 0, mZ = 0; // indices of its cell
    i32 mTurn = 1;      // -1: found from the twin of the start, so it looks around in mirrored order
    u32 mFinder = 0;    // index of the node that found it
    std::vector<u32> mLinks;
    std::vector<u32> mSeenBy;         // nodes of its own wave that can walk to it
    std::vector<ShortCut> mShortCuts; // one-way
};

/// The links and the new node found in one look at a neighbouring cell.
struct Look
{
    u32 mFrom;
    i32 mX, mZ;
    std::vector<u32> mLinks = {}; // to existing nodes: their indices within the cell
    bool mHasNew = false;         // true if it found a new node
    Place mNew = {};
};

class Builder
{
public:
    explicit Builder(const NavBuildSettings &settings) : mSettings(settings) {}

    bool Flood();
    bool IsFull() const { return mIsFull; }
    void AddShortCuts();
    bool Store(NavGraph &graph) const;

private:
    static u64 MakeKey(u32 a, u32 b) { return u64{a} << 32 | b; }

    bool FindFloor(const Vector3 &point, f32 above, f32 below, Vector3 &outFloor) const;
    SweepQuery MakeSweep(const Vector3 &floor, const Vector3 &way) const;
    bool IsFree(const Vector3 &floor) const;
    f32 MeasureRoom(const Vector3 &floor) const;
    bool CanWalk(const Vector3 &from, const Vector3 &to) const;

    void AddNode(const Place &place, i32 x, i32 z, i32 turn, u32 finder);
    bool AddStart(const Vector3 &start, i32 turn);
    void Link(u32 from, u32 to);
    const std::vector<u32> &GetNodesIn(i32 x, i32 z) const;
    bool IsLinked(u32 node, u32 other) const;
    bool FindPlace(u32 from, i32 x, i32 z, Place &outPlace) const;
    std::vector<Look> StartWave(u32 firstNode) const;
    void FindLinks(Look &look) const;
    void FindNew(Span<Look *const> looks) const;
    void FindNewInCells(std::vector<Look> &looks) const;
    void Add(const Look &look);

    bool IsLevelBeside(const Vector3 &floor, const Vector3 &way) const;
    bool CanVault(const Vector3 &from, const Vector3 &to) const;
    bool CanDrop(const Vector3 &from, const Vector3 &to) const;
    bool CanLeap(const Vector3 &from, const Vector3 &to) const;
    template <class Call>
    void VisitNodesAround(u32 node, f32 reach, Call call) const;
    f32 MeasureWay(u32 from, u32 to, f32 longest) const;
    template <class Test>
    bool FindShortCut(u32 from, f32 reach, u16 type, Test test, std::vector<ShortCut> &outFound) const;
    std::vector<ShortCut> FindShortCuts(u32 node) const;

    const NavBuildSettings &mSettings;
    std::vector<BuiltNode> mNodes;
    std::unordered_map<u64, std::vector<u32>> mCells;
    bool mIsFull = false; // a node didn't fit
};

bool Builder::FindFloor(const Vector3 &point, f32 above, f32 below, Vector3 &outFloor) const
{
    RayHit hit;
    const RayQuery query = {
        .mStart = point + kWorldUp * above, .mDirection = kWorldDown, .mLength = above + below, .mHitsBackFaces = true};
    if (!RayTestStaticWorld(query, hit) || hit.mNormal.y > kSteepest)
    {
        return false;
    }
    outFloor = query.mStart + kWorldDown * hit.mDistance;
    return true;
}

/// The body above step height: the feet are lifted over anything lower.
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

void Builder::AddNode(const Place &place, i32 x, i32 z, i32 turn, u32 finder)
{
    mCells[MakeKey(static_cast<u32>(x), static_cast<u32>(z))].push_back(static_cast<u32>(mNodes.size()));
    mNodes.push_back({place, x, z, turn, finder});
}

void Builder::Link(u32 from, u32 to)
{
    mNodes[from].mLinks.push_back(to);
    mNodes[to].mLinks.push_back(from);
}

const std::vector<u32> &Builder::GetNodesIn(i32 x, i32 z) const
{
    static const std::vector<u32> kNone;
    const auto cell = mCells.find(MakeKey(static_cast<u32>(x), static_cast<u32>(z)));
    return cell != mCells.end() ? cell->second : kNone;
}

static bool AreOnOneFloor(const Place &a, const Place &b)
{
    return !(std::fabs(a.mPosition.y - b.mPosition.y) > kCellHeight);
}

bool Builder::IsLinked(u32 node, u32 other) const
{
    const std::vector<u32> &links = mNodes[node].mLinks, &seenBy = mNodes[node].mSeenBy;
    return std::find(links.begin(), links.end(), other) != links.end() ||
           std::find(seenBy.begin(), seenBy.end(), other) != seenBy.end();
}

/// Finds the reachable point of the cell with the most room.
bool Builder::FindPlace(u32 from, i32 x, i32 z, Place &outPlace) const
{
    const Vector3 start = mNodes[from].mPosition;
    const i32 turn = mNodes[from].mTurn;
    std::vector<Place> places;
    for (i32 spot = 0; spot < 9; ++spot)
    {
        const f32 size = mSettings.mCellSize;
        const Vector3 middle = {(static_cast<f32>(x) + 0.5f + static_cast<f32>(turn * (spot % 3 - 1)) / 3) * size,
                                start.y,
                                (static_cast<f32>(z) + 0.5f + static_cast<f32>(turn * (spot / 3 - 1)) / 3) * size};
        Place place;
        if (FindFloor(middle, 0.9f, 0.9f, place.mPosition) &&
            mSettings.mArea.Overlaps({{place.mPosition.x, place.mPosition.x},
                                      {place.mPosition.y, place.mPosition.y},
                                      {place.mPosition.z, place.mPosition.z}}) &&
            (!mSettings.mIsWanted || mSettings.mIsWanted(place.mPosition)) && IsFree(place.mPosition))
        {
            place.mRoom = MeasureRoom(place.mPosition);
            places.push_back(place);
        }
    }
    std::stable_sort(
        places.begin(), places.end(), [](const Place &a, const Place &b) { return a.mRoom > b.mRoom + 0.02f; });
    const auto found =
        std::find_if(places.begin(), places.end(), [&](const Place &place) { return CanWalk(start, place.mPosition); });
    outPlace = found != places.end() ? *found : Place();
    return found != places.end();
}

std::vector<Look> Builder::StartWave(u32 firstNode) const
{
    constexpr i32 kAround[8][2] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}};
    std::vector<Look> looks;
    for (u32 i = firstNode; i < mNodes.size(); ++i)
    {
        const BuiltNode &node = mNodes[i];
        for (const i32(&way)[2] : kAround)
        {
            looks.push_back({i, node.mX + node.mTurn * way[0], node.mZ + node.mTurn * way[1]});
        }
    }
    return looks;
}

/// Finds links to nodes of this and earlier waves. Thread-safe.
void Builder::FindLinks(Look &look) const
{
    const BuiltNode &from = mNodes[look.mFrom];
    const std::vector<u32> &nodes = GetNodesIn(look.mX, look.mZ);
    for (u32 i = 0; i < nodes.size(); ++i)
    {
        // If this node existed when the other one looked around, the way between them has been tested already.
        const bool isTried = nodes[i] >= from.mFinder && nodes[i] < look.mFrom;
        if (!isTried && AreOnOneFloor(from, mNodes[nodes[i]]) && CanWalk(from.mPosition, mNodes[nodes[i]].mPosition))
        {
            look.mLinks.push_back(i);
        }
    }
}

/// Handles all looks of a wave into one cell. Thread-safe.
void Builder::FindNew(Span<Look *const> looks) const
{
    std::vector<Place> found;
    const std::vector<u32> &nodes = GetNodesIn(looks[0]->mX, looks[0]->mZ);
    for (Look *look : looks)
    {
        const BuiltNode &from = mNodes[look->mFrom];
        u32 neighbours = 0;
        bool isLinked = false;
        for (const u32 node : nodes)
        {
            neighbours += AreOnOneFloor(from, mNodes[node]);
            isLinked |= IsLinked(look->mFrom, node);
        }
        for (u32 i = 0; i < found.size(); ++i)
        {
            const bool isNear = AreOnOneFloor(from, found[i]);
            neighbours += isNear;
            if (isNear && CanWalk(from.mPosition, found[i].mPosition))
            {
                look->mLinks.push_back(static_cast<u32>(nodes.size()) + i);
            }
        }
        if (!isLinked && look->mLinks.empty() && neighbours < kMostInCell &&
            FindPlace(look->mFrom, look->mX, look->mZ, look->mNew))
        {
            look->mHasNew = true;
            found.push_back(look->mNew);
        }
    }
}

void Builder::FindNewInCells(std::vector<Look> &looks) const
{
    std::vector<Look *> byCell;
    std::transform(looks.begin(), looks.end(), std::back_inserter(byCell), [](Look &look) { return &look; });
    const auto isBefore = [](const Look *a, const Look *b) { return a->mX != b->mX ? a->mX < b->mX : a->mZ < b->mZ; };
    std::stable_sort(byCell.begin(), byCell.end(), isBefore);
    const auto findNew = [&](u32 i)
    {
        const auto [first, end] = std::equal_range(byCell.begin(), byCell.end(), byCell[i], isBefore);
        if (*first == byCell[i])
        {
            FindNew({&*first, static_cast<u32>(end - first)});
        }
    };
    ParallelFor(static_cast<u32>(byCell.size()), 4, findNew);
}

void Builder::Add(const Look &look)
{
    for (const u32 place : look.mLinks)
    {
        Link(look.mFrom, GetNodesIn(look.mX, look.mZ)[place]);
    }
    mIsFull |= look.mHasNew && mNodes.size() >= kMostNavNodes;
    if (look.mHasNew && !mIsFull)
    {
        AddNode(look.mNew, look.mX, look.mZ, mNodes[look.mFrom].mTurn, look.mFrom);
        Link(look.mFrom, static_cast<u32>(mNodes.size()) - 1);
    }
}

bool Builder::AddStart(const Vector3 &start, i32 turn)
{
    Place place;
    if (!FindFloor(start, 1, 2, place.mPosition))
    {
        return false;
    }
    place.mRoom = MeasureRoom(place.mPosition);
    const f32 size = mSettings.mCellSize;
    AddNode(place,
            static_cast<i32>(std::floor(place.mPosition.x / size)),
            static_cast<i32>(std::floor(place.mPosition.z / size)),
            turn,
            0);
    return true;
}

bool Builder::Flood()
{
    const Vector3 &start = mSettings.mStart;
    if (!AddStart(start, 1) || (mSettings.mHasTwinHalves && !AddStart({-start.x, start.y, -start.z}, -1)))
    {
        return false;
    }
    for (size_t first = 0, end; (end = mNodes.size()) > first && !mIsFull; first = end)
    {
        std::vector<Look> looks = StartWave(static_cast<u32>(first));
        ParallelFor(static_cast<u32>(looks.size()), 4, [&](u32 i) { FindLinks(looks[i]); });
        for (const Look &look : looks)
        {
            for (const u32 place : look.mLinks)
            {
                mNodes[GetNodesIn(look.mX, look.mZ)[place]].mSeenBy.push_back(look.mFrom);
            }
        }
        FindNewInCells(looks);
        for (u32 i = 0; i < looks.size() && !mIsFull; ++i)
        {
            Add(looks[i]);
        }
    }
    return true;
}

// Short cuts

Vector3 GetLevelWay(const Vector3 &from, const Vector3 &to)
{
    return {to.x - from.x, 0, to.z - from.z};
}

/// Characters never start or land exactly on the point, so the floor beside it must be level: no stair, no edge.
bool Builder::IsLevelBeside(const Vector3 &floor, const Vector3 &way) const
{
    constexpr f32 kBeside = 0.45f, kLevel = 0.12f; // metres
    const Vector3 side = Normalised(Vector3{way.z, 0, -way.x}) * kBeside;
    Vector3 beside;
    return FindFloor(floor + side, kLevel, kLevel, beside) && FindFloor(floor - side, kLevel, kLevel, beside);
}

/// True if a wall of the right height and thickness stands across the way, with room above and behind it.
bool Builder::CanVault(const Vector3 &from, const Vector3 &to) const
{
    constexpr f32 kAcross = 0.94f;                     // cosine
    constexpr f32 kChest = 0.9f, kBefore = 0.45f;      // metres
    constexpr f32 kLeastRise = 0.05f, kDeepest = 1.5f; // metres, of the ground behind the wall
    Vector3 way = GetLevelWay(from, to);
    const f32 length = NormaliseVector3(way);
    RayHit hit(length);
    if (to.y < from.y - kLeastRise || length < kVault ||
        !RayTestStaticWorld({.mStart = from + kWorldUp * kChest, .mDirection = way, .mLength = length}, hit))
    {
        return false;
    }
    const Vector3 out = Normalised({hit.mNormal.x, 0, hit.mNormal.z});
    const Vector3 front = from + way * hit.mDistance;
    const Vector3 before = front + out * kBefore;
    Vector3 top, landing, behind;
    if (std::fabs(hit.mNormal.y) > 0.1f || -Dot3(way, out) < kAcross ||
        !FindFloor(front - out * 0.1f, kHighestWall + 0.2f, 0, top) || from.y - top.y < kLowestWall ||
        from.y - top.y > kHighestWall || FindFloor(front - out * kThickestWall, kHighestWall + 0.2f, -0.4f, behind) ||
        !FindFloor(front - out * kVault, kLeastRise, kDeepest, landing) || !IsFree(landing) || !CanWalk(from, before) ||
        !CanWalk(landing, to) || !IsLevelBeside(before, way) || !IsLevelBeside(landing, way))
    {
        return false;
    }
    SweepQuery over;
    over.mStart = before + kWorldUp * (from.y - top.y + 0.45f);
    over.mDelta = out * -(kBefore + kVault);
    over.mShape = {{0.35f, 0.35f, 0.35f}, {}, {}};
    over.mShapeKind = BodyShapeKind::Sphere;
    SweepHit blocked = {.mDistance = kBefore + kVault};
    return !SweepStaticWorld(over, blocked);
}

/// True if the way over the edge and down is free, with room to run on after landing. Stairs don't count.
bool Builder::CanDrop(const Vector3 &from, const Vector3 &to) const
{
    constexpr f32 kRunOut = 1; // metres
    const f32 height = to.y - from.y;
    const Vector3 way = GetLevelWay(from, to);
    SweepHit ahead = {.mDistance = Length3(way)}, below = {.mDistance = height};
    return height > kLowestLedge && height < kHighestLedge && CanWalk(to, to + Normalised(way) * kRunOut) &&
           IsLevelBeside(from, way) && IsLevelBeside(to, way) && !SweepStaticWorld(MakeSweep(from, way), ahead) &&
           !SweepStaticWorld(MakeSweep(from + way, kWorldDown * height), below);
}

/// True if the arc of a jump is free.
bool Builder::CanLeap(const Vector3 &from, const Vector3 &to) const
{
    constexpr f32 kHeight = 0.2f; // share of the distance
    constexpr u32 kParts = 6;
    const Vector3 way = to - from;
    Vector3 last = from;
    for (u32 i = 1; i <= kParts; ++i)
    {
        const f32 part = static_cast<f32>(i) / kParts;
        const Vector3 next = from + way * part + kWorldUp * (kHeight * Length3(way) * 4 * part * (1 - part));
        SweepHit hit = {.mDistance = Length3(next - last)};
        if (SweepStaticWorld(MakeSweep(last, next - last), hit))
        {
            return false;
        }
        last = next;
    }
    return true;
}

template <class Call>
void Builder::VisitNodesAround(u32 node, f32 reach, Call call) const
{
    const i32 cells = static_cast<i32>(std::ceil(reach / mSettings.mCellSize));
    const BuiltNode &middle = mNodes[node];
    for (i32 x = middle.mX - cells; x <= middle.mX + cells; ++x)
    {
        for (i32 z = middle.mZ - cells; z <= middle.mZ + cells; ++z)
        {
            const auto cell = mCells.find(MakeKey(static_cast<u32>(x), static_cast<u32>(z)));
            for (u32 i = 0; cell != mCells.end() && i < cell->second.size(); ++i)
            {
                call(cell->second[i]);
            }
        }
    }
}

/// Length of the walk in metres, or `longest` if there is no shorter one.
f32 Builder::MeasureWay(u32 from, u32 to, f32 longest) const
{
    std::unordered_map<u32, f32> lengths = {{from, 0.0f}};
    std::priority_queue<std::pair<f32, u32>, std::vector<std::pair<f32, u32>>, std::greater<>> open;
    open.push({0, from});
    while (!open.empty())
    {
        const auto [length, node] = open.top();
        open.pop();
        if (node == to)
        {
            return length;
        }
        for (const u32 next : mNodes[node].mLinks)
        {
            const f32 total = length + Length3(mNodes[next].mPosition - mNodes[node].mPosition);
            const auto [known, isNew] = lengths.insert({next, total});
            if (total < longest && (isNew || total < known->second))
            {
                known->second = total;
                open.push({total, next});
            }
        }
    }
    return longest;
}

/// Adds a short cut to the nearest node that passes the test and is worth it.
template <class Test>
bool Builder::FindShortCut(u32 from, f32 reach, u16 type, Test test, std::vector<ShortCut> &outFound) const
{
    std::vector<std::pair<f32, u32>> targets;
    VisitNodesAround(from,
                     reach,
                     [&](u32 node)
                     {
                         const f32 length = Length3(GetLevelWay(mNodes[from].mPosition, mNodes[node].mPosition));
                         if (node != from && length < reach)
                         {
                             targets.push_back({length, node});
                         }
                     });
    std::sort(targets.begin(), targets.end());
    for (const auto &[length, node] : targets)
    {
        const Vector3 way = mNodes[node].mPosition - mNodes[from].mPosition;
        const f32 cost = Length3(way) + kDetour / 2;
        if (test(mNodes[from].mPosition, mNodes[node].mPosition) &&
            MeasureWay(from, node, cost + kDetour) >= cost + kDetour)
        {
            outFound.push_back({node, type, cost});
            return true;
        }
    }
    return false;
}

std::vector<ShortCut> Builder::FindShortCuts(u32 node) const
{
    constexpr f32 kFarthestVault = 2.8f, kFarthestDrop = 1.6f;
    std::vector<ShortCut> found;
    const auto canVault = [this](const Vector3 &from, const Vector3 &to) { return CanVault(from, to); };
    const auto canDrop = [this](const Vector3 &from, const Vector3 &to) { return CanDrop(from, to); };
    const auto canLeap = [this](const Vector3 &from, const Vector3 &to)
    { return to.y - from.y > 1 && Length3(to - from) > kLeastLeap && CanLeap(from, to) && CanLeap(to, from); };
    FindShortCut(node, kFarthestVault, NavLinkVault, canVault, found);
    if (FindShortCut(node, kFarthestDrop, NavLinkLongFall, canDrop, found))
    {
        FindShortCut(node, kFarthestLeap, NavLinkSniperJump, canLeap, found);
    }
    return found;
}

void Builder::AddShortCuts()
{
    std::vector<std::vector<ShortCut>> found(mNodes.size());
    ParallelFor(static_cast<u32>(mNodes.size()), 16, [&](u32 node) { found[node] = FindShortCuts(node); });
    for (u32 node = 0; node < mNodes.size(); ++node)
    {
        for (const ShortCut &way : found[node])
        {
            mNodes[node].mShortCuts.push_back(way);
            if (way.mType == NavLinkSniperJump) // leaps work both ways
            {
                mNodes[way.mTarget].mShortCuts.push_back({node, way.mType, way.mCost});
            }
        }
    }
}

/// Measures along the middle of an eighth of the circle and on both sides of it. Returns the longest of the three
/// distances, or the shortest.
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
        links += static_cast<u32>(node.mLinks.size() + node.mShortCuts.size());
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
        const size_t walks = std::min<size_t>(built.mLinks.size(), 200);
        const size_t shortCuts = std::min<size_t>(built.mShortCuts.size(), 55);
        node.mLinkCount = static_cast<u8>(walks + shortCuts);
        graph.mNodes.AppendToArray(node);
        for (size_t i = 0; i < walks; ++i)
        {
            NavLink link;
            link.mTarget = static_cast<u16>(built.mLinks[i]);
            link.mCost = static_cast<u16>(Length3(mNodes[link.mTarget].mPosition - built.mPosition) * 100);
            graph.mLinks.AppendToArray(link);
        }
        for (size_t i = 0; i < shortCuts; ++i)
        {
            const ShortCut &way = built.mShortCuts[i];
            NavLink link;
            link.mTarget = static_cast<u16>(way.mTarget);
            link.mTypes = way.mType;
            link.mCost = static_cast<u16>(way.mCost * 100);
            graph.mLinks.AppendToArray(link);
        }
        graph.mSight.AppendToArray({});
    }
    const auto look = [&](u32 node)
    {
        for (u32 octant = 0; octant < 8; ++octant)
        {
            NavNodeSight &sight = graph.mSight[node];
            sight.mSight[octant] = static_cast<u8>(LookAround(GetNavNodeEyePoint(graph.mNodes[node]), octant, true));
            sight.mClearance[octant] =
                static_cast<u8>(LookAround(mNodes[node].mPosition + kWorldUp * kKneeHeight, octant, false));
        }
    };
    ParallelFor(count, 16, look);
    return FinishNavGraph(graph);
}
}

const char *BuildNavGraph(NavGraph &graph, const NavBuildSettings &settings)
{
    Builder builder(settings);
    if (!builder.Flood())
    {
        return "there is no ground where ways begin";
    }
    if (builder.IsFull())
    {
        return "there is more ground than ways can be found on: leave some out";
    }
    builder.AddShortCuts();
    return builder.Store(graph) ? nullptr : "there is no memory for the ways";
}
}
