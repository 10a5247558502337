#include "core/maths/random.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "physics/collision/clearance.h"
#include "physics/collision_events.h"
#include "physics/force_volumes.h"
#include "physics/joints.h"
#include "physics/ragdoll.h"
#include "test_bodies.h"
#include "test_person.h"
#include "test_walker.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
using Bodies = BodiesTest;

static void ExpectNear(const Vector3 &value, const Vector3 &wanted, f32 tolerance)
{
    EXPECT_LE(Length3(value - wanted), tolerance) << value.x << " " << value.y << " " << value.z;
}

static void LetDrift(PhysicsComponent *body, const Vector3 &velocity, const Vector3 &spin = {})
{
    body->SetPhysicsBodyFlag(BodyHasGravity, false);
    body->SetBodyLinearDamping(0);
    body->SetBodyAngularDamping(0);
    body->SetPhysicsComponentVelocities(velocity, spin);
}

TEST_F(Bodies, FrameTimeBecomesSteps)
{
    struct Case
    {
        f32 mScaledTime, mScale; // the time in steps
        bool mIsPaused;
        f32 mMoved, mLeftOver;
    };
    constexpr Case kCases[] = {{1, 1, false, 1, 0},
                               {2.5f, 1, false, 2, 0.5f},
                               {0.5f, 1, false, 0, 0.5f},
                               {45.25f, 1, false, 7, 0.25f},
                               {1, 0.5f, false, 1, 0}, // two steps of half the way
                               {3, 2, false, 3, 0},
                               {1, 0, false, 0, 0},
                               {1, 1, true, 0, 0}};
    const FrameTimer before = gFrameTimer;
    for (const Case &test : kCases)
    {
        SCOPED_TRACE(&test - kCases);
        ResetPhysicsWorld();
        PhysicsComponent *body = AddBody(BodyKind::Free, {});
        LetDrift(body, {1 / kPhysicsStep, 0, 0});
        gFrameTimer.mScaledFrameTime = test.mScaledTime * kPhysicsStep;
        gFrameTimer.mTimeScale = test.mScale;
        gFrameTimer.mPaused = test.mIsPaused;
        PhysicsFrameTask();
        EXPECT_NEAR(body->GetPhysicsBodyPosition().x, test.mMoved, 1e-4f);
        EXPECT_NEAR(gPhysicsWorld.mAccumulator / kPhysicsStep, test.mLeftOver, 1e-3f);
    }
    gFrameTimer = before;
}

/// A hit far from the middle makes a helmet spin, and the ground would then throw it far away.
TEST_F(Bodies, StayInReachHoweverTheyArePushed)
{
    constexpr f32 kNoNumber = __builtin_nanf(""), kFastest = 5; // metres in a step
    struct Case
    {
        Vector3 mImpulse, mArm;
    };
    constexpr Case kCases[] = {
        {{100, 0, 0}, {0, 60, 0}}, {{1e7f, 1e7f, 0}, {}}, {{3e38f, 3e38f, 0}, {0, 0, 1}}, {{kNoNumber, 0, 0}, {}}};
    LoadFloor();
    for (const Case &test : kCases)
    {
        SCOPED_TRACE(&test - kCases);
        PhysicsComponent *body = AddBody(BodyKind::Free, {0, 0.12f, 0}, {0.15f, 0.1f, 0.15f});
        body->SetPhysicsBodyInverseMass(1);
        Step(2);
        body->ApplyImpulseAtPoint(test.mImpulse, body->GetPhysicsBodyCentre() + test.mArm, false);
        for (u32 step = 0; step < 60; ++step)
        {
            const Vector3 before = body->GetPhysicsBodyCentre();
            Step(1);
            ASSERT_LE(Length3(body->GetPhysicsBodyCentre() - before), kFastest + 0.1f) << step;
        }
        const Vector3 place = body->GetPhysicsBodyPosition();
        body->SetPhysicsBodyPosition({kNoNumber, 0, 0});
        body->SetPhysicsBodyOrientation(MatrixFromAxes({kNoNumber, 0, 0}, {0, 1, 0}, {0, 0, 1}));
        EXPECT_EQ(body->GetPhysicsBodyPosition(), place);
        DestroyPhysicsBody(body);
    }
}

