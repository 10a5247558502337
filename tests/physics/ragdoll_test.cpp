#include "physics/ragdoll_slots.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "physics/collision/convex.h"
#include "physics/collision_events.h"
#include "physics/ragdoll_step.h"
#include "test_bodies.h"
#include "test_person.h"
#include "test_walker.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kStairs = 14;
constexpr f32 kStairHeight = 0.17f, kStairDepth = 0.3f;

class RagdollTest : public BodiesTest
{
protected:
    /// Down along x from height 2.4 to the floor, with a wall at its end.
    static std::vector<Bounds> LoadStairs()
    {
        std::vector<Bounds> solids{{{-30, 30}, {0, 1}, {-30, 30}}, {{9, 10}, {-4, 0}, {-9, 9}}};
        for (u32 i = 0; i < kStairs; ++i)
        {
            const f32 x = kStairDepth * f32(i), height = kStairHeight * f32(kStairs - i);
            solids.push_back({{i ? x : -5, x + kStairDepth}, {-height, 0}, {-6, 6}});
        }
        Triangles triangles;
        for (const Bounds &solid : solids)
        {
            AddBox(triangles, solid);
        }
        LoadTestWorld(triangles);
        return solids;
    }

    /// Standing there, with the feet at the place.
    std::vector<BodyPlace> GetStandingPose(const Vector3 &place, const Matrix3 &turn) const
    {
        std::vector<BodyPlace> bones;
        for (const RagdollSkeletonBone &bone : mPerson.mBones)
        {
            bones.push_back({place + ToWorld(turn, bone.mPosition), turn * bone.mOrientation});
        }
        return bones;
    }

    Ragdoll *AddRagdoll(const Vector3 &place, const Matrix3 &turn = {})
    {
        const std::vector<BodyPlace> bones = GetStandingPose(place, turn);
        mRagdolls.push_back(FindRagdoll(CreateRagdoll(mDefinition, bones)));
        return mRagdolls.back();
    }

    static f32 GetWidestGap(const Ragdoll &ragdoll)
    {
        f32 widest = 0;
        for (const Joint &joint : ragdoll.mJoints)
        {
            const auto place = [](const JointSide &side)
            {
                const PhysicsBody &body = *FindPhysicsBodyById(side.mBody);
                return body.mPosition + ToWorld(body.mRotation, side.mAnchor);
            };
            widest = std::max(widest, Length3(place(joint.mSides[0]) - place(joint.mSides[1])));
        }
        return widest;
    }

    /// Returns the angle by which a joint is bent beyond the limits of its part, calculated without the solver.
    /// Straight across the bend counts as not bent.
    f32 GetWorstBend(const Ragdoll &ragdoll) const
    {
        f32 worst = 0;
        for (u32 i = 1; i < mPerson.mParts.size(); ++i)
        {
            const RagdollPart &part = mPerson.mParts[i];
            const Vector3 stored = mDefinition.mBodies[i].mRotation.mAxes[2];
            // Where the limb points, relative to its parent's stored rotation.
            const Vector3 along =
                ToWorld(mDefinition.mBodies[part.mParent].mRotation,
                        ToLocal(ragdoll.mBodies[part.mParent]->mRotation, ragdoll.mBodies[i]->mRotation.mAxes[2]));
            const f32 bend = std::atan2(Dot3(part.mHinge, Cross3(stored, along)), Dot3(stored, along));
            worst = std::max({worst, bend - part.mMostBend, part.mLeastBend - bend});
        }
        return worst;
    }

    const TestPerson mPerson;
    const RagdollDefinition mDefinition = mPerson.Make();
    std::vector<Ragdoll *> mRagdolls;
};
}

static f32 GetDepthInSolids(const PhysicsBody &body, const std::vector<Bounds> &solids)
{
    const SupportProxy proxy =
        ProxyFromShape(body.mShapeKind, body.mShape.mHalfExtents, body.mRotation, body.mPosition, body.mPosition);
    f32 deepest = 0;
    for (const Bounds &solid : solids)
    {
        Penetration overlap;
        if (ComputePenetration(proxy, ProxyFromBox(MakeOrientedBox(solid)), overlap))
        {
            deepest = std::max(deepest, overlap.mDepth);
        }
    }
    return deepest;
}

