#include "game/objects/vehicles/vehicle_client.h"

#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "effects/world/effect_attachment.h"
#include "entity/core/transform_interpolator.h"
#include "game/objects/explosion.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_rig.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <iterator>

namespace Kovra
{
VehicleClient::VehicleClient(u16 classId, EntityId id) : PhysicalObjectClient(classId, id)
{
    mBlueprintCategory = kVehicleCategory;
}

VehicleClient::~VehicleClient()
{
    delete mRig;
}

void VehicleClient::Shutdown()
{
    delete mRig;
    mRig = nullptr;
    mSounds.Stop();
    StopCameraShake(mShake);
    PhysicalObjectClient::Shutdown();
}

Vector3 VehicleClient::GetPosition() const
{
    const Vector3 body = PhysicalObjectClient::GetPosition();
    return mSprings.HasBegun() ? mSprings.GetPosition(body) : body;
}

Matrix3 VehicleClient::GetOrientation() const
{
    const Matrix3 body = PhysicalObjectClient::GetOrientation();
    return mSprings.HasBegun() ? mSprings.GetOrientation(body) : body;
}

Vector3 VehicleClient::CarryOnSprings(const Vector3 &place) const
{
    const Vector3 local = ToLocal(PhysicalObjectClient::GetOrientation(), place - PhysicalObjectClient::GetPosition());
    return GetPosition() + ToWorld(GetOrientation(), local);
}

/// Finds the points below the wheels' bones in the intact model at rest: a wreck stands on the same wheels.
bool VehicleClient::FindWheels(Vector3 (&outPlaces)[VehicleSprings::kWheels]) const
{
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    const ModelResource *model = FindModelResource(GetBlueprintInt(blueprint, VehicleAttribute::kModel, 0));
    for (u32 wheel = 0; wheel < VehicleSprings::kWheels; ++wheel)
    {
        const auto bone = static_cast<u32>(GetBlueprintInteger(blueprint, VehicleAttribute::kWheelBones[wheel], -1));
        if (!model || bone >= model->mBindMatrices.GetCount())
        {
            return false;
        }
        const f32(&place)[4] = model->mBindMatrices[bone].m[3];
        outPlaces[wheel] = {place[0], 0, place[2]};
    }
    return true;
}

f32 VehicleClient::GetTopSpeed() const
{
    return GetBlueprintFloat(FindObjectBlueprint(*this), VehicleAttribute::kTopSpeed, 15);
}

// State from the host

void VehicleClient::ReadSpawnData(Stream &stream, f32 time)
{
    PhysicalObjectClient::ReadSpawnData(stream, time);
    mIsDestroyed = ReadStreamBool(stream);
    mBrokenParts = ReadStreamU32(stream);
    mOpenDoors = ReadStreamU32(stream);
    if (MakeOwnBody(BodyKind::OwnerMoved))
    {
        GetClientBody()->SetPhysicsComponentShapeFromBox(FindVehicleShape(FindObjectBlueprint(*this)));
        UseMesh(GetClientBody());
        GetClientBody()->SetPhysicsBodyPoseTracking(true);
    }
}

void VehicleClient::ApplyVehicleState(const VehicleStateRecord &state, f32 time)
{
    ApplyBasicClassState(state, time, true);
    mSpeed = state.mSpeed;
    if (GetInterpolator())
    {
        GetInterpolator()->DriveOn(std::fabs(mSpeed), true);
    }
    mDriveState = state.mDriveState;
    mTurn = state.mTurn;
    mBrokenParts = state.mBrokenParts;
    mIsDestroyed = state.mIsDestroyed;
}

void VehicleClient::ApplyWheeledState(const WheeledStateRecord &state, f32 time)
{
    ApplyVehicleState(state, time);
    mSteering = state.mSteering;
}

bool VehicleClient::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::VehiclePartDestroyed:
        if (const auto *destroyed = message.GetPayload<VehiclePartDestroyedPayload>())
        {
            mBrokenParts |= 1u << (Vehicle::kWheels + destroyed->mPart % std::size(VehicleAttribute::kWeakParts));
        }
        [[fallthrough]];
    case MessageId::VehicleDestroyed:
        mIsDestroyed = true;
        ShowWreck(true);
        return true;
    case MessageId::PlayDoorClip:
        if (const auto *payload = message.GetPayload<EntityFlagPayload>(); payload && mRig)
        {
            constexpr f32 kLate = 1.5f; // seconds: the connection was lost meanwhile
            const bool isNews = gFrameTimer.mGameClock - message.mTimeStamp < kLate;
            const u32 door = 2 * payload->mEntity + (payload->mFlag ? 0 : 1);
            mOpenDoors |= door < Vehicle::kSeats ? 1u << door : 0;
            mRig->OpenDoor(door, isNews);
        }
        return true;
    default:
        return PhysicalObjectClient::HandleMessage(message);
    }
}

/// isNews: it has just been destroyed, so the explosion is shown.
void VehicleClient::ShowWreck(bool isNews)
{
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    if (mShowsWreck || !GetModel())
    {
        return;
    }
    mShowsWreck = true;
    delete mRig;
    mRig = nullptr;
    mSounds.Stop();
    const NameHash blast = GetBlueprintInt(blueprint, VehicleAttribute::kBlastEffect, 0);
    if (isNews && blast != 0)
    {
        ShowExplosion(GetPosition() + kWorldUp, kWorldUp, blast);
    }
    NameHash wreck = GetBlueprintInt(blueprint, VehicleAttribute::kWreckModel, 0);
    for (u32 part = 0; part < std::size(VehicleAttribute::kWeakParts); ++part)
    {
        const bool isBlownUp = mBrokenParts >> (Vehicle::kWheels + part) & 1;
        wreck = isBlownUp ? GetBlueprintInt(blueprint, VehicleAttribute::kPartWreckModels[part], wreck) : wreck;
    }
    if (wreck != 0)
    {
        SetModelParts({wreck, 0, 0});
    }
    if (const NameHash fire = GetBlueprintInt(blueprint, VehicleAttribute::kFire, 0))
    {
        AttachEffect(*GetModel(), fire, GetBlueprintInt(blueprint, VehicleAttribute::kFireLocator, 0));
    }
}

// Frame updates

void VehicleClient::UpdateShake()
{
    const bool isFelt = ShakesCamera() && mDriveState == DriveState::Driving && !mIsDestroyed;
    if (!isFelt)
    {
        StopCameraShake(mShake);
    }
    else if (mShake == kNoShake)
    {
        mShake = StartCameraShake(GetBlueprintInt(FindObjectBlueprint(*this), VehicleAttribute::kShake, 0), GetId());
    }
}

void VehicleClient::Update()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (mIsDestroyed)
    {
        ShowWreck(false);
    }
    else if (!mRig && GetModel())
    {
        mRig = MakeRig();
        for (u32 door = 0; mRig && door < Vehicle::kSeats; ++door)
        {
            if (mOpenDoors >> door & 1)
            {
                mRig->OpenDoor(door, false);
            }
        }
    }
    Vector3 wheels[VehicleSprings::kWheels];
    if (!mSprings.HasWheels() && FindWheels(wheels))
    {
        mSprings.SetWheels(wheels);
    }
    mSprings.Update(PhysicalObjectClient::GetPosition(), PhysicalObjectClient::GetOrientation(), GetVelocity(), time);
    if (mRig)
    {
        mRig->Update(time);
        mSounds.Update(*this, time);
    }
    PhysicalObjectClient::Update();
    UpdateShake();
}
}
