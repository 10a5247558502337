/*
 * Puts joints through a stepped physics world: they must hold bodies together, stop turns at their
 * limits, break when told to, and come back from a stream as they were. Bodies are added through
 * the fixture and joined where they stand, then stepped while gaps, angles or positions are
 * measured. The y axis points down, so a falling body's y grows. Where a test runs several cases,
 * ResetPhysicsWorld clears the world between them, and bodies and joints are made anew for each.
 */
#include "physics/joints.h"

#include "core/streams/record_fields.h"
#include "physics/joint_solver.h"
#include "test_bodies.h"

#include <cmath>
#include <cstring>

namespace Kovra
{
namespace
{
class JointTest : public BodiesTest
{
protected:
    /// second: null for the world.
    static JointId Join(const PhysicsComponent *first, const PhysicsComponent *second, const Vector3 &place)
    {
        JointId id = kNoJoint;
        // The id has to be assigned before FindJoint can give the joint to attach. A null second
        // body means the one-body kind here and kNoBody below, so that kind and sides agree.
        AssignJointId(id, second ? JointKind::TwoBody : JointKind::OneBody);
        AttachJointAtTransform(*FindJoint(id), place, {}, first->GetBodyId(), second ? second->GetBodyId() : kNoBody);
        return id;
    }

    // Brings the anchors of both sides into world space and measures between them. A joint that
    // holds perfectly gives 0.
    static f32 GetGap(JointId id)
    {
        const auto place = [](const JointSide &side)
        {
            const PhysicsBody *body = FindPhysicsBodyById(side.mBody);
            // A side without a body has its anchor in world space already, so it is taken as it
            // stands.
            return body ? body->mPosition + ToWorld(body->mRotation, side.mAnchor) : side.mAnchor;
        };
        return Length3(place(FindJoint(id)->mSides[0]) - place(FindJoint(id)->mSides[1]));
    }

    /// Level along x from the origin, where it is held. Returns the joints.
    std::vector<JointId> AddChain(u32 count)
    {
        std::vector<JointId> joints;
        for (u32 i = 0; i < count; ++i)
        {
            PhysicsComponent *before = i ? mLinks.back() : nullptr;
            // Links are 0.4 long and touch. Link 2 has its centre at 1.0 and reaches from 0.8 to
            // 1.2; its joint sits at 0.8, on the face shared with link 1.
            mLinks.push_back(AddBody(BodyKind::Free, {0.2f + 0.4f * f32(i), 0, 0}, {0.2f, 0.05f, 0.05f}));
            mLinks.back()->SetPhysicsBodyLink(before ? before->GetBodyId() : kNoBody);
            joints.push_back(Join(mLinks.back(), before, {0.4f * f32(i), 0, 0}));
        }
        return joints;
    }

