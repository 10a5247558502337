#pragma once

// Behaviour trees as data. A tree is read once, and each agent that follows it gets tasks of his own, one for each node
// (ai/tasks/behaviour_task.h): nothing of an agent may be kept in a node.
//
//     BehaviourNode -> TaskNode -> ActionNode      does something
//                                  CompositeNode   runs several children
//                                  DecoratorNode   changes how its child runs
//                                  ConditionNode   asks something
//                      StateMachineNode A, B, C    steps of guidance
//
// Each kind of node stands in a file of its own in nodes/, with its task, and has its row in node_types.inc.
// Read on the loader thread, main thread afterwards.

#include "ai/behaviour/node_parameter.h"

namespace Kovra
{
class NodeFields;
struct EntityMessage;

/// Kinds that a class of nodes or a task can be asked for. Any other number is the id of one class.
enum NodeKind : u32
{
    kAnyNode = 1,
    kStateMachineNodeA = 2,
    kStateMachineNodeB = 3,
    kStateMachineNodeC = 4,
    kTaskNode = 99,
    kActionNode = 100,
    kCompositeNode = 700,
    kDecoratorNode = 800,
    kConditionNode = 900,
};

class BehaviourNode
{
public:
    explicit BehaviourNode(u32 taskType) : BehaviourNode(kAnyNode, taskType) {}
    virtual ~BehaviourNode();
    BehaviourNode(const BehaviourNode &) = delete;
    BehaviourNode &operator=(const BehaviourNode &) = delete;

    /// Returns true for its own class and for those that it derives from.
    virtual bool IsKindOf(u32 kind) const { return kind == kAnyNode || kind == mClassId; }
    /// Returns true if the node gets no task and its first child stands in its place.
    virtual bool SkipAtBuild() const { return false; }
    void Load(Stream &stream);
    void Save(Stream &stream) const;
    /// Transfers all that the node stores, beginning with its version. An unknown one fails the stream.
    virtual void TransferBody(NodeFields &fields) const;
    /// Transfers the node's own fields, in the order of the newest body. The version is that of the body being read.
    virtual void TransferFields(NodeFields &, u32 /*version*/) const {}
    virtual u32 GetBodyVersion() const { return 0; }
    /// Returns true if the message was for this node.
    virtual bool HandleMessage(const EntityMessage &) { return false; }

    /// Takes ownership and appends it as the last child.
    void AppendChild(BehaviourNode *child);

    u32 mNodeId = 0; // within its tree
    const u32 mClassId;
    u32 mTaskType; // of the task that is made for it
    BehaviourNode *mParent = nullptr;
    BehaviourNode *mFirstChild = nullptr; // owned
    BehaviourNode *mNextSibling = nullptr;
    bool mIsEnabled = true;
    bool mNotifies = false; // its controller ticks soon after its task ends

protected:
    BehaviourNode(u32 classId, u32 taskType) : mClassId(classId), mTaskType(taskType) {}
};

/// Returns the node that a task is made from: this one, or the one below if this is a note. Null if it is disabled.
const BehaviourNode *FindNodeWithTask(const BehaviourNode *node);

/// Returns a node without fields and with id 0, for tasks whose own node can't be found.
BehaviourNode &GetEmptyNode();

class TaskNode : public BehaviourNode
{
public:
    TaskNode(u32 classId, u32 taskType) : BehaviourNode(classId, taskType) {}
    bool IsKindOf(u32 kind) const override { return kind == kTaskNode || BehaviourNode::IsKindOf(kind); }
    void TransferBody(NodeFields &fields) const override;
};

class ActionNode : public TaskNode
{
public:
    ActionNode(u32 classId, u32 taskType) : TaskNode(classId, taskType) {}
    bool IsKindOf(u32 kind) const override { return kind == kActionNode || TaskNode::IsKindOf(kind); }
    void TransferBody(NodeFields &fields) const override;
};

class DecoratorNode : public TaskNode
{
public:
    DecoratorNode(u32 classId, u32 taskType) : TaskNode(classId, taskType) {}
    bool IsKindOf(u32 kind) const override { return kind == kDecoratorNode || TaskNode::IsKindOf(kind); }
    void TransferBody(NodeFields &fields) const override;
};

/// Which results of its children end a composite. Stored numbers; any other counts as FirstEnd.
enum class CompositeMode : u32
{
    FirstEnd = 0,
    FirstFailure = 1, // or all have ended
    FirstSuccess = 2, // or all have ended
    AllEnd = 3,
    Never = 4,
};

class CompositeNode : public TaskNode
{
public:
    CompositeNode(u32 classId, u32 taskType) : TaskNode(classId, taskType) {}
    bool IsKindOf(u32 kind) const override { return kind == kCompositeNode || TaskNode::IsKindOf(kind); }
    void TransferBody(NodeFields &fields) const override;

