#pragma once

#include "ai/tasks/vehicle_drive.h"

namespace Kovra
{
struct PerceptionRecord;

/// Drives a tank, on the same splines as other vehicles. Where two of them meet at an angle it stops and turns on the
/// spot. It stands still to shoot, and turns its front to enemy tanks.
class TankDriveTask final : public VehicleDriveTask
{
public:
    explicit TankDriveTask(AiController &controller) : VehicleDriveTask(controller) {}

    void TransferState(RecordFields &state) const override;

    /// While the first gun has no target, turns the tank's front to the second one's if its gunner doesn't see it.
    bool mHelpsSecondGun = true;

protected:
    void Move(const Vector3 &target, f32 step) override;
    bool EndsThere(const GuidanceSpline &way) const override;
    bool IsHeldUp() const override;

private:
    const PerceptionRecord *FindFoe() const;
    bool TurnsTo(const PerceptionRecord &foe) const;

    bool mTurns = false; // on the spot
    f32 mTurnRate = 0;   // radians a second, to the right
};
}