TEST_F(Bodies, FallsAlikeInSlowMotionAndByItsOwnGravity)
{
    for (const f32 dilation : {1.0f, 0.25f})
    {
        PhysicsComponent *body = AddBody(BodyKind::Free, {});
        body->SetOwnGravity({0, 0, 3});
        body->SetGravityFactor(2);
        for (u32 step = 0; f32(step) * dilation < 90; ++step)
        {
            StepPhysicsWorld(kPhysicsStep, dilation);
        }
        ExpectNear(body->GetPhysicsBodyVelocity(), {0, 0, 19.14f}, 0.02f); // a little is lost to damping
        DestroyPhysicsBody(body);
    }
}

TEST_F(Bodies, DrawnPlaceMovesEvenlyAtAnyFrameRate)
{
    for (const f32 rate : {30.0f, 60.0f, 144.0f})
    {
        ResetPhysicsWorld();
        PhysicsComponent *body = AddBody(BodyKind::Free, {});
        LetDrift(body, {9, 0, 0}, {0, 1, 0});
        for (u32 frame = 1; frame < 20; ++frame)
        {
            StepPhysicsWorld(1 / rate);
            const f32 time = std::max(f32(frame) / rate - kPhysicsStep, 0.0f);
            const BodyPlace drawn = body->GetDrawnPlace();
            ExpectNear(drawn.mPosition, {9 * time, 0, 0}, 1e-3f);
            ExpectNear(drawn.mOrientation.GetForward(), {std::sin(time), 0, std::cos(time)}, 1e-3f);
        }
    }
}

TEST_F(Bodies, MassAndPlaceFollowTheShape)
{
    PhysicsComponent *plate = AddBody(BodyKind::Free, {}, {0.01f, 1, 1});
    ExpectNear(plate->GetBody()->mLocalInverseInertia, {1.5f, 2.99252f, 2.99252f}, 1e-4f);
    plate->SetPhysicsComponentMode(BodyKind::Fixed);
    ExpectNear(plate->GetBody()->mLocalInverseInertia, {}, 0);
    plate->AddPhysicsBodyMotion({0, 10, 0}, false);
    ExpectNear(plate->GetPhysicsBodyVelocity(), {}, 0);

    PhysicsComponent *ball = AddBody(BodyKind::Free, {}, {0.5f, 0.1f, 0.1f}, BodyShapeKind::Sphere);
    ball->SetPhysicsBodyInverseMass(2);
    ball->ApplyImpulseAtPoint({0, 1, 0}, {0.5f, 0, 0}, false);
    ExpectNear(ball->FillBodyStateRecord().mLinearVelocity, {0, 2, 0}, 1e-4f);
    ExpectNear(ball->FillBodyStateRecord().mAngularVelocity, {0, 0, 10}, 1e-4f);

    const EntityCollisionShape hanging(Bounds{{-0.5f, 0.5f}, {0, 2}, {-0.5f, 0.5f}});
    PhysicsComponent *lamp = AddBody(BodyKind::Free, &hanging, BodyShapeKind::Box, {5, 0, 0});
    lamp->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, 0, kPi / 2}));
    ExpectNear(lamp->GetPhysicsBodyPosition(), {5, 0, 0}, 1e-5f);
    ExpectNear(lamp->GetPhysicsBodyCentre(), {4, 0, 0}, 1e-5f);
    ExpectNear(lamp->GetPhysicsBodyBounds().GetHalfExtents(), {1, 0.5f, 0.5f}, 1e-5f);
}

