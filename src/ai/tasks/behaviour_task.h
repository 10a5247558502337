#pragma once

// What an agent does: a tree of running tasks. Its controller makes one task for each node of a behaviour tree, and
// some for which there is no node, such as walking a path.
//
// Each frame every running task of the tree on top thinks (Think), children first; ten times a second it ticks
// (OnTick). A task that has come to its end says so with SetTaskDone and goes on running until whoever started it stops
// it.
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

/// What a task expects of itself, before it starts or while it runs.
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
        HasEnded = 0x20,     // once at least, since its composite started
    };

    BehaviourTask(u32 type, AiController &controller);
    /// Stops and frees all below it.
    virtual ~BehaviourTask();
    BehaviourTask(const BehaviourTask &) = delete;
    BehaviourTask &operator=(const BehaviourTask &) = delete;

    /// Of an agent that was saved. A class calls that of its base behind its own version.
    virtual void Load(Stream &stream);
    virtual void Save(Stream &stream) const;

    virtual void Suspend();
    virtual void Tick(f32 step);
    /// Its own number, or a family's (NodeKind).
    virtual bool IsKindOf(u32) const { return false; }
    /// After its children were made and bound.
    virtual void BindDefinition(const BehaviourNode *) {}
    virtual void SetTreeId(u32) {}
    virtual u32 GetTreeId() const { return 0; }
    virtual u32 GetNodeId() const { return 0; }
    virtual const BehaviourNode &GetDefinition() { return GetEmptyNode(); }
    /// Its tree may have gone: it is looked for anew.
    virtual void ForgetDefinition() {}
    virtual TaskStatus GetStatus() { return TaskStatus::Holds; }
    /// False: it refuses to run. An override calls StartTask first.
    virtual bool Start();
    virtual void Stop() { mFlags &= ~Running; }
    virtual bool HandleMessage(const EntityMessage &) { return false; }
    virtual void OnSuspend() { mFlags |= Suspended; }
    virtual void OnResume() { mFlags &= ~Suspended; }
    /// After a load or a spawn, not each frame.
    virtual void OnFrame() {}
    /// Each frame. The step is 0 while the game is paused.
    virtual void Think(f32 /*step*/) {}
    /// About ten times a second.
    virtual void OnTick(f32 /*step*/) {}
    /// Null when the task has no variables with this id.
    virtual VariableSet *FindScope(NameHash /*id*/) { return nullptr; }
    virtual bool GetVariable(const VariableRefValue &, TypedValue &) { return false; }
    virtual bool SetVariable(const VariableRefValue &, const TypedValue &) { return false; }
    /// Whether it can be stopped right now.
    virtual bool CanInterrupt() { return true; }
    /// It should end soon.
    virtual void Interrupt() {}

    bool HasFlag(Flags flag) const { return (mFlags & flag) != 0; }
    void SetFailed(bool hasFailed) { mFlags = hasFailed ? mFlags | Failed : mFlags & ~Failed; }
    AiController &GetController() const { return mController; }

    const u32 mSerial; // unlike that of any other task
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

    void Load(Stream &stream) override;
    void Save(Stream &stream) const override;
    bool IsKindOf(u32 kind) const override { return kind == kTaskNode || kind == mType; }
    void BindDefinition(const BehaviourNode *node) override;
    void SetTreeId(u32 tree) override { mTreeId = tree; }
    u32 GetTreeId() const override { return mTreeId; }
    u32 GetNodeId() const override { return mNodeId; }
    /// The empty node when its tree has gone.
    const BehaviourNode &GetDefinition() override;
    void ForgetDefinition() override { mDefinition = nullptr; }

    /// The definition as its class. Null when it is the empty node or another class.
    template <class Node>
    const Node *GetNode()
    {
        const BehaviourNode &node = GetDefinition();
        return node.mClassId == mType ? static_cast<const Node *>(&node) : nullptr;
    }

private:
    u32 mNodeId = 0;
    u32 mTreeId = 0;
    const BehaviourNode *mDefinition = nullptr; // the tree's
};

// What every Start begins with. Always true.
bool StartTask(BehaviourTask &task);
void SetTaskDone(BehaviourTask &task, bool isDone = true);
/// For leaves: its end and how.
void EndTask(BehaviourTask &task, bool hasSucceeded);

// Walks over a task and all below it.
bool StartTaskSubtree(BehaviourTask &task);
void StopTaskSubtree(BehaviourTask &task);
void ResumeTaskSubtree(BehaviourTask &task);
void InterruptTaskSubtree(BehaviourTask &task);
bool CanInterruptSubtree(BehaviourTask &task);
void ThinkTaskTree(BehaviourTask &task, f32 step);
void FrameTaskTree(BehaviourTask &task);
/// True when any of them handled it.
bool DeliverTaskMessage(BehaviourTask &task, const EntityMessage &message);

/// A new last child. Null when there is no such task, no memory, or it was to start and refused.
BehaviourTask *AddChildTask(BehaviourTask &parent, u32 type, const EntityMessage *message, bool start);
void AppendChildTask(BehaviourTask &parent, BehaviourTask &child);
/// Takes it out of the tree, wherever it is. False when it isn't there.
bool UnlinkChildTask(BehaviourTask &parent, BehaviourTask &child);
/// Stops and frees the first child of this type. False when there is none.
bool RemoveChildTaskOfType(BehaviourTask &parent, u32 type);
/// Stops all children and frees them.
void FreeChildTasks(BehaviourTask &task);

BehaviourTask *FindChildTaskOfType(BehaviourTask &task, u32 type, bool deep);
BehaviourTask *FindChildTaskByNodeId(BehaviourTask &task, u32 nodeId);
/// isDirect: without those further down.
u32 CountChildTasks(const BehaviourTask &task, bool isDirect);

// Variables: the task is asked first, then its parents, then the controller.
VariableSet *FindTaskScope(BehaviourTask &task, NameHash id);
bool GetTaskVariable(BehaviourTask &task, const VariableRefValue &variable, TypedValue &outValue);
bool SetTaskVariable(BehaviourTask &task, const VariableRefValue &variable, const TypedValue &value);
}
