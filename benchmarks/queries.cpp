/*
 * Times collision queries beside Bullet on equal input: sweeps of single shapes through a hilly
 * mesh, rays against moving boxes, and penetration of convex pairs. A fourth measurement, short
 * character moves with a triangle cache, has no counterpart. Each comparison prepares its queries
 * once from a random state and runs them through both libraries, then prints hit counts to show
 * whether the two agree. The sweeps and walks need the ground loaded, and it is freed before the
 * rays and the pairs, which do without it.
 */
#include "bench.h"
#include "bullet_mesh.h"
#include "hilly_ground.h"

#include "core/time/frame_timer.h"
#include "physics/collision/convex.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision/sweep.h"
#include "physics/collision/triangle_cache.h"

#include <btBulletCollisionCommon.h>

#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

#include <cstdio>

// Sweeps of 20 m through a mesh of 100,000 triangles, rays against things that move, and overlaps of convex things.

namespace Kovra
{
namespace
{
// The names in the reports repeat these numbers as text, so both have to change together.
constexpr u32 kSweeps = 10000;
constexpr u32 kPairs = 100000;
constexpr u32 kObjects = 500, kFrames = 50, kRaysPerFrame = 1000;

// Adds itself to the collidable objects when made and takes itself out when destroyed. Its address
// is what is registered, so it must not be copied or moved; MeasureMovingObjects therefore makes
// each with new and keeps pointers.
class MovingBox final : public CollidableObject
{
public:
    explicit MovingBox(const Vector3 &position) : mPosition(position) { AddCollidableObject(this); }
    ~MovingBox() { RemoveCollidableObject(this); }

    EntityId GetRayEntity() const override { return 5000; }
    u16 GetRayKind() const override { return 1; }
    // Computed from the present position, so the bounds follow the box as it drifts. The half
    // sizes must agree with those of mShape below, or rays could be turned away before they reach
    // the real box.
    Bounds GetRayBounds() const override { return GetOrientedBoxBounds({{0.5f, 0.9f, 0.5f}, mPosition, {}}); }
    bool RayTest(const RayQuery &query, RayHit &hit) override
    {
        const bool isHit = mShape.RayTest(query, {}, mPosition, hit);
        // On a miss the entity stays as it was, so that an earlier hit on another box is not
        // overwritten.
        hit.mEntity = isHit ? GetRayEntity() : hit.mEntity;
        return isHit;
    }

