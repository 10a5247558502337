#pragma once

// A vehicle as players see, hear and feel it, on every machine. It rides on springs above the body (vehicle_springs.h);
// its moving parts belong to its rig (vehicle_rig.h). When destroyed it shows its wreck for good.
//
// A new kind derives from it, creates its rig, and passes its own record of MessageId::ClassState on to
// ApplyVehicleState or ApplyWheeledState. If only wheels and doors move, use wheeled_client.h.

#include "game/cameras/shakes/camera_shakes.h"
#include "game/objects/physical_object_client.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/objects/vehicles/vehicle_sounds.h"
#include "game/objects/vehicles/vehicle_springs.h"

namespace Kovra
{
class VehicleRig;

/// How fast a gun moves, in radians a second.
struct GunMotion
{
    f32 mTurn = 0; // sideways
    f32 mRise = 0; // up or down
};

class VehicleClient : public PhysicalObjectClient
{
public:
    VehicleClient(u16 classId, EntityId id);
    ~VehicleClient() override;

    // Values sent by the host.
    f32 GetSpeed() const { return mSpeed; }
    DriveState GetDriveState() const { return mDriveState; }
    f32 GetTurn() const { return mTurn; }
    f32 GetSteering() const { return mSteering; }
    bool IsDestroyed() const { return mIsDestroyed; }
    bool IsWheelBroken(u32 wheel) const { return (mBrokenParts >> wheel & 1) != 0; }
    const VehicleSprings &GetSprings() const { return mSprings; }
    /// Converts the place of something that stands on its body to where it is visible: on the springs.
    Vector3 CarryOnSprings(const Vector3 &place) const;

    /// Finds where the wheels touch level ground, from the vehicle's origin. Returns false if the data don't say.
    bool FindWheels(Vector3 (&outPlaces)[VehicleSprings::kWheels]) const;

    /// From its data, in metres a second.
    f32 GetTopSpeed() const;
    /// gun: 0 for the turret's, 1 for the second one.
    virtual GunMotion GetGunMotion(u32 /*gun*/) const { return {}; }
    /// Null for vehicles without guns.
    virtual const VehicleAwareness *GetAwareness() const { return nullptr; }
    /// Only for tanks.
    virtual bool IsHatchOpen() const { return false; }
    /// Returns true if its engine shakes the camera of players nearby.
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
    /// Creates the rig for its model. Returns null if out of memory.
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
    u32 mOpenDoors = 0; // one bit each; not cleared when they fall shut
    bool mIsDestroyed = false;
    bool mShowsWreck = false;
    ShakeId mShake = kNoShake;
};
}
