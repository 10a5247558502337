#pragma once

#include "game/characters/character_types.h"
#include "game/characters/damage_event.h"
#include "game/characters/item_holder.h"
#include "game/objects/game_physical_object.h"

namespace Kovra
{
class ActorClient;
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
    bool mIsSpawnerReady = false, mIsSpawnerFull = false;
    bool mIsInMarkup = false, mHasLowVisibility = false; // of the volume that it is in
    bool mIsDownAndOut = false;                          // was hit while down
    bool mHasSecondAppearance = false;
    bool mCarriesFlag = false;
    bool mKeepsToAnchor = false; // its ways don't leave its anchor point
    u8 mParts = 0;               // that it carries, and that belong elsewhere: with any no other search begins
};

/// How a character goes down, is revived or dies.
struct DownedState
{
    f32 mProtectionTime = 0;  // seconds in which a player can't be hurt
    f32 mAiDownTime = 15;     // seconds
    f32 mDownTimer = 20;      // runs while the character is down
    f32 mPlayerDownTime = 20; // seconds
    bool mIsInLastStand = false;
    bool mIsLying = false;     // and can get up again
    bool mLiesForGood = false; // was finished; the other two then tell how it was down before
    u8 mCount = 0;             // how often it has got up again
    bool mWasByHit = false;
    bool mWasByRevive = false;
    f32 mHealth = 100; // that remains meanwhile
    EntityId mMarkupVolume = kNoEntity;
    bool mIsFinishable = true;
    bool mIsLastStandFinishable = true;
    bool mWasRevivedByHit = false;
    bool mIsAiInvulnerable = false;
    bool mIsInvulnerable = false;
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
    void SetCharacterType(CharacterType type) { mType = type; }
    Posture GetPosture() const { return mPosture; }
    /// The client half of this machine follows at once.
    void SetActorConditionState(Posture posture);
    /// Null when it isn't there.
    ActorClient *FindClient() const;
    /// kNoTeam for none.
    i32 GetActorTeam() const;

    // Being hurt (actor_damage.cpp).
    /// A player who can't do anything meanwhile.
    bool IsHeldByScene() const;
    bool IsInvulnerable() const;
    bool IsFinishable() const { return mDowned.mIsFinishable && !IsInvulnerable(); }
    bool IsLastStandFinishable() const { return mDowned.mIsLastStandFinishable && !IsInvulnerable(); }
    void SetAiInvulnerable(bool isInvulnerable) { mDowned.mIsAiInvulnerable = isInvulnerable; }
    void SetActorOptionByte(bool isInvulnerable) { mDowned.mIsInvulnerable = isInvulnerable; }
    void SendDeathNotice();
    /// True: the death speech is played.
    bool ApplyDeathReaction(const DamageEvent &event);
    bool ApplyFinalDeathReaction(const DamageEvent &event);
    /// Whether there is room and ground at a place beside it, in its own directions.
    bool IsOffsetClear(const Vector3 &offset) const;
    /// False for an event that it had already, at the same time.
    bool RememberDamageEvent(const DamageEvent &event, f32 time);
    /// Gives health, part of it over some seconds.
    void Heal(f32 health, f32 duration);
    /// What of it is yet to come.
    f32 GetHealthToCome() const;
    void SetHealth(f32 health) { mHealth = health; }
    /// What the dead has left: rounds for each gun of whoever searches him. Only once.
    void GiveLoot(Actor &searcher);

    // Going down and getting up again (actor_downed.cpp).
    /// In a state in which a hit can finish it.
    bool IsDown() const override { return mDowned.mIsInLastStand || (mDowned.mIsLying && !mDowned.mLiesForGood); }
    /// As the last hit left it, or found it when it has ended it.
    const DownedState &GetDownedByHit() const { return mDownedByHit; }
    bool CanBeDowned() const;
    f32 GetDownTime() const;
    void StartDownTimer() { mDowned.mDownTimer = GetDownTime(); }
    void SetDownedCollision();
    void StartDownedProtection();
    void EnterSecondDownedState();
    void ClearDownedState();
    void SetDownedPose(bool isHeld);
    void MarkRevivedByHit();
    void StartRevive(EntityId reviver, bool isFast, f32 deadline);
    void EndRevive();
    bool IsBeingRevived() const { return mRevive.mReviver != kNoEntity; }
    void ResetRecoveryState();
    void MarkRevived();