TEST_F(RagdollTest, TwentyThrownDownStairsLieStillWithinFiveSeconds)
{
    const std::vector<Bounds> solids = LoadStairs();
    RandomState random{1, 4};
    const auto any = [&random](f32 least, f32 most) { return RandomFloatInRange(random, least, most); };
    for (u32 i = 0; i < 20; ++i)
    {
        const Matrix3 turn = MatrixFromEulerAngles({any(-0.5f, 0.5f), any(-kPi, kPi), any(-0.5f, 0.5f)});
        Ragdoll &ragdoll =
            *AddRagdoll({-1.1f * f32(i / 5), -2.45f - 0.2f * f32(i % 2), f32(i % 5) * 1.2f - 2.4f}, turn);
        ApplyRagdollImpulse(ragdoll, {any(2, 6), any(-2, 1), any(-1, 1)});
        ApplyRagdollImpulseAtPoint(ragdoll, ragdoll.mBodies[1]->mPosition, {any(0, 100), 0, any(-50, 50)});
    }
    f32 widest = 0;
    for (u32 step = 0; step < 90 * 5; ++step)
    {
        Step(1);
        for (const Ragdoll *ragdoll : mRagdolls)
        {
            widest = std::max(widest, GetWidestGap(*ragdoll));
        }
    }
    EXPECT_LT(widest, 0.05f);
    EXPECT_EQ(CountMovingRagdolls(), 0u);
    const u64 state = HashPhysicsState();
    f32 deepest = 0, worstBend = 0;
    for (const Ragdoll *ragdoll : mRagdolls)
    {
        EXPECT_LT(GetWidestGap(*ragdoll), 0.005f);
        worstBend = std::max(worstBend, GetWorstBend(*ragdoll));
        for (const PhysicsBody *body : ragdoll->mBodies)
        {
            deepest = std::max(deepest, GetDepthInSolids(*body, solids));
        }
    }
    EXPECT_LT(deepest, 0.006f);
    EXPECT_LT(worstBend, 0.05f);
    Step(90);
    EXPECT_EQ(HashPhysicsState(), state) << "they don't even tremble";
}

/// Four at a time fall down narrow stairs, onto those who already lie there.
TEST_F(RagdollTest, HeapsLieStillSoonAndNobodyHangsInTheAir)
{
    std::vector<Bounds> solids{{{-30, 30}, {0, 1}, {-30, 30}},
                               {{6.2f, 7}, {-4, 0}, {-9, 9}},
                               {{-6, 8}, {-6, 0}, {-2, -0.9f}},
                               {{-6, 8}, {-6, 0}, {0.9f, 2}}};
    for (u32 i = 0; i < kStairs; ++i)
    {
        const f32 x = kStairDepth * f32(i), height = kStairHeight * f32(kStairs - i);
        solids.push_back({{i ? x : -5, x + kStairDepth}, {-height, 0}, {-0.9f, 0.9f}});
    }
    Triangles triangles;
    for (const Bounds &solid : solids)
    {
        AddBox(triangles, solid);
    }
    LoadTestWorld(triangles);
    RandomState random{1, 4};
    const auto any = [&random](f32 least, f32 most) { return RandomFloatInRange(random, least, most); };
    for (u32 i = 0; i < 20; ++i)
    {
        const f32 x = 0.9f * f32(i % 4);
        Ragdoll &ragdoll = *AddRagdoll({x, -2.45f + 0.56f * x, i & 1 ? -0.35f : 0.35f},
                                       MatrixFromEulerAngles({any(-0.2f, 0.2f), any(-kPi, kPi), 0}));
        const Vector3 point = GetRagdollRootPosition(ragdoll) + Vector3{0, any(-0.5f, 0.7f), 0};
        HitRagdoll(ragdoll, point, Normalised(Vector3{1, 0, any(-0.3f, 0.3f)}) * 400);
        Step(i % 4 == 3 ? 63 : 2);
    }
    Step(90 * 4);
    EXPECT_EQ(CountMovingRagdolls(), 0u);

    // When woken, they have nowhere to fall.
    std::vector<std::pair<const PhysicsBody *, f32>> before;
    for (Ragdoll *ragdoll : mRagdolls)
    {
        for (const PhysicsBody *body : ragdoll->mBodies)
        {
            before.emplace_back(body, body->mPosition.y);
        }
        WakeRagdoll(*ragdoll);
    }
    Step(45);
    f32 sum = 0;
    for (const auto &[body, height] : before)
    {
        EXPECT_LT(body->mPosition.y - height, 0.4f);
        sum += std::max(body->mPosition.y - height, 0.0f);
    }
    EXPECT_LT(sum / f32(before.size()), 0.02f);
}

