// Tests the agent's health.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
static constexpr u32 kId = 903;

namespace
{
struct HealthConditionNode final : NodeWithFields<ConditionNode, kId>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mTest, mLow, mHigh); }

    u32 mTest = 0;              // 0: below mLow, 1: between, 2: above mLow
    f32 mLow = 50, mHigh = 100; // percent
};

class HealthCondition final : public TaskWithState<ConditionTask, kId>
{
public:
    using TaskWithState::TaskWithState;

    bool Test(Occasion) override
    {
        const auto *node = GetNode<HealthConditionNode>();
        const PhysicalObject *host = FindPhysicalObject(GetController().GetHost().GetEntityId());
        if (!node || !host || !(host->GetMaximumHealth() > 0))
        {
            return false;
        }
        const f32 percent = host->GetHealth() / host->GetMaximumHealth() * 100;
        switch (node->mTest)
        {
        case 0:
            return percent < node->mLow;
        case 1:
            return node->mLow < percent && percent < node->mHigh;
        case 2:
            return percent > node->mLow;
        default:
            return false;
        }
    }
};
}

const NodeType kHealthNodeType{
    kId, MakeNode<HealthConditionNode>, MakeTask<HealthCondition>(), MakeTask<HealthCondition>()};
}
