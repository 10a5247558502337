// Tests the distance between two places: in a straight line, or separately on the level and in height.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"
#include "entity/core/volume_base.h"

namespace Kovra
{
static constexpr u32 kId = 904;

namespace
{
enum DistanceTest : u32
{
    Nearer = 0,
    Between = 1,
    Farther = 2,
};

struct DistanceConditionNode final : NodeWithFields<ConditionNode, kId, 3>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 3)
        {
            fields(mFrom, mIsUpright, mTest, mInnerRadius, mInnerHeight, mOuterRadius, mOuterHeight, mTo);
            return;
        }
        version == 0 ? fields.Unused(4) : fields(mFrom);
        fields(mTest);
        for (const NodeParameter *radius : {&mInnerRadius, &mOuterRadius})
        {
            version < 2 ? fields.ReadNumber(*radius) : fields(*radius);
        }
        version == 0 ? fields.Edit(mTo).SetParameterPathStep(0, PositionProperty) : fields(mTo);
    }

    NodeParameter mFrom;
    u32 mIsUpright = 0; // a cylinder instead of a sphere
    u32 mTest = Nearer;
    NodeParameter mInnerRadius, mInnerHeight, mOuterRadius, mOuterHeight; // metres
    NodeParameter mTo;
};

class DistanceCondition final : public TaskWithState<ConditionTask, kId, 3>
{
public:
    using TaskWithState::TaskWithState;

    bool Test(Occasion) override
    {
        const auto *node = GetNode<DistanceConditionNode>();
        Vector3 from, to;
        f32 radius, height = 0, outerRadius = 0, outerHeight = 0;
        if (!node || !EvaluateVector(node->mFrom, *this, from) || !EvaluatePosition(node->mTo, *this, to) ||
            !EvaluateFloat(node->mInnerRadius, *this, radius) ||
            (node->mIsUpright && !EvaluateFloat(node->mInnerHeight, *this, height)) ||
            (node->mTest == Between && !EvaluateFloat(node->mOuterRadius, *this, outerRadius)) ||
            (node->mTest == Between && node->mIsUpright && !EvaluateFloat(node->mOuterHeight, *this, outerHeight)))
        {
            return false;
        }
        const Vector3 way = to - from;
        // A sphere has no separate height: nothing is above or below it.
        const f32 level = node->mIsUpright ? Length3({way.x, 0, way.z}) : Length3(way);
        const f32 rise = node->mIsUpright ? __builtin_fabsf(way.y) : 0;
        height = node->mIsUpright ? height : 1e30f;
        switch (node->mTest)
        {
        case Nearer:
            return level < radius && rise < height;
        case Between:
            return (level >= radius || rise >= height) && level <= outerRadius && rise <= outerHeight;
        case Farther:
            return level > radius || rise > height;
        default:
            return false;
        }
    }
};
}

const NodeType kDistanceNodeType{
    kId, MakeNode<DistanceConditionNode>, MakeTask<DistanceCondition>(), MakeTask<DistanceCondition>()};
}
