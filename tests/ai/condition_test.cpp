#include "tests/ai/mind_fixture.h"

#include "ai/navigation/nav_store.h"
#include "ai/navigation/navigation.h"

namespace Kovra
{
using Conditions = MindTest;

namespace
{
/// A node with fields of its own.
template <class... Values>
BehaviourNode *MakeNodeWith(u32 id, const Values &...values)
{
    // Skips the body that all nodes of its family share.
    BehaviourNode *node = CreateBehaviourNode(id, id);
    MemoryStream whole;
    node->Save(whole);
    MemoryStream fields;
    const auto write = [&fields](const auto &value)
    {
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, NodeParameter>)
        {
            WriteRecord(fields, value);
        }
        else
        {
            fields.Write(sizeof(value), &value);
        }
    };
    (write(values), ...);
    MemoryStream body;
    ConditionNode plain(id, id);
    MemoryStream family;
    plain.ConditionNode::Save(family);
    body.Write(4, whole.GetData().mData);
    body.Write(family.GetData().mCount, family.GetData().mData);
    body.Write(fields.GetData().mCount, fields.GetData().mData);
    body.SetPosition(0);
    node->Load(body);
    EXPECT_FALSE(body.HasFailed()) << body.GetFailure();
    EXPECT_EQ(body.GetBytesLeft(), 0u);
    return node;
}

NodeParameter Number(f32 value)
{
    return NodeParameter(MakeFloatValue(value));
}

NodeParameter Place(f32 x, f32 y, f32 z)
{
    return NodeParameter(MakeVector3Value({x, y, z}));
}
}

TEST_F(Conditions, CompareDistances)
{
    const auto holds = [this](u32 isUpright, u32 test, const Vector3 &to)
    {
        Register(1,
                 MakeNodeWith(904,
                              Place(0, 0, 0),
                              isUpright,
                              test,
                              Number(2),
                              Number(1),
                              Number(4),
                              Number(3),
                              Place(to.x, to.y, to.z)));
        BehaviourTask *task = mController.PushTreeById(1, false);
        const bool answer = task->GetStatus() == TaskStatus::Holds;
        mController.ClearTaskStack();
        return answer;
    };
    EXPECT_TRUE(holds(0, 0, {1.9f, 0, 0}));
    EXPECT_FALSE(holds(0, 0, {0, 2, 0}));
    EXPECT_TRUE(holds(0, 1, {0, 2, 0})); // both ends count
    EXPECT_FALSE(holds(0, 1, {4.1f, 0, 0}));
    EXPECT_TRUE(holds(0, 2, {0, -2.1f, 0}));
    EXPECT_FALSE(holds(1, 0, {1, -1.5f, 0})); // too high above
    EXPECT_TRUE(holds(1, 1, {1, -1.5f, 0}));
    EXPECT_TRUE(holds(1, 2, {1, -1.5f, 0}));
    EXPECT_FALSE(holds(0, 3, {0, 0, 0}));
}

TEST_F(Conditions, SeeOnlyAsFarAsTheLevelKnows)
{
    StartNavigation();
    Register(1, MakeNodeWith(921, Place(0, 0, 0), Place(5, 0, 0), NodeParameter(MakeBoolValue(false))));
    for (const i32 sight : {-1, 0, 255})
    {
        NavGraph graph;
        ASSERT_TRUE(graph.mNodes.ReserveArray(2) && graph.mSight.ReserveArray(2));
        for (const f32 x : {0.0f, 5.0f})
        {
            NavNode node;
            node.mPosition = {x, 0, 0};
            node.mRadius = 100;
            graph.mNodes.AppendToArray(node);
            NavNodeSight seen;
            std::fill(std::begin(seen.mSight), std::end(seen.mSight), static_cast<u8>(sight));
            if (sight >= 0)
            {
                graph.mSight.AppendToArray(seen);
            }
        }
        ASSERT_TRUE(FinishNavGraph(graph));
        SetNavGraph(std::move(graph));
        EXPECT_EQ(mController.PushTreeById(1, false)->GetStatus() == TaskStatus::Holds, sight == 255) << sight;
        mController.ClearTaskStack();
    }
    StopNavigation();
}

TEST_F(Conditions, CompareValuesOfTheSameKindOnly)
{
    const TypedValue two = MakeIntValue(2), three = MakeIntValue(3), half = MakeFloatValue(0.5f);
    const struct
    {
        TypedValue mLeft;
        u32 mOperator;
        TypedValue mRight;
        bool mAnswer;
    } cases[] = {{two, 5, three, true},
                 {three, 5, two, false},
                 {two, 6, two, true},
                 {two, 7, three, false},
                 {two, 10, three, true},
                 {three, 8, two, true},
                 {three, 9, three, false},
                 {two, 5, half, false},
                 {two, 10, half, false},
                 {MakeBoolValue(false), 4, two, true},
                 {MakeEntityRefValue(kNoEntity, 2), 2, two, true},
                 {MakeEntityRefValue(7, 2), 1, two, true},
                 {MakeVector3Value({1, 2, 3}), 7, MakeVector3Value({1, 2, 3.0001f}), true},
                 {two, 11, two, false}};
    for (const auto &row : cases)
    {
        Register(1, MakeNodeWith(907, NodeParameter(row.mLeft), row.mOperator, NodeParameter(row.mRight)));
        BehaviourTask *task = mController.PushTreeById(1, false);
        EXPECT_EQ(task->GetStatus() == TaskStatus::Holds, row.mAnswer) << row.mOperator;
        mController.ClearTaskStack();
    }
}

/// A monitor under "while": when it ends, so does the node that it guards.
TEST_F(Conditions, MonitorEndsWhatItGuards)
{
    auto *deed = new LeafNode(1000, true);
    BehaviourNode *guard = MakeBranch(916, {});
    static_cast<ConditionNode *>(guard)->mIsMonitor = true;
    Register(1, MakeBranch(703, {guard, deed}));
    ASSERT_TRUE(mController.PushTreeById(1, true));
    BehaviourTask &root = *mController.GetTaskStackTop();
    root.Tick(0.1f);
    EXPECT_FALSE(root.HasFlag(BehaviourTask::Done));
    mController.ClearTaskStack();

    BehaviourNode *closed = MakeBranch(915, {MakeBranch(916, {})}); // not true
    static_cast<ConditionNode *>(closed)->mIsMonitor = true;
    deed = new LeafNode(1000, true);
    Register(1, MakeBranch(703, {closed, deed}));
    ASSERT_TRUE(mController.PushTreeById(1, true));
    EXPECT_TRUE(mController.GetTaskStackTop()->HasFlag(BehaviourTask::Done));
    EXPECT_EQ(deed->mStarts, 0u);
}
}
