#pragma once

// The triangles of the static world near a body, with the outer edges and corners among them. A body that moves a
// little finds them here and doesn't ask the world's tree.
//
// A cache belongs to one thread at a time; several may fill theirs at once while nobody loads the world.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"
#include "physics/collision/static_world.h"

namespace Kovra
{
struct CachedTriangle : StaticTriangle
{
    Vector3 mNormal; // of unit length, out of the solid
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

    Bounds mBounds;    // what it was filled for; empty when it wasn't
    u32 mRevision = 0; // of the surfaces then
    DynamicArray<CachedTriangle> mTriangles;
    DynamicArray<CachedEdge> mEdges;
    DynamicArray<CachedCorner> mCorners;
    NameHash mSurface = 0;                  // only triangles of this material, unless 0
    u16 mExcludeMask = kDefaultExcludeMask; // no surfaces with one of these flags
    bool mHasOutlines = true;               // else it holds neither edges nor corners
};

/// Larger boxes are never filled in.
inline constexpr f32 kLargestCachedBox = 257;

/// Makes sure that the cache holds what meets the box. One that lies in what the cache was filled for costs nothing;
/// else the cache is filled anew, with a margin on all sides. False when it stayed as it was.
bool RefreshTriangleCache(TriangleCache &cache, const Bounds &box, f32 margin);

/// Forgets the triangles and keeps the settings.
void EmptyTriangleCache(TriangleCache &cache);

/// As new.
void ResetTriangleCache(TriangleCache &cache);

/// Empties the cache when the mask is another one.
void SetCacheSurfaceMask(TriangleCache &cache, u16 excludeMask);

bool SegmentOverlapsBounds(const Vector3 &a, const Vector3 &b, const Bounds &bounds);
bool TriangleOverlapsBox(const StaticTriangle &triangle, const Bounds &bounds);
}
