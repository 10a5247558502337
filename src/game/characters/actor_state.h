#pragma once

// State messages between the halves of a character. Layouts can't change.

#include "core/maths/quaternion.h"
#include "game/characters/character_types.h"
#include "game/objects/object_states.h"

namespace Kovra
{
class ActorClient;
class PhysicalObjectClient;
struct EntityMessage;

/// Payload of MessageId::PlayerState, from the player's machine to the entity half.
struct CharacterStateRecord
{
    /// Whether both machines play the same level. Not every message asks.
    enum LevelCheck : u32
    {
        NotAsked,
        SameLevel,
        OtherLevel,
    };

    Vector3 mLookDirection;
    Vector3 mVelocity;
    Vector3 mPosition;
    Quaternion mOrientation;
    u32 mSpeedClass = 0;
    u32 mStance = 0;
    u8 mAimsThroughSight = 0;
    u8 mIsPlayerControlled = 0;
    u8 mIsCrouched = 0;
    u8 mIsProne = 0;
    u8 mIsDowned = 0;
    u8 mUsesBinoculars = 0;
    u8 mIsTaken = 0;
    u8 mFlag12 = 0;
    u32 mPlacings = 0; // three bits, see Actor
    // Matches only: a blueprint of the sender's data, and its checksum there.
    u32 mCheckCategory = 0;
    u32 mCheckEntry = 0;
    u32 mCheckValue = 0;
    u32 mLevelCheck = NotAsked;
};
static_assert(sizeof(CharacterStateRecord) == 88);

/// Packs the record in an adversarial game, and for a player on a vehicle: the vehicle may be elsewhere on the host, so
/// his position is sent relative to it. Returns null if out of messages.
[[nodiscard]] EntityMessage *CreateCharacterStateMessage(const CharacterStateRecord &record,
                                                         const PhysicalObjectClient *vehicle = nullptr);
/// Returns the vehicle on which a character stands, or null.
const PhysicalObjectClient *FindVehicleBelow(const ActorClient &character);
/// Returns false if the payload is damaged. For a player on a vehicle, the position is the one on this machine's
/// vehicle; outLead is the vector there from his position on his own machine.
[[nodiscard]] bool ReadCharacterStateMessage(const EntityMessage &message, CharacterStateRecord &outRecord,
                                             Vector3 *outLead = nullptr);
/// Returns true if the sender has the same data as this machine, as far as the record tells.
bool HasSameData(const CharacterStateRecord &record);

/// How the last hit looked.
struct HitInfo
{
    f32 mDistance = -1e30f;
    i32 mId = -1;
    Vector3 mPosition;
    Quaternion mRotation;
    u32 mFlags = 0;
};

/// Payload of MessageId::ClassState, from the entity half to all client halves.
struct ActorState : BasicObjectStatePayload
{
    NameHash mStatusEffect = 0;
    HitInfo mHit;
    f32 mAim[3] = {};  // heading and pitch in parts of their range, and one unused
    f32 mMove[3] = {}; // like mAim
    u32 mSpeedClass = 0;
    u32 mStance = 0;
    u32 mSecondFlags = 0;
    u32 mFirstFlags = 0; // 15 bits
    u32 mRiding = 0;     // RidingBits
    u32 mPosture = 0;
    f32 mMaximumHealth = 0;
    EntityId mReviver = kNoEntity;
    u32 mAlertness = 0;               // 0 to 3
    f32 mAwareness[4] = {1, 1, 1, 1}; // of the players, by GetFriendPlace
    f32 mDownTimeLeft = 0;            // seconds
    i32 mAttachedValue = -1;
    EntityId mTurret = kNoEntity;
    f32 mReviveTimeLeft = 0;
    f32 mReviveDuration = 0;
    EntityId mCarrier = kNoEntity;
};
static_assert(sizeof(HitInfo) == 40 && sizeof(ActorState) == 196);

/// Sets whether the character is aware of one of up to four players. Only the lowest bit of the value counts.
void SetPlayerFlag(ActorState &state, u32 value, EntityId player);
/// Sets mAwareness for one player. kNoEntity sets all to 1.
void SetPlayerScale(ActorState &state, f32 percent, EntityId player);

// Convert directions to and from the angles in messages.
void PackAngles(const Vector3 &direction, f32 (&outAngles)[3]);
Vector3 UnpackAngles(const f32 (&angles)[3]);
}
