#include "core/time/frame_timer.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/locomotion/lying_down.h"
#include "game/moves/locomotion/world_probes.h"
#include "game/moves/player/airlock_constraint.h"
#include "game/moves/player/body_turn_limits.h"
#include "game/moves/player/player_step.h"
#include "game/weapons/item.h"
#include "game/weapons/item_types.h"

#include <cmath>

namespace Kovra
{
bool gUseRunAtWallTests = true;

static constexpr f32 kLeastInput = 0.1f;
static constexpr f32 kWalkInput = 0.8f; // less than that is a walk

namespace
{
/// The player's movement while it is being decided.
struct Movement
{
    Vector3 mStick; // input space: x right, z forward
    bool mSprints = false;
    bool mWantsSprint = false; // even if something prevents it
    bool mWalks = false;
    i32 mMaxClass = 3;
};

/// His use of the weapon.
struct WeaponUse
{
    bool mIsFiring = false;
    bool mIsReloading = false;
    bool mIsDry = false; // the trigger is pulled on an empty clip
    bool mIsHeavy = false;
};
}

static SpeedClass ToSpeedClass(i32 value)
{
    return static_cast<SpeedClass>(value);
}

static WeaponUse GetWeaponUse(const PlayerController &controller, const ActorClient &character)
{
    const Item *weapon = character.mItems.GetCurrentCategoryItem(kWeaponGroup);
    if (!weapon)
    {
        return {};
    }
    constexpr u8 kReload = 1;
    const bool isInAction = weapon->TestItemStateForAction(weapon->GetState(), false);
    return {isInAction && weapon->GetActionCode() != kReload,
            isInAction && weapon->GetActionCode() == kReload,
            weapon->GetKind() == ItemKind::Firearm && weapon->GetUnits() == 0 && controller.IsHeld(PlayerAction::Fire),
            weapon->mItemType == ItemType::kHeavy};
}

/// A toggle lasts until he is out of breath. In the scope the same key holds his breath.
static void ReadSprint(PlayerController &controller, const ActorClient &character, Movement &move)
{
    SprintStamina &sprint = controller.mSprint;
    if (controller.mViewMode == ViewMode::Scope)
    {
        sprint.mIsToggled = false;
        return;
    }
    if (controller.IsPressed(PlayerAction::ToggleFast))
    {
        sprint.mIsToggled = !sprint.mIsToggled;
    }
    sprint.mIsToggled = sprint.mIsToggled && !sprint.mIsExhausted;
    move.mSprints = controller.IsHeld(PlayerAction::Fast) || sprint.mIsToggled;
    move.mWantsSprint = move.mSprints;
    const Vector3 &stick = move.mStick;
    if (stick.z < std::fabs(stick.x) || stick.z < 0)
    {
        move.mSprints = sprint.mIsToggled = false;
    }
    const bool isViewToggled =
        controller.mIsScopeToggled || controller.mIsAimToggled || controller.mAreBinocularsToggled;
    if (!isViewToggled && controller.mViewMode != ViewMode::Normal)
    {
        move.mSprints = false;
    }
    else if (move.mSprints && (character.GetSpeedClass() == SpeedClass::Sprint || stick.z > 0))
    {
        NormaliseVector3(move.mStick);
    }
}

/// Limits his look while he sprints, and ends the sprint at a wall.
static void LimitSprint(ActorClient &character, Movement &move)
{
    constexpr u32 kMovementSlot = 2;
    constexpr i32 kWithinLimits = 4;
    if (character.GetSpeedClass() == SpeedClass::Sprint)
    {
        character.SetLookLimits(kMovementSlot, kWithinLimits);
        const CharacterLocomotion *loco = character.GetLocomotion();
        move.mSprints = move.mSprints && (!loco || CanSprintAhead(*loco));
    }
    else if (!character.HasStance())
    {
        character.SetLookLimits(kMovementSlot, 0);
    }
}

static void LimitByWeapon(const PlayerController &controller, const ActorClient &character, const WeaponUse &weapon,
                          Movement &move)
{
    const bool mustLieStill = character.IsProne() && controller.mRequestedViewMode != ViewMode::Normal &&
                              (weapon.mIsFiring || (weapon.mIsReloading && !move.mSprints) || weapon.mIsDry);
    if (mustLieStill || (weapon.mIsHeavy && weapon.mIsFiring))
    {
        move.mMaxClass = 0;
    }
}

static Matrix3 GetAimFrame(const ActorClient &character)
{
    const Vector3 aim = character.GetAimDirection();
    return MatrixFromDirection(Normalised({aim.x, 0, aim.z}));
}

/// Makes him slide along walls instead of running against them.
static void SlideAlongWalls(PlayerController &controller, ActorClient &character, Movement &move)
{
    CharacterLocomotion *loco = character.GetLocomotion();
    if (!gUseRunAtWallTests || !loco || Length3(move.mStick) < kLeastInput || character.HasStance() ||
        character.IsProne())
    {
        return;
    }
    const Matrix3 aim = GetAimFrame(character);
    const Vector3 wanted = ToWorld(aim, Normalised(move.mStick));
    const i32 asked = Length3(move.mStick) < kWalkInput || move.mWalks ? 1 : 2;
    loco->CacheLocomotionState();
    Vector3 slide;
    const i32 allowed = RunAtWallTest(*loco, wanted, asked, gLocomotionTuning.mWallProbeDistance, &slide);
    controller.mIsMoveLimited = allowed < asked || !(slide == Vector3());
    if (controller.mIsMoveLimited)
    {
        controller.mLimitedSpeedClass = asked;
        if (allowed < 2 && allowed <= move.mMaxClass)
        {
            move.mMaxClass = allowed;
        }
        move.mStick = ToLocal(aim, slide == Vector3() ? wanted : slide);
    }
}

static void LimitBySituation(const PlayerController &controller, const ActorClient &character, const WeaponUse &weapon,
                             Movement &move)
{
    const bool isAiming = (controller.mViewMode == ViewMode::Aim && !(controller.mIsAimToggled && move.mSprints)) ||
                          (controller.mViewMode == ViewMode::Scope && !(controller.mIsScopeToggled && move.mSprints)) ||
                          controller.mViewMode == ViewMode::Binoculars;
    const bool isSlow = isAiming || character.mCarriesBody || (character.IsCrouched() && !character.HasStance()) ||
                        (weapon.mIsFiring && !weapon.mIsDry) || character.mSlowDownTimer != 0;
    if (isSlow && move.mMaxClass > 1)
    {
        move.mMaxClass = 1;
    }
    if (const Item *item = character.GetSelectedItem())
    {
        const i32 most = static_cast<i32>(item->GetMaxMoveLevel());
        move.mMaxClass = most < move.mMaxClass ? most : move.mMaxClass;
    }
    if (move.mMaxClass == 0)
    {
        move.mStick = {};
        move.mSprints = move.mWalks = false;
    }
}

/// Moves him along the wall. Returns false if he isn't in cover.
static bool MoveInCover(PlayerController &controller, ActorClient &character, const Movement &move)
{
    CharacterLocomotion *loco = character.GetLocomotion();
    const MoveKind kind = character.GetCurrentMoveKind();
    if (!loco || (!character.HasStance(true) && kind != MoveKind::EnterCover && kind != MoveKind::CoverToCover))
    {
        return false;
    }
    if (kind == MoveKind::EnterCover)
    {
        controller.mSprint.mIsToggled = false; // he has arrived
    }
    loco->CacheLocomotionState();
    const bool sprints = move.mWantsSprint && Length3(controller.mMoveInput) > kLeastInput;
    UpdateCoverMovement(*loco,
                        ToWorld(GetAimFrame(character), move.mStick),
                        {controller.IsHeld(PlayerAction::Fire), controller.IsPressed(PlayerAction::Cover), sprints});
    character.mCoverSlide = loco->mCoverSlide;
    return character.HasStance(true);
}

static void StandUpToSprint(ActorClient &character, const Movement &move)
{
    if (!move.mSprints || move.mStick.z <= 0 || character.IsStanding() || character.mCarriesBody ||
        !character.IsCurrentMoveInterruptible())
    {
        return;
    }
    if ((character.IsProne() && CanToggleProne(character)) || (character.IsCrouched() && CanToggleCrouch(character)))
    {
        character.SetCharacterPosture(Posture::Stand, false);
    }
}

static void RecoverStamina(SprintStamina &sprint, Movement &move)
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (sprint.mIsExhausted)
    {
        move.mSprints = false;
        sprint.mCoolDown += time;
        if (sprint.mCoolDown >= sprint.mCoolDownTime)
        {
            sprint.mIsExhausted = false;
            sprint.mCoolDown = sprint.mUsed = 0;
        }
    }
    else if (!move.mSprints)
    {
        sprint.mUsed = std::fmax(sprint.mUsed - time, 0);
    }
}

