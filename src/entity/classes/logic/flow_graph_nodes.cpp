#include "entity/classes/logic/flow_graph_nodes.h"

#include "core/maths/random.h"
#include "core/streams/stored_arrays.h"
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
    void Read(Stream &stream) override
    {
        FlowNode::Read(stream);
        mExpression.Read(stream);
    }
    void Write(Stream &stream) const override
    {
        FlowNode::Write(stream);
        mExpression.Write(stream);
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
    void Read(Stream &stream) override
    {
        FlowNode::Read(stream);
        mLinkSet = ReadStreamU16(stream);
    }
    void Write(Stream &stream) const override
    {
        FlowNode::Write(stream);
        WriteStreamU16(stream, mLinkSet);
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
    void Read(Stream &stream) override
    {
        FlowNode::Read(stream);
        mStartTime = ReadStreamF32(stream);
        mStartTime = mStartTime < 0 ? mStartTime : 0;
        mIsStartRelative = true;
        mDuration = ReadStreamF32(stream);
        mUsesGameTime = ReadStreamBool(stream);
        mPausesGraph = ReadStreamBool(stream);
    }
    void Write(Stream &stream) const override
    {
        FlowNode::Write(stream);
        WriteStreamF32(stream, mIsStartRelative ? mStartTime : mStartTime - GetTime());
        WriteStreamF32(stream, mDuration);
        WriteStreamBool(stream, mUsesGameTime);
        WriteStreamBool(stream, mPausesGraph);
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
    void Read(Stream &stream) override
    {
        FlowNode::Read(stream);
        mIsInverted = ReadStreamBool(stream);
        mCondition.Read(stream);
    }
    void Write(Stream &stream) const override
    {
        FlowNode::Write(stream);
        WriteStreamBool(stream, mIsInverted);
        mCondition.Write(stream);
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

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

void SwitchNode::Read(Stream &stream)
{
    FlowNode::Read(stream);
    const auto readCase = [&]
    {
        Case next;
        next.mCondition.Read(stream);
        next.mTarget = ReadStreamU32(stream);
        return next;
    };
    ReadStoredArray(stream, mCases, 13, readCase);
    mHasDefault = ReadStreamBool(stream);
}

void SwitchNode::Write(Stream &stream) const
{
    FlowNode::Write(stream);
    WriteStreamU32(stream, mCases.GetCount());
    for (const Case &next : mCases)
    {
        next.mCondition.Write(stream);
        WriteStreamU32(stream, next.mTarget);
    }
    WriteStreamBool(stream, mHasDefault);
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

void RandomNode::Read(Stream &stream)
{
    FlowNode::Read(stream);
    ReadStoredArray(stream, mWeights);
}

void RandomNode::Write(Stream &stream) const
{
    FlowNode::Write(stream);
    WriteStoredArray(stream, mWeights);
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
