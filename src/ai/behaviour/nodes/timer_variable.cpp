// Counts the running time of its child in a variable.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
static constexpr u32 kId = 813;

namespace
{
struct TimerVariableDecorator final : NodeWithFields<DecoratorNode, kId, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mVariable.mSet, mVariable.mName);
        fields.If(version > 0, mResetsAtStart);
        fields.If(version > 1, mResetsAtStop);
    }

    VariableRefValue mVariable; // seconds, as a number
    bool mResetsAtStart = true;
    bool mResetsAtStop = false;
};

class TimerTask final : public TaskWithState<DecoratorTask, kId, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        const auto *node = GetNode<TimerVariableDecorator>();
        f32 seconds;
        if (!node || !(node->mResetsAtStart ? SetTime(*node, 0) : GetTime(*node, seconds)))
        {
            StartTask(*this);
            EndTask(*this, false);
            return false;
        }
        return DecoratorTask::Start();
    }

    void OnTick(f32 step) override
    {
        const auto *node = GetNode<TimerVariableDecorator>();
        f32 seconds;
        if (node && GetTime(*node, seconds) && SetTime(*node, seconds + step))
        {
            DecoratorTask::OnTick(step);
        }
        else
        {
            EndTask(*this, false);
        }
    }

    void Stop() override
    {
        const auto *node = GetNode<TimerVariableDecorator>();
        if (node && node->mResetsAtStop)
        {
            SetTime(*node, 0);
        }
        DecoratorTask::Stop();
    }

private:
    bool GetTime(const TimerVariableDecorator &node, f32 &outSeconds)
    {
        TypedValue value;
        return GetTaskVariable(*this, node.mVariable, value) && value.GetFloatValue(outSeconds);
    }
    bool SetTime(const TimerVariableDecorator &node, f32 seconds)
    {
        return SetTaskVariable(*this, node.mVariable, MakeFloatValue(seconds));
    }
};
}

const NodeType kTimerVariableNodeType{
    kId, MakeNode<TimerVariableDecorator>, MakeTask<TimerTask>(), MakeTask<TimerTask>()};
}
