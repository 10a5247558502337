/*
 * Tests the static collision world from building and loading through to ray queries, on shapes
 * made here: a bumpy closed cave, a step and a stack of sheets. Load sends the triangles through a
 * chunk file into the one shared world, which the queries then use, so each test loads its own
 * shape first. HitByLoop gives reference distances by another method in double precision. Further
 * tests cover outer edges, the choice of surfaces, hits collected in order, damaged data and rays
 * with broken numbers.
 */
#include "physics/collision/quad_ray.h"
#include "physics/collision/static_world.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <vector>

namespace Kovra
{
using Triangles = std::vector<StaticTriangleSource>;

// Empties the shared world before reading, so that quads left by an earlier test can't pass for
// the new ones. The last check compares what was read with what was built.
static void Load(const Triangles &triangles)
{
    StaticWorld world;
    ASSERT_TRUE(BuildStaticWorld(world, triangles));
    ChunkFileWriter file;
    WriteStaticWorldChunk(world, file);
    MemoryStream input(file.Finish());
    StartStaticWorld();
    FreeStaticCollisionQuads();
    ASSERT_TRUE(ReadChunks(input, "test"));
    ASSERT_EQ(GetStaticWorld().mQuads.GetCount(), world.mQuads.GetCount());
}

// A cave seen from within: a cube of 2 * cells * cells * 6 triangles whose corners are pushed in and out.
static Triangles MakeCave(u32 cells, const Vector3 &centre, f32 size)
{
    // The random state comes from the corner's own coordinates, so all triangles that share a
    // corner move it by the same amount, to between 0.9 and 1 times size, and no gap opens between
    // them.
    const auto corner = [&](const Vector3 &onCube)
    {
        RandomState random{u32(onCube.x * 131) + 7, u32(i32(onCube.y * 257 + onCube.z * 521)) | 1};
        StepRandom(random);
        StepRandom(random);
        return centre + Normalised(onCube) * (size * RandomFloatInRange(random, 0.9f, 1));
    };
    Triangles triangles;
    for (u32 face = 0; face < 6; ++face)
    {
        const u32 axis = face / 2;
        for (u32 i = 0; i < cells * cells; ++i)
        {
            Vector3 corners[4];
            for (u32 c = 0; c < 4; ++c)
            {
                // All whole numbers, so that neighbours get the same ones.
                Vector3 onCube;
                onCube[axis] = face & 1 ? f32(cells) : -f32(cells);
                // Steps by 2 from -cells to cells: with 5 cells the values are -5, -3, -1, 1, 3
                // and 5. The four values of c go round the cell.
                onCube[(axis + 1) % 3] = f32(2 * (i % cells + (c == 1 || c == 2))) - f32(cells);
                onCube[(axis + 2) % 3] = f32(2 * (i / cells + (c >= 2))) - f32(cells);
                corners[c] = corner(onCube);
            }
            if (face & 1) // inwards
            {
                std::swap(corners[1], corners[3]);
            }
            triangles.push_back({{{corners[0], corners[1], corners[2]}}, face, 0});
            triangles.push_back({{{corners[2], corners[3], corners[0]}}, face, 0});
        }
    }
    return triangles;
}

static f64 Dot(const f64 (&a)[3], const f64 (&b)[3])
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

// The result must not be one of the inputs, as they are still read while it is written.
static void Cross(const f64 (&a)[3], const f64 (&b)[3], f64 (&out)[3])
{
    for (u32 i = 0; i < 3; ++i)
    {
        out[i] = a[(i + 1) % 3] * b[(i + 2) % 3] - a[(i + 2) % 3] * b[(i + 1) % 3];
    }
}

// Calculates the hit differently and in double precision. Front sides only.
static f64 HitByLoop(const Triangles &triangles, const Vector3 &origin, const Vector3 &direction)
{
    f64 best = 1e30;
    const f64 d[3] = {direction.x, direction.y, direction.z};
    for (const StaticTriangleSource &triangle : triangles)
    {
        f64 e1[3], e2[3], s[3], h[3], q[3];
        for (u32 i = 0; i < 3; ++i)
        {
            e1[i] = f64(triangle.mCorners[1][i]) - triangle.mCorners[0][i];
            e2[i] = f64(triangle.mCorners[2][i]) - triangle.mCorners[0][i];
            s[i] = f64(origin[i]) - triangle.mCorners[0][i];
        }
        Cross(d, e2, h);
        const f64 determinant = Dot(e1, h);
        const f64 u = Dot(s, h) / determinant;
        Cross(s, e1, q);
        const f64 v = Dot(d, q) / determinant;
        const f64 t = Dot(e2, q) / determinant;
        // A determinant of 0 means a ray parallel to the triangle; the divisions above then gave
        // infinity or NaN, but this first condition already rejects it. A negative one is a back
        // side.
        if (determinant > 0 && u >= 0 && v >= 0 && u + v <= 1 && t >= 0 && t < best)
        {
            best = t;
        }
    }
    return best;
}

TEST(CollisionWorld, RaysAgreeWithALoopOverAllTriangles)
{
    // A bumpy cave with pieces that float in it, a thousand metres from the origin.
    RandomState random;
    const Vector3 centre{1000, -30, 700};
    Triangles triangles = MakeCave(5, centre, 50);
    for (u32 i = 0; i < 300; ++i)
    {
        const Vector3 place = centre + RandomUnitVector(random) * RandomFloatInRange(random, 0, 30);
        StaticTriangleSource triangle;
        for (Vector3 &corner : triangle.mCorners)
        {
            corner = place + RandomUnitVector(random) * RandomFloatInRange(random, 0.1f, 5);
        }
        triangles.push_back(triangle);
    }
    Load(triangles);

    u32 hits = 0;
    for (u32 i = 0; i < 100000; ++i)
    {
        RayQuery query;
        // The cave's corners lie 45 to 50 from the centre, so some rays start outside. Its walls
        // face inwards and don't stop those from behind, which gives the test real misses too.
        query.mStart = centre + RandomUnitVector(random) * RandomFloatInRange(random, 0, 70);
        query.mDirection = RandomUnitVector(random);
        const f64 expected = HitByLoop(triangles, query.mStart, query.mDirection);
        RayHit hit;
        ASSERT_EQ(RayTestStaticQuads(query, hit), expected < 1e30) << i;
        // For a miss both sides hold about 1e30, but f32 and f64 round that number differently, by
        // less than 1e23; hence the huge tolerance.
        ASSERT_NEAR(hit.mDistance, expected, expected < 1e30 ? 1e-2 : 1e25) << i;
        hits += hit.mHitWorld;
        if (hit.mHitWorld)
        {
            const StaticTriangle triangle = GetStaticTriangle(hit.mTriangle);
            const Vector3 point = query.mStart + query.mDirection * hit.mDistance;
            ASSERT_NEAR(Dot3(point - triangle.mCorners[0], hit.mNormal), 0, 1e-2f);
            // The normal has to face against the ray.
            ASSERT_LE(Dot3(query.mDirection, hit.mNormal), 0);
        }
    }
    EXPECT_GT(hits, 50000u);
}

// From inside a closed surface every ray must hit something, above all those aimed at edges and corners.
TEST(CollisionWorld, NoRaySlipsThroughASharedEdge)
{
    RandomState random;
    for (const Vector3 &centre : {Vector3{}, Vector3{3000, 100, -4000}})
    {
        const Triangles triangles = MakeCave(6, centre, 20);
        Load(triangles);
        for (u32 i = 0; i < 300000; ++i)
        {
            const Vector3(&corners)[3] = triangles[i % triangles.size()].mCorners;
            const u32 edge = i % 3;
            // Every seventh ray aims exactly at a corner, the others at a point somewhere along
            // the edge.
            const f32 along = i % 7 ? RandomUnitFloat(random) : 0;
            RayQuery query;
            query.mHitsBackFaces = true;
            query.mStart = centre + RandomUnitVector(random) * RandomFloatInRange(random, 0, 8);
            query.mDirection = LerpVector3(corners[edge], corners[(edge + 1) % 3], along) - query.mStart;
            if (i % 5 == 0) // straight along an axis onto the target
            {
                const Vector3 target = query.mStart + query.mDirection;
                const Vector3 offset = target - centre;
                // Takes the axis on which the target is farthest from the centre and starts level
                // with the centre on it. An offset of (3, -15, 6) gives a start at (3, 0, 6) and
                // the direction (0, -15, 0), with two parts exactly 0.
                u32 axis = std::fabs(offset.x) > std::fabs(offset.y) ? 0 : 1;
                axis = std::fabs(offset.z) > std::fabs(offset[axis]) ? 2 : axis;
                query.mStart = target;
                query.mStart[axis] = centre[axis];
                query.mDirection = {};
                query.mDirection[axis] = offset[axis];
            }
            RayHit hit;
            ASSERT_TRUE(RayTestStaticQuads(query, hit)) << i;
        }
    }
}

// A step: a floor, a riser that faces -z, and a higher floor. Flat pieces of one surface between them.
static Triangles MakeStep()
{
    const Vector3 rows[4][2] = {
        {{0, 0, 0}, {4, 0, 0}}, {{0, 0, 2}, {4, 0, 2}}, {{0, -1, 2}, {4, -1, 2}}, {{0, -1, 5}, {4, -1, 5}}};
    Triangles triangles;
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector3 middles[2] = {LerpVector3(rows[i][0], rows[i][1], 0.5f),
                                    LerpVector3(rows[i + 1][0], rows[i + 1][1], 0.5f)};
        for (u32 half = 0; half < 2; ++half)
        {
            const Vector3 a = half ? middles[0] : rows[i][0], b = half ? rows[i][1] : middles[0];
            const Vector3 c = half ? rows[i + 1][1] : middles[1], d = half ? middles[1] : rows[i + 1][0];
            triangles.push_back({{{a, b, c}}, 100 + i, u16(i << 4)});
            triangles.push_back({{{c, d, a}}, 100 + i, u16(i << 4)});
        }
    }
    return triangles;
}