TEST_F(RagdollTest, TakesAllBonesAlongAsTheyLayOnTheirBodies)
{
    LoadFloor();
    TestPerson person;
    person.mBones.push_back({{0.25f, -0.7f, 0.05f}, MatrixFromEulerAngles({1, 2, 3}), 11}); // a finger
    const RagdollDefinition definition = person.Make();
    const Matrix3 turn = MatrixFromEulerAngles({0.1f, 1, 0});
    std::vector<BodyPlace> bones, drawn(person.mBones.size());
    for (const RagdollSkeletonBone &bone : person.mBones)
    {
        bones.push_back({Vector3{3, -1, 2} + ToWorld(turn, bone.mPosition), turn * bone.mOrientation});
    }
    const i32 index = CreateRagdoll(definition, bones);
    ASSERT_NE(index, kNoIndex);
    const Ragdoll &ragdoll = *FindRagdoll(index);
    const auto getPose = [&] { GetRagdollPose(ragdoll, drawn); };
    getPose();
    for (u32 i = 0; i < bones.size(); ++i)
    {
        EXPECT_LT(Length3(drawn[i].mPosition - bones[i].mPosition), 1e-4f);
        EXPECT_TRUE(Matrix3x3NearlyEqual(drawn[i].mOrientation, bones[i].mOrientation, 1e-4f));
    }
    Step(360);
    getPose();
    EXPECT_GT(drawn[2].mPosition.y, -0.3f) << "the head is on the floor";
    const auto getFinger = [](const std::vector<BodyPlace> &pose)
    { return ToLocal(pose[11].mOrientation, pose.back().mPosition - pose[11].mPosition); };
    EXPECT_LT(Length3(getFinger(drawn) - getFinger(bones)), 1e-4f);
    EXPECT_EQ(CreateRagdoll(definition, {bones.data(), u32(bones.size() - 1)}), kNoIndex);
    ReleaseRagdoll(index);
    EXPECT_FALSE(FindRagdoll(index));
    EXPECT_EQ(GetBodyCount(), 0u);
}

TEST_F(RagdollTest, WakesWhenPushedAndStopsNobody)
{
    LoadFloor();
    Ragdoll &ragdoll = *AddRagdoll({0, -0.02f, 0});
    SetRagdollEntity(ragdoll, 5);
    SetRagdollFlag(ragdoll, RagdollReportsImpacts, true);
    u32 events = 0;
    for (u32 frame = 0; frame < 200; ++frame)
    {
        StepPhysicsWorld(2 * kPhysicsStep);
        EXPECT_LE(GetCollisionEvents().mCount, 1u) << "one for all of it";
        events += GetCollisionEvents().mCount && GetCollisionEvents()[0].mFirstEntity == 5;
    }
    EXPECT_GT(events, 20u);
    ASSERT_TRUE(IsRagdollAtRest(ragdoll));

    const Vector3 place = GetRagdollRootPosition(ragdoll);
    const SweepResult sweep = SweepPhysicsWorld({.mStart = place - Vector3{3, 0, 0},
                                                 .mDelta = {6, 0, 0},
                                                 .mShape = MakeUniformOrientedBox(0.05f),
                                                 .mFlags = SweepStops | SweepBodies});
    EXPECT_FALSE(sweep.HitSomething());
    PhysicsComponent *walker = AddWalker({place.x - 2, 0, place.z});
    f32 highest = 0;
    for (u32 frame = 0; frame < 120; ++frame)
    {
        Steer(*walker, {2, 0, 0});
        StepPhysicsWorld(1 / 60.0f);
        highest = std::min(highest, walker->GetPhysicsBodyPosition().y);
    }
    EXPECT_NEAR(walker->GetPhysicsBodyPosition().x, place.x + 2, 0.05f);
    EXPECT_GT(highest, -0.01f);
    EXPECT_GT(Length3(GetRagdollRootPosition(ragdoll) - place), 0.1f);

    Step(720);
    ASSERT_TRUE(IsRagdollAtRest(ragdoll));
    ApplyRagdollImpulseAtPoint(ragdoll, ragdoll.mBodies[2]->mPosition, {0, 0, 50});
    EXPECT_FALSE(IsRagdollAtRest(ragdoll));
    EXPECT_NEAR(ragdoll.mBodies[2]->mLinearVelocity.z, 50 / 5.0f * kPhysicsStep, 1e-5f);
    EXPECT_EQ(ragdoll.mBodies[0]->mLinearVelocity, Vector3());

    const auto getMomentum = [&ragdoll]
    {
        Vector3 sum;
        for (const PhysicsBody *body : ragdoll.mBodies)
        {
            sum += body->mLinearVelocity / (body->mInverseMass * kPhysicsStep);
        }
        return sum;
    };
    const Vector3 before = getMomentum();
    HitRagdoll(ragdoll, ragdoll.mBodies[5]->mPosition, {30, 0, 0});
    EXPECT_LT(Length3(getMomentum() - before - Vector3{30, 0, 0}), 0.01f);
    EXPECT_GT(ragdoll.mBodies[14]->mLinearVelocity.x, 0);
}

