#include "ai/tasks/behaviour_task.h"

#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_controller.h"
#include "core/streams/record_fields.h"

namespace Kovra
{
static u32 sLastSerial;

BehaviourTask::BehaviourTask(u32 type, AiController &controller)
    : mSerial(++sLastSerial), mType(type), mController(controller)
{
}

BehaviourTask::~BehaviourTask()
{
    FreeChildTasks(*this);
}

void BehaviourTask::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(3);
    if (version >= 2)
    {
        fields(mFlags);
    }
    else if (version == 1)
    {
        const u32 old = fields.Value(0u);
        fields.Set(mFlags, (mFlags & NotifyOnDone) | (old & (Running | Suspended)) | (old >> 1 & (Done | Failed)));
    }
}

void BehaviourTask::Suspend()
{
    if (!HasFlag(Running) || HasFlag(Suspended))
    {
        return;
    }
    for (BehaviourTask *child = mFirstChild; child; child = child->mNextSibling)
    {
        child->Suspend();
    }
    OnSuspend();
}

void BehaviourTask::Tick(f32 step)
{
    if (!HasFlag(Running))
    {
        return;
    }
    for (BehaviourTask *child = mFirstChild; child; child = child->mNextSibling)
    {
        child->Tick(step);
    }
    OnTick(step);
}

bool BehaviourTask::Start()
{
    return StartTask(*this);
}

// Tasks made from nodes

void NodeTask::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(2);
    BehaviourTask::TransferFields(fields);
    if (version > 0)
    {
        fields(mNodeId, mTreeId);
        fields.Set(mDefinition, nullptr);
    }
    fields.Unused(version == 1 ? 8 : 0);
}

void NodeTask::BindDefinition(const BehaviourNode *node)
{
    if (node)
    {
        mDefinition = node;
        mNodeId = node->mNodeId;
        mFlags = node->mNotifies ? mFlags | NotifyOnDone : mFlags & ~NotifyOnDone;
    }
}

const BehaviourNode &NodeTask::GetDefinition()
{
    if (!mDefinition)
    {
        const BehaviourTree *tree = FindBehaviourTree(mTreeId);
        mDefinition = tree ? FindTreeNode(*tree, mNodeId) : nullptr;
        mDefinition = mDefinition ? mDefinition : &GetEmptyNode();
    }
    return *mDefinition;
}

// Start and end

bool StartTask(BehaviourTask &task)
{
    task.mFlags &= ~(BehaviourTask::Suspended | BehaviourTask::Done | BehaviourTask::Failed);
    task.mFlags |= BehaviourTask::Running;
    return true;
}

void SetTaskDone(BehaviourTask &task, bool isDone)
{
    if (!isDone)
    {
        task.mFlags &= ~BehaviourTask::Done;
        return;
    }
    task.mFlags |= BehaviourTask::Done;
    if (task.HasFlag(BehaviourTask::NotifyOnDone))
    {
        task.GetController().RequestEarlyTick();
    }
}

void EndTask(BehaviourTask &task, bool hasSucceeded)
{
    task.SetFailed(!hasSucceeded);
    SetTaskDone(task);
}

// Traversal

bool StartTaskSubtree(BehaviourTask &task)
{
    if (task.HasFlag(BehaviourTask::Running))
    {
        return true;
    }
    if (!task.Start())
    {
        return false;
    }
    bool areAllStarted = true;
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        areAllStarted &= StartTaskSubtree(*child);
    }
    return areAllStarted;
}

void ResumeTaskSubtree(BehaviourTask &task)
{
    if (!task.HasFlag(BehaviourTask::Suspended))
    {
        return;
    }
    task.OnResume();
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        ResumeTaskSubtree(*child);
    }
}

void StopTaskSubtree(BehaviourTask &task)
{
    if (!task.HasFlag(BehaviourTask::Running))
    {
        return;
    }
    ResumeTaskSubtree(task);
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        StopTaskSubtree(*child);
    }
    task.Stop();
}

void InterruptTaskSubtree(BehaviourTask &task)
{
    if (!task.HasFlag(BehaviourTask::Running))
    {
        return;
    }
    task.Interrupt();
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        InterruptTaskSubtree(*child);
    }
}

bool CanInterruptSubtree(BehaviourTask &task)
{
    if (!task.HasFlag(BehaviourTask::Running))
    {
        return true;
    }
    if (!task.HasFlag(BehaviourTask::Done) && !task.CanInterrupt())
    {
        return false;
    }
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        if (!CanInterruptSubtree(*child))
        {
            return false;
        }
    }
    return true;
}

