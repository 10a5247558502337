#include "game/objects/vehicles/vehicle_rig.h"

#include "effects/effects.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "render/models/model_attachment.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <iterator>
#include <new>

namespace Kovra
{
VehicleRig::VehicleRig(VehicleClient &owner) : mOwner(owner), mModel(*owner.GetModel())
{
    HangParts();
}

VehicleRig::~VehicleRig()
{
    for (InstanceAttachment *part : mParts)
    {
        if (part)
        {
            part->Detach();
            delete part;
        }
    }
    for (const EffectHandle exhaust : mExhausts)
    {
        StopEffect(exhaust, false);
    }
    for (Trail &trail : mTrails)
    {
        StopEffect(trail.mHandle, false);
    }
}

void VehicleRig::HangParts()
{
    static_assert(std::size(VehicleAttribute::kParts) == kMostParts);
    const Blueprint *blueprint = FindObjectBlueprint(mOwner);
    for (u32 i = 0; i < kMostParts; ++i)
    {
        const NameHash slot = VehicleAttribute::kParts[i], name = GetBlueprintInt(blueprint, slot, 0);
        ModelPlace place;
        auto *model = name != 0 && FindModelResource(name) && mModel.FindModelLocator(name, place, false)
                          ? new (std::nothrow) ModelInstance(name)
                          : nullptr;
        if (!model)
        {
            continue;
        }
        mParts[i] = new (std::nothrow) InstanceAttachment(model, true);
        if (!mParts[i])
        {
            delete model;
            continue;
        }
        mParts[i]->mGroup = static_cast<i32>(slot);
        mParts[i]->AttachToLocator(mModel, name, false);
    }
}

void VehicleRig::UpdateExhausts()
{
    const Blueprint *blueprint = FindObjectBlueprint(mOwner);
    const bool isRunning = mOwner.GetDriveState() != DriveState::Stopped;
    const bool starts = isRunning && !mIsRunning;
    mIsRunning = isRunning;
    for (u32 i = 0; i < std::size(mExhausts); ++i)
    {
        EffectHandle &exhaust = mExhausts[i];
        const NameHash locator = GetBlueprintInt(blueprint, VehicleAttribute::kExhaustLocators[i], 0);
        ModelPlace pipe;
        if (!isRunning || locator == 0 || !mModel.FindModelLocator(locator, pipe, true))
        {
            StopEffect(exhaust, false);
            exhaust = kNoEffect;
            continue;
        }
        if (starts)
        {
            SpawnEffect(pipe.mPosition, pipe.mOrientation, GetBlueprintInt(blueprint, VehicleAttribute::kStartPuff, 0));
        }
        if (!SetEffectTransform(exhaust, pipe.mPosition, pipe.mOrientation))
        {
            exhaust = SpawnEffect(
                pipe.mPosition, pipe.mOrientation, GetBlueprintInt(blueprint, VehicleAttribute::kExhausts[i], 0));
        }
    }
}

/// Shows dust of the ground under the wheel, or a splash of water.
void VehicleRig::UpdateTrail(u32 wheel)
{
    constexpr f32 kLeastSpeed = 2.5f; // metres a second
    const VehicleSprings &springs = mOwner.GetSprings();
    Trail &trail = mTrails[wheel];
    const NameHash ground = springs.GetGround(wheel);
    const Blueprint *blueprint = FindObjectBlueprint(mOwner);
    const bool isWet = ground == GetBlueprintInt(blueprint, VehicleAttribute::kWetGround, 0);
    const NameHash effect =
        ground != 0 && mOwner.GetSpeed() > kLeastSpeed
            ? GetBlueprintInt(blueprint, isWet ? VehicleAttribute::kSplash : VehicleAttribute::kDust, 0)
            : 0;
    if (effect != trail.mEffect)
    {
        StopEffect(trail.mHandle, false);
        trail = {kNoEffect, effect};
    }
    if (effect == 0)
    {
        return;
    }
    const Vector3 place = springs.GetFoot(wheel);
    if (!SetEffectPosition(trail.mHandle, place))
    {
        trail.mHandle = SpawnEffectAt(place, Normalised(kWorldUp - mOwner.GetOrientation().GetForward()), effect);
    }
}

void VehicleRig::Update(f32)
{
    UpdateExhausts();
    for (u32 wheel = 0; wheel < VehicleSprings::kWheels; ++wheel)
    {
        UpdateTrail(wheel);
    }
}
}
