#pragma once

#include "game/characters/character_types.h"
#include "game/characters/damage_event.h"
#include "game/characters/item_holder.h"
#include "game/objects/game_physical_object.h"

namespace Kovra
{
class ActorClient;
class CharacterAiController;
class Weapon;
struct ActorState;
struct CharacterStateRecord;

/// What is so about a character, by name. Their places in messages stand in actor_state.cpp alone.
struct ActorFlags
{
    bool mIsPlayerSide = false;
    bool mAimsThroughSight = false;
    bool mIsPlayerDriven = false; // by the machine that sends its state
    bool mUsesBinoculars = false;
    bool mIsTaken = false; // carried, or held in an action of two
    bool mHoldsDownedPose = false;
    bool mIsHostSteered = false; // its player's machine isn't listened to
    bool mHasReceivedState = false;
    bool mHasPartnerPointA = false, mHasPartnerPointB = false;
    bool mIsSpawnerReady = false, mIsSpawnerFull = false;
    bool mIsInMarkup = false, mHasLowVisibility = false; // of the volume that it is in
    bool mIsDownAndOut = false;                          // was hit while down
    bool mHasSecondAppearance = false;
    bool mCarriesFlag = false;
};

/// How a character goes down, is revived or dies.
struct DownedState
{
    f32 mProtectionTime = 0;  // seconds in which a player can't be hurt
    f32 mAiDownTime = 15;     // seconds
    f32 mDownTimer = 20;      // runs while the character is down
    f32 mPlayerDownTime = 20; // seconds
    bool mIsFirst = false;    // its last stand
    bool mIsSecond = false;   // lies, and can get up again
    bool mIsThird = false;
    u8 mCount = 0; // how often it has got up again
    u8 mExtra = 0;
    bool mWasByHit = false;
    bool mWasByRevive = false;
    f32 mHealth = 100; // that remains meanwhile
    EntityId mMarkupVolume = kNoEntity;
    bool mIsFinishable = true;
    bool mIsLastStandFinishable = true;
    bool mWasRevivedByHit = false;
    bool mIsAiInvulnerable = false;
    bool mIsInvulnerable = false;
    Vector3 mHeldPosition;
    Matrix3 mHeldOrientation;
};

/// Somebody helps a character up.
struct ReviveState
{
    EntityId mReviver = kNoEntity;
    f32 mRate = 0;     // how fast the time runs
    f32 mTimeLeft = 0; // seconds
    f32 mDuration = 0;
};

/// The half of a character that decides: where it is, what hurts it, what it carries. Only on the host.
class Actor : public GamePhysicalObject
{
public:
    explicit Actor(EntityId id);
    ~Actor() override;

    CharacterType GetCharacterType() const { return mType; }
    Posture GetPosture() const { return mPosture; }
    /// The client half of this machine follows at once.
    void SetActorConditionState(Posture posture);
    bool IsDown() const { return mPosture == Posture::Down; }
    /// In a state in which a hit can finish it.
    bool IsDowned() const { return mDowned.mIsFirst || (mDowned.mIsSecond && !mDowned.mIsThird); }
    /// Null when it isn't there.
    ActorClient *FindClient() const;
    /// kNoTeam for none.
    i32 GetActorTeam() const;

    // Being hurt. TakeDamage of physical objects asks these.
    bool IsInvulnerable() const;
    bool IsFinishable() const { return mDowned.mIsFinishable && !IsInvulnerable(); }
    bool IsLastStandFinishable() const { return mDowned.mIsLastStandFinishable && !IsInvulnerable(); }
    bool CanBeDowned() const;
    f32 GetDownTime() const;
    void StartDownTimer() { mDowned.mDownTimer = GetDownTime(); }
    void SetDownedCollision();
    void StartDownedProtection();
    void EnterSecondDownedState();
    void ClearDownedState();
    void SetDownedPose(bool isHeld);
    void MarkRevivedByHit();
    void SetAiInvulnerable(bool isInvulnerable) { mDowned.mIsAiInvulnerable = isInvulnerable; }
    void SetActorOptionByte(bool isInvulnerable) { mDowned.mIsInvulnerable = isInvulnerable; }
    void UpdateMarkupVolumeFlags();
    void SendDeathNotice();
    /// True: the death speech is played.
    bool ApplyDeathReaction(const DamageEvent &event);
    bool ApplyFinalDeathReaction(const DamageEvent &event);
    bool AcceptsDamageInTank(const DamageEvent &event, bool isStrict) const;
    /// Whether there is room and ground at a place beside it, in its own directions.
    bool IsOffsetClear(const Vector3 &offset) const;

    // Helping up.
    void StartRevive(EntityId reviver, bool isFast, f32 deadline);
    void EndRevive();
    void ResetRecoveryState();
    void MarkRevived();
    bool IsBeingRevived() const { return mRevive.mReviver != kNoEntity; }

    void ApplyCharacterStateRecord(const CharacterStateRecord &record, f32 time);
    ActorState BuildActorState() const;

    void SetCharacterSquad(EntityId squad) { mSquad = squad; }
    void LeaveAnchor(EntityId anchor);
    void DecrementAttackerCount() { mAttackerCount -= mAttackerCount > 0; }

    ActorFlags mFlags;
    DownedState mDowned;
    ReviveState mRevive;
    ItemHolder mItems; // the mirror

    EntityId mPlayer = kNoEntity; // who plays it
    EntityId mSquad = kNoEntity;
    EntityId mSpawner = kNoEntity, mSpawnPoint = kNoEntity;
    EntityId mAnchor = kNoEntity;
    EntityId mGuidanceNode = kNoEntity;
    EntityId mReviveTarget = kNoEntity; // whom it helps up
    EntityId mVehicle = kNoEntity, mSeat = kNoEntity;
    u32 mRiding = 0; // RidingBits
    EntityId mTurret = kNoEntity, mPendingTurret = kNoEntity;
    EntityId mPartner = kNoEntity, mCarrier = kNoEntity;
    BodyState mBodyState = BodyState::None;
    i32 mAttackerCount = 0;
    NameHash mVoice = 0;
    NameHash mTree = 0;
    Vector3 mLookDirection{0, 0, 1};
    Vector3 mMoveDirection{0, 0, 1};
    SpeedClass mSpeedClass = SpeedClass::Idle;
    Stance mStance = Stance::None;
    f32 mLastStateTime = 0; // game clock: older records don't change the posture
    f32 mStateReceivedTime = 0;
};
}
