#pragma once

// The AI of a vehicle: what it sees (perception/vehicle_sight.h), and the behaviour tree that its blueprint names. The
// tree drives (tasks/vehicle_drive.h) and aims the guns, if there are any.
//
// New kinds of vehicles use it as it is. If they drive differently, like a tank that turns on the spot, they need a
// task of their own for kDriveTask: VehicleAiController::GetTaskType chooses it by the vehicle's class.

#include "ai/characters/character_host.h"
#include "ai/control/ai_controller.h"
#include "ai/perception/vehicle_sight.h"

namespace Kovra
{
class Vehicle;

/// Attributes of its blueprint: seconds between two bursts of its guns.
namespace VehicleMindAttribute
{
inline constexpr NameHash kShortestPause = 0x34FDAA02, kLongestPause = 0x9EDC4630;
}

/// A base class, so that the body exists before the controller, which refers to it.
struct VehicleBodyHolder
{
    explicit VehicleBodyHolder(Vehicle &vehicle);

    ObjectAiHost mBody;
};

class VehicleAiController final : private VehicleBodyHolder, public AiController
{
public:
    /// For characters this number is another task.
    static constexpr u32 kDriveTask = 5;

    explicit VehicleAiController(Vehicle &vehicle);

    TaskType GetTaskType(u32 type) const override;
    bool HandleMessage(const EntityMessage &message) override;
    void ApplyBlueprint(const Blueprint &vehicle) override;
    void ScheduleTick() override;
    void UnscheduleTick() override;
    void TransferFields(RecordFields &fields) const override;

    Vector2 GetBurstPause(EntityId) const override { return mBurstPause; }

    Vehicle &GetVehicle() const { return mVehicle; }
    VehiclePerceptionBrain &GetBrain() { return mBrain; }
    const VehiclePerceptionBrain &GetBrain() const { return mBrain; }
    // Targets of the first gun, of the second gun, and of vehicles without guns. mEntity is kNoEntity if there is none.
    const PerceptionRecord &GetPrimaryTargetRecord() const { return mBrain.GetPrimaryRecord(); }
    const PerceptionRecord &GetSecondaryTargetRecord() const { return mBrain.GetSecondaryRecord(); }
    const PerceptionRecord &GetNearestTargetRecord() const { return mBrain.GetNearestRecord(); }

    EntityId mLastNode = kNoEntity; // of its route
    // Entities that it was ordered to shoot at, with the first gun and with the second.
    EntityId mTargets[2] = {kNoEntity, kNoEntity};

private:
    Vehicle &mVehicle;
    VehiclePerceptionBrain mBrain;
    i32 mBrainTick = -1;
    Vector2 mBurstPause{1, 2};
};

/// Gives vehicles their AI from now on. Start-up.
void StartVehicleMinds();
}
