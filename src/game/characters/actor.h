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

/// Named flags of a character. Only actor_state.cpp knows their bits in messages.
struct ActorFlags
{
    bool mIsPlayerSide = false;
    bool mAimsThroughSight = false;
    bool mIsPlayerDriven = false; // by the machine that sends its state
    bool mUsesBinoculars = false;
    bool mIsTaken = false; // carried, or held in a move for two
    bool mHoldsDownedPose = false;
    bool mIsHostSteered = false;    // the host ignores its player's machine
    bool mHasReceivedState = false; // since the host has put it where it is
    bool mIsSpawnerReady = false, mIsSpawnerFull = false;
    bool mIsInMarkup = false, mHasLowVisibility = false; // of the volume that it is in
    bool mIsDownAndOut = false;                          // was hit while down
    bool mHasSecondAppearance = false;
    bool mCarriesFlag = false;
    bool mKeepsToAnchor = false; // its paths stay within its anchor point
    u8 mParts = 0;               // level parts that it carries; meanwhile it starts no other search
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
    f32 mHealth = 100; // left while it is down
    EntityId mMarkupVolume = kNoEntity;
    bool mIsFinishable = true;
    bool mIsLastStandFinishable = true;
    bool mWasRevivedByHit = false;
    bool mIsAiInvulnerable = false;
    bool mIsInvulnerable = false;
};

/// State of a character that another one revives.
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
    /// Also updates the client half on this machine at once.
    void SetActorConditionState(Posture posture);
    /// Returns null if this machine has no client half.
    ActorClient *FindClient() const;
    /// Returns kNoTeam if it has none.
    i32 GetActorTeam() const;

    // Being hurt (actor_damage.cpp).
    /// Returns true for a player's character during a cutscene.
    bool IsHeldByScene() const;
    bool IsInvulnerable() const;
    bool IsFinishable() const { return mDowned.mIsFinishable && !IsInvulnerable(); }
    bool IsLastStandFinishable() const { return mDowned.mIsLastStandFinishable && !IsInvulnerable(); }
    void SetAiInvulnerable(bool isInvulnerable) { mDowned.mIsAiInvulnerable = isInvulnerable; }
    void SetActorOptionByte(bool isInvulnerable) { mDowned.mIsInvulnerable = isInvulnerable; }
    void SendDeathNotice();
    /// Returns true if the death speech is to be played.
    bool ApplyDeathReaction(const DamageEvent &event);
    bool ApplyFinalDeathReaction(const DamageEvent &event);
    /// Returns true if there is room and ground at an offset in its own axes.
    bool IsOffsetClear(const Vector3 &offset) const;
    /// Returns false if it already had this event at the same time.
    bool RememberDamageEvent(const DamageEvent &event, f32 time);
    /// Gives health, part of it over some seconds.
    void Heal(f32 health, f32 duration);
    /// Health that Heal has yet to give.
    f32 GetHealthToCome() const;
    void SetHealth(f32 health) { mHealth = health; }
    /// Lets a character search this one, once it is dead: each of the searcher's guns gets a clip of rounds. Works only
    /// once.
    void GiveLoot(Actor &searcher);

    // Going down and getting up again (actor_downed.cpp).
    /// Returns true while a hit can finish it.
    bool IsDown() const override { return mDowned.mIsInLastStand || (mDowned.mIsLying && !mDowned.mLiesForGood); }
    /// State after the last hit. If that hit finished the character, it also tells how it was down before.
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
    void StartRevive(EntityId reviver, f32 deadline);
    void EndRevive();
    bool IsBeingRevived() const { return mRevive.mReviver != kNoEntity; }
    void ResetRecoveryState();
    void MarkRevived();

    // State messages: to its client halves, and from its player's machine (actor_state.cpp).
    void ApplyCharacterStateRecord(const CharacterStateRecord &record, f32 time);
    void GoOnAsLastTold();
    void Teleport(const Vector3 &position, const Quaternion &rotation) override;
    /// Call it when the host has put him somewhere. Ignores positions that his machine has sent before it hears of
    /// this.
    void HoldWherePut();
    /// Call it each frame. Returns the aim points of the last 1.6 seconds: guests see and hit him where he was.
    Span<const Vector3> RememberAimPoint();
    ActorState BuildActorState() const;

    void SetCharacterSquad(EntityId squad) { mSquad = squad; }
    void LeaveAnchor(EntityId anchor) { mAnchor = mAnchor == anchor ? kNoEntity : mAnchor; }
    // Gives it the items of its blueprint. Call it before its client halves are created.
    void GiveFirstItems();
    /// Picks a skin at random, and one that nobody else has as long as there are enough.
    void ChooseSkin();

    void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal) override;
    bool AcceptsDamage(const DamageEvent &event) const override;
    bool ChangeByBlast(NameHash damageType) override;
    /// A tank's commander can be hit only while the hatch is open, and not by blasts from below.
    bool AcceptsDamageInTank(const DamageEvent &event) const;
    bool IsFinishedBy(const DamageEvent &event, const Blueprint *type) const override;
    void DecideHit(const DamageEvent &event, HitDecision &hit) override;
    /// Returns true for a dead body that has been looted.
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
    // Properties that trees, squads and scripts read and set by name (actor_properties.cpp).
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override;

    ActorFlags mFlags;
    DownedState mDowned;
    ReviveState mRevive;
    ItemHolder mItems; // the mirror

    EntityId mPlayer = kNoEntity; // the player who controls it
    u32 mAlertness = 0;           // 0 to 3; its mind sets it
    EntityId mSquad = kNoEntity;
    EntityId mSpawner = kNoEntity, mSpawnPoint = kNoEntity;
    EntityId mAnchor = kNoEntity;
    EntityId mGuidanceNode = kNoEntity;
    EntityId mReviveTarget = kNoEntity; // the character that it revives
    EntityId mVehicle = kNoEntity, mSeat = kNoEntity;
    u32 mRiding = 0; // RidingBits
    EntityId mTurret = kNoEntity, mPendingTurret = kNoEntity;
    EntityId mPartner = kNoEntity, mCarrier = kNoEntity;
    BodyState mBodyState = BodyState::None;
    NameHash mVoice = 0;
    NameHash mTree = 0;
    /// Notes of level logic and trees about this character. Only they know what these mean.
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
    Vector3 mStateVelocity; // at mStateReceivedTime
    Vector3 mLead;          // of a guest on a vehicle: from his position on his machine to that on the host
    Vector3 mToldPosition;  // the last one from his machine
    /// The last time that his machine's records were missing for a while.
    struct Silence
    {
        Vector3 mFrom, mTo;
        f32 mBegin = 0, mEnd = 0; // game clock
    } mSilence;
    f32 mWayTime = 0;       // game clock: up to then, his moves have used up the time that they take
    f32 mThingsTime = -100; // the same for the things that he has used up
    f32 mMarksTime = -100;  // and for the marks of his bullets
    /// His last shot that the others were shown.
    struct ShownShot
    {
        EntityId mVictim = kNoEntity;
        f32 mTime = -1000; // like mMarksTime, for those whose victims have lived on
    } mShown;
    u32 mPlacings : 3 = 0; // how often the host has put him somewhere; his machine says how many it has heard of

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
    Vector3 mAimPoints[16]; // one for each tenth of a second
};
}