    Vector3 mPosition;
    // Lowest and highest value for each axis: a box of 1 by 1.8 by 1 around its middle.
    EntityCollisionShape mShape{Bounds{{-0.5f, 0.5f}, {-0.9f, 0.9f}, {-0.5f, 0.5f}}};
};
}

// The caller owns the shape and deletes it. Any kind other than sphere and capsule becomes a box.
static btConvexShape *MakeBulletShape(BodyShapeKind kind, const Vector3 &half)
{
    switch (kind)
    {
    case BodyShapeKind::Sphere:
        return new btSphereShape(half.y);
    case BodyShapeKind::Capsule:
        // Bullet wants the distance between the centres of the caps, not the whole height. Half
        // sizes of 0.35 and 0.9 give 2 * 0.55 = 1.1, and the two caps of 0.35 bring it back to
        // 1.8.
        return new btCapsuleShape(half.x, 2 * (half.y - half.x));
    default:
        return new btBoxShape(ToBullet(half));
    }
}

static void MeasureSweeps(const char *name, BodyShapeKind kind, const Vector3 &half, const BulletMesh &mesh)
{
    RandomState random;
    std::vector<SweepQuery> queries(kSweeps);
    for (SweepQuery &query : queries)
    {
        query.mShapeKind = kind;
        query.mShape.mHalfExtents = half;
        // Starts at least 10 m inside the edge and 4 to 15 m up, since up is negative y.
        query.mStart = {RandomFloatInRange(random, 10, kGroundSize - 10),
                        -RandomFloatInRange(random, 4, 15),
                        RandomFloatInRange(random, 10, kGroundSize - 10)};
        // Directions are spread over the whole sphere, so some sweeps lead away from the ground
        // and hit nothing.
        query.mDelta = RandomUnitVector(random) * 20;
    }
    u32 ourHits = 0, theirHits = 0;
    const f64 ours = MeasureSeconds(5,
                                    [&]
                                    {
                                        // Set back in each run, so that the printed count belongs
                                        // to one run and not to the sum of five.
                                        ourHits = 0;
                                        for (const SweepQuery &query : queries)
                                        {
                                            // The 20 is the length of mDelta and has to change
                                            // with it.
                                            SweepHit hit{20, {}};
                                            ourHits += SweepStaticWorld(query, hit);
                                        }
                                    });
    btConvexShape *shape = MakeBulletShape(kind, half);
    btCollisionObject ground;
    ground.setCollisionShape(mesh.mShape);
    const f64 theirs =
        MeasureSeconds(5,
                       [&]
                       {
                           theirHits = 0;
                           for (const SweepQuery &query : queries)
                           {
                               btTransform from, to;
                               from.setIdentity();
                               to.setIdentity();
                               from.setOrigin(ToBullet(query.mStart));
                               to.setOrigin(ToBullet(query.mStart + query.mDelta));
                               btCollisionWorld::ClosestConvexResultCallback hit(from.getOrigin(), to.getOrigin());
                               // Tests this one object directly, with no world or broadphase
                               // around it, so Bullet is not charged for finding the ground. The
                               // last argument is the allowed penetration.
                               btCollisionWorld::objectQuerySingle(
                                   shape, from, to, &ground, mesh.mShape, btTransform::getIdentity(), hit, 0);
                               theirHits += hit.hasHit();
                           }
                       });
    delete shape;
    std::printf("hits %u and %u\n", ourHits, theirHits);
    ReportBenchmark(name, ours, theirs, 1);
}

/// Short moves like those of characters, again and again, which use a cache of the triangles around them.
static void MeasureWalks()
{
    constexpr u32 kWalkers = 200, kSteps = 100;
    const f64 time =
        MeasureSeconds(5,
                       []
                       {
                           // Made anew inside the measured code, so that each of the five runs
                           // follows the same paths.
                           RandomState random;
                           for (u32 walker = 0; walker < kWalkers; ++walker)
                           {
                               // One cache lives through all steps of a walker, so later moves can
                               // profit from triangles gathered by earlier ones.
                               TriangleCache cache;
                               Vector3 place{RandomFloatInRange(random, 20, kGroundSize - 20),
                                             -4,
                                             RandomFloatInRange(random, 20, kGroundSize - 20)};
                               // Adding the down direction turns the motion towards the ground, so
                               // that walkers come to touch it instead of drifting off into the
                               // air.
                               const Vector3 motion = Normalised(RandomUnitVector(random) + kWorldDown);
                               for (u32 step = 0; step < kSteps; ++step)
                               {
                                   const OrientedBox box{{0.35f, 0.9f, 0.35f}, place, {}};
                                   RefreshTriangleCache(cache, GetOrientedBoxBounds(box), 0.3f);
                                   TriangleTouch touches[4];
                                   u32 count;
                                   const SphereSet spheres = SphereSetFromShape(BodyShapeKind::Capsule, box);
                                   // The sweep returns how far the spheres can go, at most the
                                   // 0.08 asked for, and the walker advances by just that.
                                   place +=
                                       motion * SweepSpheresAgainstCache(spheres, motion, 0.08f, cache, touches, count);
                               }
                           }
                       });
    // A run makes 200 * 100 moves. Divided by the 100 steps, it gives the time in which each
    // walker moves once, as in one frame of a game.
    ReportBenchmark("200 characters, one move each", time / kSteps, 0, 0.0002);
}

static void MeasureMovingObjects()
{
    RandomState random;
    std::vector<MovingBox *> objects;
    // Has its full size from the start, because the world keeps pointers to the elements and
    // growing the vector would move them.
    std::vector<btCollisionObject> theirObjects(kObjects);
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher(&configuration);
    btDbvtBroadphase broadphase;
    btCollisionWorld world(&dispatcher, &broadphase, &configuration);
    btBoxShape shape({0.5f, 0.9f, 0.5f});
    for (btCollisionObject &object : theirObjects)
    {
        // Both sides get a box at the same place, at most 60 m from the origin.
        const Vector3 place = RandomUnitVector(random) * RandomFloatInRange(random, 0, 60);
        objects.push_back(new MovingBox(place));
        object.setCollisionShape(&shape);
        object.setWorldTransform(btTransform(btQuaternion::getIdentity(), ToBullet(place)));
        world.addCollisionObject(&object);
    }
    std::vector<RayQuery> rays(kRaysPerFrame);
    for (RayQuery &ray : rays)
    {
        ray.mStart = RandomUnitVector(random) * 50;
        ray.mDirection = RandomUnitVector(random);
        ray.mLength = 100;
    }
    const Vector3 wind{0.05f, 0, 0.05f};
    u32 ourHits = 0, theirHits = 0;
    // Run only once, because the boxes keep drifting and a second run would begin from other
    // places. For the same reason the hits are not set back inside.
    const f64 ours = MeasureSeconds(1,
                                    [&]
                                    {
                                        for (u32 frame = 0; frame < kFrames; ++frame)
                                        {
                                            // No game loop runs here to advance the frame counter,
                                            // so each round does it itself to count as a new
                                            // frame.
                                            ++gFrameTimer.mFrameCounter;
                                            for (MovingBox *object : objects)
                                            {
                                                // Over 50 frames the boxes drift 2.5 m along x and
                                                // along z.
                                                object->mPosition += wind;
                                            }
                                            for (const RayQuery &ray : rays)
                                            {
                                                RayHit hit(ray.mLength);
                                                ourHits += RayTestObjects(ray, hit);
                                            }
                                        }
                                    });
    const f64 theirs = MeasureSeconds(
        1,
        [&]
        {
            for (u32 frame = 0; frame < kFrames; ++frame)
            {
                for (btCollisionObject &object : theirObjects)
                {
                    object.getWorldTransform().setOrigin(object.getWorldTransform().getOrigin() + ToBullet(wind));
                }
                // The transforms were changed behind the world's back. Without this the broadphase
                // would sort out rays by the old bounds.
                world.updateAabbs();
                for (const RayQuery &ray : rays)
                {
                    // Repeats the ray's length of 100 set above, and the two have to stay equal.
                    const btVector3 from = ToBullet(ray.mStart), to = ToBullet(ray.mStart + ray.mDirection * 100);
                    btCollisionWorld::ClosestRayResultCallback hit(from, to);
                    world.rayTest(from, to, hit);
                    theirHits += hit.hasHit();
                }
            }
        });
    // The world holds pointers to these objects, so they leave it while both still exist.
    for (btCollisionObject &object : theirObjects)
    {
        world.removeCollisionObject(&object);
    }
    // Deleting a box also takes it out of the collidable objects.
    for (MovingBox *object : objects)
    {
        delete object;
    }
    std::printf("hits %u and %u\n", ourHits, theirHits);
    ReportBenchmark("50,000 rays against 500 moving boxes", ours, theirs, 1);
}

static void MeasureOverlaps()
{
    // Holds a pair in both forms, filled before the clock starts, so that converting shapes and
    // places is not measured.
    struct Pair
    {
        SupportProxy mA, mB;
        btConvexShape *mShapes[2];
        btTransform mPlaces[2];
    };
    RandomState random;
    std::vector<Pair> pairs(kPairs);
    btConvexShape *shapes[3];
    const Vector3 half{0.4f, 0.9f, 0.4f};
    // Relies on the first three values of BodyShapeKind being the three shapes.
    for (u32 kind = 0; kind < 3; ++kind)
    {
        shapes[kind] = MakeBulletShape(BodyShapeKind(kind), half);
        // Only the kind numbered 0 loses its margin. The others keep theirs, because Bullet uses
        // the margin of a sphere or capsule as its radius.
        shapes[kind]->setMargin(kind ? shapes[kind]->getMargin() : 0);
    }
    for (u32 i = 0; i < kPairs; ++i)
    {
        for (u32 side = 0; side < 2; ++side)
        {
            // Reads i as digits to base 3, so that nine pairs in a row cover each combination
            // once. Pair 5 has kind 2 on the first side and kind 1 on the second.
            const u32 kind = side ? i / 3 % 3 : i % 3;
            // Middles lie 1 m from the origin and thus at most 2 m apart, which gives overlapping
            // pairs as well as separate ones.
            const Vector3 place = RandomUnitVector(random);
            const Matrix3 turn = BasisFromAxis(RandomUnitVector(random));
            (side ? pairs[i].mB : pairs[i].mA) =
                ProxyFromShape(BodyShapeKind(kind), half, TransposeMatrix3ToRows(turn), place, place);
            // Bullet takes the elements row by row, while our proxy above is given the same turn
            // transposed. Both must describe the same pose, or the depths cannot be compared.
            const f32(&m)[3][3] = turn.m;
            pairs[i].mShapes[side] = shapes[kind];
            pairs[i].mPlaces[side] = btTransform(
                btMatrix3x3(m[0][0], m[0][1], m[0][2], m[1][0], m[1][1], m[1][2], m[2][0], m[2][1], m[2][2]),
                ToBullet(place));
        }
    }
    u32 ourHits = 0, theirHits = 0;
    f64 ourDepth = 0, theirDepth = 0;
    const f64 ours = MeasureSeconds(3,
                                    [&]
                                    {
                                        ourHits = 0;
                                        ourDepth = 0;
                                        for (const Pair &pair : pairs)
                                        {
                                            Penetration out;
                                            ourHits += ComputePenetration(pair.mA, pair.mB, out);
                                            ourDepth += out.mDepth;
                                        }
                                    });
    const f64 theirs =
        MeasureSeconds(3,
                       [&]
                       {
                           theirHits = 0;
                           theirDepth = 0;
                           for (const Pair &pair : pairs)
                           {
                               btGjkEpaSolver2::sResults out;
                               // The line between the middles, from which Bullet begins its
                               // search.
                               const btVector3 guess = pair.mPlaces[0].getOrigin() - pair.mPlaces[1].getOrigin();
                               const bool isHit = btGjkEpaSolver2::Penetration(
                                   pair.mShapes[0], pair.mPlaces[0], pair.mShapes[1], pair.mPlaces[1], guess, out);
                               theirHits += isHit;
                               // Bullet reports an overlap as a negative distance, so the sign is
                               // turned to match our depths. Pairs that do not overlap add
                               // nothing.
                               theirDepth += isHit ? -out.distance : 0;
                           }
                       });
    // The pairs only borrow these three shapes, which therefore last until both measurements are
    // done.
    for (btConvexShape *shape : shapes)
    {
        delete shape;
    }
    std::printf("hits %u and %u, depths %.1f and %.1f\n", ourHits, theirHits, ourDepth, theirDepth);
    ReportBenchmark("100,000 pairs of convex things", ours, theirs, 1);
}

void Bench_queries()
{
    RandomState random;
    const std::vector<StaticTriangleSource> triangles = MakeHillyGround(random);
    StaticWorld world;
    // Without the ground nothing is measured or reported, not even the parts that could do without
    // it.
    if (!BuildStaticWorld(world, triangles) || !LoadGround(world))
    {
        return;
    }
    {
        // The block frees Bullet's copy of the mesh before the other measurements begin.
        const BulletMesh mesh(triangles);
        MeasureSweeps("10,000 sphere sweeps", BodyShapeKind::Sphere, {0.5f, 0.5f, 0.5f}, mesh);
        MeasureSweeps("10,000 capsule sweeps", BodyShapeKind::Capsule, {0.35f, 0.9f, 0.35f}, mesh);
        MeasureSweeps("10,000 box sweeps", BodyShapeKind::Box, {0.5f, 0.5f, 0.5f}, mesh);
    }
    MeasureWalks();
    FreeStaticCollisionQuads();
    MeasureMovingObjects();
    MeasureOverlaps();
}
}
