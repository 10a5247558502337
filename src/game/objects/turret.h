#pragma once

// A mounted gun. The gunner stands behind it and fires it, and the gun follows his aim within its limits. Its position
// is where he stands, its direction where it points at rest.
//
// The entity half takes the weapon and the limits from its blueprint. The client half shows and fires the gun. The
// gunner's moves tell the client half who mans it (SetTurretOperator), and the entity half reads it from there.

#include "animation/turret_aim.h"
#include "game/characters/item_holder.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/physical_object_client.h"

namespace Kovra
{
inline constexpr u32 kTurretCategory = 0xCC9870F0;

namespace TurretAttribute
{
inline constexpr NameHash kWeapon = 0xD0CDC21C;
inline constexpr NameHash kYawLimit = 0x6AAD2D56, kPitchLimit = 0xB52EAD28; // degrees to each side: 90, 30
inline constexpr NameHash kMannedClip = 0xADCE645C, kUnmannedClip = 0x0C548867;
inline constexpr NameHash kMountClip = 0x538A3D4F, kDismountClip = 0xBC4C4B55; // played by the gunner
inline constexpr NameHash kYawClip = HashName("YawClip"), kPitchClip = HashName("PitchClip");
inline constexpr NameHash kReach = HashName("Reach");       // metres from the gunner to the gun's axis
inline constexpr NameHash kTurnRate = HashName("TurnRate"); // degrees a second: 180
// An entity that carries the turret, and the locator on it.
inline constexpr NameHash kCarrier = HashName("Carrier"), kCarrierPlace = HashName("CarrierPlace");
}

class Turret : public GamePhysicalObject
{
public:
    static constexpr u16 kClass = 0x8018;

    explicit Turret(EntityId id);

    EntityId GetOperator() const { return mOperator; }
    /// Returns the current gunner, or the last one.
    EntityId GetLastOperator() const { return mLastOperator; }
    /// Game time until which others should leave it free.
    f32 GetReleaseTime() const { return mReleaseTime; }

    ItemHolder *GetInventory() const override { return const_cast<ItemHolder *>(&mItems); }
    Item *GetCurrentWeapon() const override { return mItems.GetCurrentCategoryItem(kWeaponGroup); }
    const EntityCollisionShape *FindCollisionShape() const override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void ReapplyState() override;
    void Update() override;
    void Shutdown() override;
    bool HandleMessage(const EntityMessage &message) override;
    void WriteReplicatedState(Stream &stream) const override;
    void TransferFields(RecordFields &fields) const override;

private:
    void StandOnCarrier();

    ItemHolder mItems; // mirrors the client half's weapon
    NameHash mWeapon = 0;
    EntityId mCarrier = kNoEntity;
    NameHash mCarrierPlace = 0;
    f32 mYawLimit = kPi / 2, mPitchLimit = kPi / 2; // radians to each side
    EntityId mOperator = kNoEntity, mLastOperator = kNoEntity;
    f32 mReleaseDelay = 0, mReleaseTime = 0; // seconds
};

class TurretClient : public PhysicalObjectClient
{
public:
    explicit TurretClient(EntityId id);
    ~TurretClient() override;

    EntityId GetOperator() const { return mOperator; }
    /// kNoEntity: nobody mans it.
    void SetTurretOperator(EntityId character);
    /// Its orientation at rest.
    const Matrix3 &GetHomeRotation() const { return mHomeRotation; }
    f32 GetYawLimit() const { return mYawLimit; }
    NameHash GetMountClip() const { return mMountClip; }
    NameHash GetDismountClip() const { return mDismountClip; }
    /// Returns where the gunner's body stands for this aim.
    Vector3 GetGunnerPlace(const Vector3 &aim) const;
    /// Returns the nearest direction that the gun can point in.
    Vector3 LimitAim(const Vector3 &aim) const;
    /// Returns true if the gun's limits allow it and no wall blocks the gunner as he moves round with the gun.
    bool CanPointAt(const Vector3 &place) const;
    /// Returns the aim after turning towards the wanted direction for `time` seconds.
    Vector3 TurnAim(const Vector3 &now, const Vector3 &wanted, f32 time) const;

    ItemHolder *GetItemHolder() const override { return const_cast<ItemHolder *>(&mItems); }
    Item *GetCurrentWeapon() const override { return mItems.GetCurrentCategoryItem(kWeaponGroup); }
    void ReadSpawnData(Stream &stream, f32 time) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void AdvancePose() override;
    void OnModelChanged() override;
    void Shutdown() override;

private:
    /// Returns null if there is none, or if he has left without notice.
    ActorClient *FindOperator() const;
    void FollowParent();

    ItemHolder mItems;
    TurretAim *mAim = nullptr;
    Matrix3 mHomeRotation;
    f32 mYawLimit = kPi / 2, mPitchLimit = kPi / 2; // radians to each side
    f32 mReach = 0.7f;
    f32 mTurnRate = kPi; // radians a second
    EntityId mOperator = kNoEntity;
    NameHash mYawClip = 0, mPitchClip = 0;
    NameHash mMannedClip = 0, mUnmannedClip = 0;
    NameHash mMountClip = 0, mDismountClip = 0;
};

const ClassInstanceTable<TurretClient> &GetTurretClients();
/// Returns null if there is none.
TurretClient *FindTurretClient(EntityId id);
}
