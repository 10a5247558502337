// Variables for the nodes below it. Each agent has its own values.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"
#include "entity/values/variable_set.h"

namespace Kovra
{
static constexpr u32 kId = 805;

namespace
{
/// A flag, followed by the set if there is one.
void TransferSet(RecordFields &fields, VariableSet *const &set)
{
    const bool isThere = fields.Value(set != nullptr);
    if (fields.IsReading())
    {
        delete std::exchange(fields.Edit(set), isThere ? new (std::nothrow) VariableSet : nullptr);
    }
    if (set)
    {
        fields(*set);
    }
    else if (isThere)
    {
        fields.Fail("no memory for variables");
    }
}

struct VariableScopeDecorator final : NodeWithFields<DecoratorNode, kId>
{
    using NodeWithFields::NodeWithFields;
    ~VariableScopeDecorator() override { delete mVariables; }
    void TransferFields(NodeFields &fields, u32) const override { TransferSet(fields, mVariables); }

    VariableSet *mVariables = nullptr; // owned
};

class VariableScopeTask final : public TaskWithState<DecoratorTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    ~VariableScopeTask() override { delete mVariables; }
    void TransferState(RecordFields &state) const override { TransferSet(state, mVariables); }

    void BindDefinition(const BehaviourNode *node) override
    {
        DecoratorTask::BindDefinition(node);
        const auto *scope = node && node->mClassId == kId ? static_cast<const VariableScopeDecorator *>(node) : nullptr;
        if (scope && scope->mVariables)
        {
            delete mVariables;
            mVariables = new (std::nothrow) VariableSet(scope->mVariables->mId);
            if (mVariables && !mVariables->CopyVariableSet(*scope->mVariables))
            {
                delete mVariables;
                mVariables = nullptr;
            }
        }
    }

    VariableSet *FindScope(NameHash id) override { return mVariables && mVariables->mId == id ? mVariables : nullptr; }
    bool GetVariable(const VariableRefValue &variable, TypedValue &outValue) override
    {
        return FindScope(variable.mSet) && mVariables->ReadVariable(variable.mName, outValue);
    }
    bool SetVariable(const VariableRefValue &variable, const TypedValue &value) override
    {
        return FindScope(variable.mSet) && mVariables->WriteVariable(variable.mName, value);
    }

private:
    VariableSet *mVariables = nullptr; // owned
};
}

const NodeType kVariableScopeNodeType{
    kId, MakeNode<VariableScopeDecorator>, MakeTask<VariableScopeTask>(), MakeTask<VariableScopeTask>()};
}
