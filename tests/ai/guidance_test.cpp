// Agents that are led through nodes and along splines.

#include "ai/guidance/guidance_task.h"
#include "ai/navigation/nav_filter.h"
#include "ai/navigation/nav_store.h"
#include "ai/tasks/follow_path.h"
#include "entity/core/entity_lists.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/ai/mind_fixture.h"

#include <algorithm>

namespace Kovra
{
namespace
{
class Guidance : public MindTest
{
protected:
    void SetUp() override { mHost.mId = 50; }
    void TearDown() override
    {
        mController.Shutdown();
        for (EntityObject *entity : mEntities)
        {
            delete entity;
        }
    }

    static GuidanceTask *GetTask(AiController &controller)
    {
        return static_cast<GuidanceTask *>(controller.GetTaskStackTop());
    }

    GuidanceNode &AddNode(EntityId id, const Vector3 &place, f32 wait)
    {
        auto *node = new GuidanceNode(id);
        node->mPosition = place;
        auto *act = new StateMachineNodeA;
        act->mActs = true;
        act->mWait = NodeWait::ForTime;
        act->mLeastWait = act->mMostWait = wait;
        EXPECT_TRUE(node->mTree.Own(act, std::to_string(id).c_str()));
        mEntities.push_back(node);
        return *node;
    }

    GuidanceSpline &AddSpline(EntityId id, const GuidanceNode &from, const GuidanceNode &to)
    {
        auto *spline = new GuidanceSpline(id);
        const Vector3 points[] = {from.mPosition, to.mPosition};
        EXPECT_TRUE(spline->Connect(from.GetId(), to.GetId(), points));
        auto *travel = new StateMachineNodeB;
        travel->mTravel = SplineTravel::AtOwnSpeed;
        EXPECT_TRUE(spline->mTree.Own(travel, std::to_string(id).c_str()));
        mEntities.push_back(spline);
        return *spline;
    }

    void Order(MessageId id, const void *payload, u32 size)
    {
        std::vector<u8> bytes(size);
        std::copy_n(static_cast<const u8 *>(payload), size, bytes.begin());
        Send(id, {bytes.data(), size});
    }

    void EnterNode(EntityId node)
    {
        Send(MessageId::Activate);
        const GuidanceNodePayload order{.mNode = node, .mPlaces = 1};
        Order(MessageId::EnterGuidanceNode, &order, sizeof(order));
    }

    std::vector<EntityObject *> mEntities;
};
}

TEST_F(Guidance, LeadsFromNodeToNode)
{
    GuidanceNode &first = AddNode(101, {0, 0, 0}, 1);
    GuidanceNode &last = AddNode(102, {0, 0, 3.2f}, 0.1f);
    const EntityId way = AddSpline(103, first, last).GetId();
    first.SetNodeLinks({&way, 1});
    EnterNode(101);
    ASSERT_TRUE(mController.IsBusy());
    EXPECT_EQ(first.GetUsers().mCount, 1u);
    mController.Think(0.5f);
    EXPECT_EQ(GetTask(mController)->GetCurrentEntity(), 101u);
    mController.Think(0.5f);
    mController.Think(0.01f);
    ASSERT_EQ(GetTask(mController)->GetCurrentEntity(), 103u);
    EXPECT_TRUE(last.IsAwaited());
    EXPECT_EQ(first.GetUsers().mCount, 0u);
    // 3.2 metres at 2 metres a second.
    mHost.mVelocity = {0, 0, 2};
    for (u32 i = 0; i < 3; ++i)
    {
        mController.Think(0.5f);
        EXPECT_EQ(GetTask(mController)->GetCurrentEntity(), 103u) << i;
    }
    EXPECT_NEAR(mHost.mPosition.z, 3, 0.05f);
    for (u32 i = 0; i < 4 && mController.IsBusy(); ++i)
    {
        mController.Think(0.5f);
    }
    EXPECT_FALSE(mController.IsBusy()) << "nothing leads on from there";
    EXPECT_FALSE(last.IsAwaited());
    EXPECT_EQ(last.GetUsers().mCount, 0u);
    EXPECT_NEAR(mHost.mPosition.z, 3.2f, 0.05f);
}

TEST_F(Guidance, TakesTheShortestWayToWhereItIsSent)
{
    GuidanceNode &start = AddNode(101, {0, 0, 0}, 100), &side = AddNode(102, {9, 0, 0}, 0),
                 &goal = AddNode(103, {0, 0, 9}, 0);
    const EntityId ways[] = {AddSpline(111, start, side).GetId(), AddSpline(112, start, goal).GetId()};
    const EntityId back = AddSpline(113, side, goal).GetId();
    start.SetNodeLinks(ways);
    side.SetNodeLinks({&back, 1});
    EnterNode(101);
    const WordPayload order{103};
    Order(MessageId::GoToGuidanceNode, &order, sizeof(order));
    ASSERT_EQ(GetTask(mController)->GetPlannedRoute().GetCount(), 1u);
    EXPECT_EQ(GetTask(mController)->GetPlannedRoute()[0], 112u);
    mEntities[4]->SetEntityEnabled(false);
    Order(MessageId::GoToGuidanceNode, &order, sizeof(order));
    EXPECT_EQ(GetTask(mController)->GetPlannedRoute().GetCount(), 2u) << "round the closed way";
    Order(MessageId::LeaveGuidanceNode, nullptr, 0);
    mController.Think(0.01f);
    mController.Think(0.01f);
    EXPECT_EQ(GetTask(mController)->GetCurrentEntity(), 111u);
}

/// The graph contains a way that can't be walked. The entities there lead agents over it.
TEST_F(Guidance, PathsCrossWhatOnlyGuidanceKnows)
{
    StartNavigation();
    NavGraph graph;
    ASSERT_TRUE(graph.mNodes.ReserveArray(4) && graph.mLinks.ReserveArray(4));
    for (u32 i = 0; i < 4; ++i)
    {
        NavNode node;
        node.mPosition = {0, 0, f32(i) * 2};
        node.mRadius = 60;
        node.mLinkCount = 1;
        node.mFlags = i == 1 ? NavNode::IsGuidance : 0;
        graph.mNodes.AppendToArray(node);
        graph.mLinks.AppendToArray(
            {.mTarget = u16(i < 3 ? i + 1 : 2), .mTypes = u16(i == 1 ? NavLinkRestrictive : 0), .mCost = 200});
    }
    ASSERT_TRUE(FinishNavGraph(graph));
    ChunkFileWriter file;
    WriteNavigationGraph(file, graph);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "way"));

    GuidanceNode &near = AddNode(101, {0, 0, 2}, 0.2f), &far = AddNode(102, {0, 0, 4}, 0);
    GuidanceSpline &over = AddSpline(103, near, far);
    auto *travel = static_cast<StateMachineNodeB *>(const_cast<BehaviourNode *>(over.mTree.FindRoot()));
    travel->mTravel = SplineTravel::BySpline;
    const EntityId way = over.GetId();
    near.SetNodeLinks({&way, 1});

    const u32 mask = std::exchange(mController.GetHostRecord().mLinkMask, 3u);
    Send(MessageId::Activate);
    Register(1, MakeBranch(103, {}));
    BehaviourTask *root = mController.PushTreeById(1, true);
    auto *walk = static_cast<FollowPathTask *>(AddChildTask(*root, FollowPathTask::kType, nullptr, true));
    ASSERT_TRUE(walk && walk->PlanPathTo({0, 0, 6}) && walk->StartFollowing());
    bool wasLed = false;
    for (u32 i = 0; i < 300 && !walk->HasFlag(BehaviourTask::Done); ++i)
    {
        const bool isLed = mController.IsBusy();
        mHost.mPosition += mHost.mVelocity * (isLed ? 0 : 0.05f);
        wasLed |= isLed && mHost.mPosition.z > 2.5f && near.GetUsers().mCount == 0;
        EXPECT_EQ(walk->CanInterrupt(), !isLed);
        mController.Think(0.05f);
    }
    EXPECT_TRUE(wasLed);
    EXPECT_TRUE(walk->HasFlag(BehaviourTask::Done) && !walk->HasFlag(BehaviourTask::Failed));
    EXPECT_NEAR(mHost.mPosition.z, 6, 0.3f);
    EXPECT_FALSE(mController.IsBusy());
    mController.Shutdown();
    mController.GetHostRecord().mLinkMask = mask;
    StopNavigation();
}

