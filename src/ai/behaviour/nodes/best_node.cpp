// 109 and 919 look for the best entity around a place, and write it where later nodes find it.

#include "ai/behaviour/node_query.h"
#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
namespace
{
template <class Family, u32 kId>
struct BestNode final : NodeWithFields<Family, kId, 5>
{
    explicit BestNode(u32 taskType) : NodeWithFields<Family, kId, 5>(taskType)
    {
        if constexpr (std::is_same_v<Family, ConditionNode>)
        {
            this->mInterval = NodeParameter(MakeFloatValue(0));
        }
    }
    void TransferFields(NodeFields &fields, u32 version) override
    {
        bool isThere = true;
        if (version > 1)
        {
            fields(isThere);
        }
        if (isThere)
        {
            mQuery.Transfer(fields, version);
        }
    }

    NodeQuery mQuery;
};
using BestNodeAction = BestNode<ActionNode, 109>;
using BestNodeCondition = BestNode<ConditionNode, 919>;

class SelectEntityAction final : public TaskWithState<ActionTask, 109, 2>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<BestNodeAction>();
        EntityRefValue found;
        const bool isFound =
            node && node->mQuery.Run(*this, found) &&
            AssignParameter(node->mQuery.mResult, *this, MakeValue(&TypedValue::AssignEntityRefValue, found));
        EndTask(*this, isFound);
        return isFound;
    }
};

class SelectEntityCondition final : public TaskWithState<ConditionTask, 919, 2>
{
public:
    using TaskWithState::TaskWithState;

    bool Test(Occasion) override
    {
        const auto *node = GetNode<BestNodeCondition>();
        mFound = {};
        return node && node->mQuery.Run(*this, mFound);
    }

    /// An answer that still holds is written again when it is used.
    bool Evaluate(Occasion occasion) override
    {
        const auto *node = GetNode<BestNodeCondition>();
        return ConditionTask::Evaluate(occasion) &&
               (occasion == Occasion::Query ||
                (node &&
                 AssignParameter(node->mQuery.mResult, *this, MakeValue(&TypedValue::AssignEntityRefValue, mFound))));
    }

private:
    EntityRefValue mFound;
};
}

const NodeType kBestNodeActionNodeType{
    109, MakeNode<BestNodeAction>, MakeTask<SelectEntityAction>(), MakeTask<SelectEntityAction>()};
const NodeType kBestNodeConditionNodeType{
    919, MakeNode<BestNodeCondition>, MakeTask<SelectEntityCondition>(), MakeTask<SelectEntityCondition>()};
}
