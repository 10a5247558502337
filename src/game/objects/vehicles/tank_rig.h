#pragma once

#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_gun.h"
#include "game/objects/vehicles/vehicle_rig.h"

namespace Kovra
{
class GunVehicleClient;
struct Blueprint;

/// A tank's moving parts: two tracks that match the speed of the ground below and lie on it, their wheels, two guns,
/// and the hatch with the commander. A torn track lies beside its wheels.
class TankRig final : public VehicleRig
{
public:
    /// isHatchOpen: the owner's flag, which the rig keeps reading.
    TankRig(GunVehicleClient &owner, const bool &isHatchOpen);

    void Update(f32 time) override;

private:
    static constexpr u32 kSides = 2;

    /// Moves the bones of both tracks and of the hatch.
    class Modifier final : public BoneModifier
    {
    public:
        Modifier(ModelInstance &model, const Blueprint *blueprint);
        void Apply(u32 first, u32 last) override;

        f32 mRolled[kSides] = {}; // metres that each track has moved
        f32 mHatch = 0;           // 0 shut, 1 open
        bool mIsTorn[kSides] = {};
        /// Metres that each ground wheel hangs lower than on level ground.
        f32 mDrops[kSides][TankTrackAttribute::kGroundWheels] = {};

    private:
        struct Stretch
        {
            i32 mBone = -1; // -1: there is none
            Vector3 mStep;  // for one link
            f32 mTurn = 0, mLinks = 1;
        };
        struct Wheel
        {
            i32 mBone = -1;
            f32 mRadius = 1;
        };
        Stretch mStretches[kSides][TankTrackAttribute::kStretches];
        Wheel mWheels[kSides][TankTrackAttribute::kWheels];
        f32 mLink;
        i32 mHatchBone, mCommanderBone;
    };

    void FollowGround(f32 time);

    GunVehicleClient &mTank;
    const bool &mIsHatchOpen;
    VehicleGun mCannon, mSecondGun;
    Modifier mBones;
    Vector3 mGroundWheels[kSides][TankTrackAttribute::kGroundWheels]; // where they touch level ground
    Vector3 mHeading;                                                 // in the last frame
};
}
