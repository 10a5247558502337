#pragma once

#include "animation/bone_modifier.h"
#include "game/objects/vehicles/gun_vehicle.h"

namespace Kovra
{
/// A gun on a vehicle's model. Its mount turns to the sides, the gun itself up and down, and both follow an aim as fast
/// as the data let them (GunAttribute).
class VehicleGun final : public BoneModifier
{
public:
    /// gun: 0 is that of the turret, 1 the second one.
    VehicleGun(GunVehicleClient &owner, u32 gun);

    /// aim: in the world. Zero: it comes to rest, straight ahead.
    void Follow(const Vector3 &aim, f32 time);
    /// Radians a second, to the sides.
    f32 GetTurnSpeed() const { return mTurnSpeed; }
    void Apply(u32 first, u32 last) override;

private:
    const GunVehicleClient &mOwner;
    GunState::Pose &mPose; // the owner's
    i32 mMountBone, mBone; // -1: there is none
    // Radians.
    f32 mMostYaw, mLowest, mHighest, mTurnRate;
    f32 mTurnSpeed = 0;
};
}
