#pragma once

#include "game/characters/animation_events.h"
#include "game/characters/breath_sounds.h"
#include "game/characters/character_types.h"
#include "game/characters/damage_event.h"
#include "game/characters/item_holder.h"
#include "game/objects/physical_object_client.h"

namespace Kovra
{
class Actor;
class CharacterAnimationController;
class CharacterLocomotion;
class CharacterRagdoll;
class CharacterRig;
class ExertionMeter;
class PoseFade;
class PlayerController;
class PlayerHUD;
class ThirdPersonCamera;
struct ActorState;
struct CharacterAnimationState;
struct CharacterStateRecord;

/// What is so about a character on this machine, by name. Their places in messages stand in actor_state.cpp alone.
struct ActorClientFlags
{
    bool mIsPlayers = false;          // on any machine: the same clips are chosen everywhere
    bool mIsPlayerControlled = false; // by the player of this machine
    bool mIsAiDriven = false;
    bool mAimsThroughSight = false;
    bool mIsAirborne = false;
    bool mUsesBinoculars = false;
    bool mIsTaken = false; // carried, or held in an action of two: only a finishing hit counts
    bool mHasHadKillingReaction = false;
    bool mIsScripted = false; // hands off
    bool mAimsThrow = false;
    bool mIsAwareOfPlayer[4] = {};
    bool mIsLedgeAhead = false;
    bool mIsRagdollProtected = false;
    bool mIsHeldByBulletCam = false;
    bool mCarriesPart = false;
    bool mHasSecondAppearance = false;
    bool mCarriesFlag = false;
    bool mHasLandedHard = false; // too hard to get up
    bool mIsSilent = false;      // its player's line is down, as the host tells
    // As the host has them; where the entity half lives, that knows better.
    bool mMayRise = false; // lies there, and isn't done for
    bool mIsFinishable = true;
};

/// The half of a character that every machine has: its model, its moves, what it holds. It is found by rays. On the
/// machine that controls the character it decides where it goes and what it shoots.
class ActorClient : public PhysicalObjectClient
{
public:
    explicit ActorClient(EntityId id);
    ~ActorClient() override;

    // Who it is.
    CharacterType GetCharacterType() const { return mType; }
    /// kNoEntity when nobody plays it.
    EntityId GetPlayerId() const { return mPlayer; }
    bool IsControlledByPlayer() const { return mFlags.mIsPlayerControlled; }
    /// It moves here, and the host is told: its player's, or an AI's on the host.
    bool IsSimulatedHere() const;
    /// Returns true if another machine moves it and hasn't been heard for a moment.
    bool IsOutOfTouch() const;
    bool IsAirborne() const { return mFlags.mIsAirborne; }
    bool IsArmed() const override { return GetCurrentWeapon() != nullptr; }
    /// Of an AI.
    Awareness GetAlertness() const { return Awareness(mAlertness); }
    /// What an AI makes of a player's character, as the host has told it. 0: it sees him; 1: it knows nothing of him.
    f32 GetDoubt(EntityId player) const;
    bool IsHostile() const override;
    EntityId GetControllerId() const override { return mPlayer; }
    /// kNoTeam for none.
    i32 GetActorTeam() const;
    /// Null where the entity doesn't live.
    Actor *FindEntityHalf() const;
    f32 GetMaximumHealth() const { return mMaximumHealth; }
    /// On the host the entity half has it too.
    void SetHealth(f32 health);

    // Posture and stance.
    Posture GetPosture() const { return mPosture; }
    Posture GetPreviousPosture() const { return mPreviousPosture; }
    bool IsCrouched() const { return mPosture == Posture::Crouch; }
    bool IsProne() const { return mPosture == Posture::Prone; }
    bool IsStanding() const { return mPosture == Posture::Stand; }
    bool IsDowned() const { return mPosture == Posture::Down; }
    /// Without `immediate` a move leads over. The shape of the body changes at once.
    void SetCharacterPosture(Posture posture, bool immediate);
    /// The one that the selected item wants, else its own.
    Posture GetPostureWithItem(bool previous) const;
    /// That of the running move, else the stored one.
    Stance GetCharacterStance(bool ignoreMove = false) const;
    bool HasStance(bool ignoreMove = false) const { return GetCharacterStance(ignoreMove) != Stance::None; }
    bool IsInCoverStance() const { return IsCoverStance(GetCharacterStance()); }
    void SetCharacterStance(Stance stance);
    SpeedClass GetSpeedClass() const { return mSpeedClass; }
    void SetSpeedClass(SpeedClass speedClass);
    bool IsRiding() const { return (mRiding & RidesAnywhere) != 0; }
    /// Which of them the mount move limits the look by. Others than 0 to 2 are ignored.
    void SetLookLimits(u32 slot, i32 value);
    i32 GetLookLimits() const;

