// Runs an opening child, then the main one, then a closing one, which runs whatever happened before.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/composite_task.h"

namespace Kovra
{
static constexpr u32 kId = 706;
static constexpr u32 kPhaseCount = 3;

namespace
{
struct TryFinallyComposite final : NodeWithFields<CompositeNode, kId>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        u32 count = kPhaseCount;
        fields(count);
        for (u32 i = 0; i < count && !fields.GetStream().HasFailed(); ++i)
        {
            u32 surplus = 0;
            fields(i < kPhaseCount ? mChildren[i] : surplus);
        }
    }

    u32 mChildren[kPhaseCount] = {}; // node ids; 0: none
};

class PhasedCompositeTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mPhase, mRuns, mIsInterrupted); }

    bool Start() override
    {
        StartTask(*this);
        ResetOutcome();
        mPhase = Opening;
        mRuns = mIsInterrupted = false;
        RunPhases(0);
        return true;
    }

    void OnTick(f32 step) override
    {
        if (mPhase != Over)
        {
            RunPhases(step);
        }
    }

    void Interrupt() override { mIsInterrupted = true; }

    /// Can't be interrupted while there is something left to close.
    bool CanInterrupt() override
    {
        const bool hasClosing = FindChild(Closing) != nullptr;
        switch (mPhase)
        {
        case Opening:
            return mRuns && !FindChild(Main) && !hasClosing;
        case Main:
            return mRuns && !hasClosing;
        default:
            return true;
        }
    }

private:
    enum Phase : u32
    {
        Opening,
        Main,
        Closing,
        Over,
    };

    BehaviourTask *FindChild(u32 phase)
    {
        const auto *node = GetNode<TryFinallyComposite>();
        const u32 id = node && phase < kPhaseCount ? node->mChildren[phase] : 0;
        BehaviourTask *child = id ? mFirstChild : nullptr;
        while (child && GetChildNodeId(*child) != id)
        {
            child = child->mNextSibling;
        }
        return child;
    }

    /// Returns true if the child has ended or may be cut short.
    bool RunChild(BehaviourTask &child, f32 step)
    {
        if (!mRuns)
        {
            if (!child.Start())
            {
                child.SetFailed(true);
                return true;
            }
            mRuns = !child.HasFlag(Done);
            if (!mRuns)
            {
                return true;
            }
            if (mIsInterrupted && !CanInterruptSubtree(child))
            {
                InterruptTaskSubtree(child);
                return false;
            }
            return mIsInterrupted;
        }
        child.Tick(step);
        return child.HasFlag(Done) || (mIsInterrupted && CanInterruptSubtree(child));
    }

    void RunPhases(f32 step)
    {
        for (; mPhase != Over; step = 0)
        {
            BehaviourTask *child = FindChild(mPhase);
            if (child && !RunChild(*child, step))
            {
                return;
            }
            const bool hasFailed = child && child->HasFlag(Failed);
            if (child)
            {
                StopTaskSubtree(*child);
            }
            mRuns = false;
            if (mPhase == Closing)
            {
                mPhase = Over;
                break;
            }
            mHasFailure |= hasFailed;
            mPhase = hasFailed || mIsInterrupted ? u32(Closing) : mPhase + 1;
        }
        EndTask(*this, !mHasFailure);
    }

    u32 mPhase = Opening;
    bool mRuns = false; // the child of this phase
    bool mIsInterrupted = false;
};
}

const NodeType kTryFinallyNodeType{
    kId, MakeNode<TryFinallyComposite>, MakeTask<PhasedCompositeTask>(), MakeTask<PhasedCompositeTask>()};
}
