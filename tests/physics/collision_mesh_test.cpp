/*
 * Checks ray tests on single and placed collision meshes by putting the same rays to a static
 * world of the same triangles. A random soup goes into both through MakeMesh and LoadWorld,
 * MakeQuery aims at it and ExpectSameHit compares the answers. RayTestStaticQuads is not handed a
 * world but uses the one last loaded, so LoadWorld must run before the rays. The other tests
 * round-trip half-precision numbers and compare a ray's stretches inside cylinders with points
 * sampled along it.
 */
#include "core/maths/quaternion.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "physics/collision/collision_mesh.h"
#include "physics/collision/instance_meshes.h"
#include "physics/collision/navigation_rays.h"
#include "physics/collision/static_world.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace Kovra
{
using Triangles = std::vector<StaticTriangleSource>;

// Corners lie 1 from a place that is itself 3 from the origin, so the whole soup stays between 2
// and 4 from the origin. Winding is left to chance.
static Triangles MakeSoup(RandomState &random, u32 count)
{
    Triangles triangles(count);
    for (StaticTriangleSource &triangle : triangles)
    {
        const Vector3 place = RandomUnitVector(random) * 3;
        for (Vector3 &corner : triangle.mCorners)
        {
            corner = place + RandomUnitVector(random);
        }
        triangle.mSurface = 40 + u32(RandomIntInRange(random, 0, 3));
        triangle.mFlags = triangle.mSurface == 40 ? 8 : 0; // these don't count
    }
    return triangles;
}

// The world passes through its stream form, so the reader is tested along with the builder. A
// failed ASSERT_TRUE leaves only this function; the calling test goes on.
static void LoadWorld(const Triangles &triangles)
{
    StaticWorld world;
    ASSERT_TRUE(BuildStaticWorld(world, triangles));
    MemoryStream stream;
    WriteStaticCollisionQuads(world, stream);
    MemoryStream input(stream.GetData());
    ASSERT_TRUE(ReadStaticCollisionQuads(input));
}

// Starts 8 from the centre, outside a soup that reaches 4, and aims at a point 3 from it. The
// direction has length 1, so distances are in world units.
static RayQuery MakeQuery(RandomState &random, const Vector3 &centre)
{
    RayQuery query;
    query.mStart = centre + RandomUnitVector(random) * 8;
    query.mDirection = Normalised(centre + RandomUnitVector(random) * 3 - query.mStart);
    query.mHitsBackFaces = true;
    return query;
}

static void ExpectSameHit(const RayHit &a, const RayHit &b, f32 tolerance)
{
    // A distance of 1e30 or more means a miss, and two misses must hold exactly the same number.
    EXPECT_NEAR(a.mDistance, b.mDistance, a.mDistance < 1e30f ? tolerance : 0);
    EXPECT_EQ(a.mSurface, b.mSurface);
    EXPECT_EQ(a.mSurfaceFlags, b.mSurfaceFlags);
    EXPECT_NEAR(Length3(a.mNormal - b.mNormal), 0, tolerance);
}

// Gives each triangle three vertices of its own and keeps quads, flags and surfaces in step, so
// that one index serves all three. Corners are 16-bit, which limits the count to 21845 triangles,
// or 65535 vertices.
static CollisionMesh MakeMesh(const Triangles &triangles)
{
    CollisionMesh mesh;
    const u32 count = u32(triangles.size());
    EXPECT_TRUE(mesh.mQuads.ReserveArray(count) && mesh.mVertices.ReserveArray(3 * count) &&
                mesh.mFlags.ReserveArray(count) && mesh.mSurfaces.ReserveArray(count));
    for (const StaticTriangleSource &triangle : triangles)
    {
        const u16 first = u16(mesh.mVertices.GetCount());
        mesh.mQuads.AppendToArray({{first, u16(first + 1), u16(first + 2), CollisionMesh::Quad::kNoCorner}});
        mesh.mFlags.AppendToArray(triangle.mFlags);
        mesh.mSurfaces.AppendToArray(triangle.mSurface);
        for (const Vector3 &corner : triangle.mCorners)
        {
            mesh.mVertices.AppendToArray({corner.x, corner.y, corner.z, 0});
        }
    }
    EXPECT_TRUE(BuildCollisionMeshTree(mesh));
    return mesh;
}

TEST(CollisionMesh, HitsWhatTheSameWorldHits)
{
    RandomState random;
    const Triangles triangles = MakeSoup(random, 200);
    LoadWorld(triangles);
    MemoryStream stream;
    WriteCollisionMesh(MakeMesh(triangles), stream);

    // Also in the oldest form, whose tree is built when it is read.
    std::vector<u8> old(stream.GetData().begin(), stream.GetData().end());
    old[0] = 10;
    for (const bool isOld : {false, true})
    {
        MemoryStream input(old.data(), u32(old.size()));
        MemoryStream newest(stream.GetData());
        CollisionMesh mesh;
        ReadCollisionMesh(mesh, isOld ? input : newest);
        ASSERT_EQ(mesh.mQuads.GetCount(), 200u);
        for (u32 i = 0; i < 2000; ++i)
        {
            const RayQuery query = MakeQuery(random, {});
            RayHit hit, expected;
            EXPECT_EQ(RayTestCollisionMesh(mesh, query, hit), RayTestStaticQuads(query, expected));
            ExpectSameHit(hit, expected, 1e-4f);
        }
    }

    CollisionMesh mesh;
    old[0] = 9;
    MemoryStream unknown(old.data(), u32(old.size()));
    // An unknown version is no error: the reader stops after its 4 bytes and leaves the stream
    // unfailed.
    ReadCollisionMesh(mesh, unknown);
    EXPECT_FALSE(unknown.HasFailed());
    EXPECT_EQ(unknown.GetPosition(), 4u);
    old[0] = 13;
    // Each length is short of the whole, from 0 in steps of 31. A failed read must leave neither
    // quads nor nodes behind.
    for (u32 size = 0; size < old.size(); size += 31)
    {
        MemoryStream cut(old.data(), size);
        ReadCollisionMesh(mesh, cut);
        EXPECT_TRUE(cut.HasFailed());
        EXPECT_TRUE(mesh.mQuads.IsEmpty() && mesh.mTree.mNodeCount == 0);
    }
}

// Turned, stretched and mirrored copies of one mesh, beside a world of their triangles.
TEST(CollisionMesh, PlacedCopiesHitWhatTheirTrianglesHit)
{
    RandomState random;
    Triangles triangles = MakeSoup(random, 100);
    CollisionMesh source = MakeMesh(triangles);
    InstanceMeshCollision meshes[1];
    InstanceMeshCollision &mesh = meshes[0];
    ASSERT_TRUE(mesh.mQuads.ReserveArray(100));
    for (u32 i = 0; i < 100; ++i)
    {
        // Copied from the finished mesh and not from the soup, because the tree and flags moved
        // below go by the places of its quads.
        const u16(&corners)[4] = source.mQuads[i].mCorners;
        mesh.mQuads.AppendToArray({{corners[0], corners[1], corners[2], corners[3]}, source.mSurfaces[i]});
    }
    mesh.mFlags = std::move(source.mFlags);
    mesh.mVertices = std::move(source.mVertices);
    mesh.mTree = std::move(source.mTree);
    MemoryStream stream;
    WriteMeshCollision(mesh, stream);
    MemoryStream input(stream.GetData());
    ASSERT_TRUE(ReadMeshCollision(mesh, input));

    MeshInstance instances[6] = {};
    Bounds boxes[6];
    Triangles placed;
    for (u32 i = 0; i < 6; ++i)
    {
        MeshInstance &instance = instances[i];
        instance.mPosition = {f32(i) * 4, 0, 0};
        const Matrix3 turn = MatrixFromQuaternion(QuaternionFromAxisAngle(RandomUnitVector(random), f32(i)));
        // For odd copies the three factors multiply to -0.625, which mirrors the mesh; for even
        // ones to 0.625.
        const f32 scale[3] = {i & 1 ? -1.0f : 1.0f, 0.5f, 1.25f};
        for (u32 k = 0; k < 9; ++k)
        {
            instance.mRows[k / 3][k % 3] = FloatToHalf(turn.m[k / 3][k % 3] * scale[k % 3]);
        }
        for (StaticTriangleSource triangle : triangles)
        {
            for (Vector3 &corner : triangle.mCorners)
            {
                // Takes the matrix back from the stored halves instead of using turn, or their
                // rounding would show up as a difference between the two sides.
                corner = instance.mPosition + ToWorld(instance.GetMatrix(), corner);
                boxes[i].IncludePoint(corner);
            }
            if (i & 1) // seen in a mirror, the corners run the other way
            {
                // Half of the rays below ignore back faces, so the winding decides whether they
                // hit.
                std::swap(triangle.mCorners[1], triangle.mCorners[2]);
            }
            placed.push_back(triangle);
        }
    }
    WorldTree tree;
    ASSERT_TRUE(BuildWorldTree(tree, boxes));
    LoadWorld(placed);
    // The tree is passed by its address and dies with this test, so the empty set at the end has
    // to take it away again.
    SetPlacedMeshes({&tree, instances, meshes});
    u32 hits = 0;
    for (u32 i = 0; i < 5000; ++i)
    {
        RayQuery query = MakeQuery(random, {RandomFloatInRange(random, 0, 20), 0, 0});
        query.mHitsBackFaces = i % 2;
        RayHit hit, expected;
        const bool isHit = RayTestInstanceMeshes(query, hit);
        EXPECT_TRUE(!isHit || hit.mPlacedMesh < 6);
        EXPECT_EQ(isHit, RayTestStaticQuads(query, expected));
        EXPECT_EQ(expected.mPlacedMesh, RayHit::kNoPlacedMesh);
        ExpectSameHit(hit, expected, 1e-3f);
        hits += isHit;
    }
    // Without this the test would also pass if both sides missed with every ray.
    EXPECT_GT(hits, 1000u);
    SetPlacedMeshes({});
    RayHit hit;
    EXPECT_FALSE(RayTestInstanceMeshes({}, hit));
}

TEST(CollisionMesh, HalvesKeepTheirNumbers)
{
    // The counter has 32 bits because a 16-bit one never reaches 0x10000. NaN has many bit
    // patterns, so those halves needn't come back unchanged.
    for (u32 half = 0; half < 0x10000; ++half)
    {
        const f32 value = HalfToFloat(Half(half));
        EXPECT_TRUE(std::isnan(value) || FloatToHalf(value) == half) << half;
    }
    // Rounding is to the nearest, and from midway to the even pattern: 1 + 2^-11 lies between
    // 0x3c00 and 0x3c01 and goes down, 1 + 1.5 * 2^-10 between 0x3c01 and 0x3c02 and goes up.
    // 65520 is midway from the largest half, 65504, to 65536 and becomes infinity.
    const std::pair<f32, u32> kRounded[] = {{1 + 0x1p-11f, 0x3c00},
                                            {1 + 0x1.8p-10f, 0x3c02},
                                            {65519, 0x7bff},
                                            {65520, 0x7c00},
                                            {0x1p-25f, 0},
                                            {0x1.8p-25f, 1},
                                            {-0x1p-14f, 0x8400}};
    for (const auto &[value, half] : kRounded)
    {
        EXPECT_EQ(FloatToHalf(value), half) << value;
    }
    EXPECT_TRUE(std::isnan(HalfToFloat(FloatToHalf(NAN))));
}

TEST(NavigationRays, EnterAndLeaveCylinders)
{
    RandomState random;
    std::vector<NodeCylinder> nodes(200);
    std::vector<Bounds> boxes(200);
    for (NodeCylinder &node : nodes)
    {
        const Vector3 place{
            RandomFloatInRange(random, 0, 30), RandomFloatInRange(random, 0, 3), RandomFloatInRange(random, 0, 30)};
        node = MakeNodeCylinder(
            place, Normalised(kWorldUp + RandomUnitVector(random) * 0.3f), RandomFloatInRange(random, 0.5f, 2));
    }
    std::transform(nodes.begin(), nodes.end(), boxes.begin(), GetCylinderBounds);
    WorldTree tree;
    std::vector<u32> places(200);
    ASSERT_TRUE(BuildNavigationTree(tree, {boxes.data(), 200}, places.data()));
    std::vector<NodeCylinder> sorted(200);
    for (u32 i = 0; i < 200; ++i)
    {
        // Here places tells where each node went, the reverse of the order from BuildWorldTree,
        // which tells what came to each place.
        sorted[places[i]] = nodes[i];
    }

    const auto isInside = [](const NodeCylinder &node, const Vector3 &point)
    {
        const f32 height = Dot3(point - node.mBase, node.mAxis);
        const Vector3 aside = point - node.mBase - height * node.mAxis;
        return height >= 0 && height <= node.mLength && Length3(aside) <= node.mRadius;
    };
    for (u32 i = 0; i < 500; ++i)
    {
        const Vector3 origin{RandomFloatInRange(random, 0, 30), 1, RandomFloatInRange(random, 0, 30)};
        // Every tenth ray runs parallel to a cylinder's axis, where it can't cross the curved side
        // and only the ends bound it.
        const Vector3 direction = i % 10 ? RandomUnitVector(random) : nodes[i % 200].mAxis;
        CylinderHit hits[128];
        const u32 count = RayTestNavigationNodes(tree,
                                                 origin,
                                                 direction,
                                                 10,
                                                 hits,
                                                 [&](u32 node, NodeCylinder &cylinder)
                                                 {
                                                     cylinder = sorted[node];
                                                     return true;
                                                 });
        // At each sampled point, as many hit stretches must cover t as there are cylinders around
        // the point. This catches missing and doubled hits as well as wrong ends.
        for (f32 t = 0.01f; t < 10; t += 0.37f)
        {
            const Vector3 point = origin + direction * t;
            const auto inside = std::count_if(
                nodes.begin(), nodes.end(), [&](const NodeCylinder &node) { return isInside(node, point); });
            EXPECT_EQ(inside,
                      std::count_if(hits,
                                    hits + count,
                                    [t](const CylinderHit &hit) { return hit.mEnter <= t && t <= hit.mExit; }));
        }
    }

    const NodeCylinder upright = MakeNodeCylinder({}, kWorldUp, 1); // from 1 below to 1 above
    CylinderHit hit;
    // Distances count in lengths of the direction: the radius of 1 is reached after 0.5 of a
    // direction 2 long. The start is inside, so the stretch begins at 0 and not behind it.
    EXPECT_TRUE(RayTestCylinder({0, 0, 0}, {0, 0, 2}, upright, hit));
    EXPECT_EQ(hit.mEnter, 0);
    EXPECT_EQ(hit.mExit, 0.5f);
    EXPECT_FALSE(RayTestCylinder({0, 0, 5}, {0, 0, 2}, upright, hit)); // behind the start
    EXPECT_FALSE(RayTestCylinder({0, 0, 1.1f}, kWorldDown, upright, hit));
}
}
