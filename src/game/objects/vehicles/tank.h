#pragma once

#include "core/text/name_hash.h"
#include "game/characters/character_types.h"
#include "game/objects/vehicles/gun_vehicle.h"

namespace Kovra
{
struct TankStateRecord : VehicleStateRecord
{
    f32 mGunTurn = 0; // fraction of half a turn
    u32 mTurnsLeft = 0;
    Vector3 mAims[GunVehicle::kGuns];
    u32 mIsDriverDead = 0;
    VehicleAwareness mAwareness;
    i32 mUnusedKind = 0;
};
static_assert(sizeof(TankStateRecord) == 132);

namespace TankAttribute
{
/// Float: seconds until an immobile tank's own shells explode. 0: never
inline constexpr NameHash kBurnsOutAfter = HashName("BurnsOutAfter");
}

/// A tank with a cannon in its turret and a machine gun in its front. Its commander looks out of the hatch until the
/// tank is shot at, and can be shot there. A hit on the driver's hatch kills the driver and stops the tank. So does a
/// mine or charge that tears one of its tracks. Bullets only damage it at its fuel tanks.
class Tank final : public GunVehicle
{
public:
    static constexpr u16 kClass = 0x8017;
    static constexpr u32 kCommandersSeat = 1; // seat 0 is the driver's, who is never visible

    explicit Tank(EntityId id) : GunVehicle(kClass, id) {}

    /// Sets the commander from the level. He gets in as soon as he exists.
    void SetCommander(EntityId character) { mCommander = character; }
    bool IsHatchOpen() const { return mIsHatchOpen; }

    u32 GetRidingBit(u32) const override { return RidesAsTankCommander; }
    /// Returns 0 with a torn track or a dead driver: then the tank can't turn either.
    f32 GetSpeedOnRims() const override { return IsWheelBroken(0) || IsWheelBroken(1) || mIsDriverDead ? 0 : 1; }
    bool IsInside(u32) const override { return false; }
    NameHash GetSeatMove() const override;
    void ForgetPassenger(EntityId character) override;
    void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal) override;
    void Update() override;
    bool HandleMessage(const EntityMessage &message) override;
    void SendState() override;
    void WriteReplicatedState(Stream &stream) const override;
    void TransferFields(RecordFields &fields) const override;

private:
    void TearTrack(const DamageEvent &event);
    void UpdateCommander();
    void BurnOut();

    EntityId mCommander = kNoEntity;
    bool mHasBoarded = false;
    bool mIsDriverDead = false;
    EntityId mStoppedBy = kNoEntity;       // gets the credit for destroying it
    EntityId mStoppedByPlayer = kNoEntity; // his player: he may respawn before the tank explodes
    f32 mStuckTime = 0;                    // seconds since it became immobile
    bool mIsHatchOpen = false;             // as last sent to its client halves
    bool mStaysShut = false;               // set by level logic
    f32 mShutTime = 0;                     // seconds until the commander looks out again
};

/// For gCharacterHooks. Returns false if the vehicle has no hatch.
bool FindTankHatch(EntityId vehicle, bool &outIsOpen);
}
