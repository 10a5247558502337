// Expressions from data: 121 evaluates one as an action, 920 as a condition, 816 when its child starts and ends.

#include "ai/behaviour/node_expression.h"
#include "ai/behaviour/node_types.h"
#include "ai/tasks/one_step_task.h"

namespace Kovra
{
namespace
{
struct RunCallbackAction final : NodeWithFields<ActionNode, 121>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields.Stored(mExpression); }

    OperatorSlot mExpression;
};

class EvaluateTask final : public OneStepTask<121>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<RunCallbackAction>();
        TypedValue value;
        return node && node->mExpression.Evaluate(value, GetExpressionContext(*this));
    }
};

struct CallbackNode final : NodeWithFields<ConditionNode, 920>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields.Stored(mExpression); }

    OperatorSlot mExpression;
};

class ExpressionCondition final : public TaskWithState<ConditionTask, 920>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<CallbackNode>();
        return node && node->mExpression.IsTrue(GetExpressionContext(*this));
    }
};

struct PhaseCallbackDecorator final : NodeWithFields<DecoratorNode, 816>
{
    /// Indexed by phase: start, stop, the child's success, its failure.
    static constexpr u32 kPhases = 4;
    struct Callback
    {
        bool mIsEnabled = false;
        OperatorSlot mExpression;
    };

    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        u32 count = kPhases;
        fields(count);
        for (u32 i = 0; i < count && !fields.GetStream().HasFailed(); ++i)
        {
            Callback surplus;
            const Callback &callback = i < kPhases ? mCallbacks[i] : surplus;
            fields(callback.mIsEnabled);
            fields.Stored(callback.mExpression);
        }
    }

    Callback mCallbacks[kPhases];
};

class PhaseCallbackTask final : public TaskWithState<DecoratorTask, 816>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        if (!Call(0))
        {
            StartTask(*this);
            EndTask(*this, false);
            return false;
        }
        if (!DecoratorTask::Start())
        {
            return false;
        }
        CallAtEnd();
        return true;
    }
    void OnTick(f32 step) override
    {
        if (!HasFlag(Done))
        {
            DecoratorTask::OnTick(step);
            CallAtEnd();
        }
    }
    void Stop() override
    {
        Call(1);
        DecoratorTask::Stop();
    }

private:
    void CallAtEnd()
    {
        if (HasFlag(Done) && !Call(HasFlag(Failed) ? 3 : 2))
        {
            SetFailed(true);
        }
    }
    bool Call(u32 phase)
    {
        const auto *node = GetNode<PhaseCallbackDecorator>();
        TypedValue value;
        return node && (!node->mCallbacks[phase].mIsEnabled ||
                        node->mCallbacks[phase].mExpression.Evaluate(value, GetExpressionContext(*this)));
    }
};
}

const NodeType kRunCallbackNodeType{
    121, MakeNode<RunCallbackAction>, MakeTask<EvaluateTask>(), MakeTask<EvaluateTask>()};
const NodeType kCallbackNodeType{
    920, MakeNode<CallbackNode>, MakeTask<ExpressionCondition>(), MakeTask<ExpressionCondition>()};
const NodeType kPhaseCallbackNodeType{
    816, MakeNode<PhaseCallbackDecorator>, MakeTask<PhaseCallbackTask>(), MakeTask<PhaseCallbackTask>()};
}
