#pragma once

// The actions of an agent: a tree of running tasks. Its controller makes one task for each node of a behaviour tree,
// and some for which there is no node, such as walking a path.
//
// Each frame every running task of the tree on top thinks (Think), children first; ten times a second it ticks
// (OnTick). A task that has finished calls SetTaskDone, and goes on running until its starter stops it.
//
// A task may be freed within any call that leads to its parent or controller. Main thread.

#include "ai/behaviour/behaviour_node.h"

namespace Kovra
{
class AiController;
class BehaviourTask;
class Stream;
class VariableSet;
struct EntityMessage;

/// How a task is made. The size decides which pool its memory comes from.
struct TaskType
{
    u32 mSize = 0; // 0: there is no such task
    BehaviourTask *(*mConstruct)(void *memory, AiController &controller) = nullptr;
};

/// The outcome that a task expects, before it starts or while it runs.
enum class TaskStatus : u8
{
    Fails = 0,
    Holds = 1,   // nothing needs to run
    MustRun = 2, // only running it will tell
};

class BehaviourTask
{
public:
    enum Flags : u32 // stored
    {
        Running = 0x01,
        Suspended = 0x02,
        Done = 0x04,
        Failed = 0x08,
        NotifyOnDone = 0x10, // the controller ticks soon after its end
        HasEnded = 0x20,     // at least once since its composite started
    };

    BehaviourTask(u32 type, AiController &controller);
    /// Stops and frees all tasks below it.
    virtual ~BehaviourTask();
    BehaviourTask(const BehaviourTask &) = delete;
    BehaviourTask &operator=(const BehaviourTask &) = delete;

    /// Transfers its state for a saved agent. Overrides begin with their own version, then call the base.
    virtual void TransferFields(RecordFields &fields) const;

    virtual void Suspend();
    virtual void Tick(f32 step);
    /// kind: a task's number, or that of a family (NodeKind).
    virtual bool IsKindOf(u32) const { return false; }
    /// Called after its children were created and bound.
    virtual void BindDefinition(const BehaviourNode *) {}
    virtual void SetTreeId(u32) {}
    virtual u32 GetTreeId() const { return 0; }
    virtual u32 GetNodeId() const { return 0; }
    virtual const BehaviourNode &GetDefinition() { return GetEmptyNode(); }
    /// Its tree may have been removed: the definition is looked up again when it is needed.
    virtual void ForgetDefinition() {}
    virtual TaskStatus GetStatus() { return TaskStatus::Holds; }
    /// Returns false if it refuses to run. Overrides call StartTask first.
    virtual bool Start();
    virtual void Stop() { mFlags &= ~Running; }
    virtual bool HandleMessage(const EntityMessage &) { return false; }
    virtual void OnSuspend() { mFlags |= Suspended; }
    virtual void OnResume() { mFlags &= ~Suspended; }
    /// Called after a load or a spawn, not each frame.
    virtual void OnFrame() {}
    /// Called each frame. The step is 0 while the game is paused.
    virtual void Think(f32 /*step*/) {}
    /// Called about ten times a second.
    virtual void OnTick(f32 /*step*/) {}
    /// Returns null if the task has no variables with this id.
    virtual VariableSet *FindScope(NameHash /*id*/) { return nullptr; }
    virtual bool GetVariable(const VariableRefValue &, TypedValue &) { return false; }
    virtual bool SetVariable(const VariableRefValue &, const TypedValue &) { return false; }
    /// Returns true if it can be stopped right now.
    virtual bool CanInterrupt() { return true; }
    /// Asks the task to end soon.
    virtual void Interrupt() {}

    bool HasFlag(Flags flag) const { return (mFlags & flag) != 0; }
    void SetFailed(bool hasFailed) { mFlags = hasFailed ? mFlags | Failed : mFlags & ~Failed; }
    AiController &GetController() const { return mController; }

    const u32 mSerial; // unique
    u32 mFlags = 0;
    const u32 mType;
    BehaviourTask *mNextSibling = nullptr;
    BehaviourTask *mFirstChild = nullptr; // owned
    BehaviourTask *mNextOnStack = nullptr;
    BehaviourTask *mParent = nullptr;

private:
    AiController &mController;
};

/// A task that was made from a node.
class NodeTask : public BehaviourTask
{
public:
    NodeTask(u32 type, AiController &controller) : BehaviourTask(type, controller) {}

    void TransferFields(RecordFields &fields) const override;
    bool IsKindOf(u32 kind) const override { return kind == kTaskNode || kind == mType; }
    void BindDefinition(const BehaviourNode *node) override;
    void SetTreeId(u32 tree) override { mTreeId = tree; }
    u32 GetTreeId() const override { return mTreeId; }
    u32 GetNodeId() const override { return mNodeId; }
    /// Returns the empty node if its tree has been removed.
    const BehaviourNode &GetDefinition() override;
    void ForgetDefinition() override { mDefinition = nullptr; }

    /// Returns the definition as its class, or null if it is the empty node or of another class.
    template <class Node>
    const Node *GetNode()
    {
        const BehaviourNode &node = GetDefinition();
        return node.mClassId == mType ? static_cast<const Node *>(&node) : nullptr;
    }

private:
    u32 mNodeId = 0;
    u32 mTreeId = 0;
    const BehaviourNode *mDefinition = nullptr; // owned by the tree
};

// Every Start begins with this. Always returns true.
bool StartTask(BehaviourTask &task);
void SetTaskDone(BehaviourTask &task, bool isDone = true);
/// Ends a leaf, with success or failure.
void EndTask(BehaviourTask &task, bool hasSucceeded);

// These apply to a task and all tasks below it.
bool StartTaskSubtree(BehaviourTask &task);
void StopTaskSubtree(BehaviourTask &task);
void ResumeTaskSubtree(BehaviourTask &task);
void InterruptTaskSubtree(BehaviourTask &task);
bool CanInterruptSubtree(BehaviourTask &task);
void ThinkTaskTree(BehaviourTask &task, f32 step);
void FrameTaskTree(BehaviourTask &task);
/// Returns true if any of them handled it.
bool DeliverTaskMessage(BehaviourTask &task, const EntityMessage &message);

/// Adds a new last child. Returns null if there is no such task, if out of memory, or if it was to start and refused.
BehaviourTask *AddChildTask(BehaviourTask &parent, u32 type, const EntityMessage *message, bool start);
void AppendChildTask(BehaviourTask &parent, BehaviourTask &child);
/// Takes the child out of the tree, however deep it is. Returns false if it isn't there.
bool UnlinkChildTask(BehaviourTask &parent, BehaviourTask &child);
/// Stops and frees the first child of this type. Returns false if there is none.
bool RemoveChildTaskOfType(BehaviourTask &parent, u32 type);
/// Stops all children and frees them.
void FreeChildTasks(BehaviourTask &task);

BehaviourTask *FindChildTaskOfType(BehaviourTask &task, u32 type, bool deep);
/// isDirect: without the tasks further down.
u32 CountChildTasks(const BehaviourTask &task, bool isDirect);

// Variables: the task is asked first, then its parents, then the controller.
VariableSet *FindTaskScope(BehaviourTask &task, NameHash id);
bool GetTaskVariable(BehaviourTask &task, const VariableRefValue &variable, TypedValue &outValue);
bool SetTaskVariable(BehaviourTask &task, const VariableRefValue &variable, const TypedValue &value);
}