static i32 ChooseSpeedClass(SprintStamina &sprint, const Movement &move)
{
    const f32 length = Length3(move.mStick);
    if (length < kLeastInput)
    {
        return 0;
    }
    if (move.mMaxClass == 1 || (!move.mSprints && (move.mWalks || length < kWalkInput)))
    {
        return 1;
    }
    if (!move.mSprints || move.mMaxClass < 3)
    {
        return 2;
    }
    sprint.mUsed += gFrameTimer.mScaledFrameTime;
    sprint.mIsExhausted = sprint.mUsed > sprint.mMaxTime;
    return 3;
}

/// Handles characters whom the input doesn't move: downed, scripted or at a gun. Returns false for others.
static bool IsOutOfHand(ActorClient &character)
{
    if (!character.IsDowned() && !character.mFlags.mIsScripted && character.mTurret == kNoEntity)
    {
        return false;
    }
    Vector3 direction;
    SpeedClass speedClass = SpeedClass::Idle;
    if (!character.mFlags.mIsScripted || !character.GetMoveOverride(direction, speedClass))
    {
        direction = {};
        speedClass = SpeedClass::Idle;
    }
    character.SetSpeedClass(speedClass);
    character.mMoveInput = direction;
    return true;
}

void UpdatePlayerMovement(PlayerController &controller, ActorClient &character)
{
    controller.mIsMoveLimited = false;
    if (IsOutOfHand(character))
    {
        return;
    }
    Movement move;
    move.mStick = {controller.ReadControllerInput(PlayerAction::MoveRight),
                   0,
                   controller.ReadControllerInput(PlayerAction::MoveForward)};
    controller.mMoveInput = move.mStick;
    move.mWalks = controller.IsPressed(PlayerAction::Slow);
    ReadSprint(controller, character, move);
    LimitSprint(character, move);
    const WeaponUse weapon = GetWeaponUse(controller, character);
    LimitByWeapon(controller, character, weapon, move);
    const i32 mostInAirlock =
        ApplyAirlockConstraint(character.GetPosition(), GetAimFrame(character), move.mStick, move.mSprints);
    move.mMaxClass = mostInAirlock < move.mMaxClass ? mostInAirlock : move.mMaxClass;
    SlideAlongWalls(controller, character, move);
    LimitBySituation(controller, character, weapon, move);
    const bool isInCover = MoveInCover(controller, character, move);
    if (character.IsProne() && character.GetLocomotion())
    {
        ProneMoveProbe(*character.GetLocomotion(), move.mStick);
    }
    StandUpToSprint(character, move);
    RecoverStamina(controller.mSprint, move);

    Vector3 direction;
    SpeedClass speedClass;
    if (isInCover && !character.IsInMove())
    {
        direction = character.mCoverSlide;
        speedClass = direction == Vector3() ? SpeedClass::Idle : SpeedClass::Slow;
        controller.mMoveDirection = move.mStick;
    }
    else if (character.GetMoveOverride(direction, speedClass))
    {
        controller.mMoveDirection = move.mStick;
    }
    else
    {
        speedClass = ToSpeedClass(ChooseSpeedClass(controller.mSprint, move));
        controller.mMoveDirection = speedClass == SpeedClass::Idle ? Vector3() : Normalised(move.mStick);
        direction = ToWorld(GetAimFrame(character), controller.mMoveDirection);
    }
    character.SetSpeedClass(speedClass);
    character.mMoveInput = direction;
}

