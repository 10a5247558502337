#pragma once

#include "animation/bone_modifier.h"
#include "core/maths/vector.h"

namespace Kovra
{
class VehicleClient;

/// A gun on a vehicle's model. Its mount turns to the sides, the gun itself up and down, and both follow an aim as fast
/// as the data let them (GunAttribute).
class VehicleGun final : public BoneModifier
{
public:
    /// gun: 0 is that of the turret, 1 the second one.
    VehicleGun(const VehicleClient &owner, u32 gun);

    /// aim: in the world. Zero: it comes to rest, straight ahead. Who has just come, or comes back to a checkpoint,
    /// finds it where it aims.
    void Follow(const Vector3 &aim, f32 time);
    /// Radians a second, to the sides.
    f32 GetTurnSpeed() const { return mTurnSpeed; }
    void Apply(u32 first, u32 last) override;

private:
    const VehicleClient &mOwner;
    i32 mMountBone, mBone; // -1: there is none
    // Radians.
    f32 mMostYaw, mLowest, mHighest, mTurnRate;
    f32 mYaw = 0, mPitch = 0; // to the right, and up
    f32 mTurnSpeed = 0;
    f32 mAge = 0; // seconds since somebody has first seen it
};
}
