/*
 * Holds the level's static collision world, loads and saves it, and answers ray queries against
 * it. A load parses into a local world that replaces sWorld only after all checks have passed, so
 * the queries can use corner numbers as they are. Both ray queries test quads through
 * HitStaticQuad: one keeps the nearest hit, the other gathers a sorted list. Triangles are
 * numbered 2 * quad + half throughout, so triangle / 2 leads back to the quad, its surface and its
 * flags.
 */
#include "physics/collision/static_world.h"

#include "physics/collision/mesh_io.h"
#include "physics/collision/quad_ray.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("PHEN");
// A chunk with another number is refused, not converted, so this has to change whenever the stored
// layout does.
static constexpr u32 kChunkVersion = 8;

static StaticWorld sWorld;

// Splits a vertex number of 20 bits: 16 go to mCorners, the upper four to the corner's own place
// in mHighBits, which is cleared first so that a corner can be set again. Vertex 0x12345 at corner
// 2 stores 0x2345 and puts 1 into bits 8 to 11.
void StaticQuad::SetCorner(u32 corner, u32 vertex)
{
    mCorners[corner] = u16(vertex);
    mHighBits = u16((mHighBits & ~(15u << (4 * corner))) | (vertex >> 16 & 15) << (4 * corner));
}

const StaticWorld &GetStaticWorld()
{
    return sWorld;
}

void FreeStaticCollisionQuads()
{
    sWorld = StaticWorld();
    RaiseSurfaceRevision();
}

// Corner 3 of a single triangle is skipped, because kNoCorner names no vertex.
static bool CheckCorners(const StaticWorld &world)
{
    for (const StaticQuad &quad : world.mQuads)
    {
        for (u32 corner = 0; corner < (quad.IsTriangle() ? 3u : 4u); ++corner)
        {
            if (quad.GetCorner(corner) >= world.mVertices.GetCount())
            {
                return false;
            }
        }
    }
    return true;
}

static bool ReadStaticWorld(StaticWorld &world, Stream &stream)
{
    // A quad counts for 17 bytes: 16 of its own and one for its outline, which has no separate
    // count.
    const u32 quadCount = ReadStreamCount(stream, sizeof(StaticQuad) + 1);
    const u32 vertexCount = ReadStreamCount(stream, sizeof(Vector3));
    ReadMeshArray(world.mQuads, stream, quadCount);
    ReadMeshArray(world.mOutlines, stream, quadCount);
    ReadMeshVertices(world.mVertices, stream, vertexCount);
    // The corners come last, since they can only be judged once quads and vertices have been read
    // without error.
    return ReadWorldTreeNodes(world.mTree, stream, quadCount) && !stream.HasFailed() && CheckCorners(world);
}

bool ReadStaticCollisionQuads(Stream &stream)
{
    // This also raises the surface revision. After a failed read nothing of the previous level is
    // left.
    FreeStaticCollisionQuads();
    StaticWorld world;
    if (!ReadStaticWorld(world, stream))
    {
        stream.Fail("static collision is damaged");
        return false;
    }
    sWorld = std::move(world);
    return true;
}

// Order and counts must match ReadStaticWorld. There must be as many outlines as quads, as both
// are read with the same count.
void WriteStaticCollisionQuads(const StaticWorld &world, Stream &stream)
{
    WriteStreamU32(stream, world.mQuads.GetCount());
    WriteStreamU32(stream, world.mVertices.GetCount());
    WriteMeshArray(world.mQuads, stream);
    WriteMeshArray(world.mOutlines, stream);
    WriteMeshVertices(world.mVertices, stream);
    WriteWorldTreeNodes(world.mTree, stream);
}

static bool ReadStaticWorldChunk(const ChunkHeader &header, Stream &stream)
{
    return header.mVersion == kChunkVersion && ReadStaticCollisionQuads(stream);
}

void StartStaticWorld()
{
    SetChunkReader(kChunkType, ReadStaticWorldChunk);
}

void WriteStaticWorldChunk(const StaticWorld &world, Stream &file)
{
    BeginChunk(file, kChunkType, kChunkVersion, 0);
    WriteStaticCollisionQuads(world, file);
    EndChunk(file);
}

u16 GetStaticQuadFlags(u32 quad)
{
    return sWorld.mQuads[quad].mFlags | GetSurfaceFlags(sWorld.mQuads[quad].mSurface);
}

