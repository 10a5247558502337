#include "physics/frame_move.h"

#include "core/maths/random.h"
#include "core/threads/task_system.h"
#include "physics/body_shape.h"
#include "physics/collision_events.h"
#include "physics/force_volumes.h"
#include "physics/settling.h"
#include "test_bodies.h"
#include "test_walker.h"

#include <cmath>
#include <functional>

namespace Kovra
{
namespace
{
constexpr u32 kFrameRates[] = {30, 60, 144};

class FrameMoveTest : public BodiesTest
{
protected:
    /// eachFrame(time) is called before the physics step.
    static void Run(f32 seconds, u32 rate, const std::function<void(f32)> &eachFrame)
    {
        for (u32 frame = 0; frame < u32(std::lround(seconds * f32(rate))); ++frame)
        {
            eachFrame(f32(frame) / f32(rate));
            StepPhysicsWorld(1 / f32(rate));
        }
    }

    static void Walk(PhysicsComponent &walker, const Vector3 &velocity, f32 seconds, u32 rate = 60)
    {
        Run(seconds, rate, [&](f32) { Steer(walker, velocity); });
    }

    static void LoadFloorWith(const std::function<void(Triangles &)> &add)
    {
        Triangles triangles;
        AddFloor(triangles, {-20, 0, -20}, 20, 2);
        add(triangles);
        LoadTestWorld(triangles);
    }

