#include "ai/control/ai_controller.h"
#include "ai/navigation/nav_store.h"
#include "ai/navigation/routes.h"
#include "ai/tasks/follow_path.h"
#include "core/maths/random.h"
#include "data/fort/fort_plan.h"
#include "physics/collision/static_world.h"
#include "resources/chunks/chunk_file.h"
#include "tests/ai/fake_host.h"
#include "tests/platform/picture.h"
#include "tests/support/game_driver.h"

#include <algorithm>

namespace Kovra
{
namespace
{
class FortNavigation : public testing::Test
{
protected:
    void SetUp() override
    {
        StartNavigation();
        ASSERT_TRUE(LoadChunkFile((GameDriver::GetBuiltDataFolder() + "/" + kFortFile).c_str()));
        ASSERT_GT(GetNavNodeCount(), 1000u);
    }
    void TearDown() override { StopNavigation(); }
};

/// A map from above. High ground is bright, links are dim, and links that can't be walked are red.
class Plan
{
public:
    void Dot(const Vector3 &place, f32 radius, u8 shade, u32 channels)
    {
        const f32 x = (place.x - kFortGround.x.mMin) * kScale, z = (kFortGround.z.mMax - place.z) * kScale;
        for (i32 row = i32(z - radius); row <= i32(z + radius); ++row)
        {
            for (i32 column = i32(x - radius); column <= i32(x + radius); ++column)
            {
                if (row >= 0 && row < i32(mPicture.mHeight) && column >= 0 && column < i32(mPicture.mWidth))
                {
                    u8 *pixel = &mPicture.mBytes[(size_t(row) * mPicture.mWidth + size_t(column)) * 4];
                    for (u32 channel = 0; channel < 3; ++channel)
                    {
                        pixel[channel] = channels >> channel & 1 ? std::max(pixel[channel], shade) : pixel[channel];
                    }
                    pixel[3] = 255;
                }
            }
        }
    }

