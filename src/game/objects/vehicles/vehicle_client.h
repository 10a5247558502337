#pragma once

// A vehicle as it is seen, heard and felt, on every machine. It follows the body on springs (vehicle_springs.h); what
// moves on its model is its rig's (vehicle_rig.h). Once destroyed it shows its wreck, for good.
//
// A new kind derives from it, says which rig it has, and takes its own record of MessageId::ClassState, which it hands
// on to ApplyVehicleState or ApplyWheeledState. Where only wheels and doors move, wheeled_client.h does all that.

#include "game/cameras/shakes/camera_shakes.h"
#include "game/objects/physical_object_client.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/objects/vehicles/vehicle_sounds.h"
#include "game/objects/vehicles/vehicle_springs.h"

namespace Kovra
{
class VehicleRig;

class VehicleClient : public PhysicalObjectClient
{
public:
    VehicleClient(u16 classId, EntityId id);
    ~VehicleClient() override;

    // As the host has told it.
    f32 GetSpeed() const { return mSpeed; }
    DriveState GetDriveState() const { return mDriveState; }
    f32 GetTurn() const { return mTurn; }
    f32 GetSteering() const { return mSteering; }
    bool IsDestroyed() const { return mIsDestroyed; }
    bool IsWheelBroken(u32 wheel) const { return (mBrokenParts >> wheel & 1) != 0; }
    const VehicleSprings &GetSprings() const { return mSprings; }
    /// Where somebody is seen whose body stands on its body: he goes with its springs, too.
    Vector3 CarryOnSprings(const Vector3 &place) const;

    /// Finds where the wheels touch level ground, from the vehicle's origin. Returns false if the data don't say.
    bool FindWheels(Vector3 (&outPlaces)[VehicleSprings::kWheels]) const;

    /// From the data: metres a second.
    f32 GetTopSpeed() const;
    /// Radians a second. 0: it has no turret, or that stands still.
    virtual f32 GetGunTurnSpeed() const { return 0; }
    /// Null: it has no guns, and nobody minds.
    virtual const VehicleAwareness *GetAwareness() const { return nullptr; }
    /// Of a tank.
    virtual bool IsHatchOpen() const { return false; }
    /// Whoever stands near feels its engine.
    virtual bool ShakesCamera() const { return false; }

    using PhysicalObjectClient::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    bool IsDrivenObject() const override { return true; }
    bool IsHostile() const override { return true; }
    void ReadSpawnData(Stream &stream, f32 time) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Shutdown() override;

protected:
    /// Called when there is a model. Null without memory.
    virtual VehicleRig *MakeRig() = 0;

    void ApplyVehicleState(const VehicleStateRecord &state, f32 time);
    void ApplyWheeledState(const WheeledStateRecord &state, f32 time);

private:
    void ShowWreck(bool isNews);
    void UpdateShake();

    VehicleRig *mRig = nullptr;
    VehicleSprings mSprings;
    VehicleSounds mSounds;
    f32 mSpeed = 0; // metres a second
    DriveState mDriveState = DriveState::Stopped;
    f32 mTurn = 0;
    f32 mSteering = 0; // radians
    u32 mBrokenParts = 0;
    u32 mOpenDoors = 0; // when it was first seen: a bit each
    bool mIsDestroyed = false;
    bool mShowsWreck = false;
    ShakeId mShake = kNoShake;
};
}
