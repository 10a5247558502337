#include "animation/character/animation_controller.h"
#include "animation/ik_chain.h"
#include "tests/animation/test_clips.h"
#include "tests/physics/test_world.h"

namespace Kovra
{
namespace
{
constexpr NameHash kTable = 5;
constexpr f32 kHips = 0.92f, kUpper = 0.45f, kLower = 0.42f;
constexpr f32 kAnkle = 0.08f; // over the ground
constexpr i32 kLeg[2][3] = {{2, 3, 4}, {5, 6, 7}};

struct Gait
{
    const char *mName;
    f32 mSpeed;  // metres a second
    f32 mCycle;  // seconds
    f32 mStands; // part of the cycle in which a foot stands
};

/// A root, hips and two legs that walk.
class FeetTest : public AnimationTest
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(SetSkeletonBoneCount(mSkeleton, 8));
        mSkeleton.mReference[1].mPosition = {0, -kHips, 0};
        for (u32 side = 0; side < 2; ++side)
        {
            const Vector3 offsets[3] = {{side ? 0.1f : -0.1f, 0, 0}, {0, kUpper, 0}, {0, kLower, 0}};
            for (u32 i = 0; i < 3; ++i)
            {
                mSkeleton.mParents[u32(kLeg[side][i])] = i == 0 ? 1 : kLeg[side][i - 1];
                mSkeleton.mReference[u32(kLeg[side][i])].mPosition = offsets[i];
            }
        }
        AnimationClip *rest = new AnimationClip;
        rest->mName.AssignText("bdgapbbd");
        rest->mFlags = AnimationClip::Additive;
        StoreClip(rest);
        PoseTable *table = new PoseTable;
        const Gait gaits[3] = {{"stand", 0, 2, 1}, {"walk", 1.7f, 1.1f, 0.62f}, {"run", 4, 0.7f, 0.4f}};
        for (u32 i = 0; i < 3; ++i)
        {
            PoseTableEntry *entry = table->At(PoseAim::Ready, PoseStance::Stand, PoseSpeed(i)) = new PoseTableEntry;
            entry->mClips.mClip = MakeGait(gaits[i]);
        }
        StorePoseTable(kTable, table);
        mTree.mSkeleton = &mSkeleton;
        mController.mState.mPoseTable = kTable;
        mController.Init();
        for (u32 side = 0; side < 2; ++side)
        {
            GroundChain *chain = new GroundChain(kLeg[side], {}, {0, 1, 0});
            chain->ComputeBendAxes(mSkeleton);
            chain->mHoldBits = side ? ClipTag::RightFootStands : ClipTag::LeftFootStands;
            chain->mFlags |= IkChain::MovesRoot;
            mRig.AddIkChain(side + 1, chain);
        }
        mRig.mMaxRootDrop = 0.5f;
    }

    void TearDown() override
    {
        mController.Shutdown();
        ClearBlendNodeChildren(*mTree.mRoot);
        ClearPoseTables();
        FreeStaticCollisionQuads();
        AnimationTest::TearDown();
    }

    static void AddLegKeys(const Gait &gait, f32 offset, RotationKey (&upper)[33], RotationKey (&lower)[33],
                           RotationKey (&foot)[33])
    {
        for (u32 key = 0; key < 33; ++key)
        {
            const f32 time = f32(key) / 32;
            const f32 phase = std::fmod(time + offset, 1.0f);
            const f32 reach = gait.mSpeed * gait.mCycle * gait.mStands / 2;
            const f32 swing = (phase - gait.mStands) / (1 - gait.mStands);
            const bool stands = phase <= gait.mStands;
            const f32 z = stands ? reach - gait.mSpeed * gait.mCycle * phase : -reach * std::cos(kPi * swing);
            const f32 y = kHips - kAnkle - (stands ? 0 : 0.12f * std::sin(kPi * swing));
            const f32 length = std::min(std::sqrt(y * y + z * z), kUpper + kLower - 1e-3f);
            const f32 hip = std::acos((kUpper * kUpper + length * length - kLower * kLower) / (2 * kUpper * length));
            const f32 knee = std::acos((kUpper * kUpper + kLower * kLower - length * length) / (2 * kUpper * kLower));
            const f32 upperAngle = std::atan2(z, y) + hip; // forward
            const f32 lowerAngle = knee - kPi;
            upper[key] = {QuaternionFromAxisAngle({1, 0, 0}, upperAngle), time};
            lower[key] = {QuaternionFromAxisAngle({1, 0, 0}, lowerAngle), time};
            foot[key] = {QuaternionFromAxisAngle({1, 0, 0}, -upperAngle - lowerAngle), time};
        }
    }