TEST_F(Bodies, LocksLimitTurning)
{
    const auto spin = [this](BodyTurns turns, const Vector3 &speed)
    {
        ResetPhysicsWorld();
        PhysicsComponent *body = AddBody(BodyKind::Free, {});
        body->SetPhysicsBodyContactMode(turns);
        LetDrift(body, {}, speed);
        Step(90);
        return body->GetPhysicsBodyOrientation();
    };
    EXPECT_TRUE(Matrix3x3NearlyEqual(spin(BodyTurns::None, {1, 1, 0}), {}, 1e-5f));
    EXPECT_TRUE(Matrix3x3NearlyEqual(spin(BodyTurns::Upright, {1, 1, 0}), MatrixFromEulerAngles({0, 1, 0}), 0.01f));
    EXPECT_TRUE(
        Matrix3x3NearlyEqual(spin(BodyTurns::Slight, {0, 0, 1}), MatrixFromEulerAngles({0, 0, kPi / 8}), 1e-3f));
}

TEST_F(Bodies, IdOfDestroyedBodyNamesNoOther)
{
    PhysicsComponent *first = AddBody(BodyKind::Fixed, {});
    first->SetPhysicsBodyOwner(7);
    const BodyId id = first->GetBodyId();
    EXPECT_EQ(FindBodyOwner(id), 7u);
    DestroyPhysicsBody(first);
    AddBody(BodyKind::Free, {})->SetPhysicsBodyOwner(8);
    EXPECT_EQ(FindBodyOwner(id), kNoEntity);
    EXPECT_EQ(FindBodyOwner(kNoBody), kNoEntity);
    EXPECT_EQ(CreatePhysicsComponent(BodyKind(4)), nullptr);
}

TEST_F(Bodies, CollisionKeepsMomentumAtAnySpeedUnlessFiltered)
{
    using Filter = void (*)(PhysicsComponent & thrown, PhysicsComponent & hit);
    constexpr Filter kFilters[] = {
        nullptr,
        [](PhysicsComponent &thrown, PhysicsComponent &hit) { hit.SetPhysicsBodyLink(thrown.GetBodyId()); },
        [](PhysicsComponent &thrown, PhysicsComponent &) { thrown.SetPhysicsBodyCollisionMask(0); },
        [](PhysicsComponent &, PhysicsComponent &hit) { hit.SetPhysicsBodyFlag(BodyPassesOthers, true); },
        [](PhysicsComponent &, PhysicsComponent &hit) { hit.SetPhysicsBodyInactive(true); }};
    for (const Filter &filter : kFilters)
    {
        for (u32 shapes = 0; shapes < 9; ++shapes)
        {
            for (const f32 speed : {5.0f, 400.0f})
            {
                SCOPED_TRACE(testing::Message() << &filter - kFilters << " " << shapes << " " << speed);
                ResetPhysicsWorld();
                PhysicsComponent *thrown =
                    AddBody(BodyKind::Free, {-2, 0, 0}, {0.1f, 0.2f, 0.1f}, BodyShapeKind(shapes % 3));
                PhysicsComponent *hit = AddBody(BodyKind::Free, {}, {0.1f, 0.2f, 0.1f}, BodyShapeKind(shapes / 3));
                LetDrift(thrown, {speed, 0, 0});
                LetDrift(hit, {});
                if (filter)
                {
                    filter(*thrown, *hit);
                }
                Step(45);
                // They part at a quarter of the speed: each keeps half when it bounces.
                const f32 given = filter ? 0 : 0.625f * speed;
                ExpectNear(hit->GetPhysicsBodyVelocity(), {given, 0, 0}, 0.01f * speed);
                ExpectNear(thrown->GetPhysicsBodyVelocity(), {speed - given, 0, 0}, 0.01f * speed);
            }
        }
    }
}

TEST_F(Bodies, OverlapEndsWithoutThrowingThem)
{
    LoadFloor();
    const PhysicsComponent *lower = AddBody(BodyKind::Free, {0, -0.21f, 0}),
                           *upper = AddBody(BodyKind::Free, {0, -0.5f, 0});
    for (u32 step = 0; step < 90; ++step)
    {
        Step(1);
        ASSERT_GT(upper->GetPhysicsBodyPosition().y, -0.755f);
    }
    EXPECT_NEAR(lower->GetPhysicsBodyPosition().y, -0.25f, 0.005f);
    EXPECT_NEAR(upper->GetPhysicsBodyPosition().y, -0.75f, 0.01f);
}