    // The running move.
    bool IsInMove() const;
    bool IsCurrentMoveInterruptible() const;
    bool IsCurrentMoveFree() const; // true without one
    /// 0 without one. 8 to 10 change the posture, 13 emerges, 14 goes from cover to cover, 20 mounts, 21 dismounts.
    i32 GetCurrentMoveKind() const;
    bool IsCoverEmerging() const { return GetCurrentMoveKind() == 13; }
    bool IsMovingCoverToCover() const { return GetCurrentMoveKind() == 14; }
    bool IsMountingGun() const { return GetCurrentMoveKind() == 20; }
    bool IsLeavingGun() const { return GetCurrentMoveKind() == 21; }
    /// False: the character goes where its input says.
    bool GetMoveOverride(Vector3 &outDirection, SpeedClass &outSpeedClass) const;
    /// A player falls. False when he can't.
    bool RequestFallMove();

    // Directions, of length 1. They include whether it looks up or down.
    /// Where it looks.
    Vector3 GetLookDirection() const { return mLookDirection; }
    void SetLookDirection(const Vector3 &direction);
    /// Where its camera looks, when it has one.
    Vector3 GetAimDirection() const;
    /// Where its body points.
    Vector3 GetFacing() const;
    Vector3 GetMoveDirection() const { return mMoveDirection; }
    void SetMoveDirection(const Vector3 &direction) { mMoveDirection = direction; }
    ThirdPersonCamera *GetCharacterCamera() const { return mCamera; }

    // Items.
    ItemHolder *GetItemHolder() const override { return const_cast<ItemHolder *>(&mItems); }
    /// Null: none.
    Item *GetCurrentWeapon() const override { return mItems.GetCurrentCategoryItem(kWeaponGroup); }
    Item *GetSelectedItem() const { return mItems.GetCurrentCategoryItem(kItemGroup); }
    /// He throws it, lays it or puts it back.
    bool IsUsingItem() const;
    /// The same, or that of the gun that it mans.
    Item *GetWeaponInUse() const;
    /// 0 rifle, 1 pistol, 2 second gun, 3 binoculars.
    Item *GetInventoryWeapon(u32 entry) const;
    bool IsWeaponGroupBusy() const;
    /// For a move that needs the hands. Whoever forgets to draw it again is helped by TakeWeaponBack.
    void HolsterWeapon();
    /// Each frame: once the hands are free they have the weapon again.
    void TakeWeaponBack();
    void DrawWeapon(bool immediate);
    bool IsCurrentWeaponPutAway() const;

    // Shown.
    /// Null without a model.
    CharacterAnimationController *GetAnimationController() const { return mAnimationController; }
    bool IsRagdoll() const { return mRagdoll != nullptr; }
    /// It falls, pushed at a point in the world. False when it has no ragdoll.
    bool RagdollCharacterWithImpulse(const Vector3 &impulse, const Vector3 &point);
    /// Gives its bones back to the clips.
    void StopRagdoll();
    /// The same, at another place: its limbs go over to what its clips say.
    void LeaveRagdoll(const Vector3 &position, const Matrix3 &orientation);
    CharacterRagdoll *GetRagdoll() const { return mRagdoll; }
    /// On whose shoulder it is, or will be in a moment. Null: nobody's.
    const ActorClient *FindBearer() const;
    /// BreathSounds::State. Only this machine's player hears himself breathe.
    void RequestCharacterLoopSound(u32 index);
    u32 GetCharacterLoopSound() const { return mBreathSounds.GetState(); }

    // The bullet camera.
    void HoldForBulletCam(const Vector3 &position, const Matrix3 &orientation, bool isHeld);
    void ReleaseFromBulletCam() { mFlags.mIsHeldByBulletCam = false; }

    // Going down and getting up again.
    void SetReviving(bool isReviving);
    void ResetRecoveryState();
    void MarkRevived();
    void FinishResurrection(const Vector3 &direction);
    u8 GetCharacterMarkByte() const { return mMarkByte; }
    void LeaveTurret();

    // On the machine that controls it.
    PlayerController *GetPlayerController() const { return mPlayerController; }
    CharacterLocomotion *GetLocomotion() const { return mLocomotion; }
    ExertionMeter *GetExertionMeter() const { return mExertion; }
    /// The model of a hat that can be shot off. 0: he has none, or no longer.
    NameHash FindWornHat() const;
    PlayerHUD *GetPlayerHUD() const { return mHud; }
    /// What the host is told each frame.
    CharacterStateRecord BuildPlayerState() const;

    using PhysicalObjectClient::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    void BeginLocalControl(EntityId player) override;
    void EndLocalControl() override;
    /// It has been put there: whatever it did is over.
    void Place(const Vector3 &position, const Matrix3 &rotation);
    bool CreateMoves() override;
    void ReadSpawnData(Stream &stream, f32 time) override;
    bool DefersDamage() const override { return mFlags.mIsTaken; }
    bool IsFinishedBy(const DamageRecord &record) const override;
    void OnKilled(const DamageRecord &record) override;
    void OnDied() override;
    void ApplyHit(const DamageRecord &record, f32 time) override;
    void OnDamageEvent(const DamageRecord &record, bool isFatal) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Shutdown() override;
    void OnModelChanged() override;
    void AdvancePose() override;
    void UpdatePose() override;

