#include "game/objects/vehicles/tank_rig.h"

#include "animation/animation_tree.h"
#include "core/maths/scalar.h"
#include "game/objects/vehicles/gun_vehicle.h"
#include "physics/collision/ray_cast.h"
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
                                   getFloat(kTurn + i, 0),
                                   getFloat(kLinks + i, 1)};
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
    using namespace TankTrackAttribute;
    // The wheels between which each stretch of track lies, or round which it runs. The last two are off the ground.
    constexpr u32 kEnds[kStretches][2] = {
        {0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 4}, {4, 5}, {5, 5}, {5, 6}, {6, 6}, {6, 0}, {0, 0}};
    constexpr u32 kTop = 7;
    for (u32 side = 0; side < kSides; ++side)
    {
        const f32 links = mRolled[side] / mLink, share = links - std::floor(links);
        const f32 out = side == 0 ? -1.0f : 1.0f;
        const auto getDrop = [&](u32 wheel) { return wheel < kGroundWheels ? mDrops[side][wheel] : 0; };
        for (u32 i = 0; i < kStretches; ++i)
        {
            const Stretch &stretch = mStretches[side][i];
            if (mIsTorn[side] && i >= kGroundWheels - 1)
            {
                // The upper part of a torn track lies beside the wheels. The rest is below it, or inside the hull.
                move(stretch.mBone, i == kTop ? Vector3{0.47f * out, 1.02f, 0} : Vector3{-0.8f * out, 0, 0}, 0);
                continue;
            }
            const f32 drop = getDrop(kEnds[i][0]), change = getDrop(kEnds[i][1]) - drop;
            const f32 length = stretch.mStep.z * stretch.mLinks;
            const f32 slope = stretch.mTurn == 0 && std::fabs(length) > 0.1f ? change / length : 0;
            const Vector3 step = stretch.mStep * share;
            move(stretch.mBone, step + kWorldDown * (drop + slope * step.z), stretch.mTurn * share - slope);
        }
        for (u32 i = 0; i < kWheels; ++i)
        {
            const Wheel &wheel = mWheels[side][i];
            const u32 air = kWheels - kGroundWheels;
            move(wheel.mBone,
                 kWorldDown * (i < air ? 0 : mDrops[side][i - air]),
                 -std::remainder(mRolled[side] / wheel.mRadius, 2 * kPi));
        }
    }
    move(mHatchBone, {}, kWideOpen * mHatch);
    move(mCommanderBone, kWorldDown * (kDepth * (1 - mHatch)), 0);
}

TankRig::TankRig(GunVehicleClient &owner, const bool &isHatchOpen)
    : VehicleRig(owner), mTank(owner), mIsHatchOpen(isHatchOpen), mCannon(owner, 0), mSecondGun(owner, 1),
      mBones(*owner.GetModel(), FindObjectBlueprint(owner))
{
    using namespace TankTrackAttribute;
    mBones.mHatch = isHatchOpen ? 1 : 0;
    const Blueprint *blueprint = FindObjectBlueprint(owner);
    const ModelResource *model = mModel.GetPart(0);
    for (u32 i = 0; i < kSides * kGroundWheels; ++i)
    {
        const u32 side = i / kGroundWheels, wheel = i % kGroundWheels;
        const NameHash name = kFirstWheelBone + side * kWheels + (kWheels - kGroundWheels) + wheel;
        const auto bone = static_cast<u32>(GetBlueprintInteger(blueprint, name, -1));
        if (model && bone < model->mBindMatrices.GetCount())
        {
            const f32(&place)[4] = model->mBindMatrices[bone].m[3];
            mGroundWheels[side][wheel] = {place[0], 0, place[2]};
        }
    }
}

/// Moves each wheel by itself, as far as its spring allows.
void TankRig::FollowGround(f32 time)
{
    constexpr f32 kReach = 0.5f, kMostDrop = 0.13f, kMostRise = 0.1f, kSmoothing = 0.04f; // metres, seconds
    const Vector3 position = mOwner.GetPosition();
    const Matrix3 orientation = mOwner.GetOrientation();
    const f32 share = 1 - std::exp(-time / kSmoothing);
    for (u32 side = 0; side < kSides; ++side)
    {
        mBones.mIsTorn[side] = mOwner.IsWheelBroken(side);
        for (u32 wheel = 0; wheel < TankTrackAttribute::kGroundWheels; ++wheel)
        {
            const Vector3 place = position + ToWorld(orientation, mGroundWheels[side][wheel]);
            RayHit hit;
            const bool isFound = RayTestStaticWorld(
                {.mStart = place + kWorldUp * kReach, .mDirection = kWorldDown, .mLength = 2 * kReach}, hit);
            const f32 drop = isFound ? ClampValue(hit.mDistance - kReach, -kMostRise, kMostDrop) : kMostDrop;
            f32 &now = mBones.mDrops[side][wheel];
            now += (drop - now) * share;
        }
    }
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
        const f32 aside = mOwner.FindWheels(wheels) ? wheels[1].x : 1;
        const f32 way = Dot3(mOwner.GetVelocity(), heading) * time;
        mBones.mRolled[0] += way + turn * aside;
        mBones.mRolled[1] += way - turn * aside;
        FollowGround(time);
        mBones.mHatch = ClampToUnit(mBones.mHatch + (mIsHatchOpen ? kHatchRate : -kHatchRate) * time);
    }
    mCannon.Follow(mTank.GetAim(0), time);
    mSecondGun.Follow(mTank.GetAim(1), time);
    VehicleRig::Update(time);
}
}
