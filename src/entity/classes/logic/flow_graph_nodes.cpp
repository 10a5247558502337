#include "entity/classes/logic/flow_graph_nodes.h"

#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/messages/event_links.h"

namespace Kovra
{
FlowGraphHooks gFlowGraphHooks;

namespace
{
class RelayNode : public FlowNode
{
public:
    void Enter() override { AdvanceAlongLink(); }
};

/// Evaluates an expression for what that does, such as setting a variable.
class EvaluateNode : public FlowNode
{
public:
    void Enter() override
    {
        AdvanceAlongLink();
        TypedValue result;
        mExpression.Evaluate(result, GetContext(GetGraph()));
    }
    void TransferFields(RecordFields &fields) const override
    {
        FlowNode::TransferFields(fields);
        fields(mExpression);
    }

private:
    OperatorSlot mExpression;
};

/// Sends the messages of a link set.
class LinkSetNode : public FlowNode
{
public:
    void Enter() override
    {
        AdvanceAlongLink();
        FireLinkSetByIndex(mLinkSet, GetGraph().GetOwner());
    }
    void TransferFields(RecordFields &fields) const override
    {
        FlowNode::TransferFields(fields);
        fields(mLinkSet);
    }

private:
    u16 mLinkSet = kNoLinkSet;
};

/// Waits for some time, or until somebody lets the paused graph go on.
class PauseNode : public FlowNode
{
public:
    void Enter() override
    {
        if (mPausesGraph)
        {
            GetGraph().GetOutermostGraph().PauseFlowGraph();
        }
        else
        {
            mStartTime = GetTime();
            mIsStartRelative = false;
        }
    }
    void Update() override
    {
        if (mIsStartRelative)
        {
            mStartTime += GetTime() - GetFrameTime();
            mIsStartRelative = false;
        }
        if (mPausesGraph || GetTime() - mStartTime >= mDuration)
        {
            AdvanceAlongLink();
        }
    }
    void TransferFields(RecordFields &fields) const override
    {
        FlowNode::TransferFields(fields);
        const f32 start = fields.Value(mIsStartRelative ? mStartTime : mStartTime - GetTime());
        fields.Set(mStartTime, start < 0 ? start : 0);
        fields.Set(mIsStartRelative, true);
        fields(mDuration, mUsesGameTime, mPausesGraph);
    }

private:
    f32 GetTime() const { return mUsesGameTime ? gFrameTimer.mScaledTime : gFrameTimer.mUnscaledTime; }
    f32 GetFrameTime() const { return mUsesGameTime ? gFrameTimer.mScaledFrameTime : gFrameTimer.mFrameTime; }

    f32 mStartTime = 0; // seconds
    f32 mDuration = 1;
    bool mUsesGameTime = true; // which stands still while the game is paused
    bool mPausesGraph = false;
    /// Records say how long the node has waited: the clocks go on before a checkpoint is played again.
    bool mIsStartRelative = false;
};

/// Goes on along its first link, or along the second one when the condition holds.
class BranchNode : public FlowNode
{
public:
    void Enter() override { AdvanceAlongLink(mCondition.IsTrue(GetContext(GetGraph())) != mIsInverted); }
    void TransferFields(RecordFields &fields) const override
    {
        FlowNode::TransferFields(fields);
        fields(mIsInverted, mCondition);
    }

private:
    OperatorSlot mCondition;
    bool mIsInverted = false;
};

/// Goes on to the node of the first case whose condition holds.
class SwitchNode : public FlowNode
{
public:
    void Enter() override;
    void TransferFields(RecordFields &fields) const override
    {
        FlowNode::TransferFields(fields);
        fields.List(mCases, [&](const Case &next) { fields(next.mCondition, next.mTarget); });
        fields(mHasDefault);
    }

private:
    struct Case
    {
        OperatorSlot mCondition;
        u32 mTarget = 0;
    };

    DynamicArray<Case> mCases;
    bool mHasDefault = false; // the last case, whatever its condition says
};

/// Goes on along any of its links, along one of twice the weight twice as often.
class RandomNode : public FlowNode
{
public:
    void Enter() override;
    void TransferFields(RecordFields &fields) const override
    {
        FlowNode::TransferFields(fields);
        fields(mWeights);
    }

private:
    DynamicArray<f32> mWeights; // one for each link
};
}

void SwitchNode::Enter()
{
    const FlowGraphContext context = GetContext(GetGraph());
    for (u32 i = 0; i < mCases.GetCount(); ++i)
    {
        const bool isDefault = mHasDefault && i + 1 == mCases.GetCount();
        if (isDefault || mCases[i].mCondition.IsTrue(context))
        {
            AdvanceFlowNode(mCases[i].mTarget);
            return;
        }
    }
}

void RandomNode::Enter()
{
    const u32 linkCount = GetLinks().mCount;
    const u32 count = mWeights.GetCount() < linkCount ? mWeights.GetCount() : linkCount;
    f32 total = 0;
    for (u32 i = 0; i < count; ++i)
    {
        total += mWeights[i];
    }
    const f32 draw = RandomUnitFloat() * total;
    f32 sum = 0;
    u32 choice = 0;
    while (choice < count && (sum += mWeights[choice]) < draw)
    {
        ++choice;
    }
    if (linkCount > 0)
    {
        AdvanceAlongLink(choice < count ? choice : 0);
    }
}

static_assert(HashName("sendmessage") == 0xC5FE277F && HashName("pausenode") == 0x317BE8F8 &&
              HashName("flowgraphnode") == 0x1E8A8AE2);

// Names as data has them, and how many links a node can have.
static constexpr FlowNodeType kTypes[] = {
    {HashName("startnode"), 1, CreateFlowNode<RelayNode>},
    {HashName("endnode"), 0, CreateFlowNode<FlowNode>},
    {HashName("RelayNode"), 1, CreateFlowNode<RelayNode>},
    {HashName("EvaluateNode"), 1, CreateFlowNode<EvaluateNode>},
    {HashName("sendmessage"), 1, CreateFlowNode<LinkSetNode>},
    {HashName("pausenode"), 1, CreateFlowNode<PauseNode>},
    {HashName("branchnode"), 2, CreateFlowNode<BranchNode>},
    {HashName("switchnode"), 16, CreateFlowNode<SwitchNode>},
    {HashName("randomnode"), 16, CreateFlowNode<RandomNode>},
    {HashName("flowgraphnode"), 1, CreateFlowNode<SubGraphNode<FlowGraph>>},
};
const FlowNodeFactory kEngineFlowNodes = {kTypes};
}
