#include "ai/tasks/task_families.h"

#include "core/time/frame_timer.h"

namespace Kovra
{
void DecoratorTask::CopyOutcome(const BehaviourTask &child)
{
    SetFailed(child.HasFlag(Failed));
    if (child.HasFlag(Done) != HasFlag(Done))
    {
        SetTaskDone(*this, child.HasFlag(Done));
    }
}

bool DecoratorTask::Start()
{
    StartTask(*this);
    if (!mFirstChild)
    {
        SetTaskDone(*this);
        return true;
    }
    if (!mFirstChild->Start())
    {
        EndTask(*this, false);
        return false;
    }
    CopyOutcome(*mFirstChild);
    return true;
}

void DecoratorTask::OnTick(f32)
{
    mFirstChild ? CopyOutcome(*mFirstChild) : SetTaskDone(*this);
}

bool DecoratorTask::EndChildSoon(bool &wasAsked)
{
    if (CanInterruptSubtree(*mFirstChild))
    {
        SetTaskDone(*this);
        return true;
    }
    if (!wasAsked)
    {
        wasAsked = true;
        InterruptTaskSubtree(*mFirstChild);
    }
    return false;
}

void ConditionTask::BindDefinition(const BehaviourNode *node)
{
    NodeTask::BindDefinition(node);
    if (node && node->IsKindOf(kConditionNode))
    {
        mIsMonitor = static_cast<const ConditionNode *>(node)->mIsMonitor;
    }
}

bool ConditionTask::Evaluate(Occasion occasion)
{
    f32 interval = -1;
    const BehaviourNode &node = GetDefinition();
    if (node.IsKindOf(kConditionNode))
    {
        EvaluateFloat(static_cast<const ConditionNode &>(node).mInterval, *this, interval);
    }
    if (gFrameTimer.mScaledTime - mLastEvaluation > interval)
    {
        mLastEvaluation = gFrameTimer.mScaledTime;
        mLastAnswer = Test(occasion);
    }
    return mLastAnswer;
}

bool ConditionTask::Start()
{
    StartTask(*this);
    if (!IsPartOfCondition())
    {
        const bool holds = Evaluate(Occasion::Start);
        SetFailed(!holds);
        if (!mIsMonitor || !holds)
        {
            SetTaskDone(*this);
        }
    }
    return true;
}

void ConditionTask::OnTick(f32)
{
    if (!IsPartOfCondition())
    {
        const bool holds = Evaluate(Occasion::Tick);
        SetFailed(!holds);
        SetTaskDone(*this, !holds);
    }
}

void ConditionTask::OnFrame()
{
    if (mLastEvaluation > gFrameTimer.mScaledTime) // the clock was reset
    {
        mLastEvaluation = gFrameTimer.mScaledTime;
    }
}

void ConditionTask::TransferFields(RecordFields &fields) const
{
    NodeTask::TransferFields(fields);
    fields(mIsMonitor, mLastAnswer);
    fields.Set(mLastEvaluation, gFrameTimer.mScaledTime - fields.Value(gFrameTimer.mScaledTime - mLastEvaluation));
}
}
