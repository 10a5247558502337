// Tests whether a cover point hides its user from a place.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"
#include "entity/classes/nodes/cover_point.h"
#include "entity/core/class_instance_table.h"

namespace Kovra
{
static constexpr u32 kId = 912;

namespace
{
struct CoverPointConditionNode final : NodeWithFields<ConditionNode, kId, 1>
{
    explicit CoverPointConditionNode(u32 taskType) : NodeWithFields(taskType)
    {
        mInterval = NodeParameter(MakeFloatValue(0));
    }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mCoverPoint, mThreat);
        fields.If(version > 0, mCanHitBack);
    }

    NodeParameter mCoverPoint, mThreat;
    bool mCanHitBack = false; // by leaning out
};

class TestCoverPointCondition final : public TaskWithState<ConditionTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<CoverPointConditionNode>();
        TypedValue value;
        EntityRefValue cover;
        Vector3 threat;
        const CoverpointNode *point = node && EvaluateParameter(node->mCoverPoint, *this, value) &&
                                              value.GetEntityRefValue(cover) &&
                                              EvaluateVector(node->mThreat, *this, threat)
                                          ? GetCoverPoints().FindClassInstance(cover.mEntity)
                                          : nullptr;
        return point && IsEntityLive(*point) && (point->mNodeFlags & Node::UsableByAi) != 0 &&
               (node->mCanHitBack ? point->IsGoodCoverAgainst(threat) : point->IsCoveredFrom(threat));
    }
};
}

const NodeType kCoverPointNodeType{
    kId, MakeNode<CoverPointConditionNode>, MakeTask<TestCoverPointCondition>(), MakeTask<TestCoverPointCondition>()};
}
