#include "core/maths/random.h"
#include "physics/collision/convex.h"
#include "test_bodies.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
class Resting : public BodiesTest
{
protected:
    /// For boxes of half a metre on level ground: overlap with each other or with the ground.
    static f32 GetDeepestOverlap()
    {
        f32 deepest = 0;
        for (const PhysicsBody *a : GetActiveBodies())
        {
            deepest = std::max(deepest, GetOrientedBoxBounds(a->GetBox()).y.mMax);
            for (const PhysicsBody *b : GetActiveBodies())
            {
                Penetration overlap;
                if (a < b && ComputePenetration(ProxyFromBox(a->GetBox()), ProxyFromBox(b->GetBox()), overlap))
                {
                    deepest = std::max(deepest, overlap.mDepth);
                }
            }
        }
        return deepest;
    }

    /// Returns the energy as the mean height in metres from which the bodies would have to fall for it. Each weighs a
    /// kilogram.
    static f32 GetEnergy()
    {
        f64 sum = 0;
        for (const PhysicsBody *body : GetActiveBodies())
        {
            const Vector3 spin = ToLocal(body->mRotation, body->mAngularVelocity);
            f32 twiceKinetic = Dot3(body->mLinearVelocity, body->mLinearVelocity);
            for (u32 axis = 0; axis < 3; ++axis)
            {
                twiceKinetic += spin[axis] * spin[axis] / body->mLocalInverseInertia[axis];
            }
            sum += twiceKinetic / (2 * kStepGravity) - body->mPosition.y;
        }
        return f32(sum / GetActiveBodies().mCount);
    }

    static bool AreAllAsleep()
    {
        const Span<PhysicsBody *const> bodies = GetActiveBodies();
        return std::all_of(bodies.begin(), bodies.end(), [](const PhysicsBody *body) { return body->Has(BodyAsleep); });
    }

    /// Expects the bodies to stay where they were built, even without sleep.
    static void ExpectToStand()
    {
        std::vector<Vector3> places;
        for (const PhysicsBody *body : GetActiveBodies())
        {
            places.push_back(body->mPosition);
        }
        const f32 energy = GetEnergy();
        gPhysicsWorld.mAllowsSleep = false;
        for (u32 step = 0; step < 900; ++step)
        {
            Step(1);
            ASSERT_LE(GetEnergy(), energy + 1e-4f) << step;
        }
        gPhysicsWorld.mAllowsSleep = true;
        Step(2);
        EXPECT_TRUE(AreAllAsleep());
        EXPECT_LT(GetDeepestOverlap(), 0.01f);
        for (const PhysicsBody *body : GetActiveBodies())
        {
            const Vector3 drift = body->mPosition - places[body->mListIndex];
            ASSERT_LT(std::hypot(drift.x, drift.z), 0.03f) << body->mListIndex;
        }
    }

    void AddTower(u32 height)
    {
        for (u32 i = 0; i < height; ++i)
        {
            PhysicsComponent *box = AddBody(BodyKind::Free, {0.01f * f32(i % 3), -0.25f - 0.5f * f32(i), 0});
            box->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, 0.1f * f32(i % 4), 0}));
        }
    }
};
}

TEST_F(Resting, TowerStands)
{
    LoadFloor();
    AddTower(10);
    ExpectToStand();
}

TEST_F(Resting, PyramidStands)
{
    LoadFloor();
    constexpr u32 kRows = 20;
    for (u32 row = 0; row < kRows; ++row)
    {
        for (u32 i = 0; i < kRows - row; ++i)
        {
            AddBody(BodyKind::Free, {0.55f * (f32(i) + 0.5f * f32(row)), -0.25f - 0.5f * f32(row), 0.3f});
        }
    }
    ExpectToStand();
}

TEST_F(Resting, HeapOfAllShapesOnlyLosesEnergyAndFallsAsleep)
{
    LoadFloor();
    for (u32 i = 0; i < 90; ++i)
    {
        const Vector3 place{f32(i % 3) * 0.9f + 0.02f * f32(i / 9), -1 - f32(i / 9), f32(i / 3 % 3) * 0.9f};
        PhysicsComponent *body = AddBody(BodyKind::Free, place, {0.15f, 0.3f, 0.2f}, BodyShapeKind(i / 2 % 3));
        body->SetPhysicsBodyOrientation(MatrixFromEulerAngles({f32(i), 2 * f32(i), 0}));
    }
    f32 least = GetEnergy();
    for (u32 step = 0; step < 3000 && !AreAllAsleep(); ++step)
    {
        Step(1);
        least = std::min(least, GetEnergy());
        ASSERT_LT(GetEnergy(), least + 0.005f) << step;
    }
    EXPECT_TRUE(AreAllAsleep());
}

