#pragma once

// The mind of a vehicle: a controller without senses of its own yet, whose blueprint names its tree. The tree drives
// (tasks/vehicle_drive.h) and, for what has guns, aims them.
//
// A new kind of vehicle takes it as it is. What it drives otherwise, such as a tank that turns on the spot, is a task
// of its own for kDriveTask: VehicleAiController::GetTaskType chooses by the class of the vehicle.

#include "ai/characters/character_host.h"
#include "ai/control/ai_controller.h"

namespace Kovra
{
class Vehicle;

/// Made before the controller, which refers to it.
struct VehicleBodyHolder
{
    explicit VehicleBodyHolder(Vehicle &vehicle);

    ObjectAiHost mBody;
};

class VehicleAiController final : private VehicleBodyHolder, public AiController
{
public:
    /// Characters have another task with this number.
    static constexpr u32 kDriveTask = 5;

    explicit VehicleAiController(Vehicle &vehicle);

    TaskType GetTaskType(u32 type) const override;
    bool HandleMessage(const EntityMessage &message) override;
    void Load(Stream &stream) override;
    void Save(Stream &stream) const override;

    Vehicle &GetVehicle() const { return mVehicle; }

    EntityId mLastNode = kNoEntity; // of its way
    // Places that it was told to shoot at, with the first gun and the second.
    EntityId mTargets[2] = {kNoEntity, kNoEntity};

private:
    Vehicle &mVehicle;
};

/// Start-up.
void StartVehicleMinds();
}
