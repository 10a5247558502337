// Paths across a large field with holes, compared with a library that many games use, on the same graph.

#include "ai/navigation/nav_store.h"
#include "ai/navigation/routes.h"
#include "bench.h"
#include "core/maths/random.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>
#include <DetourNavMeshQuery.h>
#include <vector>

namespace Kovra
{
// At most 180 * 180 = 32,400 fields, so their numbers fit into the u16 that both graphs use for
// them.
static constexpr u32 kSide = 180; // fields, a metre each
static constexpr u32 kPaths = 1000;
static constexpr i32 kMissing = -1;

namespace
{
/// A quarter of the fields are missing. The others are numbered from 0.
struct Field
{
    Field()
    {
        RandomState random;
        mNumbers.assign(kSide * kSide, kMissing);
        for (u32 i = 0; i < kSide * kSide; ++i)
        {
            // Of the 100 possible values, the 75 from 25 to 99 keep the field.
            if (RandomIntInRange(random, 0, 99) >= 25)
            {
                // The number is the index that the place is about to get in mPlaces, so it has to
                // be taken before the push.
                mNumbers[i] = i32(mPlaces.size());
                // The middle of the field: i = 181 lies in column 1 of row 1 and gives (1.5, 0,
                // 1.5).
                mPlaces.push_back({f32(i % kSide) + 0.5f, 0, f32(i / kSide) + 0.5f});
            }
        }
        for (u32 i = 0; i < kPaths; ++i)
        {
            // The upper bound is included, hence the - 1.
            const auto draw = [&] { return mPlaces[u32(RandomIntInRange(random, 0, i32(mPlaces.size()) - 1))]; };
            const Vector3 start = draw();
            mWays.push_back({start, draw()});
        }
    }

    // Beyond the edge counts as missing, so callers may ask for any neighbour. The test comes
    // before the conversion to u32, where -1 would become a huge index.
    i32 GetNumber(i32 x, i32 z) const
    {
        const bool isInside = x >= 0 && z >= 0 && x < i32(kSide) && z < i32(kSide);
        return isInside ? mNumbers[u32(z) * kSide + u32(x)] : kMissing;
    }

    std::vector<i32> mNumbers;
    std::vector<Vector3> mPlaces; // of those that are there
    std::vector<std::pair<Vector3, Vector3>> mWays;
};

// West, north, east, south: the sides of a field.
constexpr i32 kSides[4][2] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};

struct Result
{
    f64 mTime = 0; // seconds
    u32 mFound = 0;
};
}

// Nodes are added in the order of mPlaces, so a node's index is its field's number, and links can
// use GetNumber directly. The links of one node lie together, in node order, and the node holds
// their count.
static void MakeGraph(const Field &field)
{
    NavGraph graph;
    std::vector<NavLink> links;
    bool hasRoom = graph.mNodes.ReserveArray(u32(field.mPlaces.size()));
    for (const Vector3 &place : field.mPlaces)
    {
        NavNode node;
        node.mPosition = place;
        node.mRadius = 50;
        for (const auto &side : kSides)
        {
            // The cast cuts the half off again: a place at x = 3.5 is in column 3.
            const i32 next = field.GetNumber(i32(place.x) + side[0], i32(place.z) + side[1]);
            if (next != kMissing)
            {
                // All steps cost the same, as neighbouring middles are all one metre apart.
                links.push_back({.mTarget = u16(next), .mCost = 100});
                ++node.mLinkCount;
            }
        }
        graph.mNodes.AppendToArray(node);
    }
    hasRoom &= graph.mLinks.ReserveArray(u32(links.size()));
    for (const NavLink &link : links)
    {
        graph.mLinks.AppendToArray(link);
    }
    ChunkFileWriter file;
    if (!hasRoom || !FinishNavGraph(graph))
    {
        __builtin_trap();
    }
    WriteNavigationGraph(file, graph);
    MemoryStream stream(file.Finish());
    if (!ReadChunks(stream, "field"))
    {
        __builtin_trap();
    }
}

// Times all the ways through the game's own route search. The nearest nodes are looked up
// beforehand, so only the search itself counts, as in FindTheirs.
static Result FindOurs(const Field &field)
{
    Result result;
    std::vector<std::pair<u16, u16>> nodes;
    for (const auto &[start, goal] : field.mWays)
    {
        nodes.push_back({FindNearestNavNode(start, {}), FindNearestNavNode(goal, {})});
    }
    const auto findAll = [&]
    {
        // The work is repeated, so the count starts again each time; otherwise it would add up
        // over the runs.
        result.mFound = 0;
        NavPath path;
        NavigationRoute *route = CreateRoute(RouteKind::ToNode);
        auto &way = static_cast<PathRoute &>(*route);
        // The route only points to the path, which is declared before it and lives until after the
        // release. One path serves all searches and is emptied before each.
        way.mPath = &path;
        for (u32 i = 0; i < kPaths; ++i)
        {
            path.TruncateArray(0);
            way.mStart = field.mWays[i].first;
            way.mGoal = field.mWays[i].second;
            way.mStartNode = nodes[i].first;
            way.mGoalNode = nodes[i].second;
            result.mFound += route->RunRoute() == RouteState::Done;
        }
        ReleaseRoute(route);
    };
    result.mTime = MeasureSeconds(5, findAll);
    return result;
}

