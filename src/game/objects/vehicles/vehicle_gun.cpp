#include "game/objects/vehicles/vehicle_gun.h"

#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
VehicleGun::VehicleGun(GunVehicleClient &owner, u32 gun)
    : BoneModifier(owner.GetModel(), false, true), mOwner(owner), mGun(gun), mPose(owner.GetGunPose(gun))
{
    const Blueprint *blueprint = FindObjectBlueprint(owner);
    mMountBone = GetBlueprintInteger(blueprint, GunAttribute::kMountBones[gun], -1);
    mBone = GetBlueprintInteger(blueprint, GunAttribute::kGunBones[gun], -1);
    mMostYaw = GetBlueprintFloat(blueprint, GunAttribute::kMostYaws[gun], 180) * kDegree;
    mLowest = GetBlueprintFloat(blueprint, GunAttribute::kLowest[gun], -10) * kDegree;
    mHighest = GetBlueprintFloat(blueprint, GunAttribute::kHighest[gun], 20) * kDegree;
    mTurnRate = GetBlueprintFloat(blueprint, GunAttribute::kTurnRates[gun], 40) * kDegree;
}

void VehicleGun::Follow(const Vector3 &aim, f32 time)
{
    constexpr f32 kSlowness = 0.07f; // seconds in which it comes to a halt
    if (time <= 0)
    {
        return;
    }
    const Vector3 local = ToLocal(mOwner.GetOrientation(), aim);
    const bool isAimed = Dot3(aim, aim) > 0;
    const f32 yaw = isAimed ? GetHeading(local) : 0;
    const f32 pitch = isAimed ? std::atan2(-local.y, std::hypot(local.x, local.z)) : 0;
    const bool turnsAllRound = mMostYaw >= kPi;
    const f32 left =
        turnsAllRound ? std::remainder(yaw - mPose.mYaw, 2 * kPi) : ClampValue(yaw, -mMostYaw, mMostYaw) - mPose.mYaw;
    const f32 share = 1 - std::exp(-time / kSlowness);
    const f32 turn = ClampValue(left * share, -mTurnRate * time, mTurnRate * time);
    mPose.mYaw = std::remainder(mPose.mYaw + turn, 2 * kPi);
    const f32 rise = ClampValue((ClampValue(pitch, mLowest, mHighest) - mPose.mPitch) * share,
                                -0.6f * mTurnRate * time,
                                0.6f * mTurnRate * time);
    mPose.mPitch += rise;
    mOwner.SetGunMotion(mGun, {std::fabs(turn) / time, std::fabs(rise) / time});
}

void VehicleGun::Apply(u32 first, u32 last)
{
    ModelInstance *model = GetModel();
    if (!model)
    {
        return;
    }
    Pose &pose = model->GetAnimationTree().GetPose();
    const auto turn = [&](i32 index, const Vector3 &axis, f32 angle)
    {
        const auto bone = static_cast<u32>(index);
        if (bone >= first && bone <= last && bone < pose.GetBoneCount())
        {
            pose.mBones[bone].mRotation = pose.mBones[bone].mRotation * QuaternionFromAxisAngle(axis, angle);
        }
    };
    turn(mMountBone, {0, 1, 0}, mPose.mYaw);
    turn(mBone, {1, 0, 0}, mPose.mPitch);
}
}
