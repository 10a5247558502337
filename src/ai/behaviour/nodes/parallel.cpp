// Runs all children at the same time. Usually a condition and what to do while it holds.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/composite_task.h"

namespace Kovra
{
static constexpr u32 kId = 703;

namespace
{
struct ParallelComposite final : NodeWithFields<CompositeNode, kId>
{
    explicit ParallelComposite(u32 taskType) : NodeWithFields(taskType) { mMode = u32(CompositeMode::FirstEnd); }
};

class ParallelCompositeTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mIsInterrupting); }

    bool Start() override
    {
        StartTask(*this);
        ResetOutcome();
        mIsInterrupting = false;
        if (!mFirstChild)
        {
            SetTaskDone(*this);
        }
        for (BehaviourTask *child = mFirstChild; child && !HasFlag(Done) && !mIsInterrupting;
             child = child->mNextSibling)
        {
            if (!child->Start() || child->HasFlag(Done))
            {
                FinishAndRepeat(*child);
            }
        }
        return true;
    }

    void OnTick(f32 step) override
    {
        for (BehaviourTask *child = mFirstChild; child && !HasFlag(Done); child = child->mNextSibling)
        {
            if (!child->HasFlag(Running))
            {
                continue;
            }
            child->Tick(step);
            if (child->HasFlag(Done))
            {
                mIsInterrupting ? StopTaskSubtree(*child) : FinishAndRepeat(*child);
            }
        }
        if (mIsInterrupting && !HasFlag(Done) && CanInterruptSubtree(*this))
        {
            SetTaskDone(*this);
        }
    }

    void Interrupt() override { mIsInterrupting = true; }

protected:
    /// The other children may need time to end.
    void EndComposite() override
    {
        if (mMode == u32(CompositeMode::AllEnd) || CanInterruptSubtree(*this))
        {
            SetTaskDone(*this);
        }
        else
        {
            InterruptTaskSubtree(*this);
            mIsInterrupting = true;
        }
    }

private:
    void FinishAndRepeat(BehaviourTask &child)
    {
        FinishChild(child);
        if (mMode == u32(CompositeMode::Never))
        {
            child.Start();
        }
    }

    bool mIsInterrupting = false;
};
}

const NodeType kParallelNodeType{
    kId, MakeNode<ParallelComposite>, MakeTask<ParallelCompositeTask>(), MakeTask<ParallelCompositeTask>()};
}