    /// From height 0 at `from` to a height at `to`, along x.
    static void AddRamp(Triangles &triangles, f32 from, f32 to, f32 height)
    {
        AddRectangle(triangles, {{from, 0, -9}, {to, -height, -9}, {to, -height, 9}, {from, 0, 9}});
    }
};

/// Searches along the body's axis, without any code under test.
f32 GetDepthInBox(const Vector3 &feet, const Bounds &box)
{
    f32 nearest = 1e30f;
    for (f32 height = kWalkerRadius; height < kWalkerHeight - kWalkerRadius + 0.001f; height += 0.05f)
    {
        nearest = std::min(nearest, Length3(BoundsSeparation(box, feet + height * kWorldUp)));
    }
    return kWalkerRadius - nearest;
}
}

/// A character who is killed on a stair falls as fast as he walked.
TEST_F(FrameMoveTest, IsNoFasterDownAStairThanItWants)
{
    LoadFloorWith([](Triangles &triangles) { AddBox(triangles, {{-9, 0}, {-0.2f, 0}, {-9, 9}}); });
    for (const f32 dilation : {1.0f, 0.02f})
    {
        SCOPED_TRACE(dilation);
        PhysicsComponent *walker = AddWalker({-0.1f, -0.21f, 0});
        f32 fastest = 0;
        for (f32 time = 0; time < 0.3f; time += dilation / 60)
        {
            Steer(*walker, {2, 0, 0});
            StepPhysicsWorld(1.0f / 60, dilation);
            fastest = std::max(fastest, Length3(walker->GetPhysicsBodyVelocity()));
        }
        EXPECT_GT(walker->GetPhysicsBodyPosition().x, 0.4f);
        EXPECT_GT(fastest, 1.9f);
        EXPECT_LT(fastest, 3.5f);
        DestroyPhysicsBody(walker);
    }
}

// Along x: a floor of small squares, a ramp up to 1 m, eight stairs up to 2.44 m, a landing with a wall at its side
// and a corner at its end, and behind the wall's beginning a lift.
TEST_F(FrameMoveTest, CrossesTheCourseAlikeAtAnyFrameRate)
{
    constexpr f32 kLanding = 2.44f, kLiftHeight = 3;
    Triangles triangles;
    AddFloor(triangles, {-2, 0, -4}, 32, 0.25f);
    AddRamp(triangles, 6, 8, 1);
    std::vector<Bounds> solids{{{8, 9}, {-1, 0}, {-9, 9}}};
    for (u32 i = 0; i < 8; ++i)
    {
        solids.push_back({{9 + 0.28f * f32(i), 12}, {-1.18f - 0.18f * f32(i), 0}, {-9, 9}});
    }
    solids.push_back({{12, 22}, {-kLanding, 0}, {-2, 9}});
    solids.push_back({{13, 22}, {-9, 0}, {2, 3}});
    solids.push_back({{21, 22}, {-9, 0}, {-2, 2}});
    for (const Bounds &solid : solids)
    {
        AddBox(triangles, solid);
    }
    LoadTestWorld(triangles);

    // Each lasts whole sixths of a second, after which all frame rates have made the same steps.
    const struct
    {
        Vector3 mVelocity;
        f32 mSeconds;
        Vector3 mEnd;
    } legs[] = {{{3, 0, 0.3f}, 2, {6, 0, 0.6f}},                     // over the seams
                {{2, 0, 0}, 1.5f, {9, -1.24f, 0.6f}},                // up the ramp
                {{3, 0, 0}, 1, {12, -kLanding, 0.6f}},               // and the stairs
                {{-3, 0, 0}, 2.5f, {4.5f, 0, 0.6f}},                 // all the way down
                {{6, 0, 0}, 1.5f, {13.5f, -kLanding, 0.6f}},         // and up at a run
                {{2, 0, 2}, 2, {17.5f, -kLanding, 1.645f}},          // along the wall
                {{3, 0, 1}, 2, {20.645f, -kLanding, 1.645f}},        // into the corner
                {{-1, 0, -2.5f}, 2, {18.645f, -kLanding, -3.355f}}}; // out of it, onto the lift
    std::vector<Vector3> ends;
    for (const u32 rate : kFrameRates)
    {
        SCOPED_TRACE(rate);
        ResetPhysicsWorld();
        const Vector3 liftStart{18.5f, -kLanding + 0.1f, -3.55f};
        PhysicsComponent *lift = AddBody(BodyKind::OwnerMoved, liftStart, {1.5f, 0.1f, 1.5f});
        lift->SetPhysicsBodyPoseTracking(true);
        PhysicsComponent *walker = AddWalker({0, -0.05f, 0});
        Walk(*walker, {}, 0.5f, rate);
        for (const auto &leg : legs)
        {
            const auto steer = [&](f32 time)
            {
                const Vector3 feet = walker->GetPhysicsBodyPosition();
                ASSERT_TRUE(walker->HasLanded()) << feet.x << " after " << time;
                ASSERT_LE(feet.y, feet.x > 6 && feet.x < 8 ? (6 - feet.x) / 2 : 0);
                for (const Bounds &solid : solids)
                {
                    ASSERT_LT(GetDepthInBox(feet, solid), 0.001f) << feet.x;
                }
                Steer(*walker, leg.mVelocity);
            };
            Run(leg.mSeconds, rate, steer);
            const Vector3 miss = walker->GetPhysicsBodyPosition() - leg.mEnd;
            EXPECT_LT(std::hypot(miss.x, miss.z), 0.02f) << leg.mEnd.x;
            EXPECT_LT(std::fabs(miss.y), 0.06f) << leg.mEnd.x;
        }
        const auto raise = [&](f32 time)
        {
            ASSERT_TRUE(walker->HasLanded());
            lift->SetPhysicsBodyPosition(liftStart + std::min(2 * time, kLiftHeight) * Vector3{0.2f, -1, -0.1f});
        };
        Run(2, rate, raise);
        ends.push_back(walker->GetPhysicsBodyPosition());
        EXPECT_LT(Length3(ends.back() - Vector3{19.245f, -kLanding - kLiftHeight, -3.655f}), 0.02f);
        EXPECT_LT(Length3(ends.back() - ends[0]), 0.002f);
    }
}

TEST_F(FrameMoveTest, JumpsAlikeAtAnyFrameRateAndNotThroughTheCeiling)
{
    LoadFloorWith([](Triangles &triangles) { AddBox(triangles, {{8, 12}, {-3, -2}, {-2, 2}}); });
    for (const u32 rate : kFrameRates)
    {
        PhysicsComponent *free = AddWalker({0, -0.005f, f32(rate) / 10}), *roofed = AddWalker({10, -0.005f, 0});
        free->SetFrameVelocity({2, -5, 0});
        roofed->SetFrameVelocity({0, -5, 0});
        Run(0.5f, rate, [&](f32) { EXPECT_GE(roofed->GetPhysicsBodyPosition().y, -0.2f); });
        EXPECT_NEAR(free->GetPhysicsBodyPosition().y, -1.227f, 0.002f);
        EXPECT_FALSE(free->HasLanded());
        EXPECT_TRUE(roofed->HasLanded());
        Run(1, rate, [](f32) {});
        EXPECT_TRUE(free->HasLanded());
        EXPECT_EQ(free->GetFrameVelocity(), Vector3());
        EXPECT_NEAR(free->GetPhysicsBodyPosition().x, 2, 0.07f);
        ResetPhysicsWorld();
    }
}

TEST_F(FrameMoveTest, ClimbsWhatIsLowOrGentleAndNothingElse)
{
    const struct
    {
        const char *mName;
        std::function<void(Triangles &)> mAdd;
        f32 mFurthest; // where it is stopped, or 0
    } cases[] = {
        {"kerb",
         [](Triangles &t) {
             AddBox(t, {{2, 9}, {-0.25f, 0}, {-9, 9}});
         },
         0},
        {"ledge",
         [](Triangles &t) {
             AddBox(t, {{2, 9}, {-0.32f, 0}, {-9, 9}});
         },
         1.66f},
        {"rail",
         [](Triangles &t) {
             AddBox(t, {{2, 2.05f}, {-0.65f, -0.6f}, {-9, 9}});
         },
         1.65f},
        {"lintel",
         [](Triangles &t) {
             AddBox(t, {{2, 9}, {-3, -1.7f}, {-9, 9}});
         },
         1.76f},
        {"hill", [](Triangles &t) { AddRamp(t, 2, 12, 9); }, 0},
        {"cliff", [](Triangles &t) { AddRamp(t, 2, 12, 12); }, 1.84f},
    };
    for (const auto &test : cases)
    {
        for (const f32 speed : {0.3f, 3.0f, 12.0f})
        {
            SCOPED_TRACE(testing::Message() << test.mName << " at " << speed);
            ResetPhysicsWorld();
            LoadFloorWith(test.mAdd);
            PhysicsComponent *walker = AddWalker({0, -0.005f, 0});
            Walk(*walker, {speed, 0, speed / 2}, 6 / speed);
            const Vector3 feet = walker->GetPhysicsBodyPosition();
            EXPECT_NEAR(feet.x, test.mFurthest ? test.mFurthest : 6, 0.02f);
            EXPECT_NEAR(feet.z, 3, 0.02f);
            EXPECT_TRUE(walker->HasLanded());
            Walk(*walker, {}, 1);
            EXPECT_LT(Length3(walker->GetPhysicsBodyPosition() - feet), 0.001f) << "it creeps";
        }
    }
}

/// Otherwise a player would fall there for ever, alive and helpless.
TEST_F(FrameMoveTest, LandsBetweenTwoSteepFacesAndWalksAway)
{
    const struct
    {
        const char *mName;
        std::function<void(Triangles &)> mAddOther;
    } cases[] = {{"a cliff",
                  [](Triangles &t) {
                      AddRectangle(t, {{-3, -6, -9}, {0, 0, -9}, {0, 0, 9}, {-3, -6, 9}});
                  }},
                 {"a wall", [](Triangles &t) {
                      AddBox(t, {{-3, -0.2f}, {-6, 0}, {-9, 9}});
                  }}};
    for (const auto &test : cases)
    {
        SCOPED_TRACE(test.mName);
        ResetPhysicsWorld();
        LoadFloorWith(
            [&](Triangles &triangles)
            {
                AddRamp(triangles, 0, 3, 6);
                test.mAddOther(triangles);
            });
        PhysicsComponent *walker = AddWalker({0.3f, -4, 0});
        Walk(*walker, {}, 3);
        EXPECT_TRUE(walker->HasLanded());
        EXPECT_LT(walker->GetPhysicsBodyPosition().y, -0.3f) << "it is held above the ground";
        Walk(*walker, {0, 0, 2}, 2);
        EXPECT_NEAR(walker->GetPhysicsBodyPosition().z, 4, 0.1f);
    }
}

TEST_F(FrameMoveTest, IsStoppedAtTheWaistByAPipeTooSmoothToHaveOuterEdges)
{
    constexpr u32 kSides = 90;
    constexpr f32 kRadius = 0.1f;
    const auto at = [](u32 side, f32 z)
    {
        const f32 angle = 2 * kPi * f32(side % kSides) / kSides;
        return Vector3{2 + kRadius * std::cos(angle), -0.9f + kRadius * std::sin(angle), z};
    };
    LoadFloorWith(
        [&](Triangles &triangles)
        {
            for (u32 side = 0; side < kSides; ++side)
            {
                AddRectangle(triangles, {at(side, -9), at(side + 1, -9), at(side + 1, 9), at(side, 9)});
            }
        });
    PhysicsComponent *walker = AddWalker({0, 0, 0});
    Walk(*walker, {4, 0, 1}, 2);
    EXPECT_NEAR(walker->GetPhysicsBodyPosition().x, 2 - kRadius - kWalkerRadius, 0.01f);
    EXPECT_NEAR(walker->GetPhysicsBodyPosition().z, 2, 0.02f);
}

TEST_F(FrameMoveTest, GoesRoundTheCornerOfAWallAlikeWithAndWithoutASeamAtTheWaist)
{
    const auto walkPast = [](std::initializer_list<Bounds::Range> rows, f32 z)
    {
        ResetPhysicsWorld();
        LoadFloorWith(
            [&](Triangles &triangles)
            {
                for (const auto [top, bottom] : rows)
                {
                    AddRectangle(triangles, {{2, bottom, -9}, {2, top, -9}, {2, top, 0}, {2, bottom, 0}});
                    AddRectangle(triangles, {{2, bottom, 0}, {2, top, 0}, {9, top, 0}, {9, bottom, 0}});
                }
            });
        PhysicsComponent *walker = AddWalker({0, 0, z});
        Walk(*walker, {4, 0, 0}, 1);
        return walker->GetPhysicsBodyPosition();
    };
    for (f32 z = 0.05f; z < kWalkerRadius; z += 0.02f)
    {
        const Vector3 plain = walkPast({{-9, 0}}, z);
        EXPECT_GT(plain.z, kWalkerRadius - 0.01f);
        EXPECT_LT(Length3(walkPast({{-9, -0.9f}, {-0.9f, 0}}, z) - plain), 0.002f) << z;
    }
}

TEST_F(FrameMoveTest, PassesAGateByItsMaskOrWhenTheMaterialOpens)
{
    constexpr NameHash kGate = 7;
    constexpr u16 kGateFlag = 0x40;
    LoadFloorWith(
        [](Triangles &triangles) {
            AddRectangle(triangles, {{2, 0, -9}, {2, -3, -9}, {2, -3, 9}, {2, 0, 9}}, kGate, kGateFlag);
        });
    PhysicsComponent *walker = AddWalker({0, 0, 0}), *ghost = AddWalker({0, 0, 3});
    ghost->SetPhysicsBodySurfaceMask(kGateFlag);
    Walk(*ghost, {4, 0, 0}, 1);
    EXPECT_GT(ghost->GetPhysicsBodyPosition().x, 3.9f);
    Walk(*walker, {4, 0, 0}, 1);
    EXPECT_LT(walker->GetPhysicsBodyPosition().x, 2);

    SetSurfaceFlagsLookup([](NameHash material)
                          { return material == kGate ? TriangleCache::kDefaultExcludeMask : u16(0); });
    RaiseSurfaceRevision();
    Walk(*walker, {4, 0, 0}, 1);
    EXPECT_GT(walker->GetPhysicsBodyPosition().x, 5);
    SetSurfaceFlagsLookup(nullptr);
}

TEST_F(FrameMoveTest, StepsOntoAndOverBodiesOfAnyShape)
{
    LoadFloor();
    const CollisionMesh mesh = MakeBoxMesh({{-1, 1}, {-0.2f, 0}, {-1, 1}});
    AddBody(BodyKind::Fixed, &mShapes.emplace_back(mesh), BodyShapeKind::Mesh, {2, 0, 0});
    AddBody(BodyKind::OwnerMoved, {4, -0.2f, 0}, {1, 0.2f, 1});
    AddBody(BodyKind::Fixed, {6, 1.55f, 0}, {2, 2, 2}, BodyShapeKind::Sphere);
    PhysicsComponent *walker = AddWalker({0, -0.005f, 0});
    for (const Vector3 &wanted : {Vector3{2, -0.2f, 0}, {4, -0.4f, 0}, {6, -0.45f, 0}, {8, 0, 0}})
    {
        Walk(*walker, {2, 0, 0}, 1);
        EXPECT_LT(Length3(walker->GetPhysicsBodyPosition() - wanted), 0.01f) << wanted.x;
    }
}

TEST_F(FrameMoveTest, WithoutGravitySlidesInAnyDirectionAndIsSlowedBySlowMotion)
{
    LoadFloorWith([](Triangles &triangles) { AddBox(triangles, {{2, 3}, {-9, 0}, {-9, 9}}); });
    PhysicsComponent *flier = AddWalker({0, -1, 0});
    flier->SetPhysicsBodyFlag(BodyHasGravity, false);
    flier->SetFrameVelocity({4, -2, 1});
    for (u32 frame = 0; frame < 120; ++frame)
    {
        StepPhysicsWorld(1.0f / 60, 0.5f);
    }
    EXPECT_LT(Length3(flier->GetPhysicsBodyPosition() - Vector3{1.645f, -3, 1}), 0.01f);
    EXPECT_LT(Length3(flier->GetPhysicsBodyVelocity() - Vector3{0, -2, 1}), 0.01f);
}

TEST_F(FrameMoveTest, SlidesDownACliffThoughItPushesUp)
{
    LoadFloorWith([](Triangles &triangles) { AddRamp(triangles, 2, 7, 9); });
    PhysicsComponent *walker = AddWalker({5, -6, 0});
    Walk(*walker, {5, 0, 0}, 3);
    EXPECT_TRUE(walker->HasLanded());
    EXPECT_GT(walker->GetPhysicsBodyPosition().y, -0.01f);
}

TEST_F(FrameMoveTest, LeavesWhatItIsPutIntoAndWhatClosesOnIt)
{
    LoadFloorWith([](Triangles &triangles) { AddBox(triangles, {{2, 3}, {-3, 0}, {-9, 9}}); });
    PhysicsComponent *sunk = AddWalker({1.8f, 0.3f, 0}), *pushed = AddWalker({-5, 0, 0});
    PhysicsComponent *twins[] = {AddWalker({-5, 0, 8}), AddWalker({-5, 0, 8})};
    PhysicsComponent *door = AddBody(BodyKind::OwnerMoved, {-7, -1, 0}, {0.1f, 1, 1});
    Run(2, 60, [&](f32 time) { door->SetPhysicsBodyPosition({-7 + 2 * time, -1, 0}); });
    EXPECT_LT(Length3(sunk->GetPhysicsBodyPosition() - Vector3{1.65f, 0, 0}), 0.01f);
    EXPECT_NEAR(pushed->GetPhysicsBodyPosition().x, door->GetPhysicsBodyPosition().x + 0.45f, 0.01f);
    const Vector3 apart = twins[0]->GetPhysicsBodyPosition() - twins[1]->GetPhysicsBodyPosition();
    EXPECT_NEAR(std::hypot(apart.x, apart.z), 2 * kWalkerRadius, 0.01f);
}

TEST_F(FrameMoveTest, BlockEachOtherUnlessTheirFiltersSayNo)
{
    LoadFloor();
    PhysicsComponent *a = AddWalker({-3, 0, 0}), *b = AddWalker({3, 0, 0});
    a->SetPhysicsBodyFlag(BodyReportsContacts, true);
    b->SetPhysicsBodyFlag(BodyKeepsPartners, true);
    Walk(*a, {4, 0, 0}, 2);
    EXPECT_NEAR(a->GetPhysicsBodyPosition().x, 3 - 2 * kWalkerRadius, 0.01f);
    EXPECT_EQ(b->GetPhysicsBodyPosition().x, 3);
    ASSERT_EQ(b->GetContactPartners().mCount, 1u);
    EXPECT_EQ(b->GetContactPartners()[0].mBody, a->GetBodyId());
    ASSERT_EQ(GetCollisionEvents().mCount, 1u);
    EXPECT_NEAR(GetCollisionEvents()[0].mVelocity.x, 4, 0.01f);

    b->SetPhysicsBodyLink(a->GetBodyId());
    Walk(*a, {4, 0, 0}, 1);
    EXPECT_GT(a->GetPhysicsBodyPosition().x, 6);
}

TEST_F(FrameMoveTest, PushesACrateAsFarAsTheWallAndLetsItSleep)
{
    LoadFloorWith([](Triangles &triangles) { AddBox(triangles, {{6, 7}, {-3, 0}, {-9, 9}}); });
    for (const u32 rate : kFrameRates)
    {
        SCOPED_TRACE(rate);
        ResetPhysicsWorld();
        PhysicsComponent *crate = AddBody(BodyKind::Free, {2, -0.5f, 0}, {0.5f, 0.5f, 0.5f});
        crate->SetPhysicsBodyInverseMass(1.0f / 20);
        crate->SetPhysicsBodyContactMode(BodyTurns::None);
        crate->SetFriction(0.4f);
        PhysicsComponent *walker = AddWalker({0, 0, 0});
        Walk(*walker, {}, 2, rate);
        ASSERT_TRUE(crate->IsPhysicsBodyAtRest());
        Walk(*walker, {2, 0, 0}, 4, rate);
        EXPECT_NEAR(crate->GetPhysicsBodyPosition().x, 5.5f, 0.02f);
        EXPECT_NEAR(walker->GetPhysicsBodyPosition().x, 5 - kWalkerRadius, 0.03f);

        walker->SetPhysicsBodyPosition({5.5f, -1.5f, 0});
        Walk(*walker, {}, 4, rate);
        EXPECT_NEAR(walker->GetPhysicsBodyPosition().y, -1, 0.015f);
        EXPECT_TRUE(walker->HasLanded());
        EXPECT_TRUE(crate->IsPhysicsBodyAtRest());
    }
}

TEST_F(FrameMoveTest, RidesACarrierRoundAndDownAndAConveyorUpToAWall)
{
    LoadFloorWith([](Triangles &triangles) { AddBox(triangles, {{12, 13}, {-3, 0}, {-9, 9}}); });
    PhysicsComponent *table = AddBody(BodyKind::OwnerMoved, {0, -9, 0}, {3, 0.1f, 3});
    table->SetPhysicsBodyPoseTracking(true);
    PhysicsComponent *rider = AddWalker({0, -9.105f, 2}), *conveyed = AddWalker({10, 0, 0});
    rider->SetPhysicsBodyContactMode(BodyTurns::Upright);
    new ConveyorForceVolume({3, 0, 0}, {{5, 1, 1}, {10, 0, 0}, {}});
    const auto turn = [&](f32 time)
    {
        const f32 part = std::clamp(time - 0.2f, 0.0f, 1.0f);
        table->SetPhysicsBodyPosition({0, -9 + 8 * part, 0});
        table->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, part * kPi / 2, 0}));
    };
    Run(1.5f, 30, turn);
    EXPECT_LT(Length3(rider->GetPhysicsBodyPosition() - Vector3{2, -1.105f, 0}), 0.005f);
    EXPECT_GT(rider->GetPhysicsBodyOrientation().GetForward().x, 0.999f);
    EXPECT_NEAR(conveyed->GetPhysicsBodyPosition().x, 12 - kWalkerRadius, 0.01f);

    DestroyPhysicsBody(table);
    Walk(*rider, {}, 1);
    EXPECT_NEAR(rider->GetPhysicsBodyPosition().y, 0, 0.01f);
}