    /// From the entity half on this machine, or from the host.
    void FollowPosture(Posture posture);
    /// The entity half has died, perhaps without a hit.
    void NoteDeath() { mHealth = 0; }

    ActorClientFlags mFlags;
    ItemHolder mItems; // the one that decides
    EntityId mPlayer = kNoEntity;

    // Kept for the moves, which alone change them.
    Vector3 mMoveInput; // in the world, length up to 1
    Posture mPostureRequest = Posture::None;
    f32 mPostureWait = 0;   // seconds until it may change by hand again
    f32 mSlowDownTimer = 0; // seconds, after a hit
    f32 mIdleTime = 0;
    f32 mWeaponChangeTime = 0;
    f32 mFallStartHeight = 0;
    Vector3 mCoverSlide; // along the edge of cover, while it leans out
    EntityId mTurret = kNoEntity, mPendingTurret = kNoEntity;
    EntityId mHostsTurret = kNoEntity; // as the host has it
    f32 mUnmannedTime = 0;             // seconds that he has been there, but not here
    EntityId mVehicle = kNoEntity;
    u32 mRiding = 0; // RidingBits
    EntityId mPartner = kNoEntity, mCarrier = kNoEntity;
    bool mCarriesBody = false;
    bool mIsSearched = false; // a dead body that has nothing left
    BodyState mBodyState = BodyState::None;
    f32 mUnheldTime = 0; // seconds that mCarrier has been known, but not how he takes it
    EntityId mStealthKillVictim = kNoEntity, mStealthKillPartner = kNoEntity;
    u8 mMarkByte = 0;
    /// What a move lets it look at through a scope: a direction, and how far it may turn away, in radians.
    struct LookLimits
    {
        Vector3 mDirection; // zero: ahead
        f32 mAngle = 0;
    } mLookLimits;

    // Game clock. The health that the host sends may lag behind either of them.
    f32 mDeathTime = -1, mRisingTime = -1;

    // Reviving another.
    EntityId mReviveCandidate = kNoEntity;
    bool mIsReviving = false, mIsReviveComplete = false;
    // Being revived.
    EntityId mReviver = kNoEntity;
    f32 mReviveTimeLeft = 0, mReviveDuration = 0, mDownTimeLeft = 0; // seconds

    // Made by their owners when local control begins (characters.h), and deleted by them when it ends.
    PlayerController *mPlayerController = nullptr;
    CharacterLocomotion *mLocomotion = nullptr;
    ThirdPersonCamera *mCamera = nullptr;
    PlayerHUD *mHud = nullptr;
    CharacterAnimationController *mAnimationController = nullptr;

private:
    void HearBullet(const EntityMessage &message) const;
    void BeginDeath(const DamageRecord *record);
    void ShowDeath(const DamageRecord *record);
    bool TryHitKnockOff(const DamageRecord &record);
    void ApplyActorState(const ActorState &state, f32 time);
    void FillAnimationState(CharacterAnimationState &state) const;
    void DestroyAnimation();
    void SetFaded(bool hasFaded);
    void SetStateEffect(NameHash condition, bool isOn);
    void SetSecondAppearance(bool isSecond);
    void SetCarriesFlag(bool carries);
    void FollowTemplateTags();
    void FollowClipTags();
    void NoteWeaponBeforeFall();
    void Regenerate();

    ExertionMeter *mExertion = nullptr;
    CharacterRig *mRig = nullptr;
    CharacterRagdoll *mRagdoll = nullptr;
    PoseFade *mPoseFade = nullptr;
    bool mHasFaded = false;                    // dead, and no longer seen
    const DamageRecord *mRunningHit = nullptr; // while its damage is taken: perhaps it dies of it
    u32 mClipTags = 0;                         // of the last frame
    NameHash mCarrierMarker = 0;               // entry that shows who has the flag
    NameHash mPoseTable = 0;                   // without a weapon that has its own
    bool mHasPutWeaponAway = false;            // for a move or a scene
    NameHash mWeaponBeforeFall = 0;            // of a player
    u32 mSceneThing = 0;                       // entry on its model: what it has in the hand in a scene
    u32 mAlertness = 0;                        // 0 to 3, of an AI
    f32 mDoubts[4] = {1, 1, 1, 1};             // of an AI, about the players
    BreathSounds mBreathSounds;
    f32 mCalmTime = 0;   // seconds since it was hurt
    f32 mLastHealth = 0; // then
    CharacterType mType = CharacterType::Ordinary;
    Posture mPosture = Posture::Stand, mPreviousPosture = Posture::Stand;
    Stance mStance = Stance::None;
    SpeedClass mSpeedClass = SpeedClass::Idle;
    i32 mStateValues[3] = {};
    Vector3 mLookDirection{0, 0, 1}, mMoveDirection{0, 0, 1};
    f32 mMaximumHealth = 1;
};
}
