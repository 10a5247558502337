/*
 * Turns loose triangles into the quads, outlines, vertices and tree of a StaticWorld. Corners at
 * equal positions first get one number, and by these numbers edges find their neighbours. Then
 * triangles are paired to quads, and StoreWorld renumbers everything in the order of the tree. The
 * steps share one StaticWorldBuilder and depend on this order: a quad copies the outer marks of
 * its neighbour and its corners, so these must be complete before the first quad is made.
 */
#include "physics/collision/static_world.h"

#include <algorithm>
#include <vector>

// Runs where data is made, not in the game.

namespace Kovra
{
namespace
{
// Stands for no neighbour, no shared edge, and in StoreWorld for a vertex without a new number.
constexpr u32 kNone = ~0u;

// mCorners are indices into the builder's mVertices. mSource leads to the triangle's normal,
// surface and flags, and can differ from its own index, since triangles with equal corners are
// left out.
struct Triangle
{
    u32 mCorners[3];
    u32 mSource;
    bool mIsOuter[3] = {}; // edge i runs from corner i to the next
    u32 mNeighbours[3] = {kNone, kNone, kNone};
    bool mIsUsed = false;
};

// An edge with a direction. The order looks only at the two ends, so that a search with the ends
// swapped finds all triangles that run along the same edge the other way.
struct Edge
{
    u32 mFrom, mTo;
    u32 mTriangle, mIndex;

    bool operator<(const Edge &other) const { return mFrom != other.mFrom ? mFrom < other.mFrom : mTo < other.mTo; }
};

struct StaticWorldBuilder
{
    explicit StaticWorldBuilder(Span<const StaticTriangleSource> sources) : mSources(sources) {}

