#pragma once

// How hard a player's character breathes. His heart beats faster while he runs and when he is hit, and slows down
// again. Behind a scope he can hold his breath, and concentrates as long as his heart beats slowly enough.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

/// Rates are in beats a minute, and times in seconds.
class ExertionMeter
{
public:
    /// Reads its values from the data.
    explicit ExertionMeter(ActorClient &owner);

    /// Each frame.
    void Update();

    /// Returns false if he has to breathe first, or if his heart beats too fast.
    bool CanHoldBreath() const { return mRecoveryLeft <= 0 && mRate < mHighestStart; }
    bool CanFocus() const { return CanHoldBreath() && mRate < mFocusStart; }
    /// Starts or stops holding his breath. Does nothing if he can't, or already does.
    void SetEmptyLungActive(bool isOn);
    bool IsHoldingBreath() const { return mIsHolding; }
    bool IsFocused() const { return mIsFocused; }
    f32 GetHeartRate() const { return mRate; }
    /// rise: beats a minute.
    void QuickenHeart(f32 rise) { mRate += rise; }
    f32 GetRestingRate() const { return mRestingRate; }
    /// Seconds for which he has held his breath.
    f32 GetHoldTime() const { return mHoldTime; }
    /// The sight left to him, 0 to 1: its borders and colours fade while he concentrates.
    f32 GetSightWidth() const { return mSightWidth; }
    f32 GetSightColour() const { return mSightColour; }
    /// Returns true in a frame in which the heart beats.
    bool HasBeat() const { return mHasBeat; }

private:
    void ReadTuning();
    void UpdateHits(f32 time);
    void UpdateTarget();
    void UpdateHold(f32 time);
    void FollowTarget(f32 time);
    void UpdateSight();
    void EndHold();

    ActorClient &mOwner;
    bool mIsHolding = false, mIsFocused = false, mHasBeat = false;
    bool mIsMoveCounted = false;

    // In the order of the data's attributes.
    f32 mRate = 60;
    f32 mRestingRate = 60;
    f32 mLowestRate = 55;
    f32 mFocusStart = 60; // below it he concentrates from the start
    f32 mFocusEnd = 60;
    f32 mHighestStart = 60;
    f32 mHighestHold = 60;
    f32 mTarget = 60;
    f32 mBeatTimer = 0;
    f32 mRise = 3;                      // a second
    f32 mFalls[3] = {2.5f, 2.5f, 2.5f}; // by posture: standing, crouched, prone
    f32 mRunningRate = 60, mSprintingRate = 60;
    f32 mRunningRise = 3, mSprintingRise = 3;
    f32 mRecoveryLeft = 0;
    f32 mFullRecovery = 3;
    f32 mRecoveryStep = 1, mRecoveryDecay = 0.5f;
    f32 mHoldTime = 0;
    f32 mHoldRise = 10, mIdleFall = 0.1f;
    f32 mMoveRises[3] = {10, 9, 6}; // climbing up, mantling, vaulting
    f32 mHitFactor = 1, mLargestHit = 5;
    f32 mLastHealth = 100;
    f32 mHitPause = 1, mHitPauseLeft = 0;
    f32 mMaximumRate = 180;
    f32 mLeastSightWidth = 0.75f, mLeastSightColour = 0.5f;
    f32 mSightWidthFall = 1, mSightWidthRise = 1, mSightColourRate = 1; // a real second
    f32 mSightWidth = 1, mSightColour = 1;
};
}
