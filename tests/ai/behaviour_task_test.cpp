#include "core/maths/random.h"
#include "core/streams/record_fields.h"
#include "tests/ai/mind_fixture.h"
#include "tests/entity/flow_graph_records.h"

#include <algorithm>

namespace Kovra
{
using BehaviourTasks = MindTest;

namespace
{
/// A tree's result, worked out without running it.
struct Outcome
{
    u32 mTicks;
    bool mSucceeds;
};

struct Planned
{
    BehaviourNode *mNode;
    Outcome mOutcome;
};

bool Draw()
{
    return RandomUnitFloat() < 0.5f;
}

Outcome PlanSequence(const std::vector<Outcome> &children, CompositeMode mode)
{
    Outcome all{0, true};
    bool hasSuccess = false;
    for (const Outcome &child : children)
    {
        all.mTicks += child.mTicks;
        all.mSucceeds &= child.mSucceeds;
        hasSuccess |= child.mSucceeds;
        if ((mode == CompositeMode::FirstFailure && !child.mSucceeds) ||
            (mode == CompositeMode::FirstSuccess && child.mSucceeds))
        {
            break;
        }
    }
    return {all.mTicks, mode == CompositeMode::FirstSuccess ? hasSuccess : all.mSucceeds};
}

Outcome PlanParallel(std::vector<Outcome> children, CompositeMode mode)
{
    std::stable_sort(
        children.begin(), children.end(), [](const Outcome &a, const Outcome &b) { return a.mTicks < b.mTicks; });
    Outcome all{0, true};
    bool hasSuccess = false;
    for (const Outcome &child : children)
    {
        all = {child.mTicks, all.mSucceeds && child.mSucceeds};
        hasSuccess |= child.mSucceeds;
        if (mode == CompositeMode::FirstEnd || (mode == CompositeMode::FirstFailure && !child.mSucceeds) ||
            (mode == CompositeMode::FirstSuccess && child.mSucceeds))
        {
            break;
        }
    }
    return {all.mTicks, mode == CompositeMode::FirstSuccess ? hasSuccess : all.mSucceeds};
}

Planned MakeRandomTree(u32 depth)
{
    const u32 kind = depth == 0 ? 0 : u32(RandomIntInRange(0, 6));
    if (kind <= 1)
    {
        const Outcome outcome{u32(RandomIntInRange(0, 3)), Draw()};
        return {new LeafNode(outcome.mTicks, outcome.mSucceeds), outcome};
    }
    const u32 ids[] = {701, 703, 803, 804, 801};
    const u32 id = ids[kind - 2];
    BehaviourNode *node = CreateBehaviourNode(id, id);
    std::vector<Outcome> children;
    for (i32 left = id < 800 ? RandomIntInRange(1, 4) : 1; left > 0; --left)
    {
        const Planned child = MakeRandomTree(depth - 1);
        node->AppendChild(child.mNode);
        children.push_back(child.mOutcome);
    }
    if (id < 800)
    {
        const auto mode = CompositeMode(RandomIntInRange(id == 701 ? 1 : 0, 3));
        static_cast<CompositeNode *>(node)->mMode = u32(mode);
        return {node, id == 701 ? PlanSequence(children, mode) : PlanParallel(children, mode)};
    }
    const Outcome child = children[0];
    if (id == 801)
    {
        constexpr u32 kLimit = 5; // the default limit
        return {node, child.mTicks <= kLimit ? child : Outcome{kLimit, true}};
    }
    return {node, {child.mTicks, id == 804}};
}
}

TEST_F(BehaviourTasks, RandomTreesEndAsPlanned)
{
    SeedRandom(23);
    for (u32 round = 0; round < 3000; ++round)
    {
        SCOPED_TRACE(round);
        const Planned plan = MakeRandomTree(4);
        Register(1, plan.mNode);
        bool ok = true;
        BehaviourTask *task = mController.BuildTaskTree(plan.mNode, 1, ok);
        ASSERT_TRUE(task && ok);
        u32 ticks = 0;
        for (task->Start(); !task->HasFlag(BehaviourTask::Done) && ticks < 1000; ++ticks)
        {
            task->Tick(1);
        }
        EXPECT_EQ(ticks, plan.mOutcome.mTicks);
        EXPECT_EQ(!task->HasFlag(BehaviourTask::Failed), plan.mOutcome.mSucceeds);
        StopTaskSubtree(*task);
        mController.FreeTask(task);
        ASSERT_EQ(GetTaskCount(), 0u);
    }
}

TEST_F(BehaviourTasks, WhatMattersMoreTakesOverWhenTheOtherLetsGo)
{
    auto *attack = new LeafNode(100, true);
    auto *idle = new LeafNode(100, true);
    attack->mStatus = TaskStatus::Fails;
    idle->mHoldsOn = true;
    Register(1, MakeBranch(704, {attack, idle}));
    ASSERT_TRUE(mController.PushTreeById(1, true));
    BehaviourTask &root = *mController.GetTaskStackTop();
    root.Tick(0.1f);
    EXPECT_EQ(attack->mStarts, 0u);
    EXPECT_EQ(idle->mStarts, 1u);

    attack->mStatus = TaskStatus::MustRun;
    root.Tick(0.3f); // asked again every quarter of a second
    EXPECT_TRUE(idle->mWasInterrupted);
    EXPECT_EQ(attack->mStarts, 0u);
    idle->mHoldsOn = false;
    root.Tick(0.1f);
    EXPECT_EQ(attack->mStarts, 1u);
    EXPECT_EQ(idle->mStops, 1u);
    EXPECT_FALSE(root.HasFlag(BehaviourTask::Done));
}

TEST_F(BehaviourTasks, ClosingPartRunsWhateverHappened)
{
    for (const bool isInterrupted : {false, true})
    {
        auto *open = new LeafNode(2, isInterrupted);
        auto *work = new LeafNode(1, true);
        auto *close = new LeafNode(isInterrupted ? 0 : 1, true);
        BehaviourNode *root = MakeBranch(706, {open, work, close});
        // The last words of the body: the number of parts, then their nodes.
        MemoryStream body;
        root->Save(body);
        MemoryStream changed;
        changed.Write(body.GetData().mCount - 12, body.GetData().mData);
        for (const u32 id : {2u, 3u, 4u})
        {
            WriteStreamU32(changed, id);
        }
        changed.SetPosition(0);
        root->Load(changed);
        ASSERT_FALSE(changed.HasFailed());
        Register(1, root);
        ASSERT_TRUE(mController.PushTreeById(1, true));
        BehaviourTask &task = *mController.GetTaskStackTop();
        if (isInterrupted)
        {
            EXPECT_FALSE(CanInterruptSubtree(task));
            InterruptTaskSubtree(task);
        }
        for (u32 i = 0; i < 4; ++i)
        {
            task.Tick(1);
        }
        EXPECT_TRUE(task.HasFlag(BehaviourTask::Done));
        EXPECT_EQ(task.HasFlag(BehaviourTask::Failed), !isInterrupted);
        EXPECT_EQ(work->mStarts, 0u);
        EXPECT_EQ(close->mStarts, 1u);
        mController.ClearTaskStack();
    }
}

TEST_F(BehaviourTasks, WeightsHoldForNodesBelowNotes)
{
    constexpr u32 kNote = 116, kNoteId = 2, kOtherId = 4;
    auto *never = new LeafNode(1, true);
    auto *always = new LeafNode(1, true);
    BehaviourNode *root = MakeBranch(702, {MakeBranch(kNote, {never}), always});
    MemoryStream body, weighted;
    root->Save(body);
    weighted.Write(body.GetData().mCount - 4, body.GetData().mData); // without the number of weights
    WriteStreamU32(weighted, 2);
    for (const u32 id : {kNoteId, kOtherId})
    {
        WriteStreamU32(weighted, id);
        WriteRecord(weighted, NodeParameter(MakeFloatValue(id == kNoteId ? 0 : 1)));
    }
    weighted.SetPosition(0);
    root->Load(weighted);
    ASSERT_FALSE(weighted.HasFailed());
    Register(1, root);
    ASSERT_TRUE(mController.PushTreeById(1, true));
    for (u32 i = 0; i < 20; ++i)
    {
        mController.GetTaskStackTop()->Tick(1);
    }
    EXPECT_EQ(never->mStarts, 0u);
    EXPECT_GT(always->mStarts, 10u);
}

TEST_F(BehaviourTasks, TheFirstBranchThatHoldsIsRun)
{
    for (const bool isFirst : {false, true})
    {
        auto *first = new LeafNode(9, true);
        auto *second = new LeafNode(9, true);
        Register(11, first);
        Register(12, second);
        MemoryStream empty, body;
        BehaviourNode *choice = MakeBranch(705, {});
        choice->Save(empty);
        constexpr u32 kOwnFields = 4 + 13 + 1; // one branch, and a flag
        body.Write(empty.GetData().mCount - kOwnFields, empty.GetData().mData);
        WriteStreamU32(body, 2);
        Words({0})(body);
        WriteStreamBool(body, true);
        Constant(MakeBoolValue(isFirst))(body);
        Words({0, 11, 0})(body);
        WriteStreamBool(body, false);
        Words({0, 12})(body);
        WriteStreamBool(body, false);
        body.SetPosition(0);
        choice->Load(body);
        ASSERT_FALSE(body.HasFailed()) << body.GetFailure();
        ASSERT_EQ(body.GetBytesLeft(), 0u);
        Register(1, choice);
        ASSERT_TRUE(mController.PushTreeById(1, true));
        mController.GetTaskStackTop()->Tick(0.1f);
        EXPECT_EQ(first->mStarts, u32(isFirst));
        EXPECT_EQ(second->mStarts, u32(!isFirst));
        mController.ClearTaskStack();
    }
}

TEST_F(BehaviourTasks, TreesThatRunThemselvesComeToAnEnd)
{
    // A choice of one branch without a condition.
    const auto makeChoice = [](u32 tree)
    {
        MemoryStream empty, body;
        BehaviourNode *choice = MakeBranch(705, {});
        choice->Save(empty);
        body.Write(empty.GetData().mCount - (4 + 13 + 1), empty.GetData().mData);
        WriteStreamU32(body, 1);
        Words({0})(body);
        WriteStreamBool(body, false);
        Words({0, tree})(body);
        WriteStreamBool(body, false);
        body.SetPosition(0);
        choice->Load(body);
        EXPECT_EQ(body.GetBytesLeft(), 0u);
        return choice;
    };
    Register(1, makeChoice(1));
    Register(2, MakeBranch(704, {makeChoice(2), makeChoice(2), makeChoice(2), makeChoice(2)}));
    for (const u32 tree : {1u, 2u})
    {
        mController.PushTreeById(tree, true);
        for (u32 i = 0; i < 100 && mController.GetTaskStackTop(); ++i)
        {
            mController.GetTaskStackTop()->Tick(0.3f);
        }
        if (BehaviourTask *top = mController.GetTaskStackTop())
        {
            EXPECT_LT(CountChildTasks(*top, false), 1000u);
        }
        mController.ClearTaskStack();
    }
}

TEST_F(BehaviourTasks, StackGoesOnWithWhatWasBelow)
{
    auto *below = new LeafNode(1000, true);
    auto *above = new LeafNode(2, true);
    Register(1, below);
    Register(2, above);
    mController.mTreeIdOverride = 1;
    Send(MessageId::Activate);
    mController.Think(0.1f);
    EXPECT_EQ(below->mStarts, 1u);

    KeyValuePayload order{0, 2};
    Send(MessageId::ReplaceBehaviourTree, {reinterpret_cast<u8 *>(&order), sizeof(order)});
    EXPECT_EQ(above->mStarts, 1u);
    BehaviourTask *first = mController.GetTaskStackTop()->mNextOnStack;
    ASSERT_TRUE(first);
    EXPECT_TRUE(first->HasFlag(BehaviourTask::Suspended));
    mController.Tick(0.1f);
    mController.Tick(0.1f);
    EXPECT_EQ(mController.GetTaskStackTop(), first);
    EXPECT_FALSE(first->HasFlag(BehaviourTask::Suspended));
    EXPECT_EQ(below->mStarts, 1u);

    Send(MessageId::Deactivate);
    EXPECT_FALSE(mController.GetTaskStackTop());
    EXPECT_EQ(below->mStops, 1u);
}

TEST_F(BehaviourTasks, MessagesWaitForTheEndOfATick)
{
    OpenMessagePool();
    auto *leaf = new LeafNode(1000, true);
    Register(1, leaf);
    mController.mTreeIdOverride = 1;
    Send(MessageId::Activate);
    EntityMessage message;
    message.mId = MessageId::Trigger;
    leaf->mPost = &message;
    mController.Tick(0.1f);
    EXPECT_EQ(leaf->mMessages, 1u);
    CloseMessagePool();
}

TEST_F(BehaviourTasks, SavedMindGoesOnAsIfNothingHadHappened)
{
    const auto makeTree = [] {
        return MakeBranch(701,
                          {new LeafNode(1, true), MakeBranch(703, {new LeafNode(9, true), new LeafNode(4, false)})});
    };
    Register(1, makeTree());
    mController.mTreeIdOverride = 1;
    Send(MessageId::Activate);
    for (u32 i = 0; i < 3; ++i)
    {
        mController.Tick(0.1f);
    }
    MemoryStream saved;
    WriteRecord(saved, mController);

    TestController other(mHost);
    MemoryStream stream(saved.GetData());
    ReadRecord(stream, other);
    ASSERT_FALSE(stream.HasFailed()) << stream.GetFailure();
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    MemoryStream again;
    WriteRecord(again, other);
    EXPECT_EQ(std::vector<u8>(again.GetData().begin(), again.GetData().end()),
              std::vector<u8>(saved.GetData().begin(), saved.GetData().end()));
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_TRUE(mController.GetTaskStackTop());
        EXPECT_TRUE(other.GetTaskStackTop());
        mController.Tick(0.1f);
        other.Tick(0.1f);
    }
    EXPECT_FALSE(mController.GetTaskStackTop());
    EXPECT_FALSE(other.GetTaskStackTop());

    // If the data is damaged, the tree starts again and nothing is left over.
    constexpr u32 kFlagsEnd = 8;
    for (u32 size = 0; size < saved.GetData().mCount; ++size)
    {
        TestController damaged(mHost);
        MemoryStream cut(saved.GetData().mData, size);
        ReadRecord(cut, damaged);
        EXPECT_TRUE(cut.HasFailed()) << size;
        EXPECT_EQ(damaged.HasFlag(AiController::Ticks), size >= kFlagsEnd) << size;
    }
    other.Shutdown();
}
}
