#pragma once

// The mind of a vehicle: what it sees (perception/vehicle_sight.h), and a tree that its blueprint names. The tree
// drives (tasks/vehicle_drive.h) and, for what has guns, aims them.
//
// A new kind of vehicle takes it as it is. What it drives otherwise, such as a tank that turns on the spot, is a task
// of its own for kDriveTask: VehicleAiController::GetTaskType chooses by the class of the vehicle.

#include "ai/characters/character_host.h"
#include "ai/control/ai_controller.h"
#include "ai/perception/vehicle_sight.h"

namespace Kovra
{
class Vehicle;

/// Of its blueprint: seconds between two bursts of its guns.
namespace VehicleMindAttribute
{
inline constexpr NameHash kShortestPause = 0x34FDAA02, kLongestPause = 0x9EDC4630;
}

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
    void ApplyBlueprintFirst(const Blueprint &vehicle) override;
    void ScheduleTick() override;
    void UnscheduleTick() override;
    void Load(Stream &stream) override;
    void Save(Stream &stream) const override;

    Vector2 GetBurstPause(EntityId) const override { return mBurstPause; }

    Vehicle &GetVehicle() const { return mVehicle; }
    VehiclePerceptionBrain &GetBrain() { return mBrain; }
    const VehiclePerceptionBrain &GetBrain() const { return mBrain; }
    // Without entity: nobody. The first gun's, the second gun's, and of what has none.
    const PerceptionRecord &GetPrimaryTargetRecord() const { return mBrain.GetPrimaryRecord(); }
    const PerceptionRecord &GetSecondaryTargetRecord() const { return mBrain.GetSecondaryRecord(); }
    const PerceptionRecord &GetNearestTargetRecord() const { return mBrain.GetNearestRecord(); }

    EntityId mLastNode = kNoEntity; // of its way
    // Places that it was told to shoot at, with the first gun and the second.
    EntityId mTargets[2] = {kNoEntity, kNoEntity};

private:
    Vehicle &mVehicle;
    VehiclePerceptionBrain mBrain;
    i32 mBrainTick = -1;
    Vector2 mBurstPause{1, 2};
};

/// Start-up.
void StartVehicleMinds();
}