TEST_F(RagdollTest, HangsOnItsPinAndRidesOnALiftAtRest)
{
    PhysicsComponent *lift = AddBody(BodyKind::OwnerMoved, {0, 0.25f, 0}, {3, 0.25f, 3});
    lift->SetPhysicsBodyPoseTracking(true);
    Ragdoll &rider = *AddRagdoll({0, -0.02f, 0}), &hanging = *AddRagdoll({9, -5, 0});
    const Vector3 neck = hanging.mBodies[2]->mPosition;
    ASSERT_TRUE(PinRagdollBone(hanging, 2, neck));
    Step(600);
    EXPECT_TRUE(IsRagdollAtRest(rider));
    EXPECT_LT(Length3(hanging.mBodies[2]->mPosition - neck), 0.01f);
    EXPECT_LT(GetWidestGap(hanging), 0.01f);

    const Vector3 place = GetRagdollRootPosition(rider);
    for (u32 step = 1; step <= 90; ++step)
    {
        lift->SetPhysicsBodyPosition({0.02f * f32(step), 0.25f, 0});
        Step(1);
    }
    EXPECT_TRUE(IsRagdollAtRest(rider));
    EXPECT_LT(Length3(GetRagdollRootPosition(rider) - place - Vector3{1.8f, 0, 0}), 0.03f);
    UnpinRagdoll(hanging);
    Step(45);
    EXPECT_GT(hanging.mBodies[2]->mPosition.y, neck.y + 0.8f);
}

TEST_F(RagdollTest, TheLeastImportantIsGivenUpWhenThereAreTwenty)
{
    const std::vector<BodyPlace> bones = GetStandingPose({}, {});
    RagdollRequest request{.mDefinition = &mDefinition, .mBones = bones};
    std::vector<RagdollHandle> slots;
    const auto add = [&](i32 priority, bool isProtected)
    {
        request.mPriority = priority;
        request.mIsProtected = isProtected;
        slots.push_back(CreateRagdollSlot(request));
        Step(1); // so that each has an age of its own
        return slots.back();
    };
    const auto isFading = [&](u32 i) { return FindRagdollSlot(slots[i]) && FindRagdollSlot(slots[i])->IsFading(); };
    add(0, true); // the least priority, but protected
    for (u32 i = 1; i < 20; ++i)
    {
        add(i == 7 ? 5 : 10, false);
    }
    EXPECT_NE(slots[0], kNoRagdollSlot);
    EXPECT_FALSE(isFading(7));
    add(10, false);
    EXPECT_TRUE(isFading(7)) << "the least priority";
    add(10, false);
    EXPECT_TRUE(isFading(1)) << "the oldest of its like";
    EXPECT_FALSE(isFading(0));

    gFrameTimer.mScaledFrameTime = 0.4f;
    EXPECT_FLOAT_EQ(UpdateRagdollSlot(*FindRagdollSlot(slots[7])), 0.6f);
    UpdateRagdollSlot(*FindRagdollSlot(slots[7]));
    EXPECT_EQ(UpdateRagdollSlot(*FindRagdollSlot(slots[7])), 0);
    EXPECT_FALSE(FindRagdollSlot(slots[7]));
    gFrameTimer = {};

    while (slots.size() < 120)
    {
        ASSERT_NE(add(10, false), kNoRagdollSlot);
        ASSERT_LE(GetRagdollSlotCount(), 50u);
    }
    EXPECT_TRUE(FindRagdollSlot(slots[0]));
    ReleaseAllRagdollSlots();
    EXPECT_EQ(GetBodyCount(), 0u);
}