TEST(CollisionWorld, OnlyRimsAndNosesAreOuterEdges)
{
    Load(MakeStep());
    const StaticWorld &world = GetStaticWorld();
    ASSERT_EQ(world.mQuads.GetCount(), 6u); // halves joined
    for (u32 i = 0; i < 6; ++i)
    {
        const StaticQuad &quad = world.mQuads[i];
        ASSERT_FALSE(quad.IsTriangle());
        for (u32 corner = 0; corner < 4; ++corner)
        {
            const Vector3 a = world.mVertices[quad.GetCorner(corner)];
            const Vector3 b = world.mVertices[quad.GetCorner((corner + 1) & 3)];
            const bool atSide = a.x == b.x && a.x != 2;
            const bool atNose = a.y == -1 && b.y == -1 && a.z == 2 && b.z == 2;
            const bool atEnd = a.z == b.z && (a.z == 0 || a.z == 5);
            // The low four bits of an outline mark outer edges, each running from its corner to
            // the next; the high four mark corners that lie on such an edge. The seam at x = 2 and
            // the hollow edge at the riser's foot don't count, so the one corner where just these
            // meet stays unmarked.
            EXPECT_EQ(world.mOutlines[i] >> corner & 1, atSide || atNose || atEnd);
            EXPECT_EQ(world.mOutlines[i] >> (4 + corner) & 1, !(a.x == 2 && a.y == 0 && a.z == 2)); // the inner corner
        }
    }
}

