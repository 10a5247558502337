// Saves a mind in checkpoints: its flags, how its body is moved, and the whole stack of running tasks. A task's
// children precede its own state.

#include "ai/control/ai_controller.h"

#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"

namespace Kovra
{
static constexpr u32 kVersion = 16;
static constexpr u32 kLeastTaskSize = 12; // version, type, count of children

static void WriteTaskTree(Stream &stream, const BehaviourTask &task)
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, task.mType);
    WriteStreamU32(stream, CountChildTasks(task, true));
    for (const BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        WriteTaskTree(stream, *child);
    }
    task.Save(stream);
}

/// May return an incomplete tree if the stream has failed.
static BehaviourTask *ReadTaskTree(AiController &controller, Stream &stream)
{
    const RecordScope scope(stream);
    const u32 version = ReadStreamU32(stream);
    const u32 type = ReadStreamU32(stream);
    BehaviourTask *task = version == 0 && !stream.HasFailed() ? controller.CreateTask(type) : nullptr;
    if (!task)
    {
        stream.Fail("a task of an unknown kind");
        return nullptr;
    }
    for (u32 left = ReadStreamCount(stream, kLeastTaskSize); left > 0 && !stream.HasFailed(); --left)
    {
        if (BehaviourTask *child = ReadTaskTree(controller, stream))
        {
            AppendChildTask(*task, *child);
        }
    }
    if (!stream.HasFailed())
    {
        task->Load(stream);
    }
    return task;
}

void AiController::Save(Stream &stream) const
{
    WriteStreamU32(stream, kVersion);
    WriteStreamU32(stream, mFlags & ~u32(IsWorking | HasThought));
    WriteStreamU32(stream, kNoEntity); // a target for guidance
    WriteStreamU32(stream, mTreeIdOverride);
    WriteStreamU32(stream, mSavedHostStates.GetCount());
    for (HostState state : mSavedHostStates)
    {
        WriteStreamU32(stream, state);
    }
    u32 count = 0;
    for (const BehaviourTask *task = HasFlag(SavesStack) ? mTaskStackTop : nullptr; task; task = task->mNextOnStack)
    {
        ++count;
    }
    WriteStreamU32(stream, count);
    for (const BehaviourTask *task = count ? mTaskStackTop : nullptr; task; task = task->mNextOnStack)
    {
        WriteTaskTree(stream, *task);
    }
    WriteStreamI32(stream, mAnimation.mTemplate);
    if (mAnimation.mTemplate != -1)
    {
        AiAnimation animation = mAnimation;
        animation.mStartTime = gFrameTimer.mScaledTime - mAnimation.mStartTime; // its age
        WriteStreamF32(stream, animation.mStartTime);
        WriteStreamBytes(stream, sizeof(animation.mPoint), &animation.mPoint);
        WriteStreamBytes(stream, sizeof(animation.mOrientation), &animation.mOrientation);
        WriteStreamU32(stream, animation.mFlags);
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

/// Returns false if the stack is damaged and can't be used.
bool AiController::ReadTaskStack(Stream &stream)
{
    BehaviourTask **bottom = &mTaskStackTop;
    for (u32 left = ReadStreamCount(stream, kLeastTaskSize); left > 0 && !stream.HasFailed(); --left)
    {
        if (BehaviourTask *task = ReadTaskTree(*this, stream))
        {
            *bottom = task;
            bottom = &task->mNextOnStack;
        }
    }
    for (BehaviourTask *task = stream.HasFailed() ? mTaskStackTop : nullptr; task; task = task->mNextOnStack)
    {
        MarkIdle(*task);
    }
    return !stream.HasFailed();
}

void AiController::Load(Stream &stream)
{
    ClearTaskStack();
    mIsFresh = true;
    if (ReadStreamU32(stream) != kVersion)
    {
        stream.Fail("a controller of an unknown version");
        return;
    }
    const u32 flags = ReadStreamU32(stream);
    mFlags = (mFlags & Ticks) | (flags & (Paused | Active | StartsCommands | SavesStack));
    mCommandTaskCount = 0;
    SkipStreamBytes(stream, 4);
    mTreeIdOverride = ReadStreamU32(stream);
    mSavedHostStates.TruncateArray(0);
    for (u32 left = ReadStreamCount(stream, 4); left > 0; --left)
    {
        mSavedHostStates.GrowAndAppend(ReadStreamU32(stream));
    }
    if (!ReadTaskStack(stream))
    {
        // Damaged: restarts the tree instead of continuing with half a mind.
        ClearTaskStack();
        if (HasFlag(Active))
        {
            StartTree();
        }
        if (flags & Ticks)
        {
            ScheduleTick();
        }
        return;
    }
    mAnimation = AiAnimation{};
    mAnimation.mTemplate = ReadStreamI32(stream);
    if (mAnimation.mTemplate != -1)
    {
        mAnimation.mStartTime = gFrameTimer.mScaledTime - ReadStreamF32(stream);
        mAnimation.mPoint = ReadStreamValue<Vector3>(stream);
        mAnimation.mOrientation = ReadStreamValue<Quaternion>(stream);
        mAnimation.mFlags = ReadStreamU32(stream);
    }
    if (flags & Ticks)
    {
        ScheduleTick();
    }
}
}
