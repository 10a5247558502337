#pragma once

// Damage. To hurt something, fill in a DamageEvent and send it:
//
//     DamageEvent event = MakeDamageEvent(HashName("Fall"), character, 1000);
//     SendDamageEvent(event);
//
// It reaches the entity on the host, which decides, and tells the client halves with a DamageRecord. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
class BitReader;
class BitWriter;
class EntityObject;
class GamePhysicalObject;
struct EntityMessage;

inline constexpr NameHash kDamageTypeCategory = 0x9643CB29;

// Damage types that have rules of their own.
inline constexpr NameHash kBlastDamage = 0x41B0F569;
inline constexpr NameHash kMeleeDamage = 0xD2C22890;     // of a kill from behind: counted, and worth more
inline constexpr NameHash kResurrectDamage = 0x93DF92A1; // "Resurrect"
inline constexpr NameHash kUnbandedDamage = 0x5625AD09;  // hurts CharacterType::Big without a limit
inline constexpr NameHash kFinalDamage = 0x14D52D9B;     // doesn't revive CharacterType::Special

/// Payload of MessageId::Damage: the layout can't change.
struct DamageEvent
{
    u32 mTag = 0;
    NameHash mType = 0;   // blueprint of kDamageTypeCategory
    NameHash mWeapon = 0; // or item
    EntityId mInstigator = kNoEntity;
    EntityId mSecondId = kNoEntity; // when set, it gets the credit instead
    i32 mShot = 0;                  // serial of a player's shot, 16 bits
    f32 mAmount = 0;                // before the target's own factor
    u32 mMuzzle = 0;                // locator
    EntityId mTarget = kNoEntity;
    Vector3 mPosition;
    Vector3 mDirection; // of flight
    Vector3 mNormal;    // of the surface, or against the direction
    f32 mImpulse = 0;
    NameHash mSurfaceEffect = 0; // shown on the client halves
    NameHash mAmmoEffect = 0;
    i32 mBone = -1; // hit zone, 0 to 77
    i32 mSecondBone = -1;
    i32 mPart = -1;  // of objects that lose parts
    u8 mIsQuiet = 0; // noticed without speech
    u8 mUnused = 0;
    u8 mIsSpecialTarget = 0;
    u8 mIsScoped = 0;
    u8 mHitsHead = 0;  // takes the target's second damage table
    u8 mHitsHeart = 0; // finishes a last stand
    u8 mHitsBelly = 0; // may put the target down
    u8 mAlsoUnused = 0;
    f32 mDistance = -1; // of the shot, metres; below 0: not known
};
static_assert(sizeof(DamageEvent) == 108);

/// The result of a hit, for the client halves. Payload of MessageId::DamageTaken: the layout can't change.
struct DamageRecord
{
    u32 mTag = 0;
    NameHash mType = 0;
    NameHash mWeapon = 0;
    EntityId mInstigator = kNoEntity; // gets the credit
    EntityId mSecondId = kNoEntity;
    i32 mShot = 0;
    f32 mAmount = 0; // that was applied
    Vector3 mPosition;
    Vector3 mDirection;
    Vector3 mNormal;
    NameHash mSurfaceEffect = 0;
    EntityId mTarget = kNoEntity;
    f32 mImpulse = 0;
    f32 mSpare = 0;
    NameHash mAmmoEffect = 0;
    u32 mAlsoSpare = 0;
    i32 mBone = -1;
    i32 mSecondBone = -1;
    u32 mZeroes[2] = {};
    i32 mPart = -1;
    u8 mIsSpecialTarget = 0;
    u8 mHitsHead = 0;
    u8 mHitsHeart = 0;
    u8 mHitsBelly = 0;
    f32 mDistance = -1;
    u32 mWasDown = 0; // before the hit
};
static_assert(sizeof(DamageRecord) == 120);

/// Creates an event with these values, and neutral ones for the rest.
DamageEvent MakeDamageEvent(NameHash type, EntityId target, f32 amount, EntityId instigator = kNoEntity);

/// Creates the record of a hit before its effect has been decided.
DamageRecord MakeDamageRecord(const DamageEvent &event);

/// Posts the event to its target, packed in a multiplayer game. If out of messages, up to 10 events wait. On return the
/// target may be gone, and so may the sender.
void SendDamageEvent(const DamageEvent &event);
/// Creates the message that SendDamageEvent posts, for callers that send it later. Returns null if out of messages.
[[nodiscard]] EntityMessage *CreateDamageEventMessage(const DamageEvent &event);
/// Each frame: sends events that had to wait.
void SendWaitingDamageEvents();
/// Call it at the end of a level.
void DropWaitingDamageEvents();

/// Reads the event of MessageId::Damage or PackedDamage. Returns false if the payload is damaged.
[[nodiscard]] bool ReadDamageEvent(const EntityMessage &message, DamageEvent &outEvent);
/// Reads the record of MessageId::DamageTaken or PackedDamageTaken. Returns false if the payload is damaged.
[[nodiscard]] bool ReadDamageRecord(const EntityMessage &message, DamageRecord &outRecord);
/// Creates MessageId::PackedDamageTaken in a multiplayer game, else DamageTaken. Returns null if out of messages.
[[nodiscard]] EntityMessage *CreateDamageRecordMessage(const DamageRecord &record);

/// Host: finds the target, applies its factor for the damage type and lets it take the damage.
void ApplyDamageEvent(const DamageEvent &event);
/// Host, multiplayer games: returns false for an event that the target already had, and for one of a player who doesn't
/// take part. time: that of the message.
[[nodiscard]] bool FilterDuplicateDamageEvent(const DamageEvent &event, f32 time);

/// Returns the factor of the target's damage table for a type, or 1 if it names no table.
f32 GetDamageTypeMultiplier(const EntityObject &target, NameHash type, bool hitsHead);
/// Returns the table's factor for a type, or for the nearest type that it is derived from. 0 if it has none.
f32 LookupDamageTableMultiplier(NameHash table, NameHash type);
}