/// The carrier jumps past a wall, over any distance.
TEST_F(FrameMoveTest, JumpsWithItsCarrier)
{
    LoadFloorWith([](Triangles &triangles) { AddBox(triangles, {{2, 3}, {-9, 0}, {-9, 9}}); });
    for (const f32 way : {7.0f, 40.0f})
    {
        PhysicsComponent *bed = AddBody(BodyKind::OwnerMoved, {0, -1, 0}, {1, 0.1f, 1});
        bed->SetPhysicsBodyPoseTracking(true);
        PhysicsComponent *rider = AddWalker({0.5f, -1.105f, 0});
        Run(0.5f, 30, [](f32) {});
        bed->SetPhysicsBodyPosition({way, -1, 0});
        Run(1.0f / 30, 30, [](f32) {});
        EXPECT_TRUE(rider->HasLanded()) << "he never loses his footing";
        Run(0.5f, 30, [](f32) {});
        EXPECT_LT(Length3(rider->GetPhysicsBodyPosition() - Vector3{way + 0.5f, -1.105f, 0}), 0.01f) << way;
        ResetPhysicsWorld();
    }
}

TEST_F(FrameMoveTest, PeopleDoNotPushARiderOffItsCarrier)
{
    LoadFloor();
    AddBody(BodyKind::OwnerMoved, {0, -1, 0}, {1, 0.1f, 1})->SetPhysicsBodyPoseTracking(true);
    PhysicsComponent *rider = AddWalker({0.95f, -1.105f, 0});
    Run(0.5f, 30, [](f32) {});
    AddBody(BodyKind::OwnerMoved, {0.75f, -2, 0}, {0.35f, 0.9f, 0.35f}, BodyShapeKind::Capsule);
    Run(0.5f, 30, [](f32) {});
    EXPECT_NEAR(rider->GetPhysicsBodyPosition().y, -1.105f, 0.01f);
}

