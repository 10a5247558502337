// Saves a mind in checkpoints: its flags, how its body is moved, and the whole stack of running tasks. A task's
// children precede its own state.

#include "ai/control/ai_controller.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"

#include <utility>

namespace Kovra
{
/// Leaves the task null if it is of an unknown kind. May leave an incomplete tree if the stream has failed.
static void TransferTask(RecordFields &fields, const AiController &controller, BehaviourTask *const &task)
{
    constexpr u32 kLeastSize = 12; // bytes
    const RecordScope scope(fields.GetStream());
    const u32 version = fields.Value(0u);
    const u32 type = fields.Value(task ? task->mType : 0);
    if (fields.IsReading() && version == 0 && !fields.HasFailed())
    {
        fields.Edit(task) = fields.Edit(controller).CreateTask(type);
    }
    if (!task)
    {
        return fields.Fail("a task of an unknown kind");
    }
    BehaviourTask *child = task->mFirstChild;
    for (u32 left = fields.Count(CountChildTasks(*task, true), kLeastSize); left > 0 && !fields.HasFailed(); --left)
    {
        TransferTask(fields, controller, child);
        if (!fields.IsReading())
        {
            child = child->mNextSibling;
        }
        else if (child)
        {
            AppendChildTask(*task, *std::exchange(child, nullptr));
        }
    }
    if (!fields.HasFailed())
    {
        fields(*task);
    }
}

void AiController::TransferTaskStack(RecordFields &fields) const
{
    u32 count = 0;
    for (const BehaviourTask *task = HasFlag(SavesStack) ? mTaskStackTop : nullptr; task; task = task->mNextOnStack)
    {
        ++count;
    }
    BehaviourTask *const *task = &mTaskStackTop;
    for (u32 left = fields.Count(count); left > 0 && !fields.HasFailed(); --left)
    {
        TransferTask(fields, *this, *task);
        task = *task ? &(*task)->mNextOnStack : task;
    }
}

/// Clears the flags of half-loaded tasks, which have nothing to stop.
static void MarkIdle(BehaviourTask &task)
{
    task.mFlags = 0;
    for (BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        MarkIdle(*child);
    }
}

/// Starts its tree again instead of continuing with half a mind.
void AiController::RestartTree()
{
    for (BehaviourTask *task = mTaskStackTop; task; task = task->mNextOnStack)
    {
        MarkIdle(*task);
    }
    ClearTaskStack();
    if (HasFlag(Active))
    {
        StartTree();
    }
}

void AiController::TransferFields(RecordFields &fields) const
{
    if (fields.IsReading())
    {
        fields.Edit(*this).ClearTaskStack();
    }
    fields.Set(mIsFresh, true);
    fields.Expect(16);
    if (fields.HasFailed())
    {
        return;
    }
    const u32 flags = fields.Value(mFlags & ~u32(IsWorking | HasThought));
    fields.Set(mFlags, (mFlags & Ticks) | (flags & (Paused | Active | StartsCommands | SavesStack)));
    fields.Set(mCommandTaskCount, 0);
    fields.Value(kNoEntity); // a target for guidance
    fields(mTreeIdOverride, mSavedHostStates);
    TransferTaskStack(fields);
    if (fields.IsReading() && fields.HasFailed())
    {
        fields.Edit(*this).RestartTree();
    }
    else
    {
        const f32 now = gFrameTimer.mScaledTime;
        fields.Set(mAnimation, AiAnimation());
        fields(mAnimation.mTemplate);
        if (mAnimation.mTemplate != -1)
        {
            fields.Set(mAnimation.mStartTime, now - fields.Value(now - mAnimation.mStartTime));
            fields(mAnimation.mPoint, mAnimation.mOrientation, mAnimation.mFlags);
        }
    }
    if (fields.IsReading() && (flags & Ticks))
    {
        fields.Edit(*this).ScheduleTick();
    }
}
}