    u32 mMode = u32(CompositeMode::FirstFailure);
};

class ConditionNode : public TaskNode
{
public:
    ConditionNode(u32 classId, u32 taskType) : TaskNode(classId, taskType) {}
    bool IsKindOf(u32 kind) const override { return kind == kConditionNode || TaskNode::IsKindOf(kind); }
    void TransferBody(NodeFields &fields) const override;

    bool mIsMonitor = false;                     // its task keeps asking, and ends when the answer is no
    NodeParameter mInterval{MakeFloatValue(-1)}; // seconds for which an answer holds
};

/// Tasks that lead an agent, described by the three nodes below (ai/guidance/guidance_steps.cpp). Stored numbers.
enum class GuidanceStepType : u32
{
    ActAtNode = 7,
    TravelAlongSpline = 8,
    WalkToAttractor = 9,
};

/// How long an agent stays at a guidance node. Stored numbers.
enum class NodeWait : u32
{
    ForOrder = 0,
    ForTime = 1,
    ForAnimation = 2,
    ForWay = 3, // until there is a way on
};

/// How an agent moves along a guidance spline. Stored numbers.
enum class SplineTravel : u32
{
    WithAnimation = 0, // for as long as the animation takes
    AtOwnSpeed = 1,
    BySpline = 2, // at the speed that the spline sets
    OnFoot = 3,   // by finding his own path
};

/// Acts and waits at a guidance node.
class StateMachineNodeA final : public BehaviourNode
{
public:
    explicit StateMachineNodeA(u32 taskType = u32(GuidanceStepType::ActAtNode));
    void TransferBody(NodeFields &fields) const override;
    /// MessageId::SetStateMachineNode changes the node for all agents.
    bool HandleMessage(const EntityMessage &message) override;

    bool mActs = false;   // false: goes on at once
    u32 mAnimation = ~0u; // template; ~0: none
    NodeWait mWait = NodeWait::ForOrder;
    f32 mLeastWait = 0, mMostWait = 0; // seconds, for NodeWait::ForTime
};

/// Travels along a guidance spline.
class StateMachineNodeB final : public BehaviourNode
{
public:
    explicit StateMachineNodeB(u32 taskType = u32(GuidanceStepType::TravelAlongSpline));
    void TransferBody(NodeFields &fields) const override;

    u32 mAnimation = ~0u; // template; ~0: none
    SplineTravel mTravel = SplineTravel::OnFoot;
    f32 mScatter = 0; // metres around the spline's end, when enabled
    bool mKeepsMoving = false;
    bool mIsScatterEnabled = false;
    bool mUnusedFlag = false; // only stored
    u32 mAttempts = 1;        // to find a path
};

/// Walks to an attractor.
class StateMachineNodeC final : public BehaviourNode
{
public:
    explicit StateMachineNodeC(u32 taskType = u32(GuidanceStepType::WalkToAttractor))
        : BehaviourNode(kStateMachineNodeC, taskType)
    {
    }
    void TransferBody(NodeFields &fields) const override;

    bool mIsScatterEnabled = false;
    f32 mScatter = 0;  // metres around the attractor, when enabled
    u32 mAttempts = 1; // to find a path
};
}