TEST_F(Bodies, EventsComeOnceAFrameAndOnlyInIt)
{
    LoadFloor();
    PhysicsComponent *crate = AddBody(BodyKind::Free, {0, -0.25f, 0});
    PhysicsComponent *door = AddBody(BodyKind::OwnerMoved, {0.5f, -0.25f, 0});
    crate->SetPhysicsBodyOwner(5);
    door->SetPhysicsBodyOwner(6);
    crate->SetPhysicsBodyFlag(BodyReportsImpacts, true);
    crate->SetPhysicsBodyFlag(BodyKeepsSurfaces, true);
    door->SetPhysicsBodyFlag(BodyReportsContacts, true);
    door->SetPhysicsBodyFlag(BodyKeepsPartners, true);
    crate->SetPhysicsComponentVelocities({0.5f, 0.5f, 0}, {});
    StepPhysicsWorld(5 * kPhysicsStep);

    const Span<const CollisionEvent> events = GetCollisionEvents();
    ASSERT_EQ(events.mCount, 2u);
    EXPECT_EQ(events[0].mFirstEntity, 5u);
    EXPECT_EQ(events[0].mSecondBody, door->GetBodyId());
    ExpectNear(events[0].mNormal, {-1, 0, 0}, 1e-3f);
    ExpectNear(events[0].mPoint, {0.25f, -0.25f, 0}, 0.01f);
    ExpectNear(events[0].mVelocity, {0.5f, 0.61f, 0}, 0.01f);
    EXPECT_TRUE(events[1].IsStatic());
    EXPECT_EQ(events[1].mSurface, 1u);
    ExpectNear(events[1].mNormal, kWorldUp, 1e-3f);
    ASSERT_EQ(door->GetContactPartners().mCount, 1u);
    EXPECT_EQ(door->GetContactPartners()[0].mEntity, 5u);
    EXPECT_EQ(crate->GetSurfacesHit().mCount, 1u);

    StepPhysicsWorld(kPhysicsStep / 4);
    EXPECT_TRUE(GetCollisionEvents().IsEmpty());
    StepPhysicsWorld(kPhysicsStep);
    EXPECT_EQ(GetCollisionEvents().mCount, 2u);
}

TEST_F(Bodies, SlidingBodyReportsTheWallAndNotTheFloor)
{
    Triangles triangles;
    AddFloor(triangles, {-20, 0, -20}, 20, 2);
    AddBox(triangles, {{2, 3}, {-3, 0}, {-9, 9}});
    LoadTestWorld(triangles);
    PhysicsComponent *crate = AddBody(BodyKind::Free, {0, -0.25f, 0});
    crate->SetFriction(0);
    crate->SetPhysicsBodyFlag(BodyReportsImpacts, true);
    crate->SetPhysicsComponentVelocities({5, 0, 0}, {});
    f32 hardest = 0;
    for (u32 frame = 0; frame < 30; ++frame)
    {
        StepPhysicsWorld(2 * kPhysicsStep);
        for (const CollisionEvent &event : GetCollisionEvents())
        {
            hardest = std::max(hardest, -event.mVelocity.x * event.mNormal.x);
        }
    }
    EXPECT_NEAR(hardest, 5, 0.3f);
}

TEST_F(Bodies, SleeperFallsWhenItIsPutIntoTheAir)
{
    LoadFloor();
    PhysicsComponent *crate = AddBody(BodyKind::Free, {0, -0.25f, 0});
    Step(180);
    ASSERT_TRUE(crate->IsPhysicsBodyAtRest());
    crate->SetPhysicsBodyPosition({3, -2, 0});
    Step(180);
    EXPECT_NEAR(crate->GetPhysicsBodyPosition().y, -0.25f, 0.01f);
}

TEST_F(Bodies, ImpulseAtAPointMovesBothKindsAlike)
{
    for (const BodyKind kind : {BodyKind::Free, BodyKind::FrameMoved})
    {
        PhysicsComponent *body = AddBody(kind, {10 * f32(kind), 0, 0});
        body->SetPhysicsBodyFlag(BodyHasGravity, false);
        body->SetPhysicsBodyInverseMass(0.5f);
        body->ApplyImpulseAtPoint({0, 0, 4}, body->GetPhysicsBodyPosition(), false);
        Step(45);
        EXPECT_NEAR(body->GetPhysicsBodyPosition().z, 1, 0.05f);
    }
}

