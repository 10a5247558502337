#pragma once

// What the level's floors and walls are to everything that touches them: triangles in pairs (quads), in a tree of
// boxes.
//
// StartStaticWorld enters the reader of the level's "PHEN" chunk, which fills the world on the loader thread.
// FreeStaticCollisionQuads empties it when the level goes. Queries only read, on any thread, while nobody does either.

#include "core/containers/dynamic_array.h"
#include "physics/collision/ray_query.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
/// Two triangles: corners 0, 1, 2 and corners 2, 3, 0. (p1 - p0) x (p2 - p0) points to the side that is touched. As in
/// data files.
struct StaticQuad
{
    static constexpr u32 kNoCorner = 0xfffff;

    u16 mCorners[4]; // low bits of the vertex numbers
    u16 mHighBits;   // four for each corner
    u16 mFlags;      // SurfaceFlag
    NameHash mSurface;

    u32 GetCorner(u32 corner) const { return mCorners[corner] | (mHighBits >> (4 * corner) & 15u) << 16; }
    bool IsTriangle() const { return GetCorner(3) == kNoCorner; }
    void SetCorner(u32 corner, u32 vertex);
};
static_assert(sizeof(StaticQuad) == 16);

struct StaticWorld
{
    DynamicArray<StaticQuad> mQuads;
    /// For each quad: bits 0 to 3 mark its outer edges (0-1, 1-2, 2-3 or 2-0, 3-0), bits 4 to 7 its outer corners.
    /// Elsewhere the surface goes on, and what slides over it must not catch.
    DynamicArray<u8> mOutlines;
    DynamicArray<Vector4> mVertices;
    WorldTree mTree;
};

void StartStaticWorld();

/// The level's. Empty without one.
const StaticWorld &GetStaticWorld();

/// False, and an empty world, for data that would lead a query astray.
bool ReadStaticCollisionQuads(Stream &stream);
void WriteStaticCollisionQuads(const StaticWorld &world, Stream &stream);
void FreeStaticCollisionQuads();

/// The quad's flags and its material's.
u16 GetStaticQuadFlags(u32 quad);

struct StaticTriangle
{
    Vector3 mCorners[3];

    Vector3 GetNormal() const { return Normalised(Cross3(mCorners[1] - mCorners[0], mCorners[2] - mCorners[0])); }
};

/// triangle: twice the quad's number, one more for its second triangle.
StaticTriangle GetStaticTriangle(u32 triangle);

/// The nearest hit that is nearer than the one in `hit`. False when there is none. The normal of a double-sided surface
/// faces the ray's start.
bool RayTestStaticQuads(const RayQuery &query, RayHit &hit);

struct StaticQuadHit
{
    f32 mDistance;
    u32 mTriangle;
};

/// All hits within the query's length, or the nearest ones when the list is too short for them. Returns their number;
/// the nearest comes first.
u32 CollectStaticQuadHits(const RayQuery &query, Span<StaticQuadHit> hits);

// Where the data is made.

struct StaticTriangleSource : StaticTriangle
{
    NameHash mSurface = 0;
    u16 mFlags = 0; // SurfaceFlag
};

/// Joins neighbours to quads, marks outer edges and corners, and builds the tree. Triangles that are to be one surface
/// must have the same corners, to the last bit, and none in the middle of another's edge. False for more than a million
/// corners.
[[nodiscard]] bool BuildStaticWorld(StaticWorld &world, Span<const StaticTriangleSource> triangles);
void WriteStaticWorldChunk(const StaticWorld &world, Stream &file);
}
