#pragma once

#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_gun.h"
#include "game/objects/vehicles/vehicle_rig.h"

namespace Kovra
{
class GunVehicleClient;
struct Blueprint;

/// Two tracks that run as fast as the ground passes below them and lie on it, their wheels, two guns, and a hatch with
/// who looks out of it. A track that is torn lies beside its wheels.
class TankRig final : public VehicleRig
{
public:
    /// isHatchOpen: the owner's, which says so at any time.
    TankRig(GunVehicleClient &owner, const bool &isHatchOpen);

    void Update(f32 time) override;

private:
    static constexpr u32 kSides = 2;

    /// The bones of both tracks, and of the hatch.
    class Modifier final : public BoneModifier
    {
    public:
        Modifier(ModelInstance &model, const Blueprint *blueprint);
        void Apply(u32 first, u32 last) override;

        f32 mRolled[kSides] = {}; // metres, up to a full turn of every wheel
        f32 mHatch = 0;           // 0 shut, 1 open
        bool mIsTorn[kSides] = {};
        /// Metres that each wheel on the ground hangs lower than on level ground.
        f32 mDrops[kSides][TankTrackAttribute::kGroundWheels] = {};

    private:
        struct Stretch
        {
            i32 mBone = -1; // -1: there is none
            Vector3 mStep;  // of a link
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