TEST_F(Bodies, LiftCarriesWhatRestsOnIt)
{
    for (const f32 rate : {30.0f, 60.0f, 144.0f})
    {
        ResetPhysicsWorld();
        PhysicsComponent *lift = AddBody(BodyKind::OwnerMoved, {0, 0.25f, 0}, {2, 0.25f, 2});
        lift->SetPhysicsBodyPoseTracking(true);
        const PhysicsComponent *crate = AddBody(BodyKind::Free, {1, -0.25f, 0});
        Step(180);
        for (f32 time = 0; time < 2; time += 1 / rate)
        {
            lift->SetPhysicsBodyPosition({2 * time, 0.25f + 3 * std::sin(3 * time), 0});
            lift->SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, time, 0}));
            StepPhysicsWorld(1 / rate);
        }
        Step(1);
        const Vector3 offset = crate->GetPhysicsBodyPosition() - lift->GetPhysicsBodyPosition();
        ExpectNear(ToLocal(lift->GetPhysicsBodyOrientation(), offset), {1, -0.5f, 0}, 0.01f);

        DestroyPhysicsBody(lift);
        Step(45);
        EXPECT_GT(crate->GetPhysicsBodyVelocity().y, 4);
    }
}

TEST_F(Bodies, ConveyorMovesSleepersAsFarAsItReaches)
{
    LoadFloor();
    const PhysicsComponent *on = AddBody(BodyKind::Free, {0, -0.25f, 0}),
                           *beside = AddBody(BodyKind::Free, {0, -0.25f, 2});
    PhysicsComponent *dropped = AddBody(BodyKind::Free, {0, -0.25f, 0.7f}); // a weapon that others walk through
    dropped->SetPhysicsBodyFlag(BodyPassesOthers, true);
    Step(90);
    ASSERT_TRUE(on->IsPhysicsBodyAtRest());
    new ConveyorForceVolume({1, 0, 0}, {{2, 0.1f, 1}, {}, {}});
    Step(90);
    EXPECT_NEAR(on->GetPhysicsBodyPosition().x, 1, 0.02f);
    EXPECT_NEAR(dropped->GetPhysicsBodyPosition().x, 1, 0.02f);
    Step(270);
    EXPECT_NEAR(on->GetPhysicsBodyPosition().x, 2.25f, 0.02f);
    EXPECT_TRUE(beside->IsPhysicsBodyAtRest());
}

TEST_F(Bodies, ForceVolumesPushInEachStepUntilRemoved)
{
    PhysicsComponent *crate = AddBody(BodyKind::Free, {});
    crate->SetGravityFactor(0);
    ConveyorForceVolume *first = new ConveyorForceVolume({9, 0, 0}, MakeUniformOrientedBox(1));
    ConveyorForceVolume *second = new ConveyorForceVolume({0, 0, 18}, MakeUniformOrientedBox(1));
    EXPECT_EQ(second->GetSerial(), 1);
    Step(1);
    ExpectNear(crate->GetPhysicsBodyPosition(), {0.1f, 0, 0.2f}, 1e-5f);
    first->SetActive(false);
    second->RemoveLater();
    Step(2); // once more
    ExpectNear(crate->GetPhysicsBodyPosition(), {0.1f, 0, 0.4f}, 1e-5f);
    first->SetActive(true);
    Step(1);
    ExpectNear(crate->GetPhysicsBodyPosition(), {0.2f, 0, 0.4f}, 1e-5f);
    ResetPhysicsWorld();
    EXPECT_EQ((new ConveyorForceVolume({}, {}))->GetSerial(), 0);
}

