// Runs the first child that has something to do. Checks the children before it regularly, and lets them take over.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/composite_task.h"

namespace Kovra
{
static constexpr u32 kId = 704;

namespace
{
struct PriorityComposite final : NodeWithFields<CompositeNode, kId>
{
    explicit PriorityComposite(u32 taskType) : NodeWithFields(taskType) { mMode = u32(CompositeMode::Never); }
    void TransferFields(NodeFields &fields, u32) const override
    {
        fields.Set(mMode, u32(CompositeMode::Never));
        fields(mRecheckInterval);
    }

    f32 mRecheckInterval = 0.25f; // seconds
};

class PriorityCompositeTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mInterval, mTimer, mIsSwitching, mIsInterrupted); }

    void BindDefinition(const BehaviourNode *node) override
    {
        CompositeTask::BindDefinition(node);
        if (node && node->IsKindOf(kId))
        {
            mInterval = static_cast<const PriorityComposite *>(node)->mRecheckInterval;
        }
    }

    bool Start() override
    {
        StartTask(*this);
        ResetOutcome();
        mTimer = 0;
        mIsSwitching = mIsInterrupted = false;
        if (!mFirstChild)
        {
            SetTaskDone(*this);
        }
        if (BehaviourTask *child = FindChildThatMustRun())
        {
            StartChild(*child);
        }
        return true;
    }

    void OnTick(f32 step) override
    {
        mTimer += step;
        bool isDue = mTimer >= mInterval;
        mTimer = isDue ? 0 : mTimer;
        isDue |= TickChild(step);
        if (isDue && !HasFlag(Done))
        {
            Recheck();
        }
    }

    void Interrupt() override { mIsInterrupted = true; }

protected:
    bool EndsWithLastChild() const override { return false; }

private:
    /// Returns true if the children must be checked again at once.
    bool TickChild(f32 step)
    {
        BehaviourTask *child = mCurrent;
        if (!child)
        {
            if (mIsInterrupted)
            {
                SetTaskDone(*this);
            }
            return true;
        }
        child->Tick(step);
        if (mIsInterrupted && CanInterruptSubtree(*child))
        {
            StopCurrentChild();
            mIsInterrupted = false;
            SetTaskDone(*this);
            return false;
        }
        if (mIsSwitching && CanInterruptSubtree(*child))
        {
            StopCurrentChild();
            mIsSwitching = false;
            return true;
        }
        if (!child->HasFlag(Done))
        {
            return false;
        }
        FinishChild(*child);
        return true;
    }

    /// Looks only at the children before the current one, if there is one.
    BehaviourTask *FindChildThatMustRun()
    {
        BehaviourTask *child = mFirstChild;
        while (child && child != mCurrent && child->GetStatus() != TaskStatus::MustRun)
        {
            child = child->mNextSibling;
        }
        return child == mCurrent ? nullptr : child;
    }

    void Recheck()
    {
        BehaviourTask *child = FindChildThatMustRun();
        if (!child)
        {
            return;
        }
        if (mCurrent && !mCurrent->HasFlag(Done) && !CanInterruptSubtree(*mCurrent))
        {
            InterruptTaskSubtree(*mCurrent);
            mIsSwitching = true;
            return;
        }
        StopCurrentChild();
        mIsSwitching = false;
        StartChild(*child);
    }

    f32 mInterval = 0; // seconds
    f32 mTimer = 0;
    bool mIsSwitching = false;   // waits for the current child to end
    bool mIsInterrupted = false; // likewise, but then this task ends
};
}

const NodeType kPriorityNodeType{
    kId, MakeNode<PriorityComposite>, MakeTask<PriorityCompositeTask>(), MakeTask<PriorityCompositeTask>()};
}
