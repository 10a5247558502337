#pragma once

// Charges laid by characters or placed in a level. They wait for an enemy, or for a shot.
//
//     Trap       explodes when an enemy enters its box. Those of TrapKind::Satchel only explode when
//                they are destroyed.
//     Tripmine   the same with a wire to a peg instead of a box.

#include "game/objects/explosive.h"
#include "game/objects/model_row.h"
#include "game/objects/physical_object_client.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
class Actor;
struct EntityMessage;

/// Attributes of kItemCategory, in addition to those of thrown items (game/weapons/item_definition.h).
namespace TrapAttribute
{
// Integer
inline constexpr NameHash kKind = 0x8060C0E6; // TrapKind

// Floats
inline constexpr NameHash kHealth = 0xB735025C;
inline constexpr NameHash kArmingDelay = 0x5CE659D4; // seconds
inline constexpr NameHash kBox[6] = {0x47E96FB3, 0x47E96EC5, 0x47E9E412, 0x47E9E324, 0x47EA5871, 0x47EA5783};

// Boolean
inline constexpr NameHash kHasBox = 0x46464AF8;

// Hashes
inline constexpr NameHash kEffect = 0x4728CC13; // of the explosion
inline constexpr NameHash kArmedEffect = 0xCD20CBFC;
inline constexpr NameHash kCameraShake = 0xA8BABAC5;
inline constexpr NameHash kGroundDecal = 0x48FA4770;
inline constexpr NameHash kPegModel = 0x7C0B8283, kWireModel = 0xC467CB82; // of trip-mines
// Models for the owner and his team. Default: the same as for everyone.
inline constexpr NameHash kFriendlyModel = 0x78D5C653;
inline constexpr NameHash kFriendlyPegModel = 0x3984B76D, kFriendlyWireModel = 0x35DF5158;
}

enum class TrapKind : u32
{
    Mine = 0,
    Tripmine = 1,
    Satchel = 2,
};

/// Payload of MessageId::PlaceItem. Only 32 bytes long without a wire.
struct PlacementRecord
{
    Vector3 mPosition;
    Quaternion mRotation;
    NameHash mItem = 0;
    Vector3 mWireEnd;
    Quaternion mPegRotation;
};
static_assert(sizeof(PlacementRecord) == 60);
inline constexpr u32 kPlacementSizeWithoutWire = 32;

/// Without a wire, its end is set to the position. Returns false if the payload is damaged.
[[nodiscard]] bool ReadPlacementRecord(const EntityMessage &message, PlacementRecord &outRecord);

class Trap : public ExplosiveObject
{
public:
    static constexpr u16 kClass = 0x800D;

    explicit Trap(EntityId id) : Trap(kClass, id) {}
    ~Trap() override;

    /// Sets the owner: neither he nor his team triggers the trap.
    void SetPlacer(const Actor &placer);
    virtual void InitFromPlacement(const PlacementRecord &record);
    virtual OrientedBox GetTriggerVolume() const;
    bool IsArmed() const;
    EntityId GetPlacerPlayer() const { return mOwnerPlayer; }

    void Update() override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void TransferFields(RecordFields &fields) const override;
    void WriteReplicatedState(Stream &stream) const override;

protected:
    Trap(u16 classId, EntityId id);

private:
    Charge GetCharge() const override;
    void EndExploded() override;
    bool IsEnemy(const Actor &character) const;

    NameHash mEffect = 0; // of the explosion
    NameHash mDamageType = 0;
    Bounds mBox = {{0, 0}, {0, 0}, {0, 0}}; // relative to the trap
    bool mHasBox = false;
    f32 mInnerRadius = 0, mOuterRadius = 0; // metres
    f32 mDamage = 0, mImpulse = 0;
    f32 mPlacementTime = 0; // scaled time
    f32 mArmingDelay = 0;   // seconds
    u32 mKind = 3;          // TrapKind
    bool mFlag = true;      // stored only
};

class Tripmine : public Trap
{
public:
    static constexpr u16 kClass = 0x8015;

    explicit Tripmine(EntityId id) : Trap(kClass, id) {}

    void InitFromPlacement(const PlacementRecord &record) override;
    /// The space along the wire.
    OrientedBox GetTriggerVolume() const override;
    void TransferFields(RecordFields &fields) const override;
    void WriteReplicatedState(Stream &stream) const override;

private:
    Vector3 mWireEnd;
    Quaternion mPegRotation;
};

class TrapClient : public PhysicalObjectClient
{
public:
    explicit TrapClient(EntityId id) : TrapClient(Trap::kClass, id) {}
    ~TrapClient() override;

    void ReadSpawnData(Stream &stream, f32 time) override;
    bool HandleMessage(const EntityMessage &message) override;

protected:
    TrapClient(u16 classId, EntityId id);
    /// Returns true if the trap is harmless to this machine's player.
    bool IsFriendly();
    /// Leaves a mark on the ground below. Trip-mines have theirs at the peg.
    void PlaceGroundDecal(const Vector3 &position, const Vector3 &down) const;

private:
    EntityId mPlacer = kNoEntity;
    EntityId mPlacerPlayer = kNoEntity; // the placer may die and respawn as another character
    u32 mArmedEffect = 0;               // an EffectHandle
};

class TripmineClient : public TrapClient
{
public:
    explicit TripmineClient(EntityId id) : TrapClient(Tripmine::kClass, id) {}

    void ReadSpawnData(Stream &stream, f32 time) override;
    void UpdatePose() override;
    void GetBounds(Bounds &outBounds) const override;

private:
    Vector3 mWireEnd;
    Quaternion mPegRotation;
    ModelRow mWire, mPeg;
};

/// Draws a wire between two places, in pieces 0.25 metres long.
void DrawWire(ModelRow &pieces, NameHash model, const Vector3 &from, const Vector3 &to);

/// Host, for MessageId::PlaceItem. Returns null if the character has no such item.
Trap *PlaceExplosive(const PlacementRecord &record, Actor &placer);
/// Host: removes all traps that the player has laid, without exploding them.
void RemoveTrapsOf(EntityId player);
}