    // What its client halves are told, and what that of its player tells (actor_state.cpp).
    void ApplyCharacterStateRecord(const CharacterStateRecord &record, f32 time);
    void GoOnAsLastTold();
    ActorState BuildActorState() const;

    void SetCharacterSquad(EntityId squad) { mSquad = squad; }
    void LeaveAnchor(EntityId anchor) { mAnchor = mAnchor == anchor ? kNoEntity : mAnchor; }
    // What its blueprint gives it to begin with. Before its client halves are made.
    void GiveFirstItems();
    /// At random, but nobody looks like another as long as there are enough.
    void ChooseSkin();

    void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal) override;
    bool AcceptsDamage(const DamageEvent &event) const override;
    bool ChangeByBlast(NameHash damageType) override;
    /// Who looks out of a tank is hit from above, and then only while its hatch is open.
    bool AcceptsDamageInTank(const DamageEvent &event) const;
    bool IsFinishedBy(const DamageEvent &event, const Blueprint *type) const override;
    void DecideHit(const DamageEvent &event, HitDecision &hit) override;
    /// A dead body that has nothing left.
    bool IsSearched() const { return mIsSearched; }
    bool RemembersAttacker() const override { return mPosture != Posture::Down; }
    bool IsPlayerSide() const override { return mFlags.mIsPlayerSide; }
    bool IsNotPlayerSide() const override { return !mFlags.mIsPlayerSide; }
    EntityId GetPlayerId() const override { return mPlayer; }
    ItemHolder *GetInventory() const override { return const_cast<ItemHolder *>(&mItems); }
    Item *GetCurrentWeapon() const override { return mItems.GetCurrentCategoryItem(kWeaponGroup); }
    Vector3 GetAimPoint() const override;
    const EntityCollisionShape *FindCollisionShape() const override;
    void WriteReplicatedState(Stream &stream) const override;
    void SendState() override;
    void Kill() override;
    void Shutdown() override;
    void Update() override;
    void DestroyFallen() override;
    bool HandleMessage(const EntityMessage &message) override;
    // What trees, squads and scripts know of it by name (actor_properties.cpp).
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool IsSaved() const override;

    ActorFlags mFlags;
    DownedState mDowned;
    ReviveState mRevive;
    ItemHolder mItems; // the mirror

    EntityId mPlayer = kNoEntity; // who plays it
    u32 mAlertness = 0;           // 0 to 3; its mind sets it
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
    NameHash mVoice = 0;
    NameHash mTree = 0;
    /// What level logic and trees note about him. Only they know what it means.
    struct Notes
    {
        bool mFlags[5] = {};
        i32 mNumbers[2] = {};
        f32 mAmounts[2] = {};
    } mNotes;
    Vector3 mLookDirection{0, 0, 1};
    Vector3 mMoveDirection{0, 0, 1};
    SpeedClass mSpeedClass = SpeedClass::Idle;
    Stance mStance = Stance::None;
    f32 mLastStateTime = 0; // game clock: older records don't change the posture
    f32 mStateReceivedTime = 0;
    Vector3 mStateVelocity; // then
    Vector3 mLead;          // of a guest on a vehicle, which is further on here than on his machine

private:
    bool IsSittingInCover() const;
    void ApplyDownRules(const DamageEvent &event, HitDecision &hit);
    void ApplyBasicDownRules(const DamageEvent &event, HitDecision &hit);
    void ApplyExtendedDownRules(const DamageEvent &event, HitDecision &hit);
    void TellSurvivedHit(bool wasDown);
    bool FindDownPoint(Vector3 &outPosition) const;
    void UpdateDowned();
    void LieDown();
    void UpdateLying();
    void RiseAgain();
    void UpdateRevive();
    void UpdateMarkupVolumeFlags();
    bool HandleReviveMessage(const EntityMessage &message);
    bool PassToClients(const EntityMessage &message);
    bool PassToMind(const EntityMessage &message);

    CharacterType mType = CharacterType::Ordinary;
    Posture mPosture = Posture::Stand;
    bool mHasSentDeathNotice = false;
    bool mIsSearched = false;
    DownedState mDownedByHit;
    DamageEvent mLastDamage;
    f32 mLastDamageTime = -1;
};
}
