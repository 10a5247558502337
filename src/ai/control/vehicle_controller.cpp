#include "ai/control/vehicle_controller.h"

#include "ai/behaviour/node_types.h"
#include "ai/tasks/tank_drive.h"
#include "core/streams/primitives.h"
#include "entity/messages/entity_message.h"
#include "game/characters/characters.h"
#include "game/objects/vehicles/tank.h"

namespace Kovra
{
static constexpr u32 kVersion = 3;

VehicleBodyHolder::VehicleBodyHolder(Vehicle &vehicle) : mBody(vehicle) {}

VehicleAiController::VehicleAiController(Vehicle &vehicle)
    : VehicleBodyHolder(vehicle), AiController(mBody), mVehicle(vehicle)
{
}

TaskType VehicleAiController::GetTaskType(u32 type) const
{
    if (type == kDriveTask)
    {
        return mVehicle.GetClassId() == Tank::kClass ? MakeTask<TankDriveTask>() : MakeTask<VehicleDriveTask>();
    }
    const NodeType *row = FindNodeType(type);
    return row ? row->mVehicleTask : TaskType{};
}

bool VehicleAiController::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::SetShootAt)
    {
        return AiController::HandleMessage(message);
    }
    if (const auto *order = message.GetPayload<EntityFlagPayload>())
    {
        mTargets[order->mFlag ? 0 : 1] = order->mEntity;
    }
    return true;
}

void VehicleAiController::Save(Stream &stream) const
{
    WriteStreamU32(stream, kVersion);
    AiController::Save(stream);
    WriteStreamU32(stream, mLastNode);
    WriteStreamU32(stream, mTargets[0]);
}

void VehicleAiController::Load(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version != kVersion)
    {
        stream.Fail("a vehicle's mind of an unknown version");
        return;
    }
    AiController::Load(stream);
    mLastNode = ReadStreamU32(stream);
    mTargets[0] = ReadStreamU32(stream);
}

void StartVehicleMinds()
{
    gCharacterHooks.mFindTankHatch = FindTankHatch;
    gObjectHooks.mCreateVehicleAi = [](Vehicle &vehicle) -> ObjectAi *
    { return new (std::nothrow) VehicleAiController(vehicle); };
}
}