TEST_F(FrameMoveTest, ReportsItsImpactAndIsTurnedAsideByWhatDeflects)
{
    LoadFloor();
    AddBody(BodyKind::Fixed, {0, -0.5f, 0}, {0.5f, 0.5f, 0.5f})->SetPhysicsBodyFlag(BodyDeflectsLanding, true);
    PhysicsComponent *deflected = AddWalker({0, -2, 0.1f}), *falling = AddWalker({5, -5, 0});
    falling->SetPhysicsBodyFlag(BodyReportsImpacts, true);
    for (u32 step = 0; step < 100 && !falling->HasLanded(); ++step)
    {
        Step(1);
    }
    ASSERT_EQ(GetCollisionEvents().mCount, 1u);
    EXPECT_NEAR(GetCollisionEvents()[0].mVelocity.y, 10, 0.2f);
    EXPECT_LT(Length3(GetCollisionEvents()[0].mPoint - Vector3{5, 0, 0}), 0.01f);
    Step(180);
    EXPECT_NEAR(deflected->GetPhysicsBodyPosition().y, 0, 0.01f);
}

TEST_F(FrameMoveTest, AVehicleTipsToLieOnTheSlope)
{
    constexpr f32 kSlope = 0.25f;
    LoadFloorWith([](Triangles &triangles) { AddRamp(triangles, 2, 18, 16 * kSlope); });
    const Vector3 normal = Normalised({-kSlope, -1, 0});
    for (const bool byProbing : {true, false})
    {
        for (const f32 yaw : {0.0f, kPi / 2})
        {
            SCOPED_TRACE(testing::Message() << byProbing << ", " << yaw);
            ResetPhysicsWorld();
            gPhysicsWorld.mSettlesByProbing = byProbing;
            PhysicsComponent *car = AddBody(BodyKind::FrameMoved, {-2, -0.6f, 0}, {1, 0.5f, 2});
            car->SetPhysicsBodyFlag(BodyTurnsWithGround, true);
            car->SetPhysicsBodyContactMode(BodyTurns::All);
            car->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, yaw, 0}));
            Walk(*car, {}, 1);
            EXPECT_GT(car->GetPhysicsBodyOrientation().GetDown().y, 0.9999f);
            Walk(*car, {3, 0, 0}, 4);
            Walk(*car, {}, 2);
            EXPECT_NEAR(car->GetPhysicsBodyPosition().x, 10, 0.3f);
            EXPECT_LT(Dot3(car->GetPhysicsBodyOrientation().GetDown(), normal), -0.999f);
            EXPECT_NEAR(Dot3(car->GetPhysicsBodyPosition() - Vector3{2, 0, 0}, normal), 0.52f, 0.04f);
        }
    }
}

