#include "physics/collision/triangle_cache.h"

#include "physics/collision/separating_axes.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
bool SegmentOverlapsBounds(const Vector3 &a, const Vector3 &b, const Bounds &bounds)
{
    const Vector3 half = bounds.GetHalfExtents();
    const Vector3 along = (b - a) * 0.5f;
    const Vector3 middle = (a + b) * 0.5f - bounds.GetCentre();
    const Vector3 size{std::fabs(along.x), std::fabs(along.y), std::fabs(along.z)};
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (std::fabs(middle[axis]) > half[axis] + size[axis])
        {
            return false;
        }
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const u32 i = (axis + 1) % 3, k = (axis + 2) % 3;
        if (std::fabs(middle[i] * along[k] - middle[k] * along[i]) > half[i] * size[k] + half[k] * size[i])
        {
            return false;
        }
    }
    return true;
}

bool TriangleOverlapsBox(const StaticTriangle &triangle, const Bounds &bounds)
{
    const Vector3 half = bounds.GetHalfExtents(), centre = bounds.GetCentre();
    const Vector3 corners[3] = {
        triangle.mCorners[0] - centre, triangle.mCorners[1] - centre, triangle.mCorners[2] - centre};
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const auto [least, most] = std::minmax({corners[0][axis], corners[1][axis], corners[2][axis]});
        if (least > half[axis] || most < -half[axis])
        {
            return false;
        }
    }
    const Vector3 edges[3] = {corners[1] - corners[0], corners[2] - corners[1], corners[0] - corners[2]};
    const Vector3 normal = Cross3(edges[0], edges[1]);
    const auto getReach = [&half](const Vector3 &axis)
    { return half.x * std::fabs(axis.x) + half.y * std::fabs(axis.y) + half.z * std::fabs(axis.z); };
    if (std::fabs(Dot3(normal, corners[0])) > getReach(normal))
    {
        return false;
    }
    for (u32 i = 0; i < 3; ++i)
    {
        // The axes that stand on the edge and on one of the box: both ends of the edge are one point there.
        const Vector3 &edge = edges[i], &end = corners[i], &other = corners[(i + 2) % 3];
        const Vector3 axes[3] = {{0, -edge.z, edge.y}, {edge.z, 0, -edge.x}, {-edge.y, edge.x, 0}};
        for (const Vector3 &axis : axes)
        {
            const f32 a = Dot3(end, axis), b = Dot3(other, axis), reach = getReach(axis);
            if (std::min(a, b) > reach || std::max(a, b) < -reach)
            {
                return false;
            }
        }
    }
    return true;
}

CachedTriangle MakeCachedTriangle(u32 number)
{
    const StaticWorld &world = GetStaticWorld();
    const StaticQuad &quad = world.mQuads[number / 2];
    const u32 first = number & 1 ? 2 : 0;
    const StaticTriangle corners = GetStaticTriangle(number);
    CachedTriangle triangle{corners, corners.GetNormal(), {}, number, 0};
    const u32 outline = world.mOutlines[number / 2];
    for (u32 i = 0; i < 3; ++i)
    {
        const u32 corner = (first + i) & 3;
        const bool isDiagonal = i == 2 && !quad.IsTriangle();
        triangle.mVertices[i] = quad.GetCorner(corner);
        triangle.mOutline |= (isDiagonal ? 0 : outline >> corner & 1) << i | (outline >> (4 + corner) & 1) << (4 + i);
    }
    return triangle;
}

static bool AddCacheTriangle(TriangleCache &cache, u32 number)
{
    return TriangleOverlapsBox(GetStaticTriangle(number), cache.mBounds) && cache.mTriangles.GrowArray() &&
           cache.mTriangles.AppendToArray(MakeCachedTriangle(number));
}

static void AddCacheEdge(TriangleCache &cache, u32 a, u32 b)
{
    const DynamicArray<Vector4> &vertices = GetStaticWorld().mVertices;
    if (SegmentOverlapsBounds(vertices[a], vertices[b], cache.mBounds) && cache.mEdges.GrowArray())
    {
        const auto [first, second] = std::minmax(a, b);
        cache.mEdges.AppendToArray({{vertices[first], vertices[second]}, {first, second}});
    }
}

