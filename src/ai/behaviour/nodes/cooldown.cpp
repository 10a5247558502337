// Keeps its child from running again for a while after it has run.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"
#include "core/time/frame_timer.h"

namespace Kovra
{
static constexpr u32 kId = 808;

namespace
{
struct CooldownDecorator final : NodeWithFields<DecoratorNode, kId, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.If(version > 0, mCooldown, mIsAfterSuccess, mIsAfterFailure);
        fields.If(version > 1, mIsAfterStop);
    }

    f32 mCooldown = 1; // seconds
    bool mIsAfterSuccess = true;
    bool mIsAfterFailure = false;
    bool mIsAfterStop = false;
};

class CooldownTask final : public TaskWithState<DecoratorTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override
    {
        state.Set(mReadyTime, gFrameTimer.mScaledTime + state.Value(mReadyTime - gFrameTimer.mScaledTime));
        state(mHasRun);
    }

    TaskStatus GetStatus() override { return IsCoolingDown() ? TaskStatus::Fails : DecoratorTask::GetStatus(); }

    bool Start() override
    {
        mHasRun = mFirstChild && !IsCoolingDown();
        if (!mHasRun)
        {
            StartTask(*this);
            SetTaskDone(*this);
            return true;
        }
        const bool hasStarted = DecoratorTask::Start();
        NoteEnd();
        return hasStarted;
    }

    void OnTick(f32) override
    {
        if (!HasFlag(Done))
        {
            CopyOutcome(*mFirstChild);
            NoteEnd();
        }
    }

    void Stop() override
    {
        const auto *node = GetNode<CooldownDecorator>();
        CoolDown(mHasRun && node && node->mIsAfterStop);
        DecoratorTask::Stop();
    }

private:
    bool IsCoolingDown() const { return mReadyTime > gFrameTimer.mScaledTime; }

    void CoolDown(bool isWanted)
    {
        const auto *node = GetNode<CooldownDecorator>();
        mReadyTime = isWanted && node ? gFrameTimer.mScaledTime + node->mCooldown : mReadyTime;
    }

    void NoteEnd()
    {
        const auto *node = GetNode<CooldownDecorator>();
        CoolDown(HasFlag(Done) && node && (HasFlag(Failed) ? node->mIsAfterFailure : node->mIsAfterSuccess));
    }

    f32 mReadyTime = 0; // game time
    bool mHasRun = false;
};
}

const NodeType kCooldownNodeType{kId, MakeNode<CooldownDecorator>, MakeTask<CooldownTask>(), MakeTask<CooldownTask>()};
}