TEST_F(FrameMoveTest, AVehicleGoesOverAKerbButNotUpAWall)
{
    for (const auto &[height, passes] : {std::pair{0.005f, true}, {0.1f, true}, {0.3f, false}})
    {
        LoadFloorWith([height = height](Triangles &triangles) { AddBox(triangles, {{3, 12}, {-height, 0}, {-9, 9}}); });
        ResetPhysicsWorld();
        PhysicsComponent *car = AddBody(BodyKind::FrameMoved, {0, -0.51f, 0}, {1, 0.5f, 2});
        Walk(*car, {5, 0, 0}, 1.2f);
        EXPECT_NEAR(car->GetPhysicsBodyPosition().x, passes ? 6 : 2, 0.1f) << height;
        EXPECT_NEAR(car->GetPhysicsBodyPosition().y, -0.5f - (passes ? height : 0), 0.01f);
    }
}

TEST_F(FrameMoveTest, ARiderIsDrawnWhereHeStandsOnHisVehicle)
{
    LoadFloor();
    for (const u32 rate : kFrameRates)
    {
        PhysicsComponent *car = AddBody(BodyKind::FrameMoved, {-20, -0.51f, 0}, {1, 0.5f, 2});
        car->SetPhysicsBodyPoseTracking(true);
        PhysicsComponent *rider = AddWalker({-20, -1.02f, 0});
        const auto drive = [&](f32) { Steer(*car, {10, 0, 0}); };
        Run(0.2f, rate, [](f32) {});
        Run(0.5f, rate, drive);
        const f32 place = rider->GetDrawnPlace().mPosition.x - car->GetDrawnPlace().mPosition.x;
        EXPECT_NEAR(place, 0, 0.01f);
        for (u32 frame = 0; frame < 60; ++frame)
        {
            Run(1 / f32(rate), rate, drive);
            ASSERT_NEAR(rider->GetDrawnPlace().mPosition.x - car->GetDrawnPlace().mPosition.x, place, 0.002f);
        }
        ResetPhysicsWorld();
    }
}