TEST(CollisionWorld, QueriesChooseSurfaces)
{
    Load(MakeStep());
    RayQuery query;
    query.mStart = {1, -5, 1};
    query.mDirection = kWorldDown;
    // Holds the query by reference, so changes made between calls take effect. A miss gives -1.
    const auto test = [&query]
    {
        RayHit hit(query.mLength);
        return RayTestStaticQuads(query, hit) ? hit.mDistance : -1;
    };
    EXPECT_EQ(test(), 5);
    query.mLength = 4.9f;
    EXPECT_EQ(test(), -1);
    query.mLength = 100;

    query.mStart.z = 3;
    RayHit hit;
    ASSERT_TRUE(RayTestStaticQuads(query, hit));
    EXPECT_EQ(hit.mSurface, 102u);
    EXPECT_EQ(hit.mSurfaceFlags, 0x20);
    EXPECT_EQ(hit.mNormal, kWorldUp);
    // Nothing else lies below this point, so shutting out the upper floor's flag leaves a miss.
    // The include mask below does the same, since 0x10 shares no bit with 0x20.
    query.mExcludeMask = 0x20;
    EXPECT_EQ(test(), -1);
    query.mExcludeMask = 0;
    query.mIncludeMask = 0x10;
    EXPECT_EQ(test(), -1);
    query.mIncludeMask = RayQuery::kAnySurface;

    // From below only with back faces, or when the material is double-sided. Then the normal faces the ray.
    query.mStart.y = 5;
    query.mDirection = kWorldUp;
    EXPECT_EQ(test(), -1);
    query.mHitsBackFaces = true;
    EXPECT_EQ(test(), 6);
    query.mHitsBackFaces = false;
    SetSurfaceFlagsLookup([](NameHash surface) { return u16(surface == 102 ? SurfaceDoubleSided : 0); });
    // The old hit still holds a distance of 4, less than the 6 expected here, so the test starts
    // with a fresh one.
    hit = RayHit();
    EXPECT_TRUE(RayTestStaticQuads(query, hit));
    EXPECT_EQ(hit.mNormal, kWorldDown);
    // The lookup outlives this test and would change the answers of later ones.
    SetSurfaceFlagsLookup(nullptr);
}

