#include "ai/behaviour/node_fields.h"
#include "tests/ai/mind_fixture.h"

namespace Kovra
{
namespace
{
constexpr u32 kSequence = 2000;
constexpr u32 kRoot = 100; // trees of the phases follow: enter, wait, rise, fire, return, leave

/// Sets trees and a cover point as fields.
class SequenceFields final : public FieldSource
{
public:
    explicit SequenceFields(u32 rise) : mTrees{kRoot + 1, kRoot + 6, kRoot + 2, rise, kRoot + 5, kRoot + 4} {}
    void Set(NodeParameter &field) override { field = NodeParameter(MakeEntityRefValue(70, 56)); }
    void Set(f32 &) override {}
    void Set(u32 &field) override { field = mTrees[mNext++]; }
    void Set(bool &) override {}

private:
    u32 mTrees[6];
    u32 mNext = 0;
};

class CoverSequence : public MindTest
{
protected:
    LeafNode &AddPhase(u32 phase, u32 ticks, bool succeeds = true)
    {
        auto *leaf = new LeafNode(ticks, succeeds);
        Register(kRoot + phase, leaf);
        return *leaf;
    }
    void Begin(u32 rise = kRoot + 3)
    {
        BehaviourNode *node = CreateBehaviourNode(kSequence, kSequence);
        SequenceFields source(rise);
        MemoryStream nothing;
        NodeFields fields(nothing, source);
        node->TransferFields(fields, 0);
        Register(kRoot, node);
        mTask = mController.PushTreeById(kRoot, true);
    }

    BehaviourTask *mTask = nullptr;
};
}

TEST_F(CoverSequence, GoesRoundUntilItIsAskedToLeave)
{
    LeafNode *phases[6];
    for (u32 i = 0; i < 6; ++i)
    {
        phases[i] = &AddPhase(i + 1, 1);
    }
    phases[3]->mHoldsOn = true;
    phases[3]->mTicks = 3;
    Begin();
    ASSERT_TRUE(mTask);
    EXPECT_EQ(phases[0]->mStarts, 1u);
    EXPECT_FALSE(mTask->CanInterrupt());
    for (u32 i = 0; i < 12; ++i)
    {
        mTask->Tick(0.1f);
    }
    // Two rounds: 1 for the way in, then 1 + 1 + 3 + 1.
    for (u32 i = 1; i < 5; ++i)
    {
        EXPECT_EQ(phases[i]->mStarts, 2u) << i;
    }
    EXPECT_EQ(phases[0]->mStarts, 1u);

    // It waits for the end of a phase that can't be interrupted.
    while (phases[3]->mStarts == phases[3]->mStops)
    {
        mTask->Tick(0.1f);
    }
    InterruptTaskSubtree(*mTask);
    EXPECT_EQ(phases[5]->mStarts, 0u);
    for (u32 i = 0; i < 4 && phases[5]->mStarts == 0; ++i)
    {
        mTask->Tick(0.1f);
    }
    EXPECT_EQ(phases[5]->mStarts, 1u);
    mTask->Tick(0.1f);
    EXPECT_TRUE(mTask->HasFlag(BehaviourTask::Done));
    EXPECT_FALSE(mTask->HasFlag(BehaviourTask::Failed));
}

TEST_F(CoverSequence, LeavesWhenAPartOfItFails)
{
    AddPhase(1, 0);
    AddPhase(2, 1, false);
    LeafNode &leave = AddPhase(6, 1);
    Begin(0);
    ASSERT_TRUE(mTask);
    for (u32 i = 0; i < 5 && !mTask->HasFlag(BehaviourTask::Done); ++i)
    {
        mTask->Tick(0.1f);
    }
    EXPECT_EQ(leave.mStarts, 1u);
    EXPECT_TRUE(mTask->HasFlag(BehaviourTask::Done) && mTask->HasFlag(BehaviourTask::Failed));
}

/// Trees whose parts all end at once don't hold up the frame.
TEST_F(CoverSequence, StandsPartsThatTakeNoTime)
{
    for (u32 i = 1; i < 7; ++i)
    {
        AddPhase(i, 0);
    }
    Begin();
    ASSERT_TRUE(mTask);
    mTask->Tick(0.1f);
    EXPECT_FALSE(mTask->HasFlag(BehaviourTask::Done));
}

/// Runs every kind of node for an agent without body, items or other agents.
TEST_F(CoverSequence, EveryKindOfTaskCanBeRunAndStopped)
{
    for (const NodeType *type : GetNodeTypes())
    {
        if (!type->mCreateNode || !type->mCharacterTask.mConstruct)
        {
            continue;
        }
        SCOPED_TRACE(type->mId);
        BehaviourNode *node = CreateBehaviourNode(type->mId, type->mId);
        node->AppendChild(new LeafNode(2, true));
        Register(kRoot, node);
        bool ok = true;
        BehaviourTask *task = mController.BuildTaskTree(node, kRoot, ok);
        ASSERT_TRUE(task && ok);
        task->GetStatus();
        task->Start();
        for (u32 i = 0; i < 3; ++i)
        {
            ThinkTaskTree(*task, 0.1f);
            task->Tick(0.1f);
        }
        FrameTaskTree(*task);
        InterruptTaskSubtree(*task);
        StopTaskSubtree(*task);
        EXPECT_FALSE(task->HasFlag(BehaviourTask::Running));
        mController.FreeTask(task);
    }
}
}
