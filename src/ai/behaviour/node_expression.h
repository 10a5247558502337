#pragma once

// Flow graph expressions in nodes. They can read the variables of the task, of those above it and of its controller.

#include "ai/behaviour/node_fields.h"
#include "ai/control/ai_controller.h"
#include "entity/classes/logic/flow_graph_operators.h"

namespace Kovra
{
inline FlowGraphContext GetExpressionContext(BehaviourTask &task)
{
    const auto findScope = [](u64 address, NameHash set)
    { return FindTaskScope(*reinterpret_cast<BehaviourTask *>(address), set); };
    return {task.GetController().GetHost().GetEntityId(), {findScope, reinterpret_cast<u64>(&task)}};
}
}
