#include "bench.h"

#include "core/maths/random.h"
#include "core/streams/memory_stream.h"
#include "physics/collision/static_world.h"

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>

#include <cstdio>
#include <vector>

// A hilly square kilometre with boxes on it: 100,000 triangles, and as many rays of up to 300 m.

namespace Kovra
{
namespace
{
constexpr u32 kCells = 200; // along each side of the ground
constexpr f32 kCellSize = 5;
constexpr u32 kBoxes = 1666;
constexpr u32 kRays = 100000;

struct Ray
{
    Vector3 mFrom, mTo;
};

class NearestHit : public btTriangleRaycastCallback
{
public:
    explicit NearestHit(const Ray &ray)
        : btTriangleRaycastCallback({ray.mFrom.x, ray.mFrom.y, ray.mFrom.z}, {ray.mTo.x, ray.mTo.y, ray.mTo.z})
    {
    }
    btScalar reportHit(const btVector3 &, btScalar fraction, int, int) override { return fraction; }
};
}

static f32 GetHeight(u32 x, u32 z)
{
    RandomState random{x * 7919 + 1, z * 104729 + 1};
    StepRandom(random);
    return RandomFloatInRange(random, -3, 3);
}

static void AddQuad(std::vector<StaticTriangleSource> &triangles, const Vector3 (&corners)[4])
{
    triangles.push_back({{{corners[0], corners[1], corners[2]}}, 1, 0});
    triangles.push_back({{{corners[2], corners[3], corners[0]}}, 1, 0});
}

static std::vector<StaticTriangleSource> MakeTriangles(RandomState &random)
{
    std::vector<StaticTriangleSource> triangles;
    for (u32 x = 0; x < kCells; ++x)
    {
        for (u32 z = 0; z < kCells; ++z)
        {
            Vector3 corners[4];
            for (u32 i = 0; i < 4; ++i)
            {
                const u32 cornerX = x + (i == 1 || i == 2), cornerZ = z + (i >= 2);
                corners[i] = {f32(cornerX) * kCellSize, GetHeight(cornerX, cornerZ), f32(cornerZ) * kCellSize};
            }
            AddQuad(triangles, corners);
        }
    }
    constexpr u8 kFaces[6][4] = {{0, 1, 3, 2}, {4, 6, 7, 5}, {0, 4, 5, 1}, {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 5, 7, 3}};
    for (u32 box = 0; box < kBoxes; ++box)
    {
        const f32 side = kCells * kCellSize;
        const Vector3 place{RandomFloatInRange(random, 0, side), 0, RandomFloatInRange(random, 0, side)};
        const Vector3 size{
            RandomFloatInRange(random, 1, 12), -RandomFloatInRange(random, 2, 20), RandomFloatInRange(random, 1, 12)};
        for (const u8(&face)[4] : kFaces)
        {
            Vector3 corners[4];
            for (u32 i = 0; i < 4; ++i)
            {
                corners[i] =
                    place + Vector3{face[i] & 1 ? size.x : 0, face[i] & 2 ? size.y : 0, face[i] & 4 ? size.z : 0};
            }
            AddQuad(triangles, corners);
        }
    }
    return triangles;
}

void Bench_world_rays()
{
    RandomState random;
    std::vector<StaticTriangleSource> triangles = MakeTriangles(random);
    std::vector<Ray> rays(kRays);
    for (Ray &ray : rays)
    {
        const f32 side = kCells * kCellSize;
        ray.mFrom = {RandomFloatInRange(random, 0, side),
                     -RandomFloatInRange(random, 1, 15),
                     RandomFloatInRange(random, 0, side)};
        ray.mTo = ray.mFrom + RandomUnitVector(random) * 300;
    }

    StaticWorld world;
    const f64 start = GetBenchmarkTime();
    if (!BuildStaticWorld(world, {triangles.data(), u32(triangles.size())}))
    {
        return;
    }
    std::printf("%zu triangles in %u quads, built in %.0f ms\n",
                triangles.size(),
                world.mQuads.GetCount(),
                (GetBenchmarkTime() - start) * 1e3);
    MemoryStream stream;
    WriteStaticCollisionQuads(world, stream);
    MemoryStream input(stream.GetData());
    if (!ReadStaticCollisionQuads(input))
    {
        return;
    }

    std::vector<int> indices(triangles.size() * 3);
    std::vector<btScalar> vertices;
    for (u32 i = 0; i < triangles.size() * 3; ++i)
    {
        indices[i] = int(i);
        const Vector3 &corner = triangles[i / 3].mCorners[i % 3];
        vertices.insert(vertices.end(), {corner.x, corner.y, corner.z});
    }
    btTriangleIndexVertexArray mesh(
        int(triangles.size()), indices.data(), 12, int(indices.size()), vertices.data(), 12);
    btBvhTriangleMeshShape shape(&mesh, true);

    u32 ourHits = 0, theirHits = 0;
    f64 ourSum = 0, theirSum = 0;
    const f64 ours = MeasureSeconds(5,
                                    [&]
                                    {
                                        ourHits = 0;
                                        ourSum = 0;
                                        for (const Ray &ray : rays)
                                        {
                                            RayQuery query;
                                            query.mStart = ray.mFrom;
                                            query.mDirection = ray.mTo - ray.mFrom;
                                            query.mHitsBackFaces = true;
                                            RayHit hit(1);
                                            ourHits += RayTestStaticQuads(query, hit);
                                            ourSum += hit.mDistance;
                                        }
                                    });
    const f64 theirs = MeasureSeconds(5,
                                      [&]
                                      {
                                          theirHits = 0;
                                          theirSum = 0;
                                          for (const Ray &ray : rays)
                                          {
                                              NearestHit hit(ray);
                                              shape.performRaycast(&hit, hit.m_from, hit.m_to);
                                              theirHits += hit.m_hitFraction < 1;
                                              theirSum += hit.m_hitFraction;
                                          }
                                      });
    std::printf("hits %u and %u, distances %.4f and %.4f\n", ourHits, theirHits, ourSum, theirSum);
    ReportBenchmark("100,000 rays, mesh of 100,000 triangles", ours, theirs, 1);
    FreeStaticCollisionQuads();
}
}
