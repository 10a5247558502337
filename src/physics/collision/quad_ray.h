#pragma once

// A ray against two triangles that share an edge. No ray slips through between triangles with common corners: corners
// are first projected along the ray, each in the same way for all its triangles. Then an edge has the ray on the same
// side for both its neighbours, since a * b - c * d changes only its sign if the edge's ends are swapped. A compiler
// that fuses multiplications and additions breaks that: where the processor can (not on plain x86-64), build with
// -ffp-contract=off.

#include "physics/collision/ray_query.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
/// A ray prepared for many quads. It projects a point to two coordinates across the ray, which itself is at (0, 0), and
/// a distance along it, in units of the direction.
struct QuadRay
{
    Float4 mOrigin[3];
    Float4 mAcross[3], mDown[3], mAlong[3];
};

QuadRay MakeQuadRay(const Vector3 &origin, const Vector3 &direction);

/// A ray's hits on the triangles of a quad: 0 has the corners 0, 1, 2 and 1 the corners 2, 3, 0.
struct QuadRayHit
{
    u32 mTriangles = 0; // a bit for each triangle that is hit between 0 and the limit
    f32 mDistances[2];
    bool mIsFront[2]; // from the side where the corners run counter-clockwise

    /// Keeps only the triangles that count for a query. Returns false if none is left.
    bool Filter(const RayQuery &query, u16 surfaceFlags)
    {
        if (!CountsForRay(query, surfaceFlags))
        {
            return false;
        }
        if (!query.mHitsBackFaces && !(surfaceFlags & SurfaceDoubleSided))
        {
            mTriangles &= u32(mIsFront[0]) | u32(mIsFront[1]) << 1;
        }
        return mTriangles != 0;
    }

    u32 GetNearest() const { return mTriangles == 3 ? mDistances[1] < mDistances[0] : mTriangles >> 1; }
};

/// Returns false if neither is hit. For a single triangle, corner 3 is corner 0 again.
inline bool HitQuad(const QuadRay &ray, const Vector4 &corner0, const Vector4 &corner1, const Vector4 &corner2,
                    const Vector4 &corner3, f32 limit, QuadRayHit &outHit)
{
    const Float4 a = Load4(&corner0.x), b = Load4(&corner1.x), c = Load4(&corner2.x), d = Load4(&corner3.x);
    const Float4 ab = __builtin_shufflevector(a, b, 0, 4, 1, 5), cd = __builtin_shufflevector(c, d, 0, 4, 1, 5);
    const Float4 abz = __builtin_shufflevector(a, b, 2, 6, 2, 6), cdz = __builtin_shufflevector(c, d, 2, 6, 2, 6);
    const Float4 x = __builtin_shufflevector(ab, cd, 0, 1, 4, 5) - ray.mOrigin[0];
    const Float4 y = __builtin_shufflevector(ab, cd, 2, 3, 6, 7) - ray.mOrigin[1];
    const Float4 z = __builtin_shufflevector(abz, cdz, 0, 1, 4, 5) - ray.mOrigin[2];

    const Float4 u = x * ray.mAcross[0] + y * ray.mAcross[1] + z * ray.mAcross[2];
    const Float4 v = x * ray.mDown[0] + y * ray.mDown[1] + z * ray.mDown[2];
    const Float4 nextU = __builtin_shufflevector(u, u, 1, 2, 3, 0), nextV = __builtin_shufflevector(v, v, 1, 2, 3, 0);
    const Float4 farU = __builtin_shufflevector(u, u, 2, 3, 0, 1), farV = __builtin_shufflevector(v, v, 2, 3, 0, 1);
    const Float4 edges = u * nextV - v * nextU; // 0-1, 1-2, 2-3, 3-0
    const Float4 middle = farU * v - farV * u;  // 2-0, -, 0-2, -

    const u32 left = GetMaskBits(edges < 0) | GetMaskBits(middle < 0) << 4;
    const u32 right = GetMaskBits(edges > 0) | GetMaskBits(middle > 0) << 4;
    constexpr u32 kFirst = 0x13, kSecond = 0x4c;
    const bool first = !(left & kFirst) || !(right & kFirst);
    const bool second = !(left & kSecond) || !(right & kSecond);
    if (!first && !second) [[likely]]
    {
        return false;
    }

    const Float4 t = x * ray.mAlong[0] + y * ray.mAlong[1] + z * ray.mAlong[2];
    const f32 areas[2] = {edges[1] + middle[0] + edges[0], edges[3] + middle[2] + edges[2]};
    outHit.mDistances[0] = (edges[1] * t[0] + middle[0] * t[1] + edges[0] * t[2]) / areas[0];
    outHit.mDistances[1] = (edges[3] * t[2] + middle[2] * t[3] + edges[2] * t[0]) / areas[1];
    outHit.mTriangles = 0;
    for (u32 i = 0; i < 2; ++i)
    {
        const f32 distance = outHit.mDistances[i]; // NaN for a triangle seen from its edge
        outHit.mTriangles |= u32((i ? second : first) && distance >= 0 && distance < limit) << i;
        outHit.mIsFront[i] = areas[i] < 0;
    }
    return outHit.mTriangles != 0;
}

/// Returns the distance to a single triangle, or 1e30 if the ray misses it.
f32 TriangleRayTest(const Vector3 &origin, const Vector3 &direction, const Vector3 &p0, const Vector3 &p1,
                    const Vector3 &p2, bool &outIsFront);

/// Walks a tree of quads. hitQuad(ray, index, limit, outHit) calls HitQuad for the quad with this index. Returns the
/// triangle of the nearest hit below `distance`, which is set to that of the hit, or RayHit::kNoTriangle.
template <class HitIndexedQuad>
u32 FindNearestTriangle(const WorldTree &tree, const Vector3 &start, const Vector3 &direction, f32 &distance,
                        HitIndexedQuad &&hitQuad)
{
    const QuadRay ray = MakeQuadRay(start, direction);
    u32 triangle = RayHit::kNoTriangle;
    const auto test = [&](u32 index)
    {
        QuadRayHit hit;
        if (hitQuad(ray, index, distance, hit))
        {
            const u32 nearest = hit.GetNearest();
            distance = hit.mDistances[nearest];
            triangle = 2 * index + nearest;
        }
    };
    RayWalkWorldTree(tree, RaySetup4(start, direction), distance, test);
    return triangle;
}
}
