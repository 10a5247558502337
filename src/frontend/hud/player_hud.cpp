#include "frontend/hud/player_hud.h"

#include "core/maths/scalar.h"
#include "frontend/hud/awareness_meter.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/prompts.h"
#include "frontend/hud/scope.h"
#include "game/weapons/item_types.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr i32 kNearlyEmpty = 2; // rounds

PlayerHUD::PlayerHUD(EntityId owner) : mOwner(owner)
{
    ReadHUDTuning();
    // Resets everything except settings and values that other code writes.
    const HUDState before = gHUD;
    gHUD = {};
    gHUD.mIsReticuleOnlyForAiming = before.mIsReticuleOnlyForAiming;
    gHUD.mShowsLowHealth = before.mShowsLowHealth;
    gHUD.mAlwaysShowsDrop = before.mAlwaysShowsDrop;
    gHUD.mLongestBreath = before.mLongestBreath;
    gHUD.mHasAskedWhatToDo = before.mHasAskedWhatToDo;
    gHUD.mShowsPriorityTutorial = before.mShowsPriorityTutorial; // the level may have given its hints already
    GetAwarenessMeter().ClearAwarenessMeter();
    ResetScopeDisplay();
}

PlayerHUD::~PlayerHUD()
{
    GetHUDPrompts().ClearHUDPrompts();
    gHUD.mIsEnabled = false;
    gHUD.mIsHit = gHUD.mIsHitInScope = false;
}

void PlayerHUD::UpdatePlayerHUD(const HUDCharacter &character, const HUDFrame &frame)
{
    mCharacter = character;
    GetHUDPrompts().UpdatePromptTimers(frame.mTime);
    UpdateFadeIn(frame);
    UpdateReticuleState(frame.mAspect);
    UpdateThrowableIndicator();
    UpdateHeartRateDisplay(frame);
    UpdateWindMeter();
    UpdateHits(frame.mTime);
    UpdateBulletDropMarker();
    const f32 health = character.mMaximumHealth > 0 ? ClampToUnit(character.mHealth / character.mMaximumHealth) : 0;
    gHUD.mIsHealing = gHUD.mHealth > 0 && health > gHUD.mHealth;
    gHUD.mHealth = health;
    UpdateWeapon();
    UpdateWeaponsDisplay(frame.mTime);
    UpdateItem();
    gHUD.mDirection = std::atan2(-character.mFacing.z, character.mFacing.x);
    UpdateStance(frame.mTime);
    OfferReload();
}

/// Fades the HUD in once the level is playing, not over the loading screen or a black picture.
void PlayerHUD::UpdateFadeIn(const HUDFrame &frame)
{
    constexpr f32 kFadeInTime = 0.3f;
    if (!gHUD.mIsEnabled)
    {
        return;
    }
    mFadeInTime = frame.mIsPlaying ? std::min(mFadeInTime + frame.mTime, kFadeInTime) : 0;
    gHUD.mGlobalAlpha = mFadeInTime / kFadeInTime;
    mShownTime = frame.mIsPlaying ? mShownTime + frame.mTime : 0;
}

void PlayerHUD::UpdateReticuleState(f32 aspect)
{
    const bool isAlive = mCharacter.mHealth > 0;
    gHUD.mIsAiming = isAlive && (mCharacter.mViewMode == ViewMode::Aim || mCharacter.mViewMode == ViewMode::Scope);
    const bool aims = isAlive && (mCharacter.mPosture == Posture::Down || mCharacter.mViewMode == ViewMode::Aim);
    gHUD.mShowsReticule = mCharacter.mIsOnTurret || aims;
    gHUD.mFadesReticule = aims && !mCharacter.mIsOnTurret;
    if (mCharacter.mWeapon.mExists)
    {
        // A page is 16:9 at most.
        constexpr f32 kPageAspect = 16.0f / 9;
        gHUD.mReticuleY = ClampToUnit(mCharacter.mWeapon.mSpread / gHUDTuning.mReticuleAngle);
        gHUD.mReticuleX = ClampToUnit(gHUD.mReticuleY * kPageAspect / std::min(aspect, kPageAspect));
    }
}

void PlayerHUD::UpdateThrowableIndicator()
{
    constexpr f32 kMostShown = 4;
    gHUD.mFuseSeconds = static_cast<i32>(std::ceil(std::min(mCharacter.mItem.mFuseLeft, kMostShown)));
    gHUD.mShowsExplosiveTimer = false;
}

/// Returns -1 to 1: how fast the heart rate falls or rises.
static f32 GetRateOfChange(i32 before, i32 now, f32 seconds)
{
    constexpr f32 kScale = 0.02f; // a change of 50 beats per minute each second gives 1
    return seconds > 0 ? ClampValue(static_cast<f32>(now - before) / seconds * kScale, -1, 1) : 0;
}

