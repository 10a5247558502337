// Reserves a node for its agent while its child runs, so that others see that it is in use.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"
#include "entity/classes/nodes/node.h"
#include "entity/core/class_instance_table.h"

namespace Kovra
{
static constexpr u32 kId = 806;

namespace
{
struct ReserveNodeDecorator final : NodeWithFields<DecoratorNode, kId, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        version == 1 ? fields(mNode) : fields.ReadVariable(mNode);
    }

    NodeParameter mNode;
};

class ReserveNodeTask final : public TaskWithState<DecoratorTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mReserved); }

    bool Start() override
    {
        const auto *node = GetNode<ReserveNodeDecorator>();
        if (!node || !EvaluateEntity(node->mNode, *this, mReserved))
        {
            StartTask(*this);
            EndTask(*this, false);
            return false;
        }
        Reserve(true);
        return DecoratorTask::Start();
    }

    /// Reserves it again after loading, as nodes don't save it.
    void OnFrame() override { Reserve(HasFlag(Running)); }

    void Stop() override
    {
        Reserve(false);
        mReserved = kNoEntity;
        DecoratorTask::Stop();
    }

private:
    void Reserve(bool isReserved)
    {
        if (Node *node = GetNodes().FindClassInstance(mReserved))
        {
            node->SetInUse(isReserved);
        }
    }

    EntityId mReserved = kNoEntity;
};
}

const NodeType kReserveNodeNodeType{
    kId, MakeNode<ReserveNodeDecorator>, MakeTask<ReserveNodeTask>(), MakeTask<ReserveNodeTask>()};
}
