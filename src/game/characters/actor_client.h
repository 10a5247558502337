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

/// Named flags of a character on this machine. Only actor_state.cpp knows their bits in messages.
struct ActorClientFlags
{
    bool mIsPlayers = false;          // of any machine: all machines must choose the same clips
    bool mIsPlayerControlled = false; // by the player of this machine
    bool mIsAiDriven = false;
    bool mAimsThroughSight = false;
    bool mIsAirborne = false;
    bool mUsesBinoculars = false;
    bool mIsTaken = false; // carried, or held in a move for two: only a finishing hit counts
    bool mHasHadKillingReaction = false;
    bool mIsScripted = false; // controlled by a script: input is ignored
    bool mAimsThrow = false;
    bool mIsAwareOfPlayer[4] = {};
    bool mIsLedgeAhead = false;
    bool mIsRagdollProtected = false;
    bool mIsHeldByBulletCam = false;
    bool mCarriesPart = false;
    bool mIsOnVehicle = false; // as the host told
    bool mHasSecondAppearance = false;
    bool mCarriesFlag = false;
    bool mHasLandedHard = false; // too hard to get up
    bool mIsSilent = false;      // the host hears nothing from its player's machine
    // The host's values. Where the entity half exists, ask that instead.
    bool mMayRise = false; // is down, but not finished
    bool mIsFinishable = true;
};

/// The half of a character that every machine has: its model, its moves, its items. Rays hit this half. On the machine
/// that controls the character it decides where it goes and what it shoots.
class ActorClient : public PhysicalObjectClient
{
public:
    explicit ActorClient(EntityId id);
    ~ActorClient() override;

    // Identity.
    CharacterType GetCharacterType() const { return mType; }
    /// Returns kNoEntity if no player controls it.
    EntityId GetPlayerId() const { return mPlayer; }
    bool IsControlledByPlayer() const { return mFlags.mIsPlayerControlled; }
    /// Returns true if this machine moves it and tells the host: its player's machine, or the host for an AI.
    bool IsSimulatedHere() const;
    /// Returns true if another machine moves it and hasn't been heard for a moment.
    bool IsOutOfTouch() const;
    bool IsAirborne() const { return mFlags.mIsAirborne; }
    bool IsArmed() const override { return GetCurrentWeapon() != nullptr; }
    /// For an AI only.
    Awareness GetAlertness() const { return Awareness(mAlertness); }
    /// How unsure an AI is of a player's character, as told by the host. 0: it sees him; 1: it knows nothing of him.
    f32 GetDoubt(EntityId player) const;
    bool IsHostile() const override;
    /// Returns kNoTeam if it has none.
    i32 GetActorTeam() const;
    /// Returns null on machines without the entity half.
    Actor *FindEntityHalf() const;
    f32 GetMaximumHealth() const { return mMaximumHealth; }
    /// Also sets the health of the entity half, on the host.
    void SetHealth(f32 health);

    // Posture and stance.
    Posture GetPosture() const { return mPosture; }
    Posture GetPreviousPosture() const { return mPreviousPosture; }
    bool IsCrouched() const { return mPosture == Posture::Crouch; }
    bool IsProne() const { return mPosture == Posture::Prone; }
    bool IsStanding() const { return mPosture == Posture::Stand; }
    bool IsDowned() const { return mPosture == Posture::Down; }
    /// Changes the shape of the body at once. Unless `immediate`, a move leads to the new posture.
    void SetCharacterPosture(Posture posture, bool immediate);
    /// Returns the posture that the selected item demands, else its own.
    Posture GetPostureWithItem() const;
    /// Returns the stance of the running move, else the stored one.
    Stance GetCharacterStance(bool ignoreMove = false) const;
    bool HasStance(bool ignoreMove = false) const { return GetCharacterStance(ignoreMove) != Stance::None; }
    bool IsInCoverStance() const { return IsCoverStance(GetCharacterStance()); }
    void SetCharacterStance(Stance stance);
    SpeedClass GetSpeedClass() const { return mSpeedClass; }
    void SetSpeedClass(SpeedClass speedClass);
    bool IsRiding() const { return (mRiding & RidesAnywhere) != 0; }
    /// Stores limits of the look, as set by moves. Ignores slots other than 0 to 2; GetLookLimits returns the first
    /// that isn't 0.
    void SetLookLimits(u32 slot, i32 value);
    i32 GetLookLimits() const;

