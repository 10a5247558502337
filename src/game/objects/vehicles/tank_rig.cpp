#include "game/objects/vehicles/tank_rig.h"

#include "animation/animation_tree.h"
#include "core/maths/scalar.h"
#include "game/objects/vehicles/gun_vehicle.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
TankRig::Modifier::Modifier(ModelInstance &model, const Blueprint *blueprint) : BoneModifier(&model, false, true)
{
    using namespace TankTrackAttribute;
    const auto getFloat = [blueprint](NameHash name, f32 usual) { return GetBlueprintFloat(blueprint, name, usual); };
    mLink = getFloat(kLink, 0.14f);
    for (u32 side = 0; side < kSides; ++side)
    {
        for (u32 i = 0; i < kStretches; ++i)
        {
            mStretches[side][i] = {GetBlueprintInteger(blueprint, kFirstBone + side * kStretches + i, -1),
                                   {0, getFloat(kDown + i, 0), getFloat(kAhead + i, 0)},
                                   getFloat(kTurn + i, 0)};
        }
        for (u32 i = 0; i < kWheels; ++i)
        {
            mWheels[side][i] = {GetBlueprintInteger(blueprint, kFirstWheelBone + side * kWheels + i, -1),
                                getFloat(kWheelRadius + i, 0.3f)};
        }
    }
    mHatchBone = GetBlueprintInteger(blueprint, VehicleAttribute::kHatchBone, -1);
    mCommanderBone = GetBlueprintInteger(blueprint, VehicleAttribute::kCommanderBone, -1);
}

void TankRig::Modifier::Apply(u32 first, u32 last)
{
    constexpr f32 kWideOpen = 1.9f, kDepth = 0.78f; // radians, metres
    ModelInstance *model = GetModel();
    if (!model)
    {
        return;
    }
    Pose &pose = model->GetAnimationTree().GetPose();
    const auto move = [&](i32 index, const Vector3 &step, f32 pitch)
    {
        const auto bone = static_cast<u32>(index);
        if (bone >= first && bone <= last && bone < pose.GetBoneCount())
        {
            pose.mBones[bone].mPosition += step;
            pose.mBones[bone].mRotation = pose.mBones[bone].mRotation * QuaternionFromAxisAngle({1, 0, 0}, pitch);
        }
    };
    for (u32 side = 0; side < kSides; ++side)
    {
        const f32 links = mRolled[side] / mLink, share = links - std::floor(links);
        for (const Stretch &stretch : mStretches[side])
        {
            move(stretch.mBone, stretch.mStep * share, stretch.mTurn * share);
        }
        for (const Wheel &wheel : mWheels[side])
        {
            move(wheel.mBone, {}, -std::remainder(mRolled[side] / wheel.mRadius, 2 * kPi));
        }
    }
    move(mHatchBone, {}, kWideOpen * mHatch);
    move(mCommanderBone, kWorldDown * (kDepth * (1 - mHatch)), 0);
}

TankRig::TankRig(GunVehicleClient &owner, const bool &isHatchOpen)
    : VehicleRig(owner), mTank(owner), mIsHatchOpen(isHatchOpen), mCannon(owner, 0), mSecondGun(owner, 1),
      mBones(*owner.GetModel(), FindObjectBlueprint(owner))
{
}

void TankRig::Update(f32 time)
{
    constexpr f32 kHatchRate = 0.9f; // a second
    if (time > 0)
    {
        const Matrix3 orientation = mOwner.GetOrientation();
        const Vector3 heading = orientation.GetForward();
        const f32 turn =
            mHeading == Vector3() ? 0 : std::asin(ClampValue(Dot3(heading, Cross3(kWorldDown, mHeading)), -1, 1));
        mHeading = heading;
        Vector3 wheels[VehicleSprings::kWheels];
        const f32 aside = FindWheels(wheels) ? wheels[1].x : 1;
        const f32 way = Dot3(mOwner.GetVelocity(), heading) * time;
        mBones.mRolled[0] += way + turn * aside;
        mBones.mRolled[1] += way - turn * aside;
        mBones.mHatch = ClampToUnit(mBones.mHatch + (mIsHatchOpen ? kHatchRate : -kHatchRate) * time);
    }
    mCannon.Follow(mTank.GetAim(0), time);
    mTank.SetGunTurnSpeed(mCannon.GetTurnSpeed());
    mSecondGun.Follow(mTank.GetAim(1), time);
    VehicleRig::Update(time);
}
}