    NameHash MakeGait(const Gait &gait)
    {
        AnimationClip *clip = new AnimationClip;
        clip->mName.AssignText(gait.mName);
        clip->mDuration = gait.mCycle;
        const RotationKey still{};
        const auto add = [&](u32 bone, Span<const RotationKey> keys) {
            EXPECT_TRUE(AddClipTrack(*clip, keys, {&mSkeleton.mReference[bone].mPosition, 1}));
        };
        add(0, {&still, 1});
        add(1, {&still, 1});
        for (u32 side = 0; side < 2; ++side)
        {
            RotationKey keys[3][33];
            AddLegKeys(gait, side ? 0.5f : 0, keys[0], keys[1], keys[2]);
            for (u32 i = 0; i < 3; ++i)
            {
                add(u32(kLeg[side][i]), keys[i]);
            }
        }
        const bool stands = gait.mStands >= 1;
        clip->mTagRanges.GrowAndAppend({ClipTag::LeftFootStands, 0, gait.mStands});
        clip->mTagRanges.GrowAndAppend(
            {ClipTag::RightFootStands, stands ? 0 : 0.5f, stands ? 1 : std::min(0.5f + gait.mStands, 1.0f)});
        if (!stands && gait.mStands > 0.5f)
        {
            clip->mTagRanges.GrowAndAppend({ClipTag::RightFootStands, 0, gait.mStands - 0.5f});
        }
        return StoreClip(clip);
    }

    /// The height of the ground under the body.
    virtual f32 GetGround(f32 z) const { return mSlope * z; }

    /// Runs a frame. The body moves exactly as told.
    void Step(f32 wanted, f32 dt)
    {
        const f32 change = (wanted > mSpeed ? 20 : 25) * dt;
        mSpeed = MoveTowards(mSpeed, wanted, change);
        mPlace.mPosition.z += mSpeed * dt;
        mPlace.mPosition.y = GetGround(mPlace.mPosition.z);
        mController.mState.mSpeed = wanted > 2 ? PoseSpeed::Medium : wanted > 0 ? PoseSpeed::Slow : PoseSpeed::Idle;
        mController.mState.mVelocity = {0, 0, mSpeed};
        gAnimationView.mPosition = mPlace.mPosition;
        mController.Tick(dt);
        AdvanceAnimationTree(mTree, dt, true);
        SampleTreeBones(mTree);
        IkModel model{mTree, mPlace, ++mFrame, dt};
        mRig.EvaluateIkRig(model);
    }

    Vector3 GetFoot(u32 side) const
    {
        return (mPlace * GetBonePlace(mTree.GetPose(), mSkeleton, kLeg[side][2])).mPosition;
    }

    /// Returns the longest distance that a foot slides while it stands. Each step counts separately.
    f32 Run(f32 wanted, f32 seconds, f32 dt)
    {
        f32 worst = 0;
        mIsDown[0] = mIsDown[1] = false;
        for (f32 time = 0; time < seconds; time += dt)
        {
            Step(wanted, dt);
            for (u32 side = 0; side < 2; ++side)
            {
                const Vector3 foot = GetFoot(side);
                const bool isDown = GetGround(foot.z) - foot.y < kAnkle + 0.01f;
                mCameDown[side] = isDown && mIsDown[side] ? mCameDown[side] : foot;
                mIsDown[side] = isDown;
                worst = std::max(worst, std::fabs(foot.z - mCameDown[side].z));
            }
        }
        return worst;
    }

    Skeleton mSkeleton;
    AnimationTree mTree;
    CharacterAnimationController mController{mTree, 1};
    IkRig mRig;
    BoneTransform mPlace;
    f32 mSpeed = 0;
    f32 mSlope = 0;
    u32 mFrame = 0;
    Vector3 mCameDown[2];
    bool mIsDown[2] = {};
};
}

TEST_F(FeetTest, StandingFeetStayWhereTheyAre)
{
    Triangles triangles;
    AddFloor(triangles, {-20, 0, -20}, 20, 10);
    LoadTestWorld(triangles);
    for (const f32 rate : {30.0f, 60.0f, 144.0f})
    {
        const f32 dt = 1 / rate;
        Run(0, 0.5f, dt);
        EXPECT_LT(Run(0, 0.5f, dt), 0.001f);
        EXPECT_LT(Run(1.7f, 1, dt), 0.06f) << "start";
        EXPECT_LT(Run(1.7f, 3, dt), 0.01f) << "even walk";
        EXPECT_LT(Run(4, 1, dt), 0.06f) << "to a run";
        EXPECT_LT(Run(4, 3, dt), 0.01f) << "even run";
        EXPECT_LT(Run(1.7f, 1, dt), 0.06f) << "back to a walk";
        EXPECT_LT(Run(0, 1.5f, dt), 0.06f) << "stop";
        EXPECT_LT(std::fabs(GetFoot(0).z - GetFoot(1).z), 0.15f) << "he doesn't stay with his legs apart";
    }
}

