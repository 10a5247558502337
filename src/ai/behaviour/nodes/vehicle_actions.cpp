// 1018 drives. The guns are in vehicle_guns.cpp. The minds of containers get the same tasks, so each task checks its
// body.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/control/vehicle_controller.h"
#include "ai/tasks/tank_drive.h"
#include "game/objects/vehicles/tank.h"

namespace Kovra
{
namespace
{
struct VehicleMoveAction final : NodeWithFields<ActionNode, 1018, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version > 0, mHelpsSecondGun); }

    bool mHelpsSecondGun = true; // of tanks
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
        const Vehicle *vehicle = FindVehicle(GetController().GetHost().GetEntityId());
        BehaviourTask *drive = vehicle ? AddChildTask(*this, VehicleAiController::kDriveTask, nullptr, true) : nullptr;
        if (const auto *node = GetNode<VehicleMoveAction>(); node && drive && vehicle->GetClassId() == Tank::kClass)
        {
            static_cast<TankDriveTask *>(drive)->mHelpsSecondGun = node->mHelpsSecondGun;
        }
        return drive != nullptr;
    }
};
}

const NodeType kVehicleMoveNodeType{1018, MakeNode<VehicleMoveAction>, {}, MakeTask<VehicleMoveTask>()};
}