TEST_F(RagdollTest, TheDeadAreClearedAwayAfterAWhile)
{
    struct Dead final : RagdolledCharacter
    {
        bool MayGiveRagdollUp() const override { return true; }
        void ReleaseCharacterRagdoll() override { mIsGone = true; }
        bool IsSeen() const override { return mIsSeen; }
        bool mIsGone = false, mIsSeen = false;
    };
    for (const auto &[count, lying, undisturbed, force, goes] : {std::tuple{21u, 12.0f, 2.0f, false, true},
                                                                 {19u, 12.0f, 2.0f, false, false},
                                                                 {19u, 31.0f, 2.0f, false, false},
                                                                 {19u, 31.0f, 2.0f, true, true},
                                                                 {19u, 31.0f, 11.0f, false, true}})
    {
        std::vector<Dead> dead(count);
        gFrameTimer.mScaledTime = 100;
        for (Dead &one : dead)
        {
            AddRagdolledCharacter(one);
            one.mRagdolledTime = 100;
        }
        dead[3].mRagdolledTime = 100 - lying;
        dead[3].mDisturbedTime = 100 - undisturbed;
        dead[3].mIsSeen = true;
        ReleaseIdleRagdolls(false);
        EXPECT_FALSE(dead[3].mIsGone) << "nobody vanishes before his eyes";
        dead[3].mIsSeen = force;
        ReleaseIdleRagdolls(force);
        for (Dead &one : dead)
        {
            EXPECT_EQ(one.mIsGone, goes && &one == &dead[3]);
            RemoveRagdolledCharacter(one);
        }
    }
    gFrameTimer = {};
}

/// He has stood on it, so he falls with its speed.
TEST_F(RagdollTest, LiesOnADrivingVehicleWhereItHasFallen)
{
    LoadFloor();
    PhysicsComponent *car = AddBody(BodyKind::FrameMoved, {-30, -0.51f, 0}, {3, 0.5f, 1.5f});
    car->SetPhysicsBodyPoseTracking(true);
    const Vector3 velocity = {10, 0, 0};
    const auto drive = [&](u32 frames)
    {
        for (u32 frame = 0; frame < frames; ++frame)
        {
            Steer(*car, velocity);
            StepPhysicsWorld(1.0f / 60, 1);
        }
    };
    drive(12);
    const Ragdoll &ragdoll = *AddRagdoll(car->GetPhysicsBodyPosition() - Vector3{0, 0.52f, 0});
    ApplyRagdollImpulse(*mRagdolls[0], velocity);
    drive(180);
    const Vector3 way = GetRagdollRootPosition(ragdoll) - car->GetPhysicsBodyPosition();
    EXPECT_LT(std::hypot(way.x, way.z), 1.3f);
    EXPECT_LT(way.y, -0.5f);
}

TEST_F(RagdollTest, StoredPosesStandWhereTheModelStands)
{
    const StoredBonePose pose[] = {{{0, -1, 0}, QuaternionFromAxisAngle({0, 1, 0}, kPi / 2)}, {{0, 0, 2}, {}}};
    const BodyPlace root{{5, 0, 0}, {}};
    std::vector<BodyPlace> bones(mDefinition.mBones.GetCount());
    const Span<BodyPlace> out(bones.data(), u32(bones.size()));
    ComputeRagdollBoneFrames(mDefinition, pose, false, {0, -0.5f, 0}, root, out);
    EXPECT_LT(Length3(bones[0].mPosition - Vector3{5, -1.5f, 0}), 1e-5f);
    EXPECT_LT(Length3(bones[1].mPosition - Vector3{7, -1.5f, 0}), 1e-5f);
    EXPECT_LT(Length3(bones[2].mPosition - Vector3{7, -2.5f, 0}), 1e-5f) << "the first record for those without one";
    ComputeRagdollBoneFrames(mDefinition, pose, true, {0, -0.5f, 0}, root, out);
    EXPECT_EQ(bones[1].mPosition, (Vector3{0, 0, 2}));
    EXPECT_TRUE(QuaternionsNearlyEqual(
        QuaternionFromBodyRotation(TransposeMatrix3ToRows(bones[0].mOrientation)), pose[0].mRotation, 1e-5f));
}
}