TEST_F(Bodies, TakeRoomFromBoxesThatAskForTheirKind)
{
    const BodyId crate = AddBody(BodyKind::Free, {50, 1, 0})->GetBodyId();
    const Bounds box{{-1, 1}, {0, 2}, {0, 1}};
    EXPECT_FALSE(IsBoxClear({50, 0, 0}, box));
    EXPECT_TRUE(IsBoxClear({50, 0, 0.3f}, box));
    EXPECT_TRUE(IsBoxClear({50, 0, 0}, box, {.mIgnoredBody = crate}));
    EXPECT_TRUE(IsBoxClear({50, 0, 0}, box, {.mBodies = SweepFixedBodies}));
}

TEST_F(Bodies, BoxQueriesAgreeWithLookingAtAll)
{
    RandomState random{3, 4};
    const auto anyVector = [&random](f32 least, f32 most)
    {
        return Vector3{RandomFloatInRange(random, least, most),
                       RandomFloatInRange(random, least, most),
                       RandomFloatInRange(random, least, most)};
    };
    constexpr u16 kKindFlags[] = {SweepFixedBodies, SweepFrameMovedBodies, SweepFreeBodies, SweepOwnerMovedBodies};
    std::vector<PhysicsComponent *> bodies;
    DynamicArray<PhysicsBody *> found;
    for (u32 i = 0; i < 800; ++i)
    {
        bodies.push_back(AddBody(BodyKind(i % 4), anyVector(-40, 40), anyVector(0.1f, i % 11 ? 4 : 20)));
        bodies[i / 2]->SetPhysicsBodyPosition(anyVector(-40, 40));
        bodies[i / 3]->SetPhysicsBodyInactive(i % 5 == 0);

        const OrientedBox box{anyVector(0, i % 7 ? 5 : 30), anyVector(-40, 40), {}};
        const u16 kinds = SweepBodies & ~kKindFlags[i / 4 % 4];
        std::vector<PhysicsBody *> wanted;
        for (const PhysicsComponent *body : bodies)
        {
            if (kinds & kKindFlags[u32(body->GetKind())] && !body->IsPhysicsBodyInactive() &&
                body->GetPhysicsBodyBounds().Overlaps(GetOrientedBoxBounds(box)))
            {
                wanted.push_back(body->GetBody());
            }
        }
        QueryBodiesInBox(found, GetOrientedBoxBounds(box), kinds);
        ASSERT_TRUE(std::is_permutation(found.begin(), found.end(), wanted.begin(), wanted.end())) << i;
        ASSERT_EQ(IsOrientedBoxClear(box, {0, kinds}), wanted.empty()) << i;
    }
}

namespace
{
/// Bodies of all kinds in a yard, made, changed and destroyed at random.
class Crowd : public BodiesTest
{
protected:
    static constexpr u32 kBodies = 2000;
    static constexpr f32 kYard = 38;

    Crowd()
    {
        Triangles triangles;
        AddFloor(triangles, {-40, 0, -40}, 20, 4);
        for (u32 i = 0; i < 40; ++i)
        {
            const f32 x = Any(-kYard, kYard), z = Any(-kYard, kYard);
            AddBox(triangles, {{x, x + 2}, {-Any(0.2f, 2), 0}, {z, z + 2}});
        }
        LoadTestWorld(triangles);
        mMesh = MakeBoxMesh({{-1, 1}, {-0.5f, 0}, {-0.7f, 0.7f}});
        mShapes.emplace_back(mMesh);
        for (u32 i = 0; i < 15; ++i)
        {
            mShapes.emplace_back(Bounds{{-Any(0, 0.5f), Any(0, 0.5f)}, {-Any(0, 1), 0}, {0, i ? Any(0, 1) : 0}});
        }
    }

    f32 Any(f32 least, f32 most) { return RandomFloatInRange(mRandom, least, most); }
    u32 AnyBelow(u32 count) { return std::min(u32(Any(0, f32(count))), count - 1); }
    Vector3 AnyVector(f32 most) { return {Any(-most, most), Any(-most, most), Any(-most, most)}; }
    Vector3 AnyPlace() { return {Any(-kYard, kYard), -Any(1, 5), Any(-kYard, kYard)}; }
    BodyKind AnyKind() { return AnyBelow(3) ? BodyKind::Free : BodyKind(AnyBelow(4)); }