TEST_F(Guidance, RingsOfEmptyNodesDontHang)
{
    GuidanceNode &first = AddNode(101, {}, 0), &second = AddNode(102, {}, 0);
    const EntityId there = AddSpline(103, first, second).GetId(), back = AddSpline(104, second, first).GetId();
    first.SetNodeLinks({&there, 1});
    second.SetNodeLinks({&back, 1});
    EnterNode(101);
    for (u32 i = 0; i < 10; ++i)
    {
        mController.Think(0.1f);
    }
    const FlagPayload order{0};
    Order(MessageId::FinishGuidance, &order, sizeof(order));
    mController.Think(0.1f);
    EXPECT_FALSE(mController.IsBusy());
}

TEST_F(Guidance, WhatLeadsMayVanish)
{
    GuidanceNode &first = AddNode(101, {}, 0), &last = AddNode(102, {0, 0, 9}, 5);
    const EntityId way = AddSpline(103, first, last).GetId();
    first.SetNodeLinks({&way, 1});
    auto *act = static_cast<StateMachineNodeA *>(const_cast<BehaviourNode *>(first.mTree.FindRoot()));
    auto *guard = MakeBranch(703, {MakeBranch(103, {}), MakeBranch(103, {})});
    ASSERT_TRUE(act && first.mTree.Own(guard, "guard"));
    EnterNode(101);
    mController.Think(0.1f);
    mController.Tick(0.1f);
    delete mEntities[0];
    mEntities.erase(mEntities.begin());
    mController.Tick(0.1f); // in the same frame
    ForgetRemovedTrees();
    for (u32 i = 0; i < 5; ++i)
    {
        mController.Think(0.1f);
        mController.Tick(0.1f);
    }
    const FlagPayload order{0};
    Order(MessageId::FinishGuidance, &order, sizeof(order));
    mController.Think(0.1f);
    EXPECT_FALSE(mController.IsBusy());
}

TEST_F(Guidance, EntitiesAreWrittenAsTheyWereRead)
{
    GuidanceNode &node = AddNode(101, {1, 2, 3}, 2), &other = AddNode(102, {1, 2, 9}, 0);
    const EntityId way = AddSpline(103, node, other).GetId();
    node.SetNodeLinks({&way, 1});
    auto *attractor = new GuidanceAttractor(104);
    mEntities.push_back(attractor);
    attractor->mRadius = 7;
    attractor->mWayTree.Own(new StateMachineNodeC, "way");
    for (EntityObject *entity : mEntities)
    {
        MemoryStream first, second;
        entity->Write(first);
        MemoryStream stored(first.GetData());
        entity->Read(stored);
        EXPECT_FALSE(stored.HasFailed()) << entity->GetClassId() << " " << stored.GetFailure();
        EXPECT_EQ(stored.GetBytesLeft(), 0u) << entity->GetClassId();
        entity->Write(second);
        ASSERT_EQ(first.GetData().mCount, second.GetData().mCount);
        EXPECT_GT(first.GetData().mCount, 40u);
    }
}
}