/// Dropped weapons, which people walk through.
TEST_F(FrameMoveTest, AVehicleTakesAlongWhatIsDroppedOnItAndDrivesOverTheRest)
{
    LoadFloor();
    PhysicsComponent *car = AddBody(BodyKind::FrameMoved, {-20, -0.51f, 0}, {1, 0.5f, 2});
    car->SetPhysicsBodyPoseTracking(true);
    car->SetPhysicsBodyInverseMass(1.0f / 4500);
    PhysicsComponent *weapons[] = {AddBody(BodyKind::Free, {-20, -1.5f, 0}, {0.3f, 0.05f, 0.1f}),
                                   AddBody(BodyKind::Free, {-15, -0.1f, 0}, {0.3f, 0.05f, 0.1f})};
    for (PhysicsComponent *weapon : weapons)
    {
        weapon->SetPhysicsBodyFlag(BodyPassesOthers, true);
        weapon->SetPhysicsBodyFlag(BodyLiesOnOthers, true);
    }
    Run(1, 60, [](f32) {});
    EXPECT_NEAR(weapons[0]->GetPhysicsBodyPosition().y, -1.05f, 0.03f);
    Run(1, 60, [&](f32) { Steer(*car, {10, 0, 0}); });
    EXPECT_NEAR(car->GetPhysicsBodyPosition().x, -10, 0.2f);
    EXPECT_NEAR(weapons[0]->GetDrawnPlace().mPosition.x, car->GetDrawnPlace().mPosition.x, 0.05f);
    EXPECT_NEAR(weapons[1]->GetPhysicsBodyPosition().x, -15, 0.05f);
    weapons[0]->AddPhysicsBodyMotion(kWorldUp, true); // on a bump
    Run(0.8f, 60, [&](f32) { Steer(*car, {10, 0, 0}); });
    EXPECT_NEAR(weapons[0]->GetDrawnPlace().mPosition.x, car->GetDrawnPlace().mPosition.x, 0.05f);
}

