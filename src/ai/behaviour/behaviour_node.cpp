#include "ai/behaviour/behaviour_node.h"

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
static constexpr f32 kLeastValue = 0.005f; // old data: a value below this is disabled

BehaviourNode &GetEmptyNode()
{
    static BehaviourNode sEmpty(0);
    return sEmpty;
}

const BehaviourNode *FindNodeWithTask(const BehaviourNode *node)
{
    while (node && node->mIsEnabled && node->SkipAtBuild())
    {
        node = node->mFirstChild;
    }
    return node && node->mIsEnabled ? node : nullptr;
}

BehaviourNode::~BehaviourNode()
{
    while (BehaviourNode *child = mFirstChild)
    {
        mFirstChild = child->mNextSibling;
        delete child;
    }
}

void BehaviourNode::AppendChild(BehaviourNode *child)
{
    BehaviourNode **link = &mFirstChild;
    while (*link)
    {
        link = &(*link)->mNextSibling;
    }
    *link = child;
    child->mParent = this;
}

void BehaviourNode::Load(Stream &stream)
{
    NodeFields fields(stream, true);
    TransferBody(fields);
}

void BehaviourNode::Save(Stream &stream) const
{
    NodeFields fields(stream, false);
    TransferBody(fields);
}

void BehaviourNode::TransferBody(NodeFields &fields) const
{
    constexpr u32 kOldest = 3, kNewest = 8;
    const u32 version = fields.Version(kNewest);
    if (version < kOldest)
    {
        fields.Fail("a behaviour node of an unknown version");
    }
    fields(mNodeId);
    fields.If(version >= 5, mIsEnabled);
    fields.If(version >= 8, mNotifies);
    fields.UnusedTexts(version > 3 ? 2 : 1, nullptr); // names and notes for designers
    fields.Unused(version < 6 ? 1 : version == 6 ? 13 : 5);
}

// Families: each has its own version, followed by its base

void TaskNode::TransferBody(NodeFields &fields) const
{
    fields.Version(0);
    BehaviourNode::TransferBody(fields);
}

void ActionNode::TransferBody(NodeFields &fields) const
{
    fields.Version(0);
    TaskNode::TransferBody(fields);
}

void DecoratorNode::TransferBody(NodeFields &fields) const
{
    fields.Version(0);
    TaskNode::TransferBody(fields);
}

void CompositeNode::TransferBody(NodeFields &fields) const
{
    fields.Version(0);
    TaskNode::TransferBody(fields);
    fields(mMode);
}

void ConditionNode::TransferBody(NodeFields &fields) const
{
    const u32 version = fields.Version(2);
    TaskNode::TransferBody(fields);
    fields(mIsMonitor);
    version == 0 ? fields.ReadNumber(mInterval) : fields(mInterval);
    f32 seconds;
    const bool isNothing =
        mInterval.mMode == ParameterMode::Constant && mInterval.mValue.GetFloatValue(seconds) && seconds == 0;
    if (version < 2 && (!mIsMonitor || isNothing))
    {
        fields.Set(mInterval, NodeParameter(MakeFloatValue(-1)));
    }
}

// Guidance steps

StateMachineNodeA::StateMachineNodeA(u32 taskType) : BehaviourNode(kStateMachineNodeA, taskType)
{
    mNotifies = true;
}

void StateMachineNodeA::TransferBody(NodeFields &fields) const
{
    const u32 version = fields.Version(1);
    BehaviourNode::TransferBody(fields);
    fields(mActs, mAnimation, mWait, mLeastWait, mMostWait);
    fields.Set(mNotifies, mNotifies || version == 0);
}

bool StateMachineNodeA::HandleMessage(const EntityMessage &message)
{
    const auto *change =
        message.mId == MessageId::SetStateMachineNode ? message.GetPayload<StateMachinePayload>() : nullptr;
    if (!change)
    {
        return false;
    }
    const auto take = [&](u32 bit, auto &field, const auto &value)
    {
        if (change->mChanges & bit)
        {
            field = value;
        }
    };
    take(1, mActs, change->mFlag != 0);
    take(2, mAnimation, change->mIds[0]);
    take(4, mWait, NodeWait(change->mIds[1]));
    take(8, mLeastWait, change->mRange[0]);
    take(16, mMostWait, change->mRange[1]);
    return true;
}

StateMachineNodeB::StateMachineNodeB(u32 taskType) : BehaviourNode(kStateMachineNodeB, taskType)
{
    mNotifies = true;
}

void StateMachineNodeB::TransferBody(NodeFields &fields) const
{
    const u32 version = fields.Version(5);
    BehaviourNode::TransferBody(fields);
    fields(mAnimation, mTravel, mScatter);
    fields.If(version >= 1, mKeepsMoving);
    version >= 2 ? fields(mIsScatterEnabled) : fields.Set(mIsScatterEnabled, mScatter > kLeastValue);
    fields.If(version >= 3, mAttempts);
    fields.If(version >= 4, mUnusedFlag);
    fields.Set(mNotifies, mNotifies || version < 5);
}

void StateMachineNodeC::TransferBody(NodeFields &fields) const
{
    const u32 version = fields.Version(3);
    BehaviourNode::TransferBody(fields);
    fields.Unused(version < 2 ? 4 : 0);
    fields.If(version > 0, mIsScatterEnabled);
    fields(mScatter);
    if (version == 0)
    {
        fields.Set(mIsScatterEnabled, mScatter > kLeastValue);
    }
    fields.If(version >= 3, mAttempts);
}

static BehaviourNode *MakePlainNode(u32 taskType)
{
    return new (std::nothrow) BehaviourNode(taskType);
}

const NodeType kPlainNodeType{kAnyNode, MakePlainNode};
const NodeType kStateMachineNodeAType{kStateMachineNodeA, MakeNode<StateMachineNodeA>};
const NodeType kStateMachineNodeBType{kStateMachineNodeB, MakeNode<StateMachineNodeB>};
const NodeType kStateMachineNodeCType{kStateMachineNodeC, MakeNode<StateMachineNodeC>};
}