// Triangle 6 has corners 0, 1, 2 of quad 3, triangle 7 its corners 2, 3, 0; the mask turns corner
// 4 into 0. An odd number needs a quad with a fourth corner.
StaticTriangle GetStaticTriangle(u32 triangle)
{
    const StaticQuad &quad = sWorld.mQuads[triangle / 2];
    const u32 first = triangle & 1 ? 2 : 0;
    return {{sWorld.mVertices[quad.GetCorner(first)],
             sWorld.mVertices[quad.GetCorner(first + 1)],
             sWorld.mVertices[quad.GetCorner((first + 2) & 3)]}};
}

static bool HitStaticQuad(const RayQuery &query, const QuadRay &ray, u32 index, f32 limit, QuadRayHit &hit)
{
    const StaticQuad &quad = sWorld.mQuads[index];
    const Vector4 *vertices = sWorld.mVertices.GetData();
    const u32 first = quad.GetCorner(0);
    const u32 last = quad.GetCorner(3);
    // A single triangle passes its first corner again as the fourth, which leaves its second half
    // without area. The flags are only looked up once the ray has met the quad.
    return HitQuad(ray,
                   vertices[first],
                   vertices[quad.GetCorner(1)],
                   vertices[quad.GetCorner(2)],
                   vertices[last == StaticQuad::kNoCorner ? first : last],
                   limit,
                   hit) &&
           hit.Filter(query, GetStaticQuadFlags(index));
}

bool RayTestStaticQuads(const RayQuery &query, RayHit &hit)
{
    const auto test = [&query](const QuadRay &ray, u32 index, f32 limit, QuadRayHit &quadHit)
    { return HitStaticQuad(query, ray, index, limit, quadHit); };
    const u32 triangle = FindNearestTriangle(sWorld.mTree, query.mStart, query.mDirection, hit.mDistance, test);
    if (triangle == RayHit::kNoTriangle)
    {
        return false;
    }
    hit.mHitWorld = true;
    hit.mTriangle = triangle;
    hit.mPlacedMesh = RayHit::kNoPlacedMesh;
    hit.mSurface = sWorld.mQuads[triangle / 2].mSurface;
    hit.mSurfaceFlags = GetStaticQuadFlags(triangle / 2);
    hit.mNormal = GetStaticTriangle(triangle).GetNormal();
    // A normal that points along the ray means that the ray came from behind.
    if (hit.mSurfaceFlags & SurfaceDoubleSided && Dot3(hit.mNormal, query.mDirection) > 0)
    {
        hit.mNormal = -hit.mNormal;
    }
    return true;
}

// Keeps the list sorted and lets the farthest hit drop out when it is full. With room for three
// and 2, 5, 9 in it, a hit at 4 overwrites the 9, moves the 5 up and leaves 2, 4, 5.
static u32 InsertHit(Span<StaticQuadHit> hits, u32 count, const StaticQuadHit &hit)
{
    // The test for 0 comes first, so that a list without room never reads the entry before its
    // start.
    if (count == hits.mCount && (count == 0 || hit.mDistance >= hits[count - 1].mDistance))
    {
        return count;
    }
    u32 place = count < hits.mCount ? count++ : count - 1;
    for (; place > 0 && hits[place - 1].mDistance >= hit.mDistance; --place)
    {
        hits[place] = hits[place - 1];
    }
    hits[place] = hit;
    return count;
}

u32 CollectStaticQuadHits(const RayQuery &query, Span<StaticQuadHit> hits)
{
    const QuadRay ray = MakeQuadRay(query.mStart, query.mDirection);
    u32 count = 0;
    const auto test = [&](u32 index)
    {
        QuadRayHit quadHit;
        // The limit stays the query's full length even when the list is full; InsertHit sorts out
        // what is too far.
        if (!HitStaticQuad(query, ray, index, query.mLength, quadHit))
        {
            return;
        }
        // A ray through the edge between the two triangles hits both from one side, and counts once. One that passes
        // through a bent quad twice does so from both sides.
        const bool isOne = quadHit.mTriangles == 3 && quadHit.mIsFront[0] == quadHit.mIsFront[1];
        for (u32 i = 0; i < (isOne ? 1 : 2); ++i)
        {
            if (quadHit.mTriangles >> i & 1)
            {
                count = InsertHit(hits, count, {quadHit.mDistances[i], 2 * index + i});
            }
        }
    };
    RayWalkWorldTree(sWorld.mTree, RaySetup4(query.mStart, query.mDirection), query.mLength, test);
    return count;
}
}
