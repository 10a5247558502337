// What vehicles do: 1018 drives, 1022, 1024 and 1033 aim and fire guns. Trees that name them can be read; the tasks
// come with the vehicles.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"

namespace Kovra
{
namespace
{
struct VehicleMoveAction final : NodeWithFields<ActionNode, 1018, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) override
    {
        if (version > 0)
        {
            fields(mAttacksTanks);
        }
    }

    bool mAttacksTanks = true;
};

template <u32 kId>
struct VehicleGunAction final : NodeWithFields<ActionNode, kId, 1>
{
    using NodeWithFields<ActionNode, kId, 1>::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) override
    {
        if (version > 0)
        {
            fields(mOnlyAims, mUnused);
        }
    }

    bool mOnlyAims = false;
    bool mUnused = false;
};

using VehicleTrackAction = NodeWithFields<ActionNode, 1024>;
}

const NodeType kVehicleMoveNodeType{1018, MakeNode<VehicleMoveAction>};
const NodeType kVehicleMainGunNodeType{1022, MakeNode<VehicleGunAction<1022>>};
const NodeType kVehicleSecondGunNodeType{1024, MakeNode<VehicleTrackAction>};
const NodeType kVehicleTwinGunNodeType{1033, MakeNode<VehicleGunAction<1033>>};
}
