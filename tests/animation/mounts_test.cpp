#include "animation/ik_chain.h"
#include "animation/suspension.h"
#include "animation/turret_aim.h"
#include "core/console/run.h"
#include "tests/animation/test_clips.h"
#include "tests/physics/test_world.h"
#include "tests/render/model_fixture.h"

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1.0f / 60;
constexpr f32 kAxle = 0.4f; // over the ground

class TurretTest : public AnimationTest
{
protected:
    void SetUp() override
    {
        MakeChain(mSkeleton, 3);
        mTree.mSkeleton = &mSkeleton;
        mTurret.mYawClip = MakeTurn("yaw", 1, {0, 1, 0}, 120);
        mTurret.mPitchClip = MakeTurn("pitch", 2, {1, 0, 0}, -60);
        mTurret.mMannedClip = StoreClip(MakeTurningClip("manned", 3, 0, 0, 1, AnimationClip::Additive));
        mTurret.mUnmannedClip = StoreClip(MakeTurningClip("unmanned", 3, 0, 0, 1, AnimationClip::Additive));
    }

    /// One bone turns from an angle to its opposite, in degrees, and the others stay.
    static NameHash MakeTurn(const char *name, u32 bone, const Vector3 &axis, f32 angle)
    {
        AnimationClip *clip = new AnimationClip;
        clip->mName.AssignText(name);
        clip->mDuration = 1;
        clip->mFlags = AnimationClip::Additive;
        const Vector3 position;
        for (u32 i = 0; i < 3; ++i)
        {
            const f32 turn = i == bone ? angle : 0;
            const RotationKey keys[] = {{TurnAbout(axis, turn), 0}, {{}, 0.5f}, {TurnAbout(axis, -turn), 1}};
            EXPECT_TRUE(AddClipTrack(*clip, keys, {&position, 1}));
        }
        return StoreClip(clip);
    }

    /// Returns where the gun points in the end.
    Vector3 Aim(const TurretAim::Operator *gunner, f32 seconds)
    {
        for (f32 time = 0; time < seconds; time += kFrame)
        {
            mTurret.UpdateTurretAim(gunner, {}, kFrame);
            AdvanceAnimationTree(mTree, kFrame, true);
        }
        SampleTreeBones(mTree);
        return RotateVector3ByQuaternion(GetBonePlace(mTree.GetPose(), mSkeleton, 2).mRotation, {0, 0, 1});
    }

    Skeleton mSkeleton;
    AnimationTree mTree;
    TurretAim mTurret{mTree};
};

/// A sledge with two wheels, and the ground steps down under the second.
class SuspensionTest : public AnimationTest
{
protected:
    void SetUp() override
    {
        InitConsole();
        StartResourceChunks();
        StartModels();
        BoxModel sledge;
        sledge.mBones = {{.mParent = -1},
                         {.mParent = 0, .mReference = {{0, -kAxle, -1}, {}}},
                         {.mParent = 0, .mReference = {{0, -kAxle, 1}, {}}}};
        for (u8 bone = 0; bone < 3; ++bone)
        {
            sledge.AddBox({-0.1f, -0.1f, -0.1f}, {0.1f, 0.1f, 0.1f}, 0, bone);
        }
        ASSERT_TRUE(LoadModel(sledge.GetDesc("sledge")));
        Triangles triangles;
        AddFloor(triangles, {-5, 0, -10}, 1, 10);
        AddFloor(triangles, {-5, 0.2f, 0}, 1, 10);
        LoadTestWorld(triangles);
    }

    void TearDown() override
    {
        FreeStaticCollisionQuads();
        ClearModels();
        ShutdownConsole();
        AnimationTest::TearDown();
    }
};
}

TEST_F(TurretTest, PointsWhereItsGunnerAims)
{
    for (const Vector3 &aim : {Vector3{0, 0, 1}, Vector3{1, 0, 1}, Vector3{-1, -0.5f, 0.4f}, Vector3{0.3f, 0.4f, 1}})
    {
        const TurretAim::Operator gunner{Normalised(aim)};
        EXPECT_LT(Length3(Aim(&gunner, 0.5f) - gunner.mAimDirection), 0.01f) << aim.x << " " << aim.y << " " << aim.z;
    }
    mTurret.mYawLimit = kPi / 4;
    const TurretAim::Operator gunner{{1, 0, 0}};
    EXPECT_NEAR(Aim(&gunner, 0.5f).x, std::sqrt(0.5f), 0.01f) << "it doesn't turn further";
    EXPECT_FALSE(mTurret.IsTurretAtRest());
    Aim(nullptr, 0.1f);
    EXPECT_FALSE(mTurret.IsTurretAtRest()) << "it swings back";
    EXPECT_GT(Aim(nullptr, 3).z, 0.999f);
    EXPECT_TRUE(mTurret.IsTurretAtRest());
}

TEST_F(SuspensionTest, WheelsFollowTheGround)
{
    ModelInstance model(HashName("sledge"));
    model.SetModelTransform({}, {});
    SuspensionModifier suspension(model, {});
    ASSERT_TRUE(suspension.AddSuspensionBone(1) && suspension.AddSuspensionBone(2));
    gAnimationView = {};
    const auto getWheel = [&](i32 bone)
    {
        ModelPlace place;
        EXPECT_TRUE(model.GetBoneModelSpaceTransform(bone, place, true));
        return place.mPosition.y;
    };
    model.GetModelPose(kFrame);
    EXPECT_LT(getWheel(2), -kAxle + 0.05f) << "it takes time";
    for (u32 i = 0; i < 120; ++i)
    {
        model.GetModelPose(kFrame);
        model.GetAnimatedPose();
    }
    EXPECT_NEAR(getWheel(2), 0.2f - kAxle, 0.001f);
    EXPECT_NEAR(getWheel(1), 0.1f - kAxle, 0.001f) << "its neighbour draws it down";
    suspension.mMaxLower = 0.05f;
    for (u32 i = 0; i < 120; ++i)
    {
        model.GetModelPose(kFrame);
        model.GetAnimatedPose();
    }
    EXPECT_NEAR(getWheel(2), 0.05f - kAxle, 0.001f);
}
}