/// One square for each field.
static dtNavMesh *MakeMesh(const Field &field)
{
    constexpr u32 kCorners = kSide + 1;
    // Detour reads a neighbour with the top bit set as an edge of the tile, and 0xffff as a solid
    // one. Field numbers must therefore stay below 0x8000, and the highest possible one is 32,399.
    constexpr u16 kNoNeighbour = 0xffff;
    // The flags must not be 0, because Detour's default filter passes only polygons that share a
    // bit with its mask.
    std::vector<u16> corners, squares, flags(field.mPlaces.size(), 1);
    std::vector<u8> areas(field.mPlaces.size(), 0);
    for (u32 i = 0; i < kCorners * kCorners; ++i)
    {
        corners.insert(corners.end(), {u16(i % kCorners), 0, u16(i / kCorners)});
    }
    for (const Vector3 &place : field.mPlaces)
    {
        const u32 x = u32(place.x), z = u32(place.z), first = z * kCorners + x;
        // For x = 2 and z = 1, first is 1 * 181 + 2 = 183, and the corners are 183, 364, 365 and
        // 184. The edges between them then face west, north, east and south, the order of kSides,
        // and Detour expects the neighbours in the order of the edges.
        squares.insert(squares.end(), {u16(first), u16(first + kCorners), u16(first + kCorners + 1), u16(first + 1)});
        for (const auto &side : kSides)
        {
            const i32 next = field.GetNumber(i32(x) + side[0], i32(z) + side[1]);
            squares.push_back(next == kMissing ? kNoNeighbour : u16(next));
        }
    }
    // Everything not set below stays zero, including the lower bounds and the optional detail
    // mesh.
    dtNavMeshCreateParams settings{};
    settings.verts = corners.data();
    settings.vertCount = i32(kCorners * kCorners);
    settings.polys = squares.data();
    settings.polyFlags = flags.data();
    settings.polyAreas = areas.data();
    settings.polyCount = i32(field.mPlaces.size());
    settings.nvp = 4;
    settings.bmax[0] = settings.bmax[2] = kSide;
    settings.bmax[1] = 1;
    settings.walkableHeight = 2;
    settings.walkableRadius = settings.walkableClimb = 0.4f;
    // With cells of one metre, the whole-numbered corners are metres too and match the places in
    // Field.
    settings.cs = settings.ch = 1;
    settings.buildBvTree = true;
    u8 *data = nullptr;
    i32 size = 0;
    dtNavMesh *mesh = dtAllocNavMesh();
    // DT_TILE_FREE_DATA hands the data to the mesh, which frees it in dtFreeNavMesh.
    if (!dtCreateNavMeshData(&settings, &data, &size) || dtStatusFailed(mesh->init(data, size, DT_TILE_FREE_DATA)))
    {
        __builtin_trap();
    }
    return mesh;
}

static Result FindTheirs(const Field &field)
{
    // The pool has more nodes than there are fields, so a search can't run out of them.
    constexpr i32 kMostNodes = 65535, kLongest = 4096;
    dtNavMesh *mesh = MakeMesh(field);
    dtNavMeshQuery *query = dtAllocNavMeshQuery();
    if (dtStatusFailed(query->init(mesh, kMostNodes)))
    {
        __builtin_trap();
    }
    const dtQueryFilter filter;
    // Reaches 0.4 from the middle of a field, which stays inside its half metre, so the neighbours
    // aren't touched.
    const f32 reach[3] = {0.4f, 1, 0.4f};
    std::vector<std::pair<dtPolyRef, dtPolyRef>> ends;
    for (const auto &[start, goal] : field.mWays)
    {
        dtPolyRef from = 0, to = 0;
        // Detour takes a position as three floats in a row, so x, y and z must follow each other
        // in Vector3.
        query->findNearestPoly(&start.x, reach, &filter, &from, nullptr);
        query->findNearestPoly(&goal.x, reach, &filter, &to, nullptr);
        ends.push_back({from, to});
    }
    Result result;
    std::vector<dtPolyRef> path(kLongest);
    const auto findAll = [&]
    {
        result.mFound = 0;
        for (u32 i = 0; i < kPaths; ++i)
        {
            const auto &[start, goal] = field.mWays[i];
            i32 length = 0;
            query->findPath(ends[i].first, ends[i].second, &start.x, &goal.x, &filter, path.data(), &length, kLongest);
            // If the goal can't be reached, Detour still returns a path to the nearest polygon it
            // found. Only a path that ends at the goal's own polygon counts.
            result.mFound += length > 0 && path[u32(length) - 1] == ends[i].second;
        }
    };
    result.mTime = MeasureSeconds(5, findAll);
    // The query uses the mesh, so it goes first.
    dtFreeNavMeshQuery(query);
    dtFreeNavMesh(mesh);
    return result;
}

void Bench_paths()
{
    StartNavigation();
    const Field field;
    MakeGraph(field);
    const Result ours = FindOurs(field), theirs = FindTheirs(field);
    // Holes may cut some goals off, so not every way needs a path, but both searches have to agree
    // on how many there are. If they don't, the times aren't comparable, and the report's name
    // says so.
    const bool isRight = ours.mFound == theirs.mFound;
    ReportBenchmark(isRight ? "paths: one across a large field" : "paths: BROKEN, others are found",
                    ours.mTime / kPaths,
                    theirs.mTime / kPaths,
                    1);
    StopNavigation();
}
}