    // In chain order: side 0 of joint i is link i, and side 1 is link i - 1, or the world for
    // joint 0. The tests rely on this when they index links and joints alike.
    std::vector<PhysicsComponent *> mLinks;
};
}

TEST_F(JointTest, AChainSwingsHoldsSleepsAndFallsWhereALinkGoes)
{
    std::vector<JointId> joints = AddChain(10);
    f32 widest = 0, highest = 0;
    for (u32 step = 0; step < 90 * 120; ++step)
    {
        Step(1);
        f32 height = 0;
        for (u32 i = 0; i < joints.size(); ++i)
        {
            widest = std::max(widest, GetGap(joints[i]));
            // With y down, the sum of -y is the height of the whole chain. It is 0 while the chain
            // lies level, and a swing from rest can't bring it above that without added energy.
            height -= mLinks[i]->GetPhysicsBodyPosition().y;
        }
        highest = std::max(highest, height);
    }
    EXPECT_LT(widest, 0.03f);
    EXPECT_LE(highest, 0) << "it has gained energy";
    for (u32 i = 0; i < joints.size(); ++i)
    {
        EXPECT_TRUE(mLinks[i]->IsPhysicsBodyAtRest());
        EXPECT_LT(GetGap(joints[i]), 0.01f);
    }

    // Joints 5 and 6 both touch link 5, so both turn inactive, though FindJoint still returns
    // them. Links 6 to 9 fall as one piece, which joint 8 shows by its small gap.
    DestroyPhysicsBody(mLinks[5]);
    Step(180);
    EXPECT_GT(mLinks[6]->GetPhysicsBodyPosition().y, 15);
    EXPECT_LT(GetGap(joints[8]), 0.01f);
    EXPECT_FALSE(FindJoint(joints[5])->mIsActive || FindJoint(joints[6])->mIsActive);
    // Five links of 0.4 reach 2 down at most, so a y under 2 means that link 4 still hangs from
    // the origin.
    EXPECT_LT(mLinks[4]->GetPhysicsBodyPosition().y, 2);

    // Joint 0 is the chain's one hold on the world, so without it the upper links must fall too.
    EXPECT_TRUE(RemoveJoint(joints[0]));
    Step(90);
    EXPECT_GT(mLinks[0]->GetPhysicsBodyPosition().y, 4);
    ResetPhysicsWorld();
    EXPECT_EQ(GetJointCount(), 0u);
}

TEST_F(JointTest, WhatHangsOnAMovedBodyGoesWithIt)
{
    for (const BodyKind kind : {BodyKind::OwnerMoved, BodyKind::FrameMoved})
    {
        PhysicsComponent *hook = AddBody(kind, {0, 0, 0}), *load = AddBody(BodyKind::Free, {0, 1, 0});
        hook->SetPhysicsBodyFlag(BodyHasGravity, false);
        const JointId joint = Join(hook, load, {0, 0.5f, 0});
        // The load starts straight below the hook and gets time to settle, so that what is
        // measured next comes from the hook's motion.
        Step(180);
        for (u32 step = 0; step < 180; ++step)
        {
            hook->SetFrameVelocity({0.9f, 0, 0});
            // At 90 steps a second, 0.9 a second is 0.01 a step. The OwnerMoved hook has its
            // position set to match that velocity; the FrameMoved one gets the velocity alone.
            if (kind == BodyKind::OwnerMoved)
            {
                hook->SetPhysicsBodyPosition({0.01f * f32(step), 0, 0});
            }
            Step(1);
            ASSERT_LT(GetGap(joint), 0.015f);
        }
        // 180 steps of 0.01 make 1.8. The load may swing, hence the wide tolerance.
        EXPECT_NEAR(load->GetPhysicsBodyPosition().x, 1.8f, 0.3f);
        ResetPhysicsWorld();
    }
}

/// Bodies at rest turn less and less, until the numbers are too small to have a length.
TEST_F(JointTest, StiffnessBearsTheFaintestSpin)
{
    PhysicsComponent *bodies[2];
    for (u32 i = 0; i < 2; ++i)
    {
        bodies[i] = AddBody(BodyKind::Free, {0.25f * f32(i), 0, 0}, {0.0625f, 0.0625f, 0.0625f});
        bodies[i]->SetPhysicsBodyFlag(BodyHasGravity, false);
    }
    FindJoint(Join(bodies[0], bodies[1], {0.125f, 0, 0}))->mStiffness = 0.3f;
    // A float can't hold the square of such spins for long: 1e-19 squared is 1e-38, at the edge of
    // the normal range, and 1e-23 squared is already 0. Dividing by a length got that way would
    // give NaN or infinity.
    for (f32 spin = 1e-19f; spin > 1e-27f; spin *= 0.7f)
    {
        PhysicsBody &body = *FindPhysicsBodyById(bodies[0]->GetBodyId());
        // Velocities are set afresh each round, so the solver meets exactly this spin and not what
        // the last step left over.
        StopBody(*FindPhysicsBodyById(bodies[1]->GetBodyId()));
        body.mLinearVelocity = {};
        body.mAngularVelocity = {spin, spin, 0};
        bodies[0]->WakeComponentBody();
        Step(1);
        // A NaN or infinity in one component carries through the length and the sum, so a single
        // check covers both vectors.
        ASSERT_TRUE(std::isfinite(Length3(body.mAngularVelocity) + Length3(body.mPosition))) << spin;
    }
}

TEST_F(JointTest, LimitsStopTheirOwnTurnOnly)
{
    constexpr u32 kSwings = JointLimitsFirstSwing | JointLimitsSecondSwing;
    // Each joint gets all three limits, but only those named in its options may act. A spin about
    // x meets the first swing limit, about y the second and about z the twist limit. Rows with 0
    // spin about an axis whose limit is off. The slanted cone row ends between the two swing
    // limits.
    const struct
    {
        u32 mOptions;
        Vector3 mAxis;
        f32 mLimit; // that it is to stay at, or 0
    } cases[] = {{JointLimitsFirstSwing, {1, 0, 0}, 0.5f},
                 {JointLimitsFirstSwing, {0, 1, 0}, 0},
                 {JointLimitsSecondSwing, {0, 1, 0}, 0.7f},
                 {JointLimitsTwist, {0, 0, 1}, 0.9f},
                 {JointLimitsTwist, {1, 0, 0}, 0},
                 {kSwings, {0, 0, 1}, 0},
                 {kSwings | JointSwingsInCone, {1, 0, 0}, 0.5f},
                 {kSwings | JointSwingsInCone, Normalised({1, 1, 0}), 0.64f}};
    for (const auto &test : cases)
    {
        // Bit 0 picks the sense of the spin, bit 1 whether the other side is a fixed body or the
        // world. Variant 3 thus spins forwards against a body.
        for (const u32 variant : {0, 1, 2, 3})
        {
            SCOPED_TRACE(testing::Message() << "case " << &test - cases << ", variant " << variant);
            ResetPhysicsWorld();
            PhysicsComponent *body = AddBody(BodyKind::Free, {});
            body->SetPhysicsBodyFlag(BodyHasGravity, false);
            Joint &joint = *FindJoint(Join(body, variant & 2 ? AddBody(BodyKind::Fixed, {5, 0, 0}) : nullptr, {}));
            joint.mOptions = test.mOptions;
            joint.mFirstSwingLimit = 0.5f, joint.mSecondSwingLimit = 0.7f, joint.mTwistLimit = 0.9f;
            body->SetPhysicsComponentVelocities({}, (variant & 1 ? 3.0f : -3.0f) * test.mAxis);
            f32 furthest = 0;
            for (u32 step = 0; step < 60; ++step)
            {
                Step(1);
                // w is the cosine of half the angle, so 0.969 stands for a turn of 0.5. Its sign
                // is dropped because q and -q are the same turn, and it is capped at 1 because
                // acos gives NaN beyond that.
                const f32 w = std::fabs(body->FillBodyStateRecord().mOrientation.w);
                furthest = std::max(furthest, 2 * std::acos(std::min(w, 1.0f)));
            }
            // 1.49 is the turn expected of a body that nothing stops, far enough past the largest
            // limit, 0.9, to show one that acts about the wrong axis.
            EXPECT_NEAR(furthest, test.mLimit ? test.mLimit : 1.49f, 0.09f);
        }
    }
    EXPECT_EQ(FastAngle(0, 0), 0);
}

TEST_F(JointTest, LimitsBearTheWeightOfAllThatHangsOnThem)
{
    constexpr f32 kLimit = 0.1f;
    for (const JointId id : AddChain(6))
    {
        // The joint is attached again at the world place it already has, worked out from side 0,
        // to change its axes. The third one, about which it twists, now lies along -x, so that
        // both swings are bends of the chain.
        Joint &joint = *FindJoint(id);
        joint.mOptions = JointLimitsFirstSwing | JointLimitsSecondSwing | JointSwingsInCone;
        joint.mFirstSwingLimit = joint.mSecondSwingLimit = kLimit;
        // Along the chain, and not across it.
        AttachJointAtTransform(joint,
                               ToWorld(FindPhysicsBodyById(joint.mSides[0].mBody)->mRotation, joint.mSides[0].mAnchor) +
                                   FindPhysicsBodyById(joint.mSides[0].mBody)->mPosition,
                               {{{0, 0, 1, 0}, {0, 1, 0, 0}, {-1, 0, 0, 0}}},
                               joint.mSides[0].mBody,
                               joint.mSides[1].mBody);
    }
    Step(600);
    for (u32 i = 0; i < mLinks.size(); ++i)
    {
        const Vector3 along = mLinks[i]->GetPhysicsBodyOrientation().GetRight();
        // The first link is measured against the world's x axis, along which the chain was laid
        // out. Each bend is judged alone, so the end of the chain may lean by the sum of six.
        const Vector3 before = i ? mLinks[i - 1]->GetPhysicsBodyOrientation().GetRight() : Vector3{1, 0, 0};
        EXPECT_LT(std::acos(std::min(Dot3(along, before), 1.0f)), kLimit + 0.03f) << i;
    }
}

TEST_F(JointTest, BreaksBeyondItsSpeedOrWhenItsStrengthIsUsedUp)
{
    // With the same strength, a jerk of 15 must leave the joint whole and one of 25 must break it
    // at once. If it also wears out, 25 takes three jerks, and without JointBreaks it holds for
    // good.
    const struct
    {
        u32 mOptions;
        f32 mSpeed;
        u32 mJerks; // that it takes, the last included; 9: all
    } cases[] = {{0, 25, 9}, {JointBreaks, 15, 9}, {JointBreaks, 25, 1}, {JointBreaks | JointWearsOut, 25, 3}};
    for (const auto &test : cases)
    {
        for (const bool hasTwo : {false, true})
        {
            ResetPhysicsWorld();
            PhysicsComponent *body = AddBody(BodyKind::Free, {});
            const JointId id = Join(body, hasTwo ? AddBody(BodyKind::Fixed, {-5, 0, 0}) : nullptr, {});
            FindJoint(id)->mOptions = test.mOptions;
            FindJoint(id)->mStrength = 50;
            u32 jerks = 0;
            // A broken joint is no longer found by its id, which ends the loop. The count goes up
            // after the jerk, so a break at the first gives 1, and 9 means that it never broke.
            for (; jerks < 9 && FindJoint(id); ++jerks)
            {
                body->SetPhysicsComponentVelocities({test.mSpeed, 0, 0}, {});
                Step(10);
            }
            EXPECT_EQ(jerks, test.mJerks) << test.mOptions;
        }
    }
}

TEST_F(JointTest, IsReadAsItWasWrittenAndRefusedWithoutNumbers)
{
    // A word is 4 bytes, so the records take 144 and 148.
    for (const auto &[kind, words] : {std::pair{JointKind::OneBody, 36u}, {JointKind::TwoBody, 37u}})
    {
        Joint joint{1, 2, 3, 4, 5, 6, 7, JointBreaks, kind};
        joint.mSides[0] = {TransposeMatrix3ToRows(MatrixFromEulerAngles({1, 2, 3})), {1, 2, 3}};
        joint.mSides[1] = {TransposeMatrix3ToRows(MatrixFromEulerAngles({3, 2, 1})), {4, 5, 6}};
        MemoryStream stream;
        WriteRecord(stream, joint);
        ASSERT_EQ(stream.GetData().mCount, 4 * words);
        f32 head[5];
        std::memcpy(head, stream.GetData().begin(), sizeof(head));
        // Writing and reading could agree on a wrong layout, so the first five words are compared
        // with fixed numbers as well.
        EXPECT_EQ(std::vector(head, head + 5), (std::vector<f32>{0, 2, 1, 2, 3}));

        Joint read{.mKind = kind};
        MemoryStream input(stream.GetData()), again;
        ReadRecord(input, read);
        WriteRecord(again, read);
        // Comparing what is written again, byte by byte, covers the fields of the record without
        // naming them.
        EXPECT_TRUE(std::equal(stream.GetData().begin(), stream.GetData().end(), again.GetData().begin()));

        // Writing lets the NaN through; it is reading that must mark the stream as failed.
        joint.mSides[1].mAnchor.y = NAN;
        MemoryStream damaged;
        WriteRecord(damaged, joint);
        MemoryStream damagedInput(damaged.GetData());
        ReadRecord(damagedInput, read);
        EXPECT_TRUE(damagedInput.HasFailed());
    }
}
}