/// Returns true if something other than a lack of room prevents a change of posture.
static bool IsBusyForPosture(const ActorClient &character)
{
    const Item *item = character.GetSelectedItem();
    const bool isItemInUse =
        item && ((item->GetKind() == ItemKind::Placeable && item->TestItemStateForAction(item->GetState(), true)) ||
                 (item->GetKind() == ItemKind::Thrown && item->TestItemStateForAction(item->GetState(), false)));
    return isItemInUse || character.IsAirborne() || character.mTurret != kNoEntity;
}

/// Tells the player if he can't do it. Returns `isPossible`.
static bool AnswerPosture(const ActorClient &character, bool isPossible, Posture posture)
{
    PlayerHUD *hud = isPossible ? nullptr : character.GetPlayerHUD();
    if (hud)
    {
        hud->ShowNoStanceChangeHint(posture);
    }
    return isPossible;
}

bool CanToggleCrouch(ActorClient &character)
{
    CharacterLocomotion *loco = character.GetLocomotion();
    if (character.mPostureWait > 0)
    {
        return false;
    }
    if (IsBusyForPosture(character))
    {
        return AnswerPosture(character, false, character.IsCrouched() ? Posture::Stand : Posture::Crouch);
    }
    if (loco && character.IsStanding())
    {
        PrepareCrouchAction(*loco);
    }
    if (!loco || character.IsStanding())
    {
        return true;
    }
    return character.IsProne() ? AnswerPosture(character, ProbeStanceChange(*loco, false), Posture::Crouch)
                               : AnswerPosture(character, ProbeStandUp(*loco), Posture::Stand);
}

bool CanToggleProne(ActorClient &character)
{
    CharacterLocomotion *loco = character.GetLocomotion();
    if (character.mPostureWait > 0)
    {
        return false;
    }
    if (IsBusyForPosture(character))
    {
        return AnswerPosture(character, false, character.IsProne() ? Posture::Stand : Posture::Prone);
    }
    return !loco || (character.IsProne() ? AnswerPosture(character, ProbeStanceChange(*loco, true), Posture::Stand)
                                         : AnswerPosture(character, ProbeLieDown(*loco), Posture::Prone));
}
}
