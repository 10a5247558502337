// Sets the urgency of walks below it: 0 strolls, 1 runs.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
static constexpr u32 kId = 812;
static constexpr f32 kUsualValue = 0.5f;

namespace
{
struct ControllerValueDecorator final : NodeWithFields<DecoratorNode, kId, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        version == 0 ? fields.ReadNumber(mValue) : fields(mValue);
    }

    NodeParameter mValue{MakeFloatValue(kUsualValue)};
};

using ControllerValueTask = TaskWithState<DecoratorTask, kId, 1>;
}

f32 GetTaskValue812(BehaviourTask &task)
{
    BehaviourTask *decorator = FindParentTaskOfType(task, kId);
    if (!decorator)
    {
        return 0;
    }
    f32 value = kUsualValue;
    if (const auto *node = static_cast<ControllerValueTask *>(decorator)->GetNode<ControllerValueDecorator>())
    {
        EvaluateFloat(node->mValue, *decorator, value);
    }
    return value;
}

const NodeType kControllerValueNodeType{
    kId, MakeNode<ControllerValueDecorator>, MakeTask<ControllerValueTask>(), MakeTask<ControllerValueTask>()};
}