TEST_F(FeetTest, FollowSlopesAndSteps)
{
    mSlope = -0.3f; // upward
    Triangles triangles;
    AddRectangle(triangles, {{-5, 9, -30}, {5, 9, -30}, {5, -9, 30}, {-5, -9, 30}});
    LoadTestWorld(triangles);
    Run(0, 0.5f, 1.0f / 60);
    Run(1.7f, 1, 1.0f / 60);
    EXPECT_LT(Run(1.7f, 3, 1.0f / 60), 0.02f);
    Run(0, 2, 1.0f / 60);
    for (u32 side = 0; side < 2; ++side)
    {
        EXPECT_NEAR(GetGround(GetFoot(side).z) - GetFoot(side).y, kAnkle, 0.03f);
    }
}

TEST_F(FeetTest, StepRoundWhenTheBodyTurnsOnTheSpot)
{
    Triangles triangles;
    AddFloor(triangles, {-20, 0, -20}, 4, 10);
    LoadTestWorld(triangles);
    const f32 dt = 1.0f / 60;
    Run(0, 0.5f, dt);
    const Vector3 before = GetFoot(0);
    f32 twist = 0;
    for (f32 angle = 0; angle < 90; angle += 4)
    {
        mPlace.mRotation = TurnAbout({0, 1, 0}, angle);
        Step(0, dt);
        const Quaternion foot = (mPlace * GetBonePlace(mTree.GetPose(), mSkeleton, kLeg[0][2])).mRotation;
        twist = std::max(twist, std::fabs(2 * std::atan2(foot.y, foot.w) * 180 / kPi - angle));
    }
    EXPECT_GT(twist, 10) << "he stands on it while the body turns";
    EXPECT_LT(twist, 75);
    Run(0, 1.5f, dt);
    EXPECT_GT(Length3(GetFoot(0) - before), 0.1f);
    for (u32 side = 0; side < 2; ++side)
    {
        const Vector3 foot = ToParentFrame(mPlace, {GetFoot(side), {}}).mPosition;
        EXPECT_NEAR(foot.x, side ? 0.1f : -0.1f, 0.07f);
        EXPECT_NEAR(foot.z, 0, 0.07f);
        EXPECT_NEAR(foot.y, -kAnkle, 0.015f);
    }
}

TEST(IkRig, HoldsAllChainsOfOldSets)
{
    IkRig rig;
    const i32 bones[] = {0, 1, 2}, none[] = {kNoBone, kNoBone, kNoBone};
    const auto add = [&](NameHash name) { return rig.AddIkChain(name, new GroundChain(bones, none, {0, 1, 0})); };
    EXPECT_TRUE(add(0) && add(0)) << "they have no names";
    EXPECT_TRUE(add(7));
    EXPECT_FALSE(add(7));
}

TEST_F(AnimationTest, LooseEndsLagAsFarAtAnyFrameRate)
{
    Skeleton skeleton;
    MakeChain(skeleton, 4);
    const i32 tail[] = {1, 2, 3};
    const NameHash still = StoreClip(MakeTurningClip("still", 4, 0, 0));
    /// times: how often the pose is asked for in each frame.
    const auto getLag = [&](u32 rate, u32 times)
    {
        const f32 time = 1.0f / rate;
        AnimationTree tree;
        tree.mSkeleton = &skeleton;
        AddAnimationPlayerAutoId(tree, AnimationNode::Active | AnimationNode::Loop, 0, still, nullptr);
        IkRig rig;
        rig.AddIkChain(1, new DanglingChain(tail, {}));
        BoneTransform place;
        for (u32 frame = 1; frame < rate; ++frame)
        {
            place.mPosition.z += 2 * time;
            gAnimationView.mPosition = place.mPosition;
            AdvanceAnimationTree(tree, time, true);
            for (u32 i = 0; i < times; ++i)
            {
                ResampleAnimationTree(tree);
                SampleTreeBones(tree);
                IkModel model{tree, place, frame, time};
                rig.EvaluateIkRig(model);
            }
        }
        return -GetBonePlace(tree.GetPose(), skeleton, 3).mPosition.z;
    };
    const f32 usual = getLag(60, 1);
    EXPECT_GT(usual, 0.1f);
    EXPECT_NEAR(getLag(60, 2), usual, 1e-3f);
    EXPECT_NEAR(getLag(30, 1), usual, 0.1f * usual);
    EXPECT_NEAR(getLag(144, 1), usual, 0.1f * usual);
}
}