void PlayerHUD::UpdateHeartRateDisplay(const HUDFrame &frame)
{
    const HUDCharacter::Breath &breath = mCharacter.mBreath;
    if (!breath.mExists)
    {
        return;
    }
    const bool isScoped = mCharacter.mViewMode == ViewMode::Scope;
    gHUD.mHasHeartBeat = breath.mHasBeat;
    gHUD.mHeartRate = static_cast<i32>(breath.mHeartRate);
    mIsHeartBlinking = isScoped && !gHUD.mCanHoldBreath;

    // The heart sign beats only while visible.
    const bool isSeen = (frame.mIsPageOpen[0] || gHUD.mIsAiming) && mCharacter.mHealth > 0;
    gHUD.mHeartPhase = isSeen ? gHUD.mHeartPhase + breath.mHeartRate / 60 * frame.mTime : 0;
    gHUD.mHeartPhase -= std::floor(gHUD.mHeartPhase);
    constexpr f32 kBlinkRate = 1.5f; // per second
    gHUD.mIsHeartShown =
        gHUD.mShowsHeartRate && (!mIsHeartBlinking || std::sin(2 * kPi * kBlinkRate * frame.mGameTime) >= 0);

    gHUD.mCanHoldBreath = gHUD.mCanAssist = breath.mCanHold;
    gHUD.mCanFocus = breath.mCanFocus;
    gHUD.mHoldsBreath = breath.mIsHeld;
    gHUD.mIsFocused = breath.mIsFocused;
    gHUD.mHeartRateScale = ClampToUnit(static_cast<f32>(gHUD.mHeartRate) * 0.01f);
    constexpr i32 kCalm = 60;
    if (gHUD.mHeartRate != mLastHeartRate || gHUD.mHeartRate == kCalm)
    {
        gHUD.mHeartRateChange = 0.5f + 0.5f * GetRateOfChange(mLastHeartRate, gHUD.mHeartRate, frame.mTime);
    }
    mLastHeartRate = gHUD.mHeartRate;
    if (gHUD.mLongestBreath > 0)
    {
        gHUD.mBreathUsed = breath.mIsHeld ? ClampToUnit(breath.mHoldTime / gHUD.mLongestBreath) : 0;
    }
}

/// Shows only the wind across the player's view: that is what moves a bullet aside.
void PlayerHUD::UpdateWindMeter()
{
    gHUD.mShowsWind = mCharacter.mIsWindy;
    if (!gHUD.mShowsWind)
    {
        return;
    }
    const Vector3 &facing = mCharacter.mFacing;
    const f32 length = std::hypot(facing.x, facing.z);
    const Vector3 &wind = mCharacter.mWind;
    gHUD.mCrosswind = length > 0 ? (wind.x * facing.z - wind.z * facing.x) / length : 0;
    const f32 share = gHUDTuning.mLargestWind > 0 ? gHUD.mCrosswind / gHUDTuning.mLargestWind : 0;
    gHUD.mWindStrength = ClampToUnit(0.5f + 0.5f * share);
    gHUD.mWindSide = share > 0 ? 1 : share < 0 ? -1 : 0;
}

/// Shows where the shot will land while the player holds his breath.
void PlayerHUD::UpdateBulletDropMarker()
{
    const HUDCharacter::Weapon &weapon = mCharacter.mWeapon;
    gHUD.mShowsDrop = weapon.mHits && (gHUD.mAlwaysShowsDrop || (weapon.mHasAimAid && mCharacter.mBreath.mIsHeld));
    gHUD.mIsDropHidden = gHUD.mShowsDrop && weapon.mIsImpactHidden;
}

void PlayerHUD::AddHitIndicator(EntityId attacker, const Vector3 &place)
{
    if (attacker != mOwner && attacker != kNoEntity)
    {
        gHUD.mIsHitInScope |= mHits.AddHitIndicator(attacker, place, gHUDTuning.mHitTime);
    }
    gHUD.mIsHit = true;
    mHitTimeLeft = gHUDTuning.mHitTime;
}

void PlayerHUD::TriggerNearMiss()
{
    if (gHUD.mHealth == 1 && !gHUD.mIsHit && !gHUD.mIsHitInScope)
    {
        gHUD.mIsNearMiss = true;
        mNearMissLeft = gHUDTuning.mNearMissTime;
    }
}

void PlayerHUD::UpdateHits(f32 seconds)
{
    mHits.UpdateHitIndicators(seconds);
    mHitTimeLeft -= seconds;
    gHUD.mIsHitInScope = mHits.Get().mCount > 0;
    gHUD.mIsHit = gHUD.mIsHit && (gHUD.mIsHitInScope || mHitTimeLeft > 0);
    mNearMissLeft = std::max(mNearMissLeft - seconds, 0.0f);
    gHUD.mIsNearMiss = gHUD.mIsNearMiss && mNearMissLeft > 0;
}