    static constexpr f32 kScale = 8; // pixels a metre
    Picture mPicture{u32((kFortGround.x.mMax - kFortGround.x.mMin) * kScale),
                     u32((kFortGround.z.mMax - kFortGround.z.mMin) * kScale),
                     std::vector<u8>(size_t((kFortGround.x.mMax - kFortGround.x.mMin) * kScale) *
                                     size_t((kFortGround.z.mMax - kFortGround.z.mMin) * kScale) * 4)};
};
}

TEST_F(FortNavigation, AgentsGetWhereverPeopleCanGo)
{
    const u16 start = FindNearestNavNode(kFortStart, {});
    for (const FortWay &way : GetFortWays())
    {
        for (const Vector3 &place : way.mPlaces)
        {
            const u16 node = FindNearestNavNode(place, {});
            EXPECT_LT(Length3(GetNavNode(node)->mPosition - place), 1.2f)
                << way.mName << ", x " << place.x << ", z " << place.z << ", height " << -place.y;
            NavPath path;
            NodeRoute route;
            route.mPath = &path;
            route.mStartNode = start;
            route.mGoalNode = node;
            route.mGoal = place;
            EXPECT_EQ(route.RunRoute(), RouteState::Done) << way.mName;
        }
    }
}

/// A point that goes exactly where it is told runs from place to place.
TEST_F(FortNavigation, WarpsAheadOnHisWay)
{
    FakeHost host;
    AiController controller(host);
    host.mPosition = kFortStart;
    auto *walk = static_cast<FollowPathTask *>(controller.PushTask(FollowPathTask::kType, true));
    ASSERT_TRUE(walk && walk->PlanPathTo(kFortWell) && walk->StartFollowing());
    const auto left = [&]
    { return GetPathLengthFrom(walk->GetPath(), ProjectOnPath(walk->GetPath(), walk->GetWaypoint(), host.mPosition)); };
    const f32 before = left();
    ASSERT_GT(before, 10);
    walk->RequestWarp(7);
    walk->Think(0.01f);
    EXPECT_NEAR(before - left(), 7, 0.2f);
    walk->Think(0.01f);
    EXPECT_NEAR(before - left(), 7, 0.2f) << "only once";
    walk->RequestWarp(before);
    walk->Think(0.01f);
    EXPECT_NEAR(before - left(), 7, 0.2f) << "not beyond the end";
    controller.ClearTaskStack();
}

TEST_F(FortNavigation, EveryPlaceIsReachedFromAnyOther)
{
    constexpr u32 kPairs = 500;
    RandomState random;
    u32 apart = 0;
    for (u32 i = 0; i < kPairs; ++i)
    {
        const auto draw = [&] { return u32(RandomIntInRange(random, 0, i32(GetNavNodeCount()) - 1)); };
        NavPath path;
        NodeRoute route;
        route.mPath = &path;
        route.mStartNode = draw();
        route.mGoalNode = draw();
        route.mGoal = GetNavNode(route.mGoalNode)->mPosition;
        const bool isOneZone = GetNavNode(route.mStartNode)->mZone == GetNavNode(route.mGoalNode)->mZone;
        apart += !isOneZone;
        EXPECT_EQ(route.RunRoute() == RouteState::Done, isOneZone) << i;
    }
    EXPECT_EQ(apart, 0u) << "places to which nobody gets";
}

TEST_F(FortNavigation, WalkersStayOnTheirWays)
{
    constexpr f32 kStep = 1.0f / 60;
    constexpr f32 kSpeed = 5.5f;
    RandomState random;
    const auto draw = [&]
    { return GetNavNode(u32(RandomIntInRange(random, 0, i32(GetNavNodeCount()) - 1)))->mPosition; };
    FakeHost host;
    host.mIsAnimated = true;
    AiController controller(host);
    controller.GetHostRecord().mLinkMask |= NavLinkCrossed; // it can only walk
    auto *walk = static_cast<FollowPathTask *>(controller.PushTask(FollowPathTask::kType, true));
    ASSERT_TRUE(walk);
    for (u32 i = 0; i < 100; ++i)
    {
        host.mPosition = draw();
        const Vector3 goal = draw();
        ASSERT_TRUE(walk->PlanPathTo(goal)) << i;
        const f32 length = GetPathLengthFrom(walk->GetPath(), ProjectOnPath(walk->GetPath(), 0, host.mPosition));
        ASSERT_TRUE(walk->StartFollowing());
        f32 time = 0;
        for (; !walk->HasFlag(BehaviourTask::Done) && time < length / kSpeed + 5; time += kStep)
        {
            host.mAnimVelocity = host.mVelocity * kSpeed;
            host.mPosition += host.mAnimVelocity * kStep;
            walk->Think(kStep);
            const PathPlace place = ProjectOnPath(walk->GetPath(), walk->GetWaypoint(), host.mPosition);
            ASSERT_LT(Length3(place.mPosition - host.mPosition), 0.3f) << i;
        }
        EXPECT_TRUE(walk->HasFlag(BehaviourTask::Done) && !walk->HasFlag(BehaviourTask::Failed)) << i;
        EXPECT_LT(Length3(host.mPosition - goal), 0.8f) << i;
        EXPECT_LT(time, length / kSpeed * 1.1f + 0.5f) << i;
    }
    controller.ClearTaskStack();
}

TEST_F(FortNavigation, WhoIsHeldGivesUp)
{
    constexpr f32 kStep = 1.0f / 60;
    FakeHost host;
    AiController controller(host);
    host.mPosition = kFortStart;
    auto *walk = static_cast<FollowPathTask *>(controller.PushTask(FollowPathTask::kType, true));
    ASSERT_TRUE(walk && walk->PlanPathTo(kFortWell) && walk->StartFollowing());
    f32 time = 0;
    for (; !walk->HasFlag(BehaviourTask::Done) && time < 20; time += kStep)
    {
        host.mVelocity = {};
        walk->Think(kStep);
    }
    EXPECT_TRUE(walk->HasFlag(BehaviourTask::Failed));
    EXPECT_GT(time, 3) << "others may only be passing";
    EXPECT_LT(time, 10);
    controller.ClearTaskStack();
}

TEST_F(FortNavigation, LooksLikeThePlan)
{
    Plan plan;
    for (const NavNode &node : GetNavGraph().mNodes)
    {
        for (const NavLink &link : node.GetLinks())
        {
            const Vector3 way = GetNavNode(link.mTarget)->mPosition - node.mPosition;
            const bool isWalked = !(link.mTypes & NavLinkCrossed);
            for (f32 share = 0; share < (isWalked ? 0.5f : 1); share += 0.05f)
            {
                plan.Dot(node.mPosition + way * share, 0.4f, isWalked ? 90 : 255, isWalked ? 7 : 1);
            }
        }
        const f32 height = std::clamp((-node.mPosition.y + 8) / 26, 0.0f, 1.0f);
        plan.Dot(node.mPosition, 1, static_cast<u8>(120 + height * 135), height > 0.45f ? 3 : 6);
    }
    const std::filesystem::path folder =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path() / "pictures";
    std::filesystem::create_directories(folder);
    WritePicture(plan.mPicture, folder.c_str(), "fort_navigation");
}
}
