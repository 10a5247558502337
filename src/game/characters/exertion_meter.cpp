#include "game/characters/exertion_meter.h"

#include "core/maths/easing.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/breath_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/weapons/item.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
ExertionMeter::ExertionMeter(ActorClient &owner) : mOwner(owner), mLastHealth(owner.GetHealth())
{
    ReadTuning();
}

void ExertionMeter::ReadTuning()
{
    const Blueprint *tuning = FindBlueprint(kPlayerCategory, IsAdversarialGame() ? kMatchBreathTuning : kBreathTuning);
    if (!tuning)
    {
        return;
    }
    const auto read = [tuning](f32 &value, NameHash attribute) { value = GetBlueprintFloat(tuning, attribute, value); };
    // Missing values are the same as at rest.
    read(mRestingRate, BreathAttribute::kRestingRate);
    read(mLowestRate, BreathAttribute::kLowestRate);
    mFocusStart = mFocusEnd = mHighestStart = mHighestHold = mRestingRate;
    read(mFocusStart, BreathAttribute::kFocusStart);
    read(mFocusEnd, BreathAttribute::kFocusEnd);
    read(mHighestStart, BreathAttribute::kHighestStart);
    read(mHighestHold, BreathAttribute::kHighestHold);
    mRate = mTarget = mRestingRate;
    read(mRunningRate, BreathAttribute::kRunningRate);
    read(mSprintingRate, BreathAttribute::kSprintingRate);
    read(mRunningRise, BreathAttribute::kRunningRise);
    read(mSprintingRise, BreathAttribute::kSprintingRise);
    mRise = mRunningRise;
    read(mFalls[0], BreathAttribute::kFalls[0]);
    mFalls[1] = mFalls[0];
    read(mFalls[1], BreathAttribute::kFalls[1]);
    mFalls[2] = mFalls[1];
    read(mFalls[2], BreathAttribute::kFalls[2]);
    read(mMoveRises[0], 0x87092024);
    read(mMoveRises[1], 0x6A92B9C4);
    read(mMoveRises[2], 0x88100BA1);
    read(mFullRecovery, 0x5A1C5977);
    read(mRecoveryStep, 0x31E2BB28);
    read(mRecoveryDecay, 0x273E8447);
    read(mHoldRise, 0x72B20E79);
    read(mIdleFall, 0x3104C418);
    read(mHitFactor, 0x29FC5CA2);
    read(mLargestHit, BreathAttribute::kLargestHit);
    read(mHitPause, 0xDB7E1AAE);
    read(mMaximumRate, 0x3288B4B6);
    read(mLeastSightWidth, 0xFBC3262D);
    read(mLeastSightColour, 0x9EBF9D45);
    read(mSightWidthFall, 0xF0E99100);
    read(mSightWidthRise, 0x5B2E2340);
    read(mSightColourRate, 0x9DD5EA7F);
}

void ExertionMeter::SetEmptyLungActive(bool isOn)
{
    if (isOn == mIsHolding || (isOn && !CanHoldBreath()))
    {
        return;
    }
    if (!isOn)
    {
        EndHold();
        return;
    }
    mIsHolding = true;
    mRecoveryLeft = mFullRecovery;
    if (mRate > mRestingRate && mRecoveryStep > 0)
    {
        mRecoveryLeft *= std::pow(1 - mRecoveryDecay, (mRate - mRestingRate) / mRecoveryStep);
    }
    mHoldTime = 0;
    mIsFocused = mIsFocused || mRate < mFocusStart;
    mOwner.RequestCharacterLoopSound(BreathSounds::HoldsBreath);
}

void ExertionMeter::EndHold()
{
    if (IsPlayerCharacter(mOwner.GetId()))
    {
        NoteHeldBreath(mHoldTime);
    }
    mIsHolding = mIsFocused = false;
    mOwner.RequestCharacterLoopSound(BreathSounds::BreathesOut);
}

void ExertionMeter::UpdateHits(f32 time)
{
    if (mHitPauseLeft > 0)
    {
        mHitPauseLeft -= time; // what he loses meanwhile counts afterwards
        return;
    }
    const f32 health = mOwner.GetHealth();
    if (health < mLastHealth && mOwner.GetMaximumHealth() > 0)
    {
        const f32 rise = (mLastHealth - health) / mOwner.GetMaximumHealth() * 100 * mHitFactor;
        mRate += std::min(mLargestHit, rise);
        mHitPauseLeft = mHitPause;
    }
    mLastHealth = health;
}

void ExertionMeter::UpdateTarget()
{
    // Climbing costs breath once per move.
    const MoveKind move = mOwner.GetCurrentMoveKind();
    if (!mOwner.IsInMove())
    {
        mIsMoveCounted = false;
    }
    else if (!mIsMoveCounted && move >= MoveKind::Vault && move <= MoveKind::ClimbUp)
    {
        mRate += mMoveRises[3 - i32(move)];
        mIsMoveCounted = true;
    }
    const SpeedClass speed = mOwner.GetSpeedClass();
    mTarget = mRestingRate;
    if (mOwner.GetPostureWithItem() == Posture::Prone)
    {
        return;
    }
    if (speed == SpeedClass::Medium)
    {
        mTarget = mRunningRate;
        mRise = mRunningRise;
    }
    else if (speed == SpeedClass::Sprint)
    {
        mTarget = std::max(mRate, mSprintingRate);
        mRise = mSprintingRise;
    }
}

void ExertionMeter::UpdateHold(f32 time)
{
    if (mIsHolding)
    {
        mRate += mHoldRise * time;
        mTarget = mRate;
        mHoldTime += time;
        mIsFocused = mIsFocused && mRate < mFocusEnd;
        if (mRate >= mHighestHold)
        {
            EndHold();
        }
        return;
    }
    mRecoveryLeft = std::max(mRecoveryLeft - time, 0.0f);
    const Item *weapon = mOwner.GetCurrentWeapon();
    const bool isActing = weapon && weapon->GetState() == ItemState::Acting;
    if (mOwner.GetSpeedClass() == SpeedClass::Idle && !mOwner.IsInMove() && !isActing && mRate <= mRestingRate)
    {
        mRate = std::max(mRate - mIdleFall * time, mLowestRate);
        mTarget = mRate;
    }
}

void ExertionMeter::FollowTarget(f32 time)
{
    const Posture posture = mOwner.GetPosture();
    const f32 fall = mFalls[posture == Posture::Stand ? 0 : posture == Posture::Crouch ? 1 : 2];
    mRate = mRate < mTarget ? std::min(mRate + mRise * time, mTarget) : std::max(mRate - fall * time, mTarget);
    mRate = std::min(mRate, mMaximumRate);
    mBeatTimer += time;
    const f32 interval = 60 / std::max(mRate, 1.0f);
    mHasBeat = mBeatTimer >= interval;
    mBeatTimer = mHasBeat ? std::fmod(mBeatTimer, interval) : mBeatTimer;
}

void ExertionMeter::UpdateSight()
{
    const f32 time = gFrameTimer.mFrameTime; // slow motion doesn't slow his eyes
    mSightWidth = MoveTowards(
        mSightWidth, mIsFocused ? mLeastSightWidth : 1, (mIsFocused ? mSightWidthFall : mSightWidthRise) * time);
    mSightColour = MoveTowards(mSightColour, mIsFocused ? mLeastSightColour : 1, mSightColourRate * time);
}

void ExertionMeter::Update()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    UpdateHits(time);
    UpdateTarget();
    UpdateHold(time);
    FollowTarget(time);
    if (time > 0)
    {
        UpdateSight();
    }
}
}
