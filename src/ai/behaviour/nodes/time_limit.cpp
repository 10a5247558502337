// Limits the time of its child.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
static constexpr u32 kId = 801;

namespace
{
struct TimeLimitDecorator final : NodeWithFields<DecoratorNode, kId, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 2)
        {
            fields(mTimeLimit);
            return;
        }
        fields.Unused(version == 1 ? 8 : 0);
        fields.ReadNumber(mTimeLimit);
    }

    NodeParameter mTimeLimit{MakeFloatValue(5)}; // seconds
};

class TimeLimitTask final : public TaskWithState<DecoratorTask, kId, 3>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mTimeLeft, mIsInterrupted); }

    bool Start() override
    {
        mIsInterrupted = false;
        if (!DecoratorTask::Start())
        {
            return false;
        }
        if (HasFlag(Done))
        {
            return true;
        }
        const auto *node = GetNode<TimeLimitDecorator>();
        if (!node || !EvaluateFloat(node->mTimeLimit, *this, mTimeLeft))
        {
            StopTaskSubtree(*mFirstChild);
            EndTask(*this, false);
            return false;
        }
        if (!(mTimeLeft > 0))
        {
            EndChildSoon(mIsInterrupted);
        }
        return true;
    }

    void OnTick(f32 step) override
    {
        if (HasFlag(Done))
        {
            return;
        }
        mTimeLeft -= step;
        CopyOutcome(*mFirstChild);
        if (!HasFlag(Done) && mTimeLeft <= 0)
        {
            EndChildSoon(mIsInterrupted);
        }
    }

private:
    f32 mTimeLeft = 0; // seconds
    bool mIsInterrupted = false;
};
}

const NodeType kTimeLimitNodeType{
    kId, MakeNode<TimeLimitDecorator>, MakeTask<TimeLimitTask>(), MakeTask<TimeLimitTask>()};
}
