#pragma once

// The level's floors and walls as everything that touches them sees them: triangles in pairs (quads), in a tree of
// boxes.
//
// StartStaticWorld registers the reader of the level's "PHEN" chunk, which fills the world on the loader thread.
// FreeStaticCollisionQuads empties it when the level is unloaded. Queries only read, and may run on any thread except
// during either.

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
    /// For each quad: bits 0 to 3 mark its outer edges (0-1, 1-2, 2-3 or 2-0, 3-0), bits 4 to 7 its outer corners. At
    /// all others the surface continues, and objects that slide over it must not catch.
    DynamicArray<u8> mOutlines;
    DynamicArray<Vector4> mVertices;
    WorldTree mTree;
};

void StartStaticWorld();

/// Returns the level's static world. Empty without a level.
const StaticWorld &GetStaticWorld();

/// Returns false, and leaves the world empty, for invalid data.
bool ReadStaticCollisionQuads(Stream &stream);
void WriteStaticCollisionQuads(const StaticWorld &world, Stream &stream);
void FreeStaticCollisionQuads();

/// Returns the flags of the quad and its material.
u16 GetStaticQuadFlags(u32 quad);

struct StaticTriangle
{
    Vector3 mCorners[3];

    Vector3 GetNormal() const { return Normalised(Cross3(mCorners[1] - mCorners[0], mCorners[2] - mCorners[0])); }
};

/// triangle: twice the quad's index, plus one for its second triangle.
StaticTriangle GetStaticTriangle(u32 triangle);

/// Finds the nearest hit that is nearer than the one in `hit`. Returns false if there is none. The normal of a
/// double-sided surface faces the ray's start.
bool RayTestStaticQuads(const RayQuery &query, RayHit &hit);

struct StaticQuadHit
{
    f32 mDistance;
    u32 mTriangle;
};

/// Collects all hits within the query's length, or the nearest ones if the list is too short for them. Returns their
/// number; the nearest comes first.
u32 CollectStaticQuadHits(const RayQuery &query, Span<StaticQuadHit> hits);

// For the data builder.

struct StaticTriangleSource : StaticTriangle
{
    NameHash mSurface = 0;
    u16 mFlags = 0; // SurfaceFlag
};

/// Joins neighbours to quads, marks outer edges and corners, and builds the tree. Triangles that form one surface must
/// have the same corners, to the last bit, and none in the middle of another's edge. Returns false for more than a
/// million corners.
[[nodiscard]] bool BuildStaticWorld(StaticWorld &world, Span<const StaticTriangleSource> triangles);
void WriteStaticWorldChunk(const StaticWorld &world, Stream &file);
}
