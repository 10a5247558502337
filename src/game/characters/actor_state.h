#pragma once

// What the halves of a character tell each other again and again. Layouts can't change.

#include "core/maths/quaternion.h"
#include "game/characters/character_types.h"
#include "game/objects/object_states.h"

namespace Kovra
{
class ActorClient;
struct EntityMessage;

/// From the machine of its player to the entity half: payload of MessageId::PlayerState.
struct CharacterStateRecord
{
    /// Whether both machines play the same level; it isn't asked each time.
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
    u32 mFlags14 = 0; // three bits
    // A blueprint of the sender's, and what it sums up to there.
    u32 mCheckCategory = 0;
    u32 mCheckEntry = 0;
    u32 mCheckValue = 0;
    u32 mLevelCheck = NotAsked;
};
static_assert(sizeof(CharacterStateRecord) == 88);

/// Plain, or packed in an adversarial game, when it asks about the level, and for who stands on a vehicle: that is
/// elsewhere on the host, and takes him along. Null when there is no message left.
[[nodiscard]] EntityMessage *CreateCharacterStateMessage(const CharacterStateRecord &record,
                                                         EntityId vehicle = kNoEntity);
/// On which vehicle this machine's player stands. kNoEntity: none.
EntityId FindVehicleBelow(const ActorClient &character);
/// False when the payload is damaged. The place of who stands on a vehicle is that on this machine's; outLead leads
/// there from where his own machine has him.
[[nodiscard]] bool ReadCharacterStateMessage(const EntityMessage &message, CharacterStateRecord &outRecord,
                                             Vector3 *outLead = nullptr);
/// Whether the sender has the same data as this machine, as far as the record tells.
bool HasSameData(const CharacterStateRecord &record);

/// What the last hit looked like.
struct HitInfo
{
    f32 mDistance = -1e30f;
    i32 mId = -1;
    Vector3 mPosition;
    Quaternion mRotation;
    u32 mFlags = 0;
};

/// From the entity half to all client halves: payload of MessageId::ClassState.
struct ActorState : BasicObjectStatePayload
{
    NameHash mStatusEffect = 0;
    HitInfo mHit;
    f32 mAim[3] = {};  // heading and pitch in parts of their range, and one unused
    f32 mMove[3] = {}; // the same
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

/// Of one of up to four players. Only the lowest bit of the value counts.
void SetPlayerFlag(ActorState &state, u32 value, EntityId player);
/// kNoEntity: all are at 1.
void SetPlayerScale(ActorState &state, f32 percent, EntityId player);

// Directions as they travel.
void PackAngles(const Vector3 &direction, f32 (&outAngles)[3]);
Vector3 UnpackAngles(const f32 (&angles)[3]);
}
