// Restarts its child each time it ends.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
static constexpr u32 kId = 802;

namespace
{
struct RepeatRules
{
    u32 mMode = 0;   // 0: mCount times, 1: for mDuration
    u32 mStopOn = 2; // 0: on failure, 1: on success, else never
    i32 mCount = -1;
    f32 mDuration = -1; // seconds
};

struct RepeatDecorator final : NodeWithFields<DecoratorNode, kId>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        fields(mRules.mMode, mRules.mStopOn, mRules.mCount, mRules.mDuration);
    }

    RepeatRules mRules;
};

class RepeatTask final : public TaskWithState<DecoratorTask, kId, 1>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override
    {
        state(mRules.mMode, mRules.mStopOn, mRules.mCount, mRules.mDuration);
        state(mHasFailure, mRuns, mElapsed, mIsStopping, mWasAsked);
    }

    void BindDefinition(const BehaviourNode *node) override
    {
        DecoratorTask::BindDefinition(node);
        if (node && node->mClassId == kId)
        {
            mRules = static_cast<const RepeatDecorator *>(node)->mRules;
        }
    }

    bool Start() override
    {
        StartTask(*this);
        mHasFailure = mIsStopping = mWasAsked = false;
        mRuns = 0;
        mElapsed = 0;
        if (!mFirstChild)
        {
            SetTaskDone(*this);
            return true;
        }
        return RunChild() && (!mFirstChild->HasFlag(Done) || EndRun() || RunChild());
    }

    void OnTick(f32 step) override
    {
        if (HasFlag(Done))
        {
            return;
        }
        if (!mFirstChild)
        {
            SetTaskDone(*this);
            return;
        }
        mElapsed += step;
        if (mRules.mMode == 1 && mElapsed >= mRules.mDuration)
        {
            mHasFailure |= mFirstChild->HasFlag(Failed);
            SetFailed(mHasFailure);
            EndChildSoon(mWasAsked);
            return;
        }
        if (mFirstChild->HasFlag(Done) && !EndRun())
        {
            RunChild();
        }
    }

    /// Stops after the current run.
    void Interrupt() override { mIsStopping = true; }

private:
    /// Returns false, and fails, if the child refused to start.
    bool RunChild()
    {
        StopTaskSubtree(*mFirstChild);
        if (!mFirstChild->Start())
        {
            EndTask(*this, false);
            return false;
        }
        return true;
    }

    /// Returns true if it was the last run.
    bool EndRun()
    {
        const bool hasFailed = mFirstChild->HasFlag(Failed);
        mHasFailure |= hasFailed;
        ++mRuns;
        if (mRules.mStopOn == (hasFailed ? 0 : 1))
        {
            EndTask(*this, !hasFailed);
        }
        else if (mIsStopping || (mRules.mMode == 0 && mRules.mCount > 0 && mRuns >= mRules.mCount))
        {
            EndTask(*this, !mHasFailure);
        }
        return HasFlag(Done);
    }

    RepeatRules mRules;
    bool mHasFailure = false; // in any run
    i32 mRuns = 0;
    f32 mElapsed = 0; // seconds
    bool mIsStopping = false;
    bool mWasAsked = false; // the child was asked to end
};
}

const NodeType kRepeatNodeType{kId, MakeNode<RepeatDecorator>, MakeTask<RepeatTask>(), MakeTask<RepeatTask>()};
}
