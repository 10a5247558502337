#include "bench.h"
#include "bullet_mesh.h"
#include "hilly_ground.h"

#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>

#include <cstdio>
#include <vector>

// 100,000 triangles, and as many rays of up to 300 m.

namespace Kovra
{
namespace
{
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

void Bench_world_rays()
{
    RandomState random;
    std::vector<StaticTriangleSource> triangles = MakeHillyGround(random);
    std::vector<Ray> rays(kRays);
    for (Ray &ray : rays)
    {
        const f32 side = kGroundSize;
        ray.mFrom = {RandomFloatInRange(random, 0, side),
                     -RandomFloatInRange(random, 1, 15),
                     RandomFloatInRange(random, 0, side)};
        ray.mTo = ray.mFrom + RandomUnitVector(random) * 300;
    }

    StaticWorld world;
    const f64 start = GetBenchmarkTime();
    if (!BuildStaticWorld(world, triangles))
    {
        return;
    }
    std::printf("%zu triangles in %u quads, built in %.0f ms\n",
                triangles.size(),
                world.mQuads.GetCount(),
                (GetBenchmarkTime() - start) * 1e3);
    if (!LoadGround(world))
    {
        return;
    }
    const BulletMesh mesh(triangles);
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
                                              mesh.mShape->performRaycast(&hit, hit.m_from, hit.m_to);
                                              theirHits += hit.m_hitFraction < 1;
                                              theirSum += hit.m_hitFraction;
                                          }
                                      });
    std::printf("hits %u and %u, distances %.4f and %.4f\n", ourHits, theirHits, ourSum, theirSum);
    ReportBenchmark("100,000 rays, mesh of 100,000 triangles", ours, theirs, 1);
    FreeStaticCollisionQuads();
}
}
