// 1018 drives. The guns are in vehicle_guns.cpp. The minds of containers get the same tasks, so each task checks its
// body.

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
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version > 0, mAttacksTanks); }

    bool mAttacksTanks = true; // unused: tanks turn to face any vehicle that they fight
};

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
}
