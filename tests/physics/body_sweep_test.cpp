#include "physics/body_sweep.h"

#include "core/maths/random.h"
#include "physics/collision/convex.h"
#include "test_bodies.h"

namespace Kovra
{
namespace
{
using BodySweepTest = BodiesTest;

SweepQuery MakeBallQuery(const Vector3 &start, const Vector3 &delta, u16 flags)
{
    return {start, delta, MakeUniformOrientedBox(0.5f), BodyShapeKind::Sphere, flags};
}
}

// The portal test shares nothing with the sweeps.
TEST(ShapeSweep, EndsWhereTheShapesBeginToOverlap)
{
    RandomState random;
    const auto next = [&random](f32 least, f32 most) -> Vector3
    {
        return {RandomFloatInRange(random, least, most),
                RandomFloatInRange(random, least, most),
                RandomFloatInRange(random, least, most)};
    };
    u32 hits = 0;
    for (u32 i = 0; i < 9000; ++i)
    {
        const auto makeShape = [&](u32 kind, f32 range) -> PlacedShape
        {
            const AxisRows axes = i % 4 ? TransposeMatrix3ToRows(MatrixFromEulerAngles(next(-3, 3))) : AxisRows();
            return {BodyShapeKind(kind), {next(0.1f, 1), next(-range, range), axes}};
        };
        const PlacedShape moving = makeShape(i % 3, 4), still = makeShape(i / 3 % 3, 0.5f);
        const Vector3 direction = Normalised(next(-1.5f, 1.5f) - moving.mBox.mCentre);
        const auto overlaps = [&](const Vector3 &shift)
        {
            const auto getProxy = [](const PlacedShape &shape, const Vector3 &centre)
            { return ProxyFromShape(shape.mKind, shape.mBox.mHalfExtents, shape.mBox.mAxes, centre, centre); };
            return IntersectProxies(getProxy(moving, moving.mBox.mCentre + shift), getProxy(still, still.mBox.mCentre));
        };
        SweepHit hit{8, {}};
        if (overlaps({}))
        {
            continue;
        }
        const bool isHit = ShapeSweep(moving, direction, TriangleSides::Both).TouchShape(still, hit);
        hits += isHit;
        constexpr f32 kTolerance = 0.003f;
        if (isHit)
        {
            EXPECT_FALSE(overlaps(hit.mDistance * direction + kTolerance * hit.mNormal)) << i;
            EXPECT_TRUE(overlaps(hit.mDistance * direction - kTolerance * hit.mNormal)) << i;
        }
        for (f32 distance = 0; distance < hit.mDistance - 0.05f; distance += 0.1f)
        {
            ASSERT_FALSE(overlaps(distance * direction)) << i;
        }
    }
    EXPECT_GT(hits, 3000u);
}

TEST_F(BodySweepTest, MeetsTheNearestOfWhatItAsksFor)
{
    Triangles triangles;
    AddBox(triangles, {{1000.5f, 1001}, {-9, 9}, {-9, 9}});
    LoadTestWorld(triangles);
    const BodyKind kinds[] = {BodyKind::Fixed, BodyKind::OwnerMoved, BodyKind::FrameMoved, BodyKind::Free};
    const u16 flags[] = {SweepFixedBodies, SweepOwnerMovedBodies, SweepFrameMovedBodies, SweepFreeBodies};
    PhysicsComponent *bodies[4];
    for (u32 i = 0; i < 4; ++i)
    {
        bodies[i] = AddBody(kinds[i], {200 * f32(i) + 10.75f, 0, 0});
    }
    for (u32 i = 0; i < 4; ++i)
    {
        const SweepResult result =
            SweepPhysicsWorld(MakeBallQuery({}, {2000, 0, 0}, SweepStops | SweepWorld | flags[i]));
        EXPECT_EQ(result.mBody, bodies[i]->GetBodyId());
        EXPECT_NEAR(result.mEnd.x, 200 * f32(i) + 9.995f, 0.001f);
        EXPECT_EQ(result.mNormal, (Vector3{-1, 0, 0}));
    }
    SweepQuery query = MakeBallQuery({}, {2000, 0, 0}, SweepStops | SweepWorld | SweepBodies);
    query.mIgnoredBodies[0] = bodies[0]->GetBodyId();
    query.mIgnoredBodies[1] = bodies[1]->GetBodyId();
    bodies[2]->SetPhysicsBodyCollisionCategory(8);
    query.mMask = ~8u;
    EXPECT_EQ(SweepPhysicsWorld(query).mBody, bodies[3]->GetBodyId());
    bodies[3]->SetPhysicsBodyInactive(true);
    EXPECT_EQ(SweepPhysicsWorld(query).mBody, kNoBody);
    EXPECT_NEAR(SweepPhysicsWorld(query).mTravel.x, 999.995f, 0.001f);
    EXPECT_FALSE(SweepPhysicsWorld(MakeBallQuery({10.75f, 0, 0}, {}, SweepBodies)).HitSomething());
}

TEST_F(BodySweepTest, SlidesAlongTheFloorAndABodyIntoTheirCorner)
{
    LoadFloor();
    AddBody(BodyKind::Fixed, {3, -1, 0}, {0.5f, 1, 9});
    const SweepResult result = SweepPhysicsWorld(MakeBallQuery({0, -1, 0}, {6, 3, 4}, SweepWorld | SweepBodies));
    EXPECT_LT(Length3(result.mEnd - Vector3{2, -0.5f, 4}), 0.01f);
    EXPECT_EQ(result.mNormal, kWorldUp);
}

TEST_F(BodySweepTest, ProbesPassWhatIsExcused)
{
    Triangles triangles;
    AddRectangle(triangles, {{-9, 2, -9}, {9, 2, -9}, {9, 2, 9}, {-9, 2, 9}}, 1, 0x2000);
    AddRectangle(triangles, {{-9, 1, -9}, {9, 1, -9}, {9, 1, 9}, {-9, 1, 9}}, 1, 0x100);
    LoadTestWorld(triangles);
    Vector3 normal;
    EXPECT_NEAR(ProbeDistance({}, 5, kWorldDown, 0, kNoBody, 0.5f, &normal), 1.994f, 1e-4f);
    EXPECT_EQ(normal, kWorldUp);
    EXPECT_EQ(ProbeDistance({}, 1.9f, kWorldDown, 0), kNothingHit);
    EXPECT_EQ(ProbeDistance({}, 5, kWorldDown, 0x2000), kNothingHit);

    PhysicsComponent *fence = AddBody(BodyKind::Fixed, {0, 0, 2});
    SetProbedObjectLookup(
        [](EntityId owner) {
            return owner == 7 ? ProbedObject{ProbedObject::Kind::WorldObject, 0x400} : ProbedObject();
        });
    const auto isClear = [](f32 z, u16 excuses, BodyId ignored = kNoBody) {
        return TestOrientedBoxSweep({{-0.1f, 0.1f}, {-0.1f, 0.1f}, {0, 1}}, {0, 0, z}, {}, excuses, ignored);
    };
    EXPECT_EQ(ProbeDistance({}, 5, {0, 0, 1}, 0), kNothingHit);
    EXPECT_FALSE(isClear(1, 0x400));
    fence->SetPhysicsBodyOwner(7);
    EXPECT_NEAR(ProbeDistance({}, 5, {0, 0, 1}, 0x4000), 1.744f, 1e-4f);
    EXPECT_EQ(ProbeDistance({}, 5, {0, 0, 1}, 0x400), kNothingHit);
    EXPECT_TRUE(isClear(0.73f, 0));
    EXPECT_FALSE(isClear(0.745f, 0));
    EXPECT_TRUE(isClear(1, 0x400));
    EXPECT_TRUE(isClear(1, 0, fence->GetBodyId()));

    // Bodies behind it still count.
    AddBody(BodyKind::Fixed, {0, 0, 3.1f})->SetPhysicsBodyOwner(8);
    SetProbedObjectLookup(
        [](EntityId owner) {
            return ProbedObject{ProbedObject::Kind::WorldObject, u16(owner == 7 ? 0x400 : 0)};
        });
    EXPECT_NEAR(ProbeDistance({}, 5, {0, 0, 1}, 0x400), 2.844f, 1e-4f);
    fence->SetPhysicsBodyPosition({0, 0, 2.7f});
    EXPECT_FALSE(isClear(1.9f, 0x400));
    SetProbedObjectLookup(nullptr);
}
}
