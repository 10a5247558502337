#include "ai/behaviour/node_types.h"

namespace Kovra
{
static constexpr const NodeType *kNodeTypes[] = {
#define X(name) &name,
#include "ai/behaviour/node_types.inc"
#undef X
};

Span<const NodeType *const> GetNodeTypes()
{
    return kNodeTypes;
}

const NodeType *FindNodeType(u32 id)
{
    for (const NodeType *type : kNodeTypes)
    {
        if (type->mId == id)
        {
            return type;
        }
    }
    return nullptr;
}

BehaviourNode *CreateBehaviourNode(u32 classId, u32 taskType)
{
    const NodeType *type = FindNodeType(classId);
    return type && type->mCreateNode ? type->mCreateNode(taskType) : nullptr;
}
}