void PlayerHUD::UpdateWeapon()
{
    const HUDCharacter::Weapon &weapon = mCharacter.mWeapon;
    gHUD.mScope = -1;
    gHUD.mHasFiredRifle = false;
    if (!weapon.mExists)
    {
        return;
    }
    if (weapon.mType != ItemType::kBinoculars)
    {
        gHUD.mClipRounds = static_cast<i32>(weapon.mClip);
        gHUD.mReserveRounds = weapon.mIsUnlimited
                                  ? kUnlimitedRounds
                                  : static_cast<i32>(std::min<u32>(weapon.mReserve, kUnlimitedRounds - 1));
    }
    if (weapon.mType == ItemType::kRifle)
    {
        gHUD.mScope = weapon.mScope;
        gHUD.mHasFiredRifle = weapon.mIsFired;
        gHUD.mIsLowOnAmmo = gHUD.mReserveRounds == 0;
        if (weapon.mIsFired || gHUD.mClipRounds <= kNearlyEmpty)
        {
            ShowScopeAmmo(gHUD.mClipRounds <= kNearlyEmpty);
        }
        return;
    }
    gHUD.mIsLowOnAmmo = gHUD.mClipRounds == 0 && gHUD.mReserveRounds == 0 && weapon.mIsFirstWeaponEmpty;
}

/// Shows an empty weapon once, then not again until the player tries to fire it.
void PlayerHUD::UpdateWeaponsDisplay(f32 seconds)
{
    const HUDCharacter::Weapon &weapon = mCharacter.mWeapon;
    const bool hasNone = gHUD.mClipRounds == 0 && gHUD.mReserveRounds == 0;
    const bool isWeaponShown =
        weapon.mExists && weapon.mIsFirearm && (weapon.mIsUsed || (!hasNone && gHUD.mClipRounds == 0));
    if (isWeaponShown || (mCharacter.mItem.mIsThrown && mCharacter.mItem.mIsUsed))
    {
        gHUD.mShowsWeapon = true;
        mWeaponTimer = 0;
    }
    if (gHUD.mShowsWeapon)
    {
        mWeaponTimer += seconds;
        gHUD.mShowsWeapon = mWeaponTimer < gHUDTuning.mWeaponTime;
    }
}

void PlayerHUD::UpdateItem()
{
    constexpr u32 kMostItems = 100;
    const char *name = mCharacter.mItem.mExists ? mCharacter.mItem.mName : nullptr;
    if (name && mLastItem && name != mLastItem) // the player has chosen another item
    {
        gHUD.mShowsWeapon = true;
        RestartWeaponTimer();
    }
    mLastItem = name;
    gHUD.mItemCount = mCharacter.mItem.mExists ? static_cast<i32>(std::min(mCharacter.mItem.mCount, kMostItems)) : 0;
}

void PlayerHUD::ShowNoStanceChangeHint(Posture posture)
{
    constexpr f32 kTime = 2; // seconds
    gHUD.mCannotCrouch = posture == Posture::Crouch;
    gHUD.mCannotLieDown = posture == Posture::Prone;
    gHUD.mCannotStand = posture == Posture::Stand;
    mStanceHintLeft = mStanceHintLeft > 0 ? mStanceHintLeft : kTime;
}

void PlayerHUD::UpdateStance(f32 seconds)
{
    mStanceHintLeft = std::max(mStanceHintLeft - seconds, 0.0f);
    gHUD.mShowsStanceRefusal = mStanceHintLeft > 0;
    if (!gHUD.mShowsStanceRefusal)
    {
        gHUD.mCannotStand = gHUD.mCannotCrouch = gHUD.mCannotLieDown = false;
    }
    const bool isFree = !gHUD.mCannotStand && !gHUD.mCannotCrouch && !gHUD.mCannotLieDown;
    gHUD.mIsProne = isFree && mCharacter.mPosture == Posture::Prone;
    gHUD.mIsCrouched = isFree && mCharacter.mPosture == Posture::Crouch;
    gHUD.mIsStanding = isFree && !gHUD.mIsProne && !gHUD.mIsCrouched;
}

void PlayerHUD::OfferReload()
{
    const HUDCharacter::Weapon &weapon = mCharacter.mWeapon;
    const bool canReload = mCharacter.mHealth > 0 && weapon.mIsFirearm && weapon.mClip == 0 && !weapon.mIsReloading &&
                           (weapon.mReserve > 0 || weapon.mIsUnlimited);
    GetHUDPrompts().OfferAction(PromptId::Reload, canReload);
}
}