TEST_F(Resting, EveryShapeRestsOnEveryKindOfGround)
{
    // A table of each kind, whose top is at height -1.
    const Bounds table{{-1, 1}, {-1, 0}, {-1, 1}};
    Triangles triangles;
    AddBox(triangles, table);
    const CollisionMesh mesh = MakeBoxMesh(table);
    const EntityCollisionShape meshShape(mesh);
    LoadTestWorld(triangles);

    struct Case
    {
        BodyShapeKind mKind;
        Vector3 mHalf;
        f32 mX;
    };
    const Case kCases[] = {{BodyShapeKind::Box, {0.3f, 0.2f, 0.3f}, 0},
                           {BodyShapeKind::Box, {0.3f, 0.2f, 0.3f}, 0.9f}, // over the edge
                           {BodyShapeKind::Box, {2, 0.2f, 0.3f}, 0},       // over two
                           {BodyShapeKind::Box, {2, 0.2f, 2}, 0},          // on the table's corners
                           {BodyShapeKind::Sphere, {0.2f, 0.2f, 0.2f}, 0},
                           {BodyShapeKind::Capsule, {0.6f, 0.2f, 0.2f}, 0},
                           {BodyShapeKind::Capsule, {2, 0.2f, 0.2f}, 0.3f}};
    for (const Case &test : kCases)
    {
        for (u32 ground = 0; ground < 3; ++ground)
        {
            for (const f32 speed : {0.0f, 150.0f})
            {
                SCOPED_TRACE(testing::Message() << &test - kCases << " on " << ground << " at " << speed);
                ResetPhysicsWorld();
                const Vector3 place{0, 0, 10 * f32(ground)};
                AddBody(BodyKind::Fixed, &meshShape, BodyShapeKind::Box, {0, 0, 10});
                AddBody(BodyKind::Fixed, &meshShape, BodyShapeKind::Mesh, {0, 0, 20})
                    ->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, kPi / 2, 0}));
                PhysicsComponent *body =
                    AddBody(BodyKind::Free, place + Vector3{test.mX, -1.5f, 0}, test.mHalf, test.mKind);
                body->SetRestitution(0);
                body->SetPhysicsComponentVelocities({0, speed, 0}, {});
                Step(270);
                EXPECT_TRUE(body->IsPhysicsBodyAtRest());
                EXPECT_TRUE(body->HasLanded());
                EXPECT_NEAR(body->GetPhysicsBodyPosition().y, -1.2f, 0.01f);
                EXPECT_NEAR(body->GetPhysicsBodyPosition().x, test.mX, 0.05f);
            }
        }
    }
}

TEST_F(Resting, LongBodiesLieOnTopOfAGentleRidge)
{
    Triangles triangles;
    AddRectangle(triangles, {{-10, 0.4f, -10}, {0, 0, -10}, {0, 0, 10}, {-10, 0.4f, 10}});
    AddRectangle(triangles, {{0, 0, -10}, {10, 0.4f, -10}, {10, 0.4f, 10}, {0, 0, 10}});
    LoadTestWorld(triangles);
    const PhysicsComponent *plank = AddBody(BodyKind::Free, {0, -0.21f, 0}, {2, 0.2f, 0.3f});
    const PhysicsComponent *log = AddBody(BodyKind::Free, {0, -0.21f, 3}, {2, 0.2f, 0.2f}, BodyShapeKind::Capsule);
    Step(180);
    EXPECT_NEAR(plank->GetPhysicsBodyPosition().y, -0.2f, 0.005f);
    EXPECT_NEAR(log->GetPhysicsBodyPosition().y, -0.2f, 0.005f);
}

TEST_F(Resting, RoundEndsDontSinkIntoAGentleRidge)
{
    Triangles triangles;
    AddRectangle(triangles, {{-10, 0.4f, -10}, {0, 0, -10}, {0, 0, 10}, {-10, 0.4f, 10}});
    AddRectangle(triangles, {{0, 0, -10}, {10, 0.4f, -10}, {10, 0.4f, 10}, {0, 0, 10}});
    LoadTestWorld(triangles);
    const PhysicsComponent *bodies[] = {
        AddBody(BodyKind::Free, {0, -0.51f, 0}, {0.5f, 0.5f, 0.5f}, BodyShapeKind::Sphere),
        AddBody(BodyKind::Free, {0, -0.51f, 5}, {0.5f, 0.5f, 2}, BodyShapeKind::Capsule)};
    Step(45);
    for (const PhysicsComponent *body : bodies)
    {
        EXPECT_NEAR(body->GetPhysicsBodyPosition().y, -0.5f, 0.01f);
    }
}

TEST_F(Resting, SleeperFallsWhenWhatItLiesOnIsPutElsewhere)
{
    LoadFloor();
    for (const BodyKind kind : {BodyKind::Fixed, BodyKind::FrameMoved, BodyKind::Free, BodyKind::OwnerMoved})
    {
        ResetPhysicsWorld();
        PhysicsComponent *table = AddBody(kind, {8, -0.5f, 0}, {1, 0.5f, 1});
        table->SetPhysicsBodyPosition({0, -0.5f, 0});
        const PhysicsComponent *crate = AddBody(BodyKind::Free, {0, -1.26f, 0});
        Step(270);
        ASSERT_TRUE(crate->IsPhysicsBodyAtRest()) << u32(kind);
        table->SetPhysicsBodyPosition({9, -0.5f, 0});
        Step(180);
        EXPECT_NEAR(crate->GetPhysicsBodyPosition().y, -0.25f, 0.02f) << u32(kind);
    }
}

