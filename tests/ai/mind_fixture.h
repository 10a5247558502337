#pragma once

// An AI controller without a world: a body that only records requests, trees built by hand, and leaves that do what the
// test says.

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/task_families.h"
#include "ai/tasks/task_pools.h"
#include "core/streams/memory_stream.h"
#include "entity/messages/entity_message.h"
#include "tests/ai/fake_host.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <memory>
#include <vector>

namespace Kovra
{
/// Runs for a given number of ticks.
struct LeafNode final : ActionNode
{
    static constexpr u32 kId = 9001;
    LeafNode(u32 ticks, bool succeeds) : ActionNode(kId, kId), mTicks(ticks), mSucceeds(succeeds) {}

    u32 mTicks;
    bool mSucceeds;
    bool mRefuses = false;
    bool mHoldsOn = false; // can't be interrupted
    TaskStatus mStatus = TaskStatus::MustRun;
    // Records of what its tasks did.
    u32 mStarts = 0, mStops = 0, mMessages = 0;
    bool mWasInterrupted = false;
    EntityMessage *mPost = nullptr; // sent to its own controller, once
};

class LeafTask final : public ActionTask
{
public:
    explicit LeafTask(AiController &controller) : ActionTask(LeafNode::kId, controller) {}
    LeafNode &Node() { return const_cast<LeafNode &>(*GetNode<LeafNode>()); }

    TaskStatus GetStatus() override { return Node().mStatus; }
    bool Start() override
    {
        StartTask(*this);
        ++Node().mStarts;
        mTicks = 0;
        if (Node().mRefuses || Node().mTicks == 0)
        {
            EndTask(*this, Node().mSucceeds && !Node().mRefuses);
        }
        return !Node().mRefuses;
    }
    void Stop() override
    {
        ++Node().mStops;
        ActionTask::Stop();
    }
    void OnTick(f32) override
    {
        if (EntityMessage *message = std::exchange(Node().mPost, nullptr))
        {
            GetController().QueueMessageCopy(*message);
            EXPECT_EQ(Node().mMessages, 0u) << "handled in the middle of a tick";
        }
        if (++mTicks >= Node().mTicks)
        {
            EndTask(*this, Node().mSucceeds);
        }
    }
    bool HandleMessage(const EntityMessage &) override
    {
        ++Node().mMessages;
        return true;
    }
    bool CanInterrupt() override { return !Node().mHoldsOn; }
    void Interrupt() override { Node().mWasInterrupted = true; }
    void TransferFields(RecordFields &fields) const override
    {
        ActionTask::TransferFields(fields);
        fields(mTicks);
    }

private:
    u32 mTicks = 0;
};

class TestController : public AiController
{
public:
    using AiController::AiController;
    ~TestController() override { Shutdown(); }
    TaskType GetTaskType(u32 type) const override
    {
        return type == LeafNode::kId ? MakeTask<LeafTask>() : AiController::GetTaskType(type);
    }
};

class MindTest : public testing::Test
{
protected:
    ~MindTest() override
    {
        mController.Shutdown();
        EXPECT_EQ(GetTaskCount(), 0u) << "tasks are left";
        ClearBehaviourTrees();
    }

    /// Takes ownership of the children.
    static BehaviourNode *MakeBranch(u32 id, std::initializer_list<BehaviourNode *> children)
    {
        BehaviourNode *node = CreateBehaviourNode(id, id);
        for (BehaviourNode *child : children)
        {
            node->AppendChild(child);
        }
        return node;
    }

    /// Numbers the nodes from 1.
    static void NumberNodes(BehaviourNode *node, u32 &last)
    {
        for (; node; node = node->mNextSibling)
        {
            node->mNodeId = ++last;
            NumberNodes(node->mFirstChild, last);
        }
    }

    /// Replaces a tree of the same id.
    static void Register(u32 treeId, BehaviourNode *root)
    {
        UnregisterBehaviourTree(treeId);
        auto *tree = new BehaviourTree;
        tree->mTreeId = treeId;
        tree->mRoot = root;
        NumberNodes(root, tree->mNodeCount);
        ASSERT_TRUE(RegisterBehaviourTree(tree));
    }

    void Send(MessageId id, Span<u8> payload = {})
    {
        EntityMessage message;
        message.mId = id;
        message.mPayload = payload.mData;
        message.mPayloadSize = payload.mCount;
        mController.HandleMessage(message);
    }

    FakeHost mHost;
    TestController mController{mHost};
};
}
