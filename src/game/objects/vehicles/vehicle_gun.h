#pragma once

#include "animation/bone_modifier.h"
#include "game/objects/vehicles/gun_vehicle.h"

namespace Kovra
{
/// A gun on a vehicle's model. Its mount turns sideways, the gun itself up and down. Both follow an aim at the speeds
/// in the data (GunAttribute).
class VehicleGun final : public BoneModifier
{
public:
    /// gun: 0 for the turret's, 1 for the second one.
    VehicleGun(GunVehicleClient &owner, u32 gun);

    /// aim: world space. Zero: returns to rest, straight ahead.
    void Follow(const Vector3 &aim, f32 time);
    void Apply(u32 first, u32 last) override;

private:
    GunVehicleClient &mOwner;
    const u32 mGun;
    GunState::Pose &mPose; // the owner's
    i32 mMountBone, mBone; // -1: there is none
    // Radians.
    f32 mMostYaw, mLowest, mHighest, mTurnRate;
};
}