TEST(CollisionWorld, CollectsTheNearestHitsInOrder)
{
    Triangles triangles;
    for (const f32 z : {7.0f, 3.0f, 9.0f, 1.0f, 5.0f, 8.0f})
    {
        // Both triangles of a sheet share the diagonal that the ray passes through, yet each sheet
        // may count only once: 6 hits, not 12.
        triangles.push_back({{{{-1, -1, z}, {1, 1, z}, {1, -1, z}}}, 0, 0});
        triangles.push_back({{{{1, 1, z}, {-1, -1, z}, {-1, 1, z}}}, 0, 0});
    }
    Load(triangles);
    RayQuery query; // through all the diagonals
    StaticQuadHit hits[10];
    ASSERT_EQ(CollectStaticQuadHits(query, hits), 6u);
    EXPECT_EQ(hits[5].mDistance, 9);
    // With too little room the nearest must stay, though the sheets were added out of order: 1, 3,
    // 5 and 7 remain, 8 and 9 drop out.
    ASSERT_EQ(CollectStaticQuadHits(query, {hits, 4}), 4u);
    for (u32 i = 0; i < 4; ++i)
    {
        EXPECT_EQ(hits[i].mDistance, f32(2 * i + 1));
    }
    query.mLength = 4;
    EXPECT_EQ(CollectStaticQuadHits(query, hits), 2u);
    EXPECT_EQ(CollectStaticQuadHits(query, {}), 0u);
}

// Cut or changed data is refused, or leaves a world that can be asked.
TEST(CollisionWorld, DamagedDataDoesNoHarm)
{
    const Triangles triangles = MakeCave(3, {}, 10);
    StaticWorld world;
    ASSERT_TRUE(BuildStaticWorld(world, triangles));
    MemoryStream stream;
    WriteStaticCollisionQuads(world, stream);
    std::vector<u8> data(stream.GetData().begin(), stream.GetData().end());
    for (u32 size = 0; size < data.size(); size += 13)
    {
        // A read that fails has to leave the shared world empty, not partly filled.
        MemoryStream cut(data.data(), size);
        EXPECT_FALSE(ReadStaticCollisionQuads(cut));
        EXPECT_TRUE(GetStaticWorld().mQuads.IsEmpty());
    }
    RandomState random;
    for (u32 i = 0; i < 3000; ++i)
    {
        std::vector<u8> damaged = data;
        for (u32 change = 0; change < 3; ++change)
        {
            damaged[u32(RandomIntInRange(random, 0, i32(data.size()) - 1))] = u8(StepRandom(random) >> 8);
        }
        MemoryStream input(damaged.data(), u32(damaged.size()));
        // The result is ignored on purpose: changed bytes may still form a valid world. The rays
        // have no expected answer either; they only have to come to an end without a crash.
        ReadStaticCollisionQuads(input);
        for (u32 ray = 0; ray < 10; ++ray)
        {
            RayQuery query;
            query.mDirection = RandomUnitVector(random);
            RayHit hit;
            RayTestStaticQuads(query, hit);
        }
    }
    FreeStaticCollisionQuads();
    RayHit hit;
    EXPECT_FALSE(RayTestStaticQuads({}, hit));
}

TEST(CollisionWorld, RaysOfBrokenNumbersHitNothing)
{
    Load(MakeCave(3, {}, 10));
    for (const f32 broken : {NAN, INFINITY, -INFINITY})
    {
        // Breaks one number at a time: the start's x, y and z for i from 0 to 2, then the
        // direction's.
        for (u32 i = 0; i < 6; ++i)
        {
            RayQuery query;
            (i < 3 ? query.mStart : query.mDirection)[i % 3] = broken;
            u32 visited = 0;
            const TreeRay ray = RaySetup4(query.mStart, query.mDirection);
            RayWalkWorldTree(GetStaticWorld().mTree, ray, query.mLength, [&visited](u32) { ++visited; });
            // The tree walk itself must turn such rays away, before any quad is tested.
            EXPECT_EQ(visited, 0u);
        }
    }
    RayQuery still;
    // A ray without a direction goes nowhere, so it must miss even inside a closed cave.
    still.mDirection = {};
    RayHit hit;
    EXPECT_FALSE(RayTestStaticQuads(still, hit));
}
}
