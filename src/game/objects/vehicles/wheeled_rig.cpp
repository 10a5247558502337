#include "game/objects/vehicles/wheeled_rig.h"

#include "animation/animation_tree.h"
#include "core/maths/scalar.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr Vector3 kRight = {1, 0, 0}, kDown = {0, 1, 0}, kForward = {0, 0, 1};
static constexpr f32 kWide = 1.15f;  // radians of an open door
static constexpr f32 kFallsShut = 1; // m/s
static constexpr f32 kStaysOpen = 2; // seconds: while it drives, long enough to fall out

static i32 FindBone(const Blueprint *blueprint, NameHash attribute)
{
    return GetBlueprintInteger(blueprint, attribute, -1);
}

WheeledRig::WheeledRig(VehicleClient &owner) : VehicleRig(owner), mBones(mModel)
{
    const Blueprint *blueprint = FindObjectBlueprint(owner);
    mRadius = GetBlueprintFloat(blueprint, VehicleAttribute::kWheelRadius, 0.45f);
    for (u32 wheel = 0; wheel < kWheels; ++wheel)
    {
        mBones.mWheels[wheel].mBone = FindBone(blueprint, VehicleAttribute::kWheelBones[wheel]);
    }
    mBones.mSteeringWheel.mBone = FindBone(blueprint, VehicleAttribute::kSteeringWheelBone);
    for (u32 door = 0; door < kDoors; ++door)
    {
        mBones.mDoors[door].mBone = FindBone(blueprint, VehicleAttribute::kDoorBones[door]);
    }
}

void WheeledRig::Modifier::Apply(u32 first, u32 last)
{
    ModelInstance *model = GetModel();
    if (!model)
    {
        return;
    }
    Pose &pose = model->GetAnimationTree().GetPose();
    const auto move = [&](const MovedBone &moved)
    {
        const auto bone = static_cast<u32>(moved.mBone);
        if (bone >= first && bone <= last && bone < pose.GetBoneCount())
        {
            pose.mBones[bone].mPosition.y += moved.mDrop;
            pose.mBones[bone].mRotation = pose.mBones[bone].mRotation * moved.mTurn;
        }
    };
    std::for_each_n(mWheels, kWheels, move);
    std::for_each_n(mDoors, kDoors, move);
    move(mSteeringWheel);
}

void WheeledRig::OpenDoor(u32 door, bool isNews)
{
    if (door >= kDoors)
    {
        return;
    }
    mDoors[door].mIsOpen = true;
    mDoors[door].mOpenTime = isNews ? 0 : kStaysOpen;
    if (!isNews && mOwner.GetSpeed() < kFallsShut)
    {
        mDoors[door].mAngle = kWide;
    }
}

/// Swings the doors on their hinges. They fall shut when the vehicle drives off.
void WheeledRig::UpdateDoors(f32 time)
{
    constexpr f32 kStiffness = 22, kDamping = 5;
    for (u32 i = 0; i < kDoors; ++i)
    {
        Door &door = mDoors[i];
        door.mOpenTime += time;
        door.mIsOpen = door.mIsOpen && (mOwner.GetSpeed() < kFallsShut || door.mOpenTime < kStaysOpen);
        const f32 wanted = door.mIsOpen ? kWide : 0;
        constexpr f32 kStep = 1.0f / 120;
        for (f32 left = time; left > 0; left -= kStep)
        {
            const f32 step = std::min(left, kStep);
            door.mSpeed += (kStiffness * (wanted - door.mAngle) - kDamping * door.mSpeed) * step;
            door.mAngle = ClampValue(door.mAngle + door.mSpeed * step, 0, 1.3f);
        }
        mBones.mDoors[i].mTurn = QuaternionFromAxisAngle(kDown, i % 2 ? -door.mAngle : door.mAngle);
    }
}

void WheeledRig::Update(f32 time)
{
    constexpr f32 kFlat = 0.075f;                           // metres that a burst tyre gives way
    constexpr f32 kSteeringRate = 1.2f, kSteeringRatio = 9; // radians a second
    const Vector3 forward = mOwner.GetOrientation().GetForward();
    mRolled = std::remainder(mRolled + Dot3(mOwner.GetVelocity(), forward) * time / mRadius, 2 * kPi);
    mSteering += ClampValue(mOwner.GetSteering() - mSteering, -kSteeringRate * time, kSteeringRate * time);
    for (u32 wheel = 0; wheel < kWheels; ++wheel)
    {
        const f32 steering = wheel < 2 ? mSteering : 0;
        MovedBone &bone = mBones.mWheels[wheel];
        bone.mDrop = mOwner.GetSprings().GetDrop(wheel) + (mOwner.IsWheelBroken(wheel) ? kFlat : 0);
        bone.mTurn = QuaternionFromAxisAngle(kDown, steering) * QuaternionFromAxisAngle(kRight, -mRolled);
    }
    mBones.mSteeringWheel.mTurn = QuaternionFromAxisAngle(kForward, kSteeringRatio * mSteering);
    UpdateDoors(time);
    VehicleRig::Update(time);
}
}