static void AddCacheCorner(TriangleCache &cache, u32 vertex)
{
    const Vector3 position = GetStaticWorld().mVertices[vertex];
    if (SegmentOverlapsBounds(position, position, cache.mBounds) && cache.mCorners.GrowArray())
    {
        cache.mCorners.AppendToArray({position, vertex});
    }
}

static void AddQuadToCache(TriangleCache &cache, u32 index)
{
    const StaticQuad &quad = GetStaticWorld().mQuads[index];
    if (GetStaticQuadFlags(index) & cache.mExcludeMask || (cache.mSurface && quad.mSurface != cache.mSurface))
    {
        return;
    }
    const u32 corners = quad.IsTriangle() ? 3 : 4;
    bool isNear = AddCacheTriangle(cache, 2 * index);
    isNear |= corners == 4 && AddCacheTriangle(cache, 2 * index + 1);
    if (!isNear || !cache.mHasOutlines)
    {
        return;
    }
    const u32 outline = GetStaticWorld().mOutlines[index];
    for (u32 i = 0; i < corners; ++i)
    {
        if (outline >> i & 1)
        {
            AddCacheEdge(cache, quad.GetCorner(i), quad.GetCorner((i + 1) % corners));
        }
        if (outline >> (4 + i) & 1)
        {
            AddCacheCorner(cache, quad.GetCorner(i));
        }
    }
}

/// Neighbours bring the same edges and corners.
static void RemoveDoubles(TriangleCache &cache)
{
    const auto getKey = [](const CachedEdge &edge) { return u64(edge.mVertices[0]) << 32 | edge.mVertices[1]; };
    std::sort(cache.mEdges.begin(),
              cache.mEdges.end(),
              [&](const CachedEdge &a, const CachedEdge &b) { return getKey(a) < getKey(b); });
    cache.mEdges.TruncateArray(
        u32(std::unique(cache.mEdges.begin(),
                        cache.mEdges.end(),
                        [&](const CachedEdge &a, const CachedEdge &b) { return getKey(a) == getKey(b); }) -
            cache.mEdges.begin()));
    std::sort(cache.mCorners.begin(),
              cache.mCorners.end(),
              [](const CachedCorner &a, const CachedCorner &b) { return a.mVertex < b.mVertex; });
    cache.mCorners.TruncateArray(
        u32(std::unique(cache.mCorners.begin(),
                        cache.mCorners.end(),
                        [](const CachedCorner &a, const CachedCorner &b) { return a.mVertex == b.mVertex; }) -
            cache.mCorners.begin()));
}

bool RefreshTriangleCache(TriangleCache &cache, const Bounds &box, f32 margin)
{
    const u32 revision = GetSurfaceRevision();
    bool isInside = cache.mRevision == revision;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const Bounds::Range &range = box[axis], &cached = cache.mBounds[axis];
        isInside &= cached.mMin <= range.mMin && range.mMax <= cached.mMax;
        if (!(range.mMax - range.mMin <= kLargestCachedBox)) // not a number isn't either
        {
            return false;
        }
    }
    if (isInside)
    {
        return false;
    }
    EmptyTriangleCache(cache);
    cache.mRevision = revision;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        cache.mBounds[axis] = {box[axis].mMin - margin, box[axis].mMax + margin};
    }
    BoxWalkWorldTree(GetStaticWorld().mTree, cache.mBounds, [&cache](u32 quad) { AddQuadToCache(cache, quad); });
    RemoveDoubles(cache);
    return true;
}

void EmptyTriangleCache(TriangleCache &cache)
{
    cache.mBounds = {};
    cache.mTriangles.TruncateArray(0);
    cache.mEdges.TruncateArray(0);
    cache.mCorners.TruncateArray(0);
}

void ResetTriangleCache(TriangleCache &cache)
{
    cache = TriangleCache();
}

void SetCacheSurfaceMask(TriangleCache &cache, u16 excludeMask)
{
    if (cache.mExcludeMask != excludeMask)
    {
        cache.mExcludeMask = excludeMask;
        EmptyTriangleCache(cache);
    }
}
}