    Span<const StaticTriangleSource> mSources;
    std::vector<Vector3> mVertices;
    std::vector<Triangle> mTriangles;
    std::vector<u8> mIsOuterCorner;
    std::vector<StaticQuad> mQuads;
    std::vector<u8> mOutlines;
};
}

static bool IsBefore(const Vector3 &a, const Vector3 &b)
{
    return a.x != b.x ? a.x < b.x : a.y != b.y ? a.y < b.y : a.z < b.z;
}

// The index in the sorted list without duplicates is a corner's number. Two triangles with a
// common edge put in six positions and leave four numbers.
static void NumberCorners(StaticWorldBuilder &builder)
{
    for (const StaticTriangleSource &source : builder.mSources)
    {
        builder.mVertices.insert(builder.mVertices.end(), source.mCorners, source.mCorners + 3);
    }
    std::sort(builder.mVertices.begin(), builder.mVertices.end(), IsBefore);
    builder.mVertices.erase(std::unique(builder.mVertices.begin(), builder.mVertices.end()), builder.mVertices.end());

    for (u32 i = 0; i < builder.mSources.mCount; ++i)
    {
        Triangle triangle{{}, i};
        for (u32 corner = 0; corner < 3; ++corner)
        {
            const Vector3 &position = builder.mSources[i].mCorners[corner];
            // This always finds the position itself, because each corner was put into the list
            // above and the order is the same.
            const auto found = std::lower_bound(builder.mVertices.begin(), builder.mVertices.end(), position, IsBefore);
            triangle.mCorners[corner] = u32(found - builder.mVertices.begin());
        }
        // A triangle with two equal corners has no area and no usable normal. Its corners stay in
        // the list and count towards the limit, but are not stored unless a quad uses them.
        if (triangle.mCorners[0] != triangle.mCorners[1] && triangle.mCorners[1] != triangle.mCorners[2] &&
            triangle.mCorners[2] != triangle.mCorners[0])
        {
            builder.mTriangles.push_back(triangle);
        }
    }
}

static Vector3 GetNormal(const StaticWorldBuilder &builder, u32 triangle)
{
    return builder.mSources[builder.mTriangles[triangle].mSource].GetNormal();
}

// Returns true if the surface bends away behind the edge by more than some 6 degrees, or folds back onto itself.
static bool IsConvex(const StaticWorldBuilder &builder, const Edge &edge, const Edge &neighbour)
{
    const Vector3 normal = GetNormal(builder, edge.mTriangle);
    // Two sides of a thin sheet lie in one plane, so the height test below would take them for a
    // flat surface.
    if (Dot3(normal, GetNormal(builder, neighbour.mTriangle)) < -0.99f)
    {
        return true;
    }
    const u32 opposite = builder.mTriangles[neighbour.mTriangle].mCorners[(neighbour.mIndex + 2) % 3];
    const Vector3 from = builder.mVertices[edge.mFrom];
    const Vector3 along = Normalised(builder.mVertices[edge.mTo] - from);
    const Vector3 across = builder.mVertices[opposite] - from;
    // The distance of the neighbour's third corner from the line of the edge. If it is 2, the
    // corner must lie more than 0.2 below the plane, whatever the size of the triangle.
    const f32 reach = Length3(across - Dot3(across, along) * along);
    return Dot3(across, normal) < -0.1f * reach;
}

static void FindNeighbours(StaticWorldBuilder &builder)
{
    std::vector<Edge> edges;
    for (u32 i = 0; i < builder.mTriangles.size(); ++i)
    {
        const u32(&corners)[3] = builder.mTriangles[i].mCorners;
        for (u32 edge = 0; edge < 3; ++edge)
        {
            edges.push_back({corners[edge], corners[(edge + 1) % 3], i, edge});
        }
    }
    // Stable, so that triangles at the same edge stay in their order and the choice between
    // several neighbours doesn't depend on the sort.
    std::stable_sort(edges.begin(), edges.end());

    builder.mIsOuterCorner.resize(builder.mVertices.size());
    for (const Edge &edge : edges)
    {
        Triangle &triangle = builder.mTriangles[edge.mTriangle];
        // Neighbours with the same winding run along their common edge in opposite directions:
        // edge 3 to 7 looks for 7 to 3.
        const auto [first, last] = std::equal_range(edges.begin(), edges.end(), Edge{edge.mTo, edge.mFrom, 0, 0});
        const auto inner =
            std::find_if(first, last, [&](const Edge &other) { return !IsConvex(builder, edge, other); });
        // Outer means that no triangle lies across the edge, or only such that bend away. Several
        // may meet there, and the first that continues the surface becomes the neighbour, also if
        // it rises from it.
        triangle.mIsOuter[edge.mIndex] = inner == last;
        if (inner != last)
        {
            triangle.mNeighbours[edge.mIndex] = inner->mTriangle;
            continue;
        }
        // One outer edge makes both its ends outer, whatever the other triangles at these corners
        // are like.
        builder.mIsOuterCorner[edge.mFrom] = builder.mIsOuterCorner[edge.mTo] = 1;
    }
}

// Across the longest edge that allows it: that is the one between the halves of a rectangle.
static u32 FindSharedEdge(const StaticWorldBuilder &builder, const Triangle &triangle)
{
    u32 best = kNone;
    f32 longest = 0;
    const StaticTriangleSource &source = builder.mSources[triangle.mSource];
    for (u32 edge = 0; edge < 3; ++edge)
    {
        if (triangle.mNeighbours[edge] == kNone)
        {
            continue;
        }
        const Triangle &neighbour = builder.mTriangles[triangle.mNeighbours[edge]];
        const StaticTriangleSource &other = builder.mSources[neighbour.mSource];
        const f32 length = Length3(source.mCorners[(edge + 1) % 3] - source.mCorners[edge]);
        // A quad has room for one surface and one set of flags, so both halves must agree in them.
        // In a rectangle of 3 by 4 the diagonal of 5 wins over the neighbours beyond the sides.
        if (!neighbour.mIsUsed && other.mSurface == source.mSurface && other.mFlags == source.mFlags &&
            length > longest)
        {
            longest = length;
            best = edge;
        }
    }
    return best;
}

static void AddQuad(StaticWorldBuilder &builder, Triangle &triangle)
{
    triangle.mIsUsed = true;
    const u32 shared = FindSharedEdge(builder, triangle);
    // If edge 0 is shared, first is 1 and the quad gets the triangle's corners 1, 2, 0, so that
    // the edge lies between the halves.
    const u32 first = shared == kNone ? 0 : (shared + 1) % 3; // the shared edge runs from corner 2 to corner 0
    StaticQuad quad{};
    quad.mFlags = builder.mSources[triangle.mSource].mFlags;
    quad.mSurface = builder.mSources[triangle.mSource].mSurface;
    u32 outline = 0;
    for (u32 corner = 0; corner < 3; ++corner)
    {
        const u32 index = (first + corner) % 3;
        quad.SetCorner(corner, triangle.mCorners[index]);
        outline |= u32(triangle.mIsOuter[index]) << corner;
    }
    quad.SetCorner(3, StaticQuad::kNoCorner);
    if (shared != kNone)
    {
        Triangle &neighbour = builder.mTriangles[triangle.mNeighbours[shared]];
        neighbour.mIsUsed = true;
        u32 index = 0;
        // The neighbour has both ends of the shared edge, so the search ends. It runs along that
        // edge from quad corner 0 to 2, which makes the corner after corner 2 its third one, and
        // the quad's fourth.
        while (neighbour.mCorners[index] != quad.GetCorner(2))
        {
            ++index;
        }
        quad.SetCorner(3, neighbour.mCorners[(index + 1) % 3]);
        // Bit 2 stood for the shared edge, which is now inside the quad. Edge 2-3 takes its place.
        outline = (outline & 3) | u32(neighbour.mIsOuter[index]) << 2 | u32(neighbour.mIsOuter[(index + 1) % 3]) << 3;
    }
    for (u32 corner = 0; corner < (shared == kNone ? 3u : 4u); ++corner)
    {
        outline |= u32(builder.mIsOuterCorner[quad.GetCorner(corner)]) << (4 + corner);
    }
    builder.mQuads.push_back(quad);
    builder.mOutlines.push_back(u8(outline));
}

// Stores the quads in the order of the tree, and each corner near the quads that use it.
static bool StoreWorld(StaticWorldBuilder &builder, StaticWorld &world)
{
    const u32 count = u32(builder.mQuads.size());
    std::vector<Bounds> boxes(count);
    for (u32 i = 0; i < count; ++i)
    {
        for (u32 corner = 0; corner < (builder.mQuads[i].IsTriangle() ? 3u : 4u); ++corner)
        {
            boxes[i].IncludePoint(builder.mVertices[builder.mQuads[i].GetCorner(corner)]);
        }
    }
    std::vector<u32> order(count);
    // Room for everything is reserved here, so the appends below stay within it.
    if (!BuildWorldTree(world.mTree, {boxes.data(), count}, order.data()) || !world.mQuads.ReserveArray(count) ||
        !world.mOutlines.ReserveArray(count) || !world.mVertices.ReserveArray(u32(builder.mVertices.size())))
    {
        return false;
    }
    // Vertices get their new numbers when a stored quad first uses them: the first quad has 0, 1,
    // 2 and so on, whatever their old numbers were.
    std::vector<u32> numbers(builder.mVertices.size(), kNone);
    for (const u32 index : order)
    {
        StaticQuad quad = builder.mQuads[index];
        for (u32 corner = 0; corner < (builder.mQuads[index].IsTriangle() ? 3u : 4u); ++corner)
        {
            const u32 vertex = quad.GetCorner(corner);
            if (numbers[vertex] == kNone)
            {
                const Vector3 &position = builder.mVertices[vertex];
                numbers[vertex] = world.mVertices.GetCount();
                world.mVertices.AppendToArray({position.x, position.y, position.z, 0});
            }
            quad.SetCorner(corner, numbers[vertex]);
        }
        world.mQuads.AppendToArray(quad);
        world.mOutlines.AppendToArray(builder.mOutlines[index]);
    }
    return true;
}

bool BuildStaticWorld(StaticWorld &world, Span<const StaticTriangleSource> triangles)
{
    world = StaticWorld();
    StaticWorldBuilder builder(triangles);
    NumberCorners(builder);
    // The number 0xfffff is taken by kNoCorner, so at most 1048574 different positions pass.
    if (builder.mVertices.size() >= StaticQuad::kNoCorner)
    {
        return false;
    }
    FindNeighbours(builder);
    for (Triangle &triangle : builder.mTriangles)
    {
        // AddQuad may have taken this triangle as the second half of an earlier quad.
        if (!triangle.mIsUsed)
        {
            AddQuad(builder, triangle);
        }
    }
    return StoreWorld(builder, world);
}
}
