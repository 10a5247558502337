#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
inline constexpr NameHash kHUDCategory = HashName("HUD");
inline constexpr NameHash kHUDTuningName = HashName("HUD"); // blueprint of that category

/// How long the HUD shows things, in seconds, and from which limits on.
struct HUDTuning
{
    f32 mWeaponTime = 6;
    f32 mReticuleAngle = 0.3491f; // radians, of a spread that fills the reticule
    f32 mScopeTime = 3;
    f32 mInfoPromptTime = 3, mSpecialPromptTime = 3, mTutorialTime = 3;
    i32 mMostActionPrompts = 3;
    f32 mHitTime = 1;
    f32 mNearMissTime = 0.5f;
    f32 mObjectiveTime = 5; // of each line
    f32 mObjectiveLineDelay = 1;
    f32 mSupplyDistance = 20; // metres within which the player is shown ammunition that he can use
    f32 mLargestWind = 50;    // metres a second across the view, which fill the meter

    NameHash mSearchPicture = 0, mRevivalPicture = 0; // beside the progress bar; 0: none

    // Names of sounds; 0: none.
    NameHash mNoticedSound = 0, mLostSound = 0; // by an enemy
    NameHash mNewObjectiveSound = 0, mDoneObjectiveSound = 0;
    NameHash mFriendLostSound = 0, mFriendUpSound = 0;
    NameHash mFriendDownSound = 0; // loops while one of them is down
};
extern HUDTuning gHUDTuning;

/// Reads the tuning from its blueprint, with the initial value for whatever that lacks. Without the blueprint nothing
/// changes.
void ReadHUDTuning();
}
