#pragma once

// All kinds of nodes and tasks. Each has a constant record in its own file, named in node_types.inc:
//
//     const NodeType kIdleNodeType{103, MakeNode<IdleAction>, MakeTask<IdleActionTask>()};
//
// A constant without `extern` in front would stay inside its file: include this header there.

#include "ai/tasks/behaviour_task.h"

#include <new>

namespace Kovra
{
struct NodeType
{
    u32 mId;
    BehaviourNode *(*mCreateNode)(u32 taskType); // null: only a task has this number
    TaskType mCharacterTask;
    TaskType mVehicleTask;
};

template <class Node>
BehaviourNode *MakeNode(u32 taskType)
{
    return new (std::nothrow) Node(taskType);
}

template <class Task>
constexpr TaskType MakeTask()
{
    return {sizeof(Task),
            [](void *memory, AiController &controller) -> BehaviourTask * { return new (memory) Task(controller); }};
}

/// Returns null if there is none.
const NodeType *FindNodeType(u32 id);
Span<const NodeType *const> GetNodeTypes();

/// Returns null if the number isn't a class of nodes, or if out of memory. Loader thread.
BehaviourNode *CreateBehaviourNode(u32 classId, u32 taskType);

#define X(name) extern const NodeType name;
#include "ai/behaviour/node_types.inc"
#undef X
}