TEST_F(Resting, NothingLeavesAClosedRoomHoweverItIsThrownOrCrushed)
{
    Triangles walls;
    AddBox(walls, {{-3, 3}, {-3, 3}, {-3, 3}});
    for (StaticTriangleSource &triangle : walls)
    {
        std::swap(triangle.mCorners[0], triangle.mCorners[1]); // touched from inside
    }
    LoadTestWorld(walls);
    RandomState random{5, 6};
    const auto any = [&random](f32 least, f32 most) { return RandomFloatInRange(random, least, most); };
    const auto anyVector = [&any](f32 least, f32 most) {
        return Vector3{any(least, most), any(least, most), any(least, most)};
    };
    std::vector<PhysicsComponent *> bodies;
    for (u32 i = 0; i < 150; ++i)
    {
        bodies.push_back(
            AddBody(BodyKind::Free, anyVector(-2, 2), anyVector(0.004f, i % 2 ? 0.6f : 0.03f), BodyShapeKind(i % 3)));
        bodies.back()->SetPhysicsBodyInverseMass(i % 5 ? 1 : 0.001f);
    }
    for (u32 step = 0; step < 900; ++step)
    {
        bodies[step % bodies.size()]->SetPhysicsComponentVelocities(anyVector(-100, 100), anyVector(-30, 30));
        Step(1);
        for (const PhysicsComponent *body : bodies)
        {
            const Vector3 place = body->GetPhysicsBodyCentre();
            ASSERT_LE(std::max({std::fabs(place.x), std::fabs(place.y), std::fabs(place.z)}), 3)
                << step << " " << body->GetIndex();
        }
    }
    Step(1800);
    EXPECT_LT(GetEnergy(), -2); // all lie on the floor
}

TEST_F(Resting, FrictionHoldsOnSlopeOrLetsSlide)
{
    Triangles triangles;
    AddRectangle(triangles, {{-20, -10, -20}, {20, 10, -20}, {20, 10, 20}, {-20, -10, 20}});
    LoadTestWorld(triangles);
    gPhysicsWorld.mAllowsSleep = false;
    const f32 angle = std::atan(0.5f);
    const auto addBox = [&](f32 z, f32 friction)
    {
        PhysicsComponent *box = AddBody(BodyKind::Free, {0, -0.25f / std::cos(angle), z});
        box->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, 0, angle}));
        box->SetFriction(friction);
        box->SetBodyLinearDamping(0);
        return box;
    };
    const PhysicsComponent *rough = addBox(0, 0.6f), *smooth = addBox(5, 0.25f);
    Step(180);
    EXPECT_NEAR(rough->GetPhysicsBodyPosition().x, 0, 0.01f);
    const f32 acceleration = kGravity * (std::sin(angle) - 0.25f * std::cos(angle));
    EXPECT_NEAR(smooth->GetPhysicsBodyPosition().x, 2 * acceleration * std::cos(angle), 0.15f);
}

TEST_F(Resting, SlidingBodiesDontCatchOnSeams)
{
    LoadFloor();
    for (u32 kind = 0; kind < 3; ++kind)
    {
        for (const f32 speed : {0.5f, 30.0f})
        {
            PhysicsComponent *body =
                AddBody(BodyKind::Free, {-0.5f, -0.1f, 0}, {0.1f, 0.1f, 0.1f}, BodyShapeKind(kind));
            body->SetFriction(0);
            body->SetBodyLinearDamping(0);
            body->SetPhysicsComponentVelocities({speed, 0, 0.3f * speed}, {});
            Step(100);
            EXPECT_NEAR(body->GetPhysicsBodyPosition().x, speed * 100 * kPhysicsStep - 0.5f, 0.01f) << kind;
            DestroyPhysicsBody(body);
        }
    }
}

TEST_F(Resting, SleepingTowerWakesWhenHitOrUndermined)
{
    LoadFloor();
    AddTower(4);
    Step(180);
    ASSERT_TRUE(AreAllAsleep());
    const PhysicsBody &top = *GetActiveBodies()[3];
    DestroyPhysicsBody(FindPhysicsComponent(0));
    Step(270);
    ASSERT_TRUE(AreAllAsleep());
    EXPECT_NEAR(top.mPosition.y, -1.25f, 0.02f);

    AddBody(BodyKind::Free, {-1, -0.3f, 0})->SetPhysicsComponentVelocities({12, 0, 0}, {});
    Step(360);
    EXPECT_GT(top.mPosition.y, -1);
}
}
