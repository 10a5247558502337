// Conditions made of conditions: 908 all, 909 any, 915 not the first, 916 true, 917 false. They evaluate their
// children, which neither start nor end by themselves.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
namespace
{
template <u32 kId, u32 kVersion>
struct LogicNode final : NodeWithFields<ConditionNode, kId, kVersion>
{
    using NodeWithFields<ConditionNode, kId, kVersion>::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version < kVersion)
        {
            fields.Set(this->mInterval, NodeParameter(MakeFloatValue(-1)));
        }
    }
};

ConditionTask *AsCondition(BehaviourTask *task)
{
    return task && task->IsKindOf(kConditionNode) ? static_cast<ConditionTask *>(task) : nullptr;
}

/// Base of those that start together with their children.
template <u32 kId>
class GroupCondition : public TaskWithState<ConditionTask, kId>
{
public:
    using TaskWithState<ConditionTask, kId>::TaskWithState;

    bool Start() override
    {
        ConditionTask::Start();
        bool haveStarted = true;
        for (BehaviourTask *child = this->mFirstChild; child && haveStarted; child = child->mNextSibling)
        {
            haveStarted = child->Start();
        }
        return haveStarted;
    }
};

class AllCondition final : public GroupCondition<908>
{
public:
    using GroupCondition::GroupCondition;
    bool Test(Occasion occasion) override
    {
        for (BehaviourTask *child = mFirstChild; child; child = child->mNextSibling)
        {
            ConditionTask *condition = AsCondition(child);
            if (condition && !condition->Evaluate(occasion))
            {
                return false;
            }
        }
        return mFirstChild != nullptr;
    }
};

class AnyCondition final : public GroupCondition<909>
{
public:
    using GroupCondition::GroupCondition;
    bool Test(Occasion occasion) override
    {
        for (BehaviourTask *child = mFirstChild; child; child = child->mNextSibling)
        {
            ConditionTask *condition = AsCondition(child);
            if (condition && condition->Evaluate(occasion))
            {
                return true;
            }
        }
        return false;
    }
};

class NotCondition final : public GroupCondition<915>
{
public:
    using GroupCondition::GroupCondition;
    bool Test(Occasion occasion) override
    {
        ConditionTask *condition = AsCondition(mFirstChild);
        return condition && !condition->Evaluate(occasion);
    }
};

template <u32 kId, bool kAnswer>
class FixedCondition final : public TaskWithState<ConditionTask, kId>
{
public:
    using TaskWithState<ConditionTask, kId>::TaskWithState;
    bool Test(ConditionTask::Occasion) override { return kAnswer; }
};
}

const NodeType kAllNodeType{908, MakeNode<LogicNode<908, 1>>, MakeTask<AllCondition>(), MakeTask<AllCondition>()};
const NodeType kAnyNodeType{909, MakeNode<LogicNode<909, 1>>, MakeTask<AnyCondition>(), MakeTask<AnyCondition>()};
const NodeType kNotNodeType{915, MakeNode<LogicNode<915, 1>>, MakeTask<NotCondition>(), MakeTask<NotCondition>()};
const NodeType kTrueNodeType{
    916, MakeNode<LogicNode<916, 0>>, MakeTask<FixedCondition<916, true>>(), MakeTask<FixedCondition<916, true>>()};
const NodeType kFalseNodeType{
    917, MakeNode<LogicNode<917, 0>>, MakeTask<FixedCondition<917, false>>(), MakeTask<FixedCondition<917, false>>()};
}
