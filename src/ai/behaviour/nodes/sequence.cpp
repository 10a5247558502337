// Runs its children one after the other.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/composite_task.h"

namespace Kovra
{
static constexpr u32 kId = 701;

namespace
{
struct SequenceComposite final : NodeWithFields<CompositeNode, kId>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        fields.Set(mMode,
                   mMode == u32(CompositeMode::Never)      ? u32(CompositeMode::AllEnd)
                   : mMode == u32(CompositeMode::FirstEnd) ? u32(CompositeMode::FirstFailure)
                                                           : mMode);
    }
};

class SerialCompositeTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        ResetOutcome();
        if (!mFirstChild)
        {
            SetTaskDone(*this);
        }
        for (BehaviourTask *child = mFirstChild; child && !HasFlag(Done); child = child->mNextSibling)
        {
            if (StartChild(*child))
            {
                break;
            }
        }
        return true;
    }

    void OnTick(f32 step) override
    {
        BehaviourTask *last = mCurrent;
        if (!TickCurrentChild(step) || HasFlag(Done))
        {
            return;
        }
        // Goes round once at most: the child that has just ended isn't started again before the next tick.
        BehaviourTask *next = last && last->mNextSibling ? last->mNextSibling : mFirstChild;
        while (next && next != last && !StartChild(*next) && !HasFlag(Done))
        {
            last = last ? last : next;
            next = next->mNextSibling ? next->mNextSibling : mFirstChild;
        }
    }
};
}

const NodeType kSequenceNodeType{
    kId, MakeNode<SequenceComposite>, MakeTask<SerialCompositeTask>(), MakeTask<SerialCompositeTask>()};
}
