#include "ai/behaviour/nodes/best_node.h"

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
namespace
{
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

    /// Writes a cached result again each time it is used. Searches again after loading, as checkpoints don't save the
    /// result.
    bool Evaluate(Occasion occasion) override
    {
        const auto *node = GetNode<BestNodeCondition>();
        return ConditionTask::Evaluate(occasion) &&
               (occasion == Occasion::Query ||
                (node && (mFound.mEntity != kNoEntity || Test(occasion)) &&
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
