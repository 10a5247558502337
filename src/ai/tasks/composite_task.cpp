#include "ai/tasks/composite_task.h"

namespace Kovra
{
static constexpr u32 kNoChild = ~0u;

void CompositeTask::BindDefinition(const BehaviourNode *node)
{
    NodeTask::BindDefinition(node);
    if (node && node->IsKindOf(kCompositeNode))
    {
        mMode = static_cast<const CompositeNode *>(node)->mMode;
    }
}

TaskStatus CompositeTask::GetStatus()
{
    if (mFirstChild && mMode == u32(CompositeMode::Never))
    {
        return TaskStatus::MustRun;
    }
    const bool forgives = mMode == u32(CompositeMode::FirstSuccess) || mMode == u32(CompositeMode::AllEnd);
    for (BehaviourTask *child = mFirstChild; child; child = child->mNextSibling)
    {
        const TaskStatus status = child->GetStatus();
        if (status == TaskStatus::MustRun || (status == TaskStatus::Fails && (!forgives || !child->mNextSibling)))
        {
            return status;
        }
    }
    return TaskStatus::Holds;
}

void CompositeTask::Tick(f32 step)
{
    if (HasFlag(Running))
    {
        OnTick(step);
    }
}

u32 CompositeTask::GetChildNodeId(const BehaviourTask &child)
{
    const BehaviourTask *task = mFirstChild;
    for (const BehaviourNode *node = GetDefinition().mFirstChild; node && task; node = node->mNextSibling)
    {
        if (!FindNodeWithTask(node))
        {
            continue;
        }
        if (task == &child)
        {
            return node->mNodeId;
        }
        task = task->mNextSibling;
    }
    return 0;
}

void CompositeTask::ResetOutcome()
{
    mHasFailure = mHasSuccess = false;
    mCurrent = nullptr;
    for (BehaviourTask *child = mFirstChild; child; child = child->mNextSibling)
    {
        child->mFlags &= ~HasEnded;
    }
}

bool CompositeTask::HaveAllEnded() const
{
    const BehaviourTask *child = mFirstChild;
    while (child && child->HasFlag(HasEnded))
    {
        child = child->mNextSibling;
    }
    return child == nullptr;
}

void CompositeTask::FinishChild(BehaviourTask &child)
{
    const bool hasFailed = child.HasFlag(Failed);
    mHasFailure |= hasFailed;
    mHasSuccess |= !hasFailed;
    child.mFlags |= HasEnded;
    StopTaskSubtree(child);
    mCurrent = nullptr;

    bool hasEnded = true;
    switch (CompositeMode(mMode))
    {
    case CompositeMode::FirstFailure:
        hasEnded = hasFailed || (EndsWithLastChild() && HaveAllEnded());
        break;
    case CompositeMode::FirstSuccess:
        hasEnded = !hasFailed || (EndsWithLastChild() && HaveAllEnded());
        break;
    case CompositeMode::AllEnd:
        hasEnded = HaveAllEnded();
        break;
    case CompositeMode::Never:
        return;
    case CompositeMode::FirstEnd:
        break;
    }
    if (hasEnded)
    {
        SetFailed(mMode == u32(CompositeMode::FirstSuccess) ? !mHasSuccess : mHasFailure);
        EndComposite();
    }
}

bool CompositeTask::StartChild(BehaviourTask &child)
{
    mCurrent = &child;
    if (child.Start() && !child.HasFlag(Done))
    {
        return true;
    }
    FinishChild(child);
    return false;
}

bool CompositeTask::TickCurrentChild(f32 step)
{
    if (BehaviourTask *child = mCurrent)
    {
        child->Tick(step);
        if (!child->HasFlag(Done))
        {
            return false;
        }
        FinishChild(*child);
    }
    return true;
}

void CompositeTask::StopCurrentChild()
{
    if (mCurrent)
    {
        StopTaskSubtree(*mCurrent);
        mCurrent = nullptr;
    }
}

void CompositeTask::TransferFields(RecordFields &fields) const
{
    NodeTask::TransferFields(fields);
    fields(mMode, mHasFailure, mHasSuccess);
    u32 current = 0;
    for (const BehaviourTask *child = mFirstChild; child && child != mCurrent; child = child->mNextSibling)
    {
        ++current;
    }
    current = fields.Value(mCurrent ? current : kNoChild);
    BehaviourTask *child = current == kNoChild ? nullptr : mFirstChild;
    for (; child && current > 0; --current)
    {
        child = child->mNextSibling;
    }
    fields.Set(mCurrent, child);
}
}
