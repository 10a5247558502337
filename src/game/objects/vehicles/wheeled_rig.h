#pragma once

#include "animation/bone_modifier.h"
#include "core/maths/quaternion.h"
#include "game/objects/vehicles/vehicle_rig.h"

namespace Kovra
{
/// Four wheels that roll, steer at the front and follow the ground, a steering wheel, and doors.
class WheeledRig : public VehicleRig
{
public:
    explicit WheeledRig(VehicleClient &owner);

    void Update(f32 time) override;
    void OpenDoor(u32 door, bool isNews) override;

private:
    static constexpr u32 kWheels = VehicleSprings::kWheels, kDoors = 4;

    struct MovedBone
    {
        i32 mBone = -1; // -1: there is none
        f32 mDrop = 0;  // metres
        Quaternion mTurn;
    };
    class Modifier final : public BoneModifier
    {
    public:
        explicit Modifier(ModelInstance &model) : BoneModifier(&model, true, true) {}
        void Apply(u32 first, u32 last) override;

        MovedBone mWheels[kWheels], mSteeringWheel, mDoors[kDoors];
    };
    struct Door
    {
        f32 mAngle = 0, mSpeed = 0; // radians
        f32 mOpenTime = 0;          // seconds
        bool mIsOpen = false;
    };
    void UpdateDoors(f32 time);

    Modifier mBones;
    f32 mRadius; // of the wheels, metres
    f32 mRolled = 0;
    f32 mSteering = 0; // radians
    Door mDoors[kDoors];
};
}