    PhysicsComponent *AddAnyBody()
    {
        const BodyKind kind = AnyKind();
        const EntityCollisionShape &shape = mShapes[AnyBelow(u32(mShapes.size()))];
        const BodyShapeKind shapeKind = BodyShapeKind(AnyBelow(4));
        PhysicsComponent *body = AddBody(kind, AnyBelow(50) ? &shape : nullptr, shapeKind, AnyPlace());
        body->SetPhysicsBodyOrientation(MatrixFromEulerAngles(AnyVector(kPi)));
        body->SetPhysicsBodyInverseMass(AnyBelow(50) ? Any(0.01f, 5) : 0);
        body->SetPhysicsBodyContactMode(AnyBelow(5) ? BodyTurns::All : BodyTurns(AnyBelow(4)));
        body->SetPhysicsBodyPoseTracking(AnyBelow(10) == 0);
        body->SetRestitution(Any(0, 1));
        for (const PhysicsBodyFlag flag :
             {BodyKeepsPartners, BodyKeepsSurfaces, BodyReportsContacts, BodyReportsImpacts})
        {
            body->SetPhysicsBodyFlag(flag, AnyBelow(4) == 0);
        }
        return body;
    }

    /// Joins the body to the world, or to another body that is moved near.
    void Join(JointId &id, PhysicsComponent &body, PhysicsComponent &other)
    {
        AssignJointId(id, AnyBelow(3) ? JointKind::TwoBody : JointKind::OneBody);
        Joint &joint = *FindJoint(id);
        joint.mOptions = AnyBelow(64);
        joint.mStrength = Any(0, 100);
        joint.mFirstSwingLimit = Any(0, 2), joint.mSecondSwingLimit = Any(0, 2), joint.mTwistLimit = Any(0, 2);
        const Vector3 place = body.GetPhysicsBodyPosition() + AnyVector(0.5f);
        other.SetPhysicsBodyPosition(place + AnyVector(0.5f));
        const AxisRows axes = TransposeMatrix3ToRows(MatrixFromEulerAngles(AnyVector(kPi)));
        AttachJointAtTransform(joint, place, axes, body.GetBodyId(), other.GetBodyId());
    }

    void Change(PhysicsComponent *&body)
    {
        switch (AnyBelow(7))
        {
        case 0:
            DestroyPhysicsBody(body);
            body = AddAnyBody();
            break;
        case 1:
            body->SetPhysicsComponentMode(AnyKind());
            break;
        case 2:
            body->SetPhysicsBodyInactive(AnyBelow(4) == 0);
            break;
        case 3:
            body->SetPhysicsBodyPosition(AnyPlace());
            break;
        case 4:
            body->SetPhysicsBodyPosition(body->GetPhysicsBodyPosition() + AnyVector(0.1f));
            break;
        default:
            body->AddPhysicsBodyMotion(AnyVector(AnyBelow(20) ? 5 : 100), true);
        }
    }

    /// Lets a character fall in any posture, and so with joints beyond their limits.
    void Fall(i32 &ragdoll)
    {
        ReleaseRagdoll(ragdoll);
        const Vector3 place = AnyPlace();
        std::vector<BodyPlace> bones;
        for (const RagdollBone &bone : mPerson.mBones)
        {
            bones.push_back({place + bone.mPosition, MatrixFromEulerAngles(AnyVector(0.5f))});
        }
        ragdoll = CreateRagdoll(mPerson, bones);
        ApplyRagdollImpulse(*FindRagdoll(ragdoll), AnyVector(10));
    }

