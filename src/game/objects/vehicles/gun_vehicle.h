#pragma once

// Vehicles with their own guns: tanks and armoured cars. Players can't use these guns. The vehicle's AI aims and fires
// them (ai/behaviour/nodes/vehicle_guns.cpp); the client half turns them, and fires along the barrel.

#include "game/characters/item_holder.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/objects/vehicles/vehicle_client.h"

namespace Kovra
{
/// Direction and firing pace of its guns, for checkpoints and joining players.
struct GunState
{
    static constexpr u32 kGuns = 2;

    struct Pose
    {
        f32 mYaw = 0, mPitch = 0; // radians: to the right, and up
    } mPoses[kGuns];
    struct Pace
    {
        f32 mWait = 0;      // seconds until the next shot
        u32 mBurstLeft = 0; // shots
    } mPaces[kGuns];        // of the heavy weapon, and of the light one
};

class GunVehicle : public Vehicle
{
public:
    static constexpr u32 kGuns = GunState::kGuns;

    GunVehicle(u16 classId, EntityId id) : Vehicle(classId, id), mItems(id, nullptr) {}

    // Written by its AI.
    Vector3 mAims[kGuns]; // from each gun's pivot to its target; zero: at rest
    f32 mGunTurn = 0;     // what the first gun still has to turn, as a fraction of half a turn
    bool mTurnsLeft = false;

    ItemHolder *GetInventory() const override { return const_cast<ItemHolder *>(&mItems); }
    Item *GetCurrentWeapon() const override { return mItems.GetCurrentCategoryItem(kWeaponGroup); }
    Vector3 GetAimPoint() const override { return mAims[0]; }
    bool IsFlaggedFor(u32) const override { return true; }
    void ReapplyState() override;
    void Update() override;
    void Shutdown() override;
    bool HandleMessage(const EntityMessage &message) override;
    void WriteReplicatedState(Stream &stream) const override;

protected:
    /// Its guns' part of the record.
    void TransferGuns(RecordFields &fields) const;

    VehicleAwareness mAwareness; // as last sent to its client halves

private:
    void LoadWeapon(NameHash attribute, NameHash group);
    void UpdateAwareness();
    GunState GetGunState() const;

    ItemHolder mItems;        // mirrors the client half's weapons
    GunState mGunState;       // for the next client half to be created
    f32 mTimeToAwareness = 0; // seconds until the next update
};

/// The vehicle's awareness of the players, as shown to them. The AI only looks around now and then, so the shown value
/// grows smoothly in between. Losing a player, or being sure of him, shows at once.
class ShownAwareness
{
public:
    void Take(const VehicleAwareness &told);
    void Update(f32 time);
    const VehicleAwareness &Get() const { return mShown; }

private:
    VehicleAwareness mTold, mShown;
    f32 mRates[VehicleAwareness::kPlayers] = {}; // decrease of doubt a second
};

class GunVehicleClient : public VehicleClient
{
public:
    GunVehicleClient(u16 classId, EntityId id) : VehicleClient(classId, id), mItems(id, this) {}
    ~GunVehicleClient() override;

    /// The aim sent by the host.
    const Vector3 &GetAim(u32 gun) const { return mAims[gun]; }
    GunMotion GetGunMotion(u32 gun) const override { return mGunMotions[gun]; }
    const VehicleAwareness *GetAwareness() const override { return &mAwareness.Get(); }
    /// Set by its rig.
    void SetGunMotion(u32 gun, const GunMotion &motion) { mGunMotions[gun] = motion; }
    GunState::Pose &GetGunPose(u32 gun) { return mGunPoses[gun]; }
    GunState GetGunState() const;

    ItemHolder *GetItemHolder() const override { return const_cast<ItemHolder *>(&mItems); }
    Item *GetCurrentWeapon() const override { return mItems.GetCurrentCategoryItem(kWeaponGroup); }
    void ReadSpawnData(Stream &stream, f32 time) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Shutdown() override;

protected:
    void TakeAwareness(const VehicleAwareness &told);

    Vector3 mAims[GunVehicle::kGuns];

private:
    void DrawWeapon(NameHash group);

    ShownAwareness mAwareness;
    ItemHolder mItems;
    GunState::Pose mGunPoses[GunVehicle::kGuns];
    GunMotion mGunMotions[GunVehicle::kGuns];
};
}