TEST_F(FrameMoveTest, AVehicleThatIsPutDownAskewSettlesFastOnRequest)
{
    LoadFloor();
    PhysicsComponent *cars[2];
    for (u32 i = 0; i < 2; ++i)
    {
        cars[i] = AddBody(BodyKind::FrameMoved, {9 * f32(i), -0.8f, 0}, {1, 0.5f, 2});
        cars[i]->SetPhysicsBodyFlag(BodyTurnsWithGround, true);
        cars[i]->SetPhysicsBodyContactMode(BodyTurns::All);
        cars[i]->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, 0, 0.3f}));
    }
    cars[1]->SettleFast();
    Step(30);
    EXPECT_GT(cars[1]->GetPhysicsBodyOrientation().GetDown().y,
              cars[0]->GetPhysicsBodyOrientation().GetDown().y + 0.002f);
}

TEST_F(FrameMoveTest, DirectContactsBounceOnlyWhatIsFastAndKeepWhatParts)
{
    PhysicsBody &body = *AddBody(BodyKind::Free, {})->GetBody();
    const ContactPoint floor[] = {{{0.25f, 0.25f, 0}, kWorldUp}, {{-0.25f, 0.25f, 0}, kWorldUp}};
    for (const auto &[before, after] : {std::pair{0.1f, -0.05f}, {0.009f, 0}, {-0.1f, -0.1f}})
    {
        body.mLinearVelocity = {0, before, 0};
        ResolveStaticContacts(body, Span<const ContactPoint>(floor), Bounce::Yes);
        EXPECT_NEAR(body.mLinearVelocity.y, after, 1e-5f);
        EXPECT_EQ(body.mAngularVelocity, Vector3());
    }
}

