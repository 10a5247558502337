#pragma once

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_query.h"

namespace Kovra
{
/// Finds the best entity around a position, and writes it where later nodes find it.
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
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        bool isThere = true;
        fields.If(version > 1, isThere);
        if (isThere)
        {
            mQuery.Transfer(fields, version);
        }
    }

    NodeQuery mQuery;
};
using BestNodeAction = BestNode<ActionNode, 109>;
using BestNodeCondition = BestNode<ConditionNode, 919>;
}