    // The running move.
    bool IsInMove() const;
    bool IsPlacedByMove() const; // nothing else says where he is
    bool IsMovedByMove() const;  // also if it only sets his speed
    bool IsCurrentMoveInterruptible() const;
    bool IsCurrentMoveFree() const; // true without one
    /// Returns MoveKind::Other if no move runs.
    MoveKind GetCurrentMoveKind() const;
    bool IsCoverEmerging() const { return GetCurrentMoveKind() == MoveKind::CoverEmerge; }
    bool IsMovingCoverToCover() const { return GetCurrentMoveKind() == MoveKind::CoverToCover; }
    bool IsMountingGun() const { return GetCurrentMoveKind() == MoveKind::Mount; }
    bool IsLeavingGun() const { return GetCurrentMoveKind() == MoveKind::Dismount; }
    /// Returns false if the character goes where its input says.
    bool GetMoveOverride(Vector3 &outDirection, SpeedClass &outSpeedClass) const;
    /// Makes a player's character fall. Returns false if it can't.
    bool RequestFallMove();

    // Directions are unit vectors, and include looking up or down.
    Vector3 GetLookDirection() const { return mLookDirection; }
    void SetLookDirection(const Vector3 &direction);
    /// Returns the direction of its camera, else its look direction.
    Vector3 GetAimDirection() const;
    /// Direction in which its body points.
    Vector3 GetFacing() const;
    Vector3 GetMoveDirection() const { return mMoveDirection; }
    void SetMoveDirection(const Vector3 &direction) { mMoveDirection = direction; }
    ThirdPersonCamera *GetCharacterCamera() const { return mCamera; }

    // Items.
    ItemHolder *GetItemHolder() const override { return const_cast<ItemHolder *>(&mItems); }
    /// Returns null if it has none.
    Item *GetCurrentWeapon() const override { return mItems.GetCurrentCategoryItem(kWeaponGroup); }
    Item *GetSelectedItem() const { return mItems.GetCurrentCategoryItem(kItemGroup); }
    /// Returns true while it throws, places or puts away the selected item.
    bool IsUsingItem() const;
    /// Returns the weapon of the turret that it mans, else its current weapon.
    Item *GetWeaponInUse() const;
    /// 0 rifle, 1 pistol, 2 second gun, 3 binoculars.
    Item *GetInventoryWeapon(u32 entry) const { return mItems.FindWeapon(entry); }
    bool IsWeaponGroupBusy() const;
    /// Puts the weapon away for a move that needs the hands. If the move doesn't draw it again, TakeWeaponBack does.
    void HolsterWeapon();
    /// Each frame: draws the weapon again once the hands are free.
    void TakeWeaponBack();
    void DrawWeapon(bool immediate);
    bool IsCurrentWeaponPutAway() const;

    // Shown.
    /// Returns null if it has no model.
    CharacterAnimationController *GetAnimationController() const { return mAnimationController; }
    bool IsRagdoll() const { return mRagdoll != nullptr; }
    /// Starts its ragdoll, with an impulse at a point in the world. Returns false if it has no ragdoll.
    bool RagdollCharacterWithImpulse(const Vector3 &impulse, const Vector3 &point);
    /// Ends the ragdoll: clips move its bones again.
    void StopRagdoll();
    /// Ends the ragdoll and moves the character: its limbs fade from their pose to that of its clips.
    void LeaveRagdoll(const Vector3 &position, const Matrix3 &orientation);
    CharacterRagdoll *GetRagdoll() const { return mRagdoll; }
    /// Returns the character on whose shoulder it is, or will be in a moment, else null.
    const ActorClient *FindBearer() const;
    /// index: a BreathSounds::State. Only this machine's player hears his own breath.
    void RequestCharacterLoopSound(u32 index);
    u32 GetCharacterLoopSound() const { return mBreathSounds.GetState(); }

    // The bullet camera.
    void HoldForBulletCam(const Vector3 &position, const Matrix3 &orientation, bool isHeld);
    /// If he is killed, this machine shows his fall only when he is released.
    void DelayFall() { mIsFallDelayed = true; }
    void ReleaseFromBulletCam();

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
    /// Returns the model of a hat that can be shot off, or 0 if he wears none.
    NameHash FindWornHat() const;
    PlayerHUD *GetPlayerHUD() const { return mHud; }
    /// Builds the record that is sent to the host each frame.
    CharacterStateRecord BuildPlayerState() const;

    using PhysicalObjectClient::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    void BeginLocalControl(EntityId player) override;
    void EndLocalControl() override;
    /// Moves it to another place and ends whatever it was doing.
    void Place(const Vector3 &position, const Matrix3 &rotation);
    bool CreateMoves() override;
    void ReadSpawnData(Stream &stream, f32 time) override;
    bool DefersDamage() const override { return mFlags.mIsTaken; }
    bool IsFinishedBy(const DamageRecord &record) const override;
    void OnKilled(const DamageRecord &record) override;
    void OnDied() override;
    void ApplyHit(const DamageRecord &record, f32 time) override;
    void OnDamageEvent(const DamageRecord &record, bool isFatal) override;
    void OnHitEvent(const EntityImpactRecord &impact) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Shutdown() override;
    void OnModelChanged() override;
    void AdvancePose() override;
    void UpdatePose() override;

