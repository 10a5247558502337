#include "ai/behaviour/behaviour_node.h"

#include "ai/behaviour/node_types.h"
#include "core/streams/primitives.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
static constexpr f32 kLeastValue = 0.005f; // old data: a value below this is disabled

bool ReadNodeVersion(Stream &stream, u32 newest, u32 &outVersion)
{
    outVersion = ReadStreamU32(stream);
    if (outVersion > newest)
    {
        // Records don't store their length, so the rest of the stream can't be read either.
        stream.Fail("a behaviour node of an unknown version");
    }
    return !stream.HasFailed();
}

BehaviourNode &GetEmptyNode()
{
    static BehaviourNode sEmpty(0);
    return sEmpty;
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
    static constexpr u32 kOldest = 3, kNewest = 8;
    u32 version;
    if (!ReadNodeVersion(stream, kNewest, version))
    {
        return;
    }
    if (version < kOldest)
    {
        stream.Fail("a behaviour node of an unknown version");
        return;
    }
    mNodeId = ReadStreamU32(stream);
    if (version >= 5)
    {
        mIsEnabled = ReadStreamBool(stream);
    }
    if (version >= 8)
    {
        mNotifies = ReadStreamBool(stream);
    }
    // Names and notes for designers.
    ReadStreamString(stream, nullptr, 0);
    if (version > 3)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    SkipStreamBytes(stream, version < 6 ? 1 : version == 6 ? 13 : 5);
}

void BehaviourNode::Save(Stream &stream) const
{
    WriteStreamU32(stream, 8);
    WriteStreamU32(stream, mNodeId);
    WriteStreamBool(stream, mIsEnabled);
    WriteStreamBool(stream, mNotifies);
    WriteStreamString(stream, nullptr);
    WriteStreamString(stream, nullptr);
    WriteStreamU8(stream, 0);
    WriteStreamU32(stream, 0);
}

// Families: each has its own version, followed by its base

void TaskNode::Load(Stream &stream)
{
    u32 version;
    if (ReadNodeVersion(stream, 0, version))
    {
        BehaviourNode::Load(stream);
    }
}

void TaskNode::Save(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    BehaviourNode::Save(stream);
}

void ActionNode::Load(Stream &stream)
{
    u32 version;
    if (ReadNodeVersion(stream, 0, version))
    {
        TaskNode::Load(stream);
    }
}

void ActionNode::Save(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    TaskNode::Save(stream);
}

void DecoratorNode::Load(Stream &stream)
{
    u32 version;
    if (ReadNodeVersion(stream, 0, version))
    {
        TaskNode::Load(stream);
    }
}

void DecoratorNode::Save(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    TaskNode::Save(stream);
}

void CompositeNode::Load(Stream &stream)
{
    u32 version;
    if (ReadNodeVersion(stream, 0, version))
    {
        TaskNode::Load(stream);
        mMode = ReadStreamU32(stream);
    }
}

void CompositeNode::Save(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    TaskNode::Save(stream);
    WriteStreamU32(stream, mMode);
}

void ConditionNode::Load(Stream &stream)
{
    u32 version;
    if (!ReadNodeVersion(stream, 2, version))
    {
        return;
    }
    TaskNode::Load(stream);
    mIsMonitor = ReadStreamBool(stream);
    if (version == 0)
    {
        mInterval = NodeParameter(MakeFloatValue(ReadStreamF32(stream)));
    }
    else
    {
        LoadNodeParameter(stream, mInterval);
    }
    f32 seconds;
    const bool isNothing =
        mInterval.mMode == ParameterMode::Constant && mInterval.mValue.GetFloatValue(seconds) && seconds == 0;
    if (version < 2 && (!mIsMonitor || isNothing))
    {
        mInterval = NodeParameter(MakeFloatValue(-1));
    }
}

void ConditionNode::Save(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    TaskNode::Save(stream);
    WriteStreamBool(stream, mIsMonitor);
    SaveNodeParameter(stream, mInterval);
}

// Guidance steps

StateMachineNodeA::StateMachineNodeA(u32 taskType) : BehaviourNode(kStateMachineNodeA, taskType)
{
    mNotifies = true;
}

void StateMachineNodeA::Load(Stream &stream)
{
    u32 version;
    if (!ReadNodeVersion(stream, 1, version))
    {
        return;
    }
    BehaviourNode::Load(stream);
    mActs = ReadStreamBool(stream);
    mAnimation = ReadStreamU32(stream);
    mWait = NodeWait(ReadStreamU32(stream));
    mLeastWait = ReadStreamF32(stream);
    mMostWait = ReadStreamF32(stream);
    mNotifies |= version == 0;
}

void StateMachineNodeA::Save(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    BehaviourNode::Save(stream);
    WriteStreamBool(stream, mActs);
    WriteStreamU32(stream, mAnimation);
    WriteStreamU32(stream, u32(mWait));
    WriteStreamF32(stream, mLeastWait);
    WriteStreamF32(stream, mMostWait);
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

void StateMachineNodeB::Load(Stream &stream)
{
    u32 version;
    if (!ReadNodeVersion(stream, 5, version))
    {
        return;
    }
    BehaviourNode::Load(stream);
    mAnimation = ReadStreamU32(stream);
    mTravel = SplineTravel(ReadStreamU32(stream));
    mScatter = ReadStreamF32(stream);
    mKeepsMoving = version >= 1 && ReadStreamBool(stream);
    mIsScatterEnabled = version >= 2 ? ReadStreamBool(stream) : mScatter > kLeastValue;
    if (version >= 3)
    {
        mAttempts = ReadStreamU32(stream);
    }
    mUnusedFlag = version >= 4 && ReadStreamBool(stream);
    mNotifies |= version < 5;
}

void StateMachineNodeB::Save(Stream &stream) const
{
    WriteStreamU32(stream, 5);
    BehaviourNode::Save(stream);
    WriteStreamU32(stream, mAnimation);
    WriteStreamU32(stream, u32(mTravel));
    WriteStreamF32(stream, mScatter);
    WriteStreamBool(stream, mKeepsMoving);
    WriteStreamBool(stream, mIsScatterEnabled);
    WriteStreamU32(stream, mAttempts);
    WriteStreamBool(stream, mUnusedFlag);
}

void StateMachineNodeC::Load(Stream &stream)
{
    u32 version;
    if (!ReadNodeVersion(stream, 3, version))
    {
        return;
    }
    BehaviourNode::Load(stream);
    if (version < 2)
    {
        SkipStreamBytes(stream, 4);
    }
    if (version > 0)
    {
        mIsScatterEnabled = ReadStreamBool(stream);
    }
    mScatter = ReadStreamF32(stream);
    if (version == 0)
    {
        mIsScatterEnabled = mScatter > kLeastValue;
    }
    if (version >= 3)
    {
        mAttempts = ReadStreamU32(stream);
    }
}

void StateMachineNodeC::Save(Stream &stream) const
{
    WriteStreamU32(stream, 3);
    BehaviourNode::Save(stream);
    WriteStreamBool(stream, mIsScatterEnabled);
    WriteStreamF32(stream, mScatter);
    WriteStreamU32(stream, mAttempts);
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
