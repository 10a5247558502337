// What vehicles do: 1018 drives, 1022, 1024 and 1033 aim and fire guns. Trees that name guns can be read; their tasks
// come with the vehicles that have some. Containers' minds are given the same tasks, so each asks what its body is.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/control/vehicle_controller.h"
#include "ai/tasks/task_families.h"
#include "game/objects/vehicles/vehicle.h"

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

/// Never ends by itself.
class VehicleMoveTask final : public TaskWithState<ActionTask, 1018, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        FreeChildTasks(*this);
        return FindVehicle(GetController().GetHost().GetEntityId()) &&
               AddChildTask(*this, VehicleAiController::kDriveTask, nullptr, true);
    }
};
}

const NodeType kVehicleMoveNodeType{1018, MakeNode<VehicleMoveAction>, {}, MakeTask<VehicleMoveTask>()};
const NodeType kVehicleMainGunNodeType{1022, MakeNode<VehicleGunAction<1022>>};
const NodeType kVehicleSecondGunNodeType{1024, MakeNode<VehicleTrackAction>};
const NodeType kVehicleTwinGunNodeType{1033, MakeNode<VehicleGunAction<1033>>};
}
