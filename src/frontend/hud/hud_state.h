#pragma once

// Values that the HUD's pages read. Each has a console name in hud_names.cpp, with its limits. PlayerHUD sets most of
// them each frame.

#include "core/types.h"

namespace Kovra
{
/// HUDState::mReserveRounds of weapons with unlimited ammunition.
inline constexpr i32 kUnlimitedRounds = 500;

struct HUDState
{
    bool mIsEnabled = false;
    f32 mGlobalAlpha = 0;

    // Views
    bool mIsInScope = false;
    bool mUsesBinoculars = false;

    // Stance
    bool mIsStanding = false, mIsCrouched = false, mIsProne = false;
    bool mCannotStand = false, mCannotCrouch = false, mCannotLieDown = false;
    bool mShowsStanceRefusal = false;

    // Reticule
    bool mIsReticuleOnlyForAiming = true;
    bool mIsAiming = false;
    bool mShowsReticule = false;
    bool mFadesReticule = false;
    f32 mReticuleX = 0, mReticuleY = 0; // the spread, 1 at HUDTuning::mReticuleAngle
    i32 mFuseSeconds = 0;               // until the grenade in his hand goes off; 0: there is none
    bool mShowsExplosiveTimer = false;

    // Breath and heart
    bool mHasHeartBeat = false;
    bool mIsHeartShown = true; // blinks
    bool mShowsHeartRate = true;
    bool mCanHoldBreath = false, mCanFocus = false, mCanAssist = false;
    bool mHoldsBreath = false, mIsFocused = false;
    f32 mLongestBreath = 6; // seconds
    f32 mBreathUsed = 0;    // 1: all of it
    f32 mHeartPhase = 0;
    f32 mHeartRateScale = 0;
    f32 mHeartRateChange = 0;
    i32 mHeartRate = 0; // beats a minute

    // Harm
    bool mIsHit = false, mIsHitInScope = false;
    bool mIsNearMiss = false;
    bool mShowsLowHealth = true;
    bool mIsHealing = false;
    f32 mHealth = 0; // a fraction
    f32 mSplatter = 0;
    f32 mFullRecharge = 0, mLowRecharge = 0;
    f32 mDeathFade = 0;

    // Weapon and item
    bool mShowsWeapon = false;
    bool mShowsWheel = false;
    bool mIsNextItemPressed = false, mIsPreviousItemPressed = false;
    bool mIsRiflePressed = false, mIsNextWeaponPressed = false;
    i32 mClipRounds = 0, mReserveRounds = 0;
    bool mIsLowOnAmmo = false;
    bool mHasFiredRifle = false;
    bool mHasToggledZoom = false;
    i32 mScope = -1; // -1: none
    i32 mItemCount = 0;
    bool mAlwaysShowsDrop = false, mShowsDrop = false, mIsDropHidden = false;
    f32 mAimingAidAlpha = 0;

    // Scope
    bool mShowsScopeAmmo = false;
    bool mShowsScopeStance = false;
    bool mShowsScopeHeart = true;

    // Surroundings
    f32 mDirection = 0; // radians
    bool mShowsWind = true;
    f32 mWindStrength = 0.5f; // 0: the strongest from the right; 1: from the left
    f32 mWindSide = 0;        // side to which it blows: 1 right, -1 left
    f32 mCrosswind = 0;       // metres a second, to the right
    bool mShowsAwareness = true, mForcesAwareness = true, mTurnsAwareness = true, mForcesIcons = true;
    f32 mAwarenessVision = 0, mAwarenessDistance = 0, mAwarenessFadeIn = 0, mAwarenessFadeOut = 0;

    // Tasks
    bool mShowsSearch = false;
    f32 mSearchProgress = 0;
    bool mShowsDownTime = false, mShowsRevival = false;
    f32 mDownTime = 0; // seconds until he dies
    f32 mRevival = 0;  // his own, or that of the friend whom he helps
    bool mCarriesPart = false, mShowsPartCollected = false, mShowsPartWarning = false;
    f32 mObjectiveOffset = 0;
    bool mHasAskedWhatToDo = false;
    bool mIsMapOpen = false;
    bool mShowsPriorityTutorial = false;
    bool mShowsMessage = false; // in the place of the level's hint
};
extern HUDState gHUD;
}
