#pragma once

// The triangles of the static world near a body, with the outer edges and corners among them. A body that moves a
// little finds them here and needn't search the world's tree.
//
// A cache belongs to one thread at a time; several threads may fill theirs at once while the world isn't being loaded.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"
#include "physics/collision/static_world.h"

namespace Kovra
{
struct CachedTriangle : StaticTriangle
{
    Vector3 mNormal; // unit vector, out of the solid
    u32 mVertices[3];
    u32 mTriangle;
    u8 mOutline;       // bits 0 to 2 mark outer edges, the first from corner 0 to 1, bits 4 to 6 outer corners
    u32 mAxisHint = 0; // see SweepBoxAgainstTriangle
};

CachedTriangle MakeCachedTriangle(u32 triangle);

struct CachedEdge
{
    Vector3 mEnds[2];
    u32 mVertices[2];
};

struct CachedCorner
{
    Vector3 mPosition;
    u32 mVertex;
};

struct TriangleCache
{
    static constexpr u16 kDefaultExcludeMask = 4; // bodies pass through these surfaces

    Bounds mBounds;    // box that it was filled for; empty if it wasn't filled
    u32 mRevision = 0; // GetSurfaceRevision() at that time
    DynamicArray<CachedTriangle> mTriangles;
    DynamicArray<CachedEdge> mEdges;
    DynamicArray<CachedCorner> mCorners;
    NameHash mSurface = 0;                  // only triangles of this material, unless 0
    u16 mExcludeMask = kDefaultExcludeMask; // no surfaces with one of these flags
    bool mHasOutlines = true;               // else it holds neither edges nor corners
};

/// Metres. Larger boxes are never cached.
inline constexpr f32 kLargestCachedBox = 257;

/// Makes sure that the cache holds all triangles that meet the box. Refills it, with a margin on all sides, unless the
/// box lies within the one that it was filled for. Returns false if the cache stayed as it was.
bool RefreshTriangleCache(TriangleCache &cache, const Bounds &box, f32 margin);

/// Forgets the triangles and keeps the settings.
void EmptyTriangleCache(TriangleCache &cache);

/// Resets triangles and settings.
void ResetTriangleCache(TriangleCache &cache);

/// Sets the mask, and empties the cache if that changes it.
void SetCacheSurfaceMask(TriangleCache &cache, u16 excludeMask);

bool SegmentOverlapsBounds(const Vector3 &a, const Vector3 &b, const Bounds &bounds);
bool TriangleOverlapsBox(const StaticTriangle &triangle, const Bounds &bounds);
}