    /// Takes over the posture set by the entity half on this machine, or by the host.
    void FollowPosture(Posture posture);
    /// Call it when the entity half has died, perhaps without a hit.
    void NoteDeath() { mHealth = 0; }

    ActorClientFlags mFlags;
    ItemHolder mItems; // the deciding copy; the entity half has a mirror
    EntityId mPlayer = kNoEntity;

    // State of the moves: only they change it.
    Vector3 mMoveInput; // in the world, length up to 1
    Posture mPostureRequest = Posture::None;
    f32 mPostureWait = 0;   // seconds until input may change it again
    f32 mSlowDownTimer = 0; // seconds, after a hit
    f32 mIdleTime = 0;
    f32 mWeaponChangeTime = 0;
    f32 mFallStartHeight = 0;
    Vector3 mCoverSlide; // along the edge of cover, while it leans out
    EntityId mTurret = kNoEntity, mPendingTurret = kNoEntity;
    EntityId mHostsTurret = kNoEntity; // the turret that it mans on the host
    f32 mWrongTurretTime = 0;          // seconds for which this machine has had it at another turret, or at none
    EntityId mVehicle = kNoEntity;
    u32 mRiding = 0; // RidingBits
    EntityId mPartner = kNoEntity, mCarrier = kNoEntity;
    bool mCarriesBody = false;
    bool mIsSearched = false; // a dead body that has nothing left
    BodyState mBodyState = BodyState::None;
    f32 mUnheldTime = 0; // seconds for which mCarrier was known, but no move put it on his shoulder
    EntityId mStealthKillPartner = kNoEntity;
    u8 mMarkByte = 0;
    /// How far it may turn while looking through a scope during a move: away from a direction, in radians.
    struct LookLimits
    {
        Vector3 mDirection; // zero: ahead
        f32 mAngle = 0;
    } mLookLimits;

    f32 mSpawnTime; // game clock
    // Game clock. Health that the host sends may be older than these.
    f32 mDeathTime = -1, mRisingTime = -1;
    // The health that this machine's last hit should leave, and when that was: guests hear late what it really did.
    f32 mExpectedHealth = 0, mHitTime = -1;

    // Reviving another.
    EntityId mReviveCandidate = kNoEntity;
    bool mIsReviving = false, mIsReviveComplete = false;
    // Being revived.
    EntityId mReviver = kNoEntity;
    f32 mReviveTimeLeft = 0, mReviveDuration = 0, mDownTimeLeft = 0; // seconds

    // Created by their owners (characters.h) when local control begins, and deleted by them when it ends.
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

    bool mIsFallDelayed = false;
    DamageRecord mDelayedHit; // killed him meanwhile. Without a target: he died of something else
    ExertionMeter *mExertion = nullptr;
    CharacterRig *mRig = nullptr;
    CharacterRagdoll *mRagdoll = nullptr;
    PoseFade *mPoseFade = nullptr;
    bool mHasFaded = false;                    // dead, and no longer seen
    const DamageRecord *mRunningHit = nullptr; // the hit whose damage is being applied, in case it kills
    u32 mClipTags = 0;                         // of the last frame
    u32 mPlacings : 3 = 0;                     // see Actor
    NameHash mCarrierMarker = 0;               // entry that shows who has the flag
    NameHash mPoseTable = 0;                   // used if the weapon has none of its own
    bool mHasPutWeaponAway = false;            // for a move or a scene
    NameHash mWeaponBeforeFall = 0;            // of a player
    u32 mSceneThing = 0;                       // entry on its model: the object that it holds in a scene
    u32 mAlertness = 0;                        // 0 to 3, of an AI
    f32 mDoubts[4] = {1, 1, 1, 1};             // of an AI, about the players
    BreathSounds mBreathSounds;
    f32 mCalmTime = 0;   // seconds since it was hurt
    f32 mLastHealth = 0; // in the last frame
    CharacterType mType = CharacterType::Ordinary;
    Posture mPosture = Posture::Stand, mPreviousPosture = Posture::Stand;
    Stance mStance = Stance::None;
    SpeedClass mSpeedClass = SpeedClass::Idle;
    i32 mStateValues[3] = {};
    Vector3 mLookDirection{0, 0, 1}, mMoveDirection{0, 0, 1};
    f32 mMaximumHealth = 1;
};
}
