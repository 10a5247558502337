#pragma once

#include "core/text/name_hash.h"
#include "game/characters/character_types.h"
#include "game/objects/vehicles/gun_vehicle.h"

namespace Kovra
{
struct TankStateRecord : VehicleStateRecord
{
    f32 mGunTurn = 0; // of half a turn
    u32 mTurnsLeft = 0;
    Vector3 mAims[GunVehicle::kGuns];
    u32 mIsDriverDead = 0;
    VehicleAwareness mAwareness;
    i32 mUnusedKind = 0;
};
static_assert(sizeof(TankStateRecord) == 132);

namespace TankAttribute
{
/// Float: seconds until its own shells go off when it can't drive any more. 0: never
inline constexpr NameHash kBurnsOutAfter = HashName("BurnsOutAfter");
}

/// A tank with a cannon in its turret and a machine gun in its front. Its commander looks out of the hatch as long as
/// nobody shoots at it, and can be shot there. The driver dies by a hit on his own hatch; then it stands. It also does
/// when a mine or a charge beside it tears one of its tracks. Bullets hurt it only where its fuel is.
class Tank final : public GunVehicle
{
public:
    static constexpr u16 kClass = 0x8017;
    static constexpr u32 kCommandersSeat = 1; // the driver has the first one, and is never seen

    explicit Tank(EntityId id) : GunVehicle(kClass, id) {}

    /// He gets in as soon as he is there. From the level.
    void SetCommander(EntityId character) { mCommander = character; }
    bool IsHatchOpen() const { return mIsHatchOpen; }

    u32 GetRidingBit(u32) const override { return RidesAsTankCommander; }
    /// 0 with a torn track or without its driver: it can't turn either.
    f32 GetSpeedOnRims() const override { return IsWheelBroken(0) || IsWheelBroken(1) || mIsDriverDead ? 0 : 1; }
    bool IsInside(u32) const override { return false; }
    NameHash GetSeatMove() const override;
    void ForgetPassenger(EntityId character) override;
    void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal) override;
    void Update() override;
    bool HandleMessage(const EntityMessage &message) override;
    void SendState() override;
    void WriteReplicatedState(Stream &stream) const override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

private:
    void TearTrack(const DamageEvent &event);
    void UpdateCommander();
    void BurnOut();

    EntityId mCommander = kNoEntity;
    bool mHasBoarded = false;
    bool mIsDriverDead = false;
    EntityId mStoppedBy = kNoEntity;       // who gets the credit for its end
    EntityId mStoppedByPlayer = kNoEntity; // whose character that was: he may come back first
    f32 mStuckTime = 0;                    // seconds that it can't drive any more
    bool mIsHatchOpen = false;             // as its client halves have been told
    bool mStaysShut = false;               // level logic wants it so
    f32 mShutTime = 0;                     // seconds until he looks out again
};

/// For gCharacterHooks. False: the vehicle has none.
bool FindTankHatch(EntityId vehicle, bool &outIsOpen);
}