void ThinkTaskTree(BehaviourTask &task, f32 step)
{
    if (!task.HasFlag(BehaviourTask::Running))
    {
        return;
    }
    for (BehaviourTask *child = task.mFirstChild; child;)
    {
        BehaviourTask *next = child->mNextSibling;
        ThinkTaskTree(*child, step);
        child = next;
    }
    task.Think(step);
}

void FrameTaskTree(BehaviourTask &task)
{
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        FrameTaskTree(*child);
    }
    task.OnFrame();
}

bool DeliverTaskMessage(BehaviourTask &task, const EntityMessage &message)
{
    if (!task.HasFlag(BehaviourTask::Running))
    {
        return false;
    }
    bool isHandled = task.HandleMessage(message);
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        isHandled |= DeliverTaskMessage(*child, message);
    }
    return isHandled;
}

// Children

void AppendChildTask(BehaviourTask &parent, BehaviourTask &child)
{
    BehaviourTask **link = &parent.mFirstChild;
    while (*link)
    {
        link = &(*link)->mNextSibling;
    }
    *link = &child;
    child.mNextSibling = nullptr;
    child.mParent = &parent;
}

bool UnlinkChildTask(BehaviourTask &parent, BehaviourTask &child)
{
    for (BehaviourTask **link = &parent.mFirstChild; *link; link = &(*link)->mNextSibling)
    {
        if (*link == &child)
        {
            *link = child.mNextSibling;
            child.mNextSibling = nullptr;
            child.mParent = nullptr;
            return true;
        }
    }
    for (BehaviourTask *task = parent.mFirstChild; task; task = task->mNextSibling)
    {
        if (UnlinkChildTask(*task, child))
        {
            return true;
        }
    }
    return false;
}

static void FreeChild(BehaviourTask &parent, BehaviourTask &child)
{
    StopTaskSubtree(child);
    UnlinkChildTask(parent, child);
    parent.GetController().FreeTask(&child);
}

BehaviourTask *AddChildTask(BehaviourTask &parent, u32 type, const EntityMessage *message, bool start)
{
    BehaviourTask *child = parent.GetController().CreateTask(type);
    if (!child)
    {
        return nullptr;
    }
    AppendChildTask(parent, *child);
    if (start && !StartTaskSubtree(*child))
    {
        FreeChild(parent, *child);
        return nullptr;
    }
    if (message)
    {
        DeliverTaskMessage(*child, *message);
    }
    return child;
}

bool RemoveChildTaskOfType(BehaviourTask &parent, u32 type)
{
    BehaviourTask *child = FindChildTaskOfType(parent, type, false);
    if (child)
    {
        FreeChild(parent, *child);
    }
    return child != nullptr;
}

void FreeChildTasks(BehaviourTask &task)
{
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        StopTaskSubtree(*child);
    }
    while (BehaviourTask *child = task.mFirstChild)
    {
        task.mFirstChild = child->mNextSibling;
        child->mNextSibling = nullptr;
        task.GetController().FreeTask(child);
    }
}

BehaviourTask *FindChildTaskOfType(BehaviourTask &task, u32 type, bool deep)
{
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        if (child->mType == type)
        {
            return child;
        }
    }
    for (BehaviourTask *child = deep ? task.mFirstChild : nullptr; child; child = child->mNextSibling)
    {
        if (BehaviourTask *found = FindChildTaskOfType(*child, type, true))
        {
            return found;
        }
    }
    return nullptr;
}

u32 CountChildTasks(const BehaviourTask &task, bool isDirect)
{
    u32 count = 0;
    for (const BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        count += 1 + (isDirect ? 0 : CountChildTasks(*child, false));
    }
    return count;
}

// Variables

VariableSet *FindTaskScope(BehaviourTask &task, NameHash id)
{
    for (BehaviourTask *asked = &task; asked; asked = asked->mParent)
    {
        if (VariableSet *scope = asked->FindScope(id))
        {
            return scope;
        }
    }
    return task.GetController().FindScope(id);
}

bool GetTaskVariable(BehaviourTask &task, const VariableRefValue &variable, TypedValue &outValue)
{
    for (BehaviourTask *asked = &task; asked; asked = asked->mParent)
    {
        if (asked->GetVariable(variable, outValue))
        {
            return true;
        }
    }
    return task.GetController().GetVariable(variable, outValue);
}

bool SetTaskVariable(BehaviourTask &task, const VariableRefValue &variable, const TypedValue &value)
{
    for (BehaviourTask *asked = &task; asked; asked = asked->mParent)
    {
        if (asked->SetVariable(variable, value))
        {
            return true;
        }
    }
    return task.GetController().SetVariable(variable, value);
}
}
