// 803 always fails and 804 always succeeds, however the child ends.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
namespace
{
template <u32 kId>
using FixedOutcomeDecorator = NodeWithFields<DecoratorNode, kId>;

template <u32 kId, bool kSucceeds>
class FixedOutcomeTask final : public TaskWithState<DecoratorTask, kId>
{
public:
    using TaskWithState<DecoratorTask, kId>::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        const bool hasStarted = !this->mFirstChild || this->mFirstChild->Start();
        if (!hasStarted)
        {
            EndTask(*this, kSucceeds);
        }
        else
        {
            OnTick(0);
        }
        return hasStarted;
    }

    void OnTick(f32) override
    {
        if (!this->mFirstChild || this->mFirstChild->HasFlag(BehaviourTask::Done))
        {
            EndTask(*this, kSucceeds);
        }
    }
};
}

const NodeType kFailNodeType{803,
                             MakeNode<FixedOutcomeDecorator<803>>,
                             MakeTask<FixedOutcomeTask<803, false>>(),
                             MakeTask<FixedOutcomeTask<803, false>>()};
const NodeType kSucceedNodeType{804,
                                MakeNode<FixedOutcomeDecorator<804>>,
                                MakeTask<FixedOutcomeTask<804, true>>(),
                                MakeTask<FixedOutcomeTask<804, true>>()};
}