TEST_F(FrameMoveTest, ContactSetBrakesNoHarderThanItIsPressed)
{
    PhysicsBody &body = *AddBody(BodyKind::Free, {})->GetBody();
    body.mFriction = 0.5f;
    const Vector3 centre[] = {{}};
    const struct
    {
        Vector3 mBefore, mAfter;
        f32 mSpin;
    } cases[] = {{{1, 0.1f, 0}, {0.925f, -0.05f, 0}, 0.95f}, // half of the 0.15 that turn it back
                 {{0.02f, 0.1f, 0}, {0, -0.05f, 0}, 0.95f},
                 {{1, -0.1f, 0}, {1, -0.1f, 0}, 1}};
    for (const auto &[before, after, spin] : cases)
    {
        body.mLinearVelocity = before;
        body.mAngularVelocity = {0, 1, 0};
        ResolveContactSet(body, Span<const Vector3>(centre), kWorldUp, Bounce::Yes);
        EXPECT_LT(Length3(body.mLinearVelocity - after), 1e-5f) << before.x << " " << before.y;
        EXPECT_NEAR(body.mAngularVelocity.y, spin, 1e-5f);
    }

    const Vector3 foot[] = {{0, 0.25f, 0.25f}, {0, 0.25f, -0.25f}};
    body.mLinearVelocity = {0.01f, 0.1f, 0};
    body.mAngularVelocity = {};
    ResolveContactSet(body, Span<const Vector3>(foot), kWorldUp, Bounce::No);
    EXPECT_LT(Length3(BodyPointVelocity(body, foot[0])), 1e-4f);
    EXPECT_NEAR(body.mLinearVelocity.x, 0.006f, 1e-5f) << "it rolls over its foot";
}

TEST_F(FrameMoveTest, ACrowdAmongRubbleStaysOutOfEverythingWithAnyNumberOfWorkers)
{
    RandomState random;
    const auto next = [&random](f32 least, f32 most) { return RandomFloatInRange(random, least, most); };
    std::vector<Bounds> solids{{{-19, -18}, {-9, 0}, {-19, 19}},
                               {{18, 19}, {-9, 0}, {-19, 19}},
                               {{-19, 19}, {-9, 0}, {-19, -18}},
                               {{-19, 19}, {-9, 0}, {18, 19}}};
    for (u32 i = 0; i < 150; ++i)
    {
        const Vector3 corner{next(-18, 16), -next(0.1f, i % 2 ? 0.5f : 2.5f), next(-18, 16)};
        solids.push_back({{corner.x, corner.x + next(0.05f, 2)},
                          {corner.y, corner.y + next(0.05f, 2)},
                          {corner.z, corner.z + next(0.05f, 2)}});
    }
    LoadFloorWith(
        [&](Triangles &triangles)
        {
            for (const Bounds &solid : solids)
            {
                AddBox(triangles, solid);
            }
        });
    std::vector<u64> hashes;
    for (const i32 workers : {0, 1, 7})
    {
        ResetPhysicsWorld();
        SetWorkerCount(workers);
        InitTaskSystem();
        random = {};
        std::vector<std::pair<PhysicsComponent *, Vector3>> crowd;
        for (u32 i = 0; i < 144; ++i)
        {
            crowd.push_back({AddWalker({f32(i % 12) * 3 - 16.5f, -3, f32(i / 12) * 3 - 16.5f}), {}});
        }
        f32 deepest = 0, closest = 1;
        const auto steer = [&](f32)
        {
            for (auto &[walker, velocity] : crowd)
            {
                velocity = next(0, 1) < 0.03f ? Vector3{next(-6, 6), 0, next(-6, 6)} : velocity;
                Steer(*walker, velocity);
                const Vector3 feet = walker->GetPhysicsBodyPosition();
                const Bounds around = walker->GetPhysicsBodyBounds();
                deepest = std::max(deepest, feet.y);
                for (u32 i = 0; i < solids.size() && workers == 0; ++i)
                {
                    deepest = std::max(deepest, solids[i].Overlaps(around) ? GetDepthInBox(feet, solids[i]) : 0);
                }
                for (u32 i = 0; workers == 0 && crowd[i].first != walker; ++i)
                {
                    const Vector3 apart = crowd[i].first->GetPhysicsBodyPosition() - feet;
                    closest = std::min(closest, Length3({apart.x, std::max(std::fabs(apart.y) - 1.1f, 0.0f), apart.z}));
                }
            }
        };
        Run(15, 30, steer);
        ShutdownTaskSystem();
        EXPECT_LT(deepest, 0.002f);
        EXPECT_GT(closest, 2 * kWalkerRadius - 0.002f);
        hashes.push_back(HashPhysicsState());
        EXPECT_EQ(hashes.back(), hashes[0]);
    }
    SetWorkerCount(-1);
}
}