    /// Returns the hash of the final state and of all events on the way.
    u64 Run(i32 workers, f32 seconds)
    {
        SetWorkerCount(workers);
        InitTaskSystem();
        mRandom = {11, 12};
        std::vector<PhysicsComponent *> bodies(kBodies);
        std::generate(bodies.begin(), bodies.end(), [this] { return AddAnyBody(); });
        new ConveyorForceVolume({1, 0, 0}, {{10, 1, 3}, {}, {}});
        std::vector<PhysicsComponent *> walkers(100);
        std::generate(walkers.begin(), walkers.end(), [this] { return AddWalker(AnyPlace()); });
        std::vector<JointId> joints(200, kNoJoint);
        std::vector<i32> fallen(20, kNoIndex);
        u64 hash = 0;
        for (f32 time = 0, frame = 0; time < seconds; time += frame)
        {
            for (u32 i = 0; i < 10; ++i)
            {
                Change(bodies[AnyBelow(kBodies)]);
            }
            PhysicsComponent &first = *bodies[AnyBelow(kBodies)], &second = *bodies[AnyBelow(kBodies)];
            Join(joints[AnyBelow(u32(joints.size()))], first, second);
            Fall(fallen[AnyBelow(u32(fallen.size()))]);
            for (u32 i = 0; i < walkers.size(); ++i)
            {
                const f32 heading = time + f32(i);
                Steer(*walkers[i], {3 * std::sin(heading), 0, 3 * std::cos(heading)});
            }
            StepPhysicsWorld(frame = Any(0.005f, 0.05f));
            for (const CollisionEvent &event : GetCollisionEvents())
            {
                hash = hash * 31 + u32(event.mFirstBody) + u32(event.mSecondBody);
            }
        }
        bodies.insert(bodies.end(), walkers.begin(), walkers.end());
        for (const PhysicsComponent *body : bodies)
        {
            const BodyStateRecord state = body->FillBodyStateRecord();
            EXPECT_TRUE(std::isfinite(Length3(state.mPosition) + state.mOrientation.w));
            EXPECT_LT(Length3(state.mLinearVelocity) + Length3(state.mAngularVelocity), 5000);
        }
        hash ^= HashPhysicsState();

        const i32 index = bodies[0]->GetIndex();
        ResetPhysicsWorld();
        EXPECT_EQ(GetBodyCount(), 0u);
        EXPECT_EQ(GetJointCount(), 0u);
        EXPECT_EQ(FindPhysicsComponent(index), nullptr);
        EXPECT_TRUE(GetCollisionEvents().IsEmpty());
        ShutdownTaskSystem();
        SetWorkerCount(-1);
        return hash;
    }

    RandomState mRandom{1, 2};
    CollisionMesh mMesh;
    const RagdollDefinition mPerson = TestPerson().Make();
};
}

TEST_F(Crowd, EndsTheSameWithAnyNumberOfWorkers)
{
    const u64 alone = Run(0, 3);
    EXPECT_EQ(Run(1, 3), alone);
    EXPECT_EQ(Run(7, 3), alone);
}

/// Takes long under the sanitizers, for which it is meant: --gtest_also_run_disabled_tests.
TEST_F(Crowd, DISABLED_EndsTheSameAfterAMinute)
{
    const u64 alone = Run(0, 60);
    EXPECT_EQ(Run(1, 60), alone);
    EXPECT_EQ(Run(7, 60), alone);
}

TEST_F(Bodies, NudgeTurnsAFreeBodyWhateverItsMassAndOnlyShiftsOthers)
{
    const Vector3 points[] = {{5.25f, 0.25f, 0.25f}, {5.25f, 0.25f, -0.25f}};
    const struct
    {
        BodyKind mKind;
        f32 mInverseMass, mRise, mTurn;
    } cases[] = {{BodyKind::Free, 1, 0.01f, 0.012f},
                 {BodyKind::Free, 0.01f, 0.01f, 0.012f},
                 {BodyKind::Free, 0, 0.01f, 0},
                 {BodyKind::FrameMoved, 1, 0.02f, 0}};
    for (const auto &[kind, inverseMass, rise, turn] : cases)
    {
        PhysicsComponent *component = AddBody(kind, {5, 0, 0});
        component->SetPhysicsBodyInverseMass(inverseMass);
        PhysicsBody &body = *component->GetBody();
        NudgeBody(body, 0.02f * kWorldUp, Span<const Vector3>(points));
        ExpectNear(body.mPosition, {5, -rise, 0}, 1e-6f);
        ExpectNear(body.mRotation.mAxes[0], {1, -turn, 0}, 1e-4f);
    }
}
}
