#pragma once

#include "effects/effect_types.h"
#include "game/cameras/bulletcam/bullet_cam_shot.h"

namespace Kovra
{
/// A point of a body, which moves with the bone that it was on.
class BodyPoint
{
public:
    void Set(EntityId entity, i32 bone, const Vector3 &point);
    /// Returns the last position if body or bone have gone.
    Vector3 Get() const;

private:
    EntityId mEntity = kNoEntity;
    i32 mBone = -1;
    Vector3 mPoint; // in the world
    Vector3 mLocal; // of the bone
    bool mIsCarried = false;
};

/// The bullet reaches the victim, goes through him, and leaves him, if it does. Distances are counted from the entry.
class HitStage : public BulletCamShot
{
public:
    using BulletCamShot::BulletCamShot;

    void Init(const StagePresets &presets) override;
    void Link(const BulletCamShot *, const BulletCamShot *next) override { mIsLast = !next; }
    void Enter() override;
    void Leave() override;
    bool ConsumeTime(f32 &time) override;
    f32 GetTimeScale() const override { return mIsLast && mHasHit ? mLateTimeScale : mTimeScale; }
    f32 GetStartDistance() const override { return mStartDistance; }
    f32 GetEndDistance() const override { return mEndDistance; }
    bool UsesVictimParts() const override { return mShowsParts; }
    VictimCut GetFocus() const override;
    VictimCut GetExitFocus() const override;

protected:
    virtual void ReadHitPreset(const Blueprint *preset);
    /// The line through the victim of the running leg, and whether the bullet comes out.
    void PrepareHitPassage();
    Vector3 GetPassagePoint(f32 distance) const { return mEntry + mPassage * distance; }
    /// Returns when the bullet reaches a part of the victim, in seconds of the stage.
    virtual f32 GetPartTime(const VictimPart &part) const;

    f32 mImpactTime = 0, mExitTime = 0;
    f32 mLateTimeScale = 0;
    f32 mStartDistance = 0, mEndDistance = 0;
    NameHash mFlightSound = 0;
    Vector3 mEntry, mPassage; // a point and a unit vector
    f32 mExitDistance = 0;
    u32 mEntrySegment = 0;
    BodyPoint mWound; // the camera looks at it
    BodyPoint mExitWound;
    bool mShowsParts = false;
    f32 mDepthOffset = 0; // metres, of the parts
    u32 mNextPart = 0;
    bool mHasHit = false;
    bool mIsLast = true;
};

/// The camera turns around the victim, and may slow down further for the hit itself.
class HitOrbitStage : public HitStage
{
public:
    using HitStage::HitStage;

    bool BuildPath() override;
    void Enter() override;
    bool ConsumeTime(f32 &time) override;
    void GetCameraPose(StagePose &pose) override;
    f32 GetTimeScale() const override;
    f32 GetTravelRate() const override { return IsInWindow() ? mSlow.mSpinRate : mSpinRate; }
    f32 GetFieldOfView() const override;

protected:
    void ReadHitPreset(const Blueprint *preset) override;

private:
    bool HasWindow() const { return mSlow.mEnd > mSlow.mStart; }
    bool IsInWindow() const { return mElapsed >= mSlow.mStart && mElapsed < mSlow.mEnd; }
    f32 GetPlannedTurn() const;
    f32 FollowWindow(f32 first, f32 last, f32 slowFirst, f32 slowLast) const;

    f32 mOrbitSpeed = 0; // radians a second
    f32 mMostAngle = 0, mLeastRotation = 0;
    struct Window
    {
        f32 mStart = 0, mEnd = 0; // seconds of the stage
        f32 mTimeScale = 0;
        f32 mFirstDistance = 0, mLastDistance = 0;
        f32 mSpinRate = 0;
        f32 mFirstFov = 0, mLastFov = 0;
        f32 mFirstOffset = 0, mLastOffset = 0;
        f32 mOrbitSpeed = 0;
    } mSlow;
    f32 mAngle = 0;
    f32 mSign = 1;
    Vector3 mCentre, mBase;
};

/// The camera moves along a line through the wound. Further parts of the victim may appear, in a wave that spreads from
/// there.
class HitDollyStage : public HitStage
{
public:
    using HitStage::HitStage;

    bool BuildPath() override;
    void Enter() override;
    void Leave() override;
    bool ConsumeTime(f32 &time) override;
    void GetCameraPose(StagePose &pose) override;
    f32 GetFieldOfView() const override;
    VictimCut GetFocus() const override;

protected:
    void ReadHitPreset(const Blueprint *preset) override;
    f32 GetPartTime(const VictimPart &part) const override;

private:
    f32 FollowImpact(f32 first, f32 atImpact, f32 last) const;
    Vector3 FindFocusPlace() const;

    f32 mImpactOffset = 0, mImpactFov = 0;
    struct Wave
    {
        f32 mDistance = 0, mRadius = 0, mOffset = 0; // metres
        i32 mLeastCount = 0, mMostCount = 0;
    } mWave;
    NameHash mWoundEffect = 0; // stays with the wound
    NameHash mFocusBone = 0;
    EffectHandle mEffect{};
    Vector3 mPlace, mDirection;
};

/// Sets off an object in the level, while the camera keeps looking where it looked.
class HitHoldStage : public HitStage
{
public:
    using HitStage::HitStage;

    bool BuildPath() override;
    void Enter() override;
    bool ConsumeTime(f32 &time) override { return AdvanceStageTime(time); }
    void GetCameraPose(StagePose &pose) override;

protected:
    void ReadHitPreset(const Blueprint *preset) override;

private:
    NameHash mContainer = 0;
    EntityId mTarget = kNoEntity;
};

/// The camera follows the bullet through up to four bodies, each with a view and a pace of its own.
class HitVictimStage : public HitStage
{
public:
    static constexpr u32 kMostVictims = 4;

    using HitStage::HitStage;

    bool BuildPath() override;
    void Enter() override;
    bool ConsumeTime(f32 &time) override;
    void GetCameraPose(StagePose &pose) override;
    f32 GetTimeScale() const override;
    f32 GetFieldOfView() const override;

protected:
    void ReadHitPreset(const Blueprint *preset) override;

private:
    struct Victim
    {
        f32 mFirstAngle = 0, mLastAngle = 0;
        f32 mFirstOffset = 0, mLastOffset = 0;
        f32 mFirstFov = 0, mLastFov = 0;
        bool mLooksAtBullet = true, mTracksBullet = true, mInheritsCamera = false;
        f32 mEarlyTimeScale = 0, mInnerTimeScale = 0, mLateTimeScale = 0;
        f32 mDuration = 0, mImpactTime = 0, mExitTime = 0;
        // State while it is played.
        f32 mStart = 0;                            // seconds of the stage
        f32 mFirstDistance = 0, mLastDistance = 0; // of the bullet, from the entry
        Vector3 mPoint;                            // that the camera stands by
    };

    static void ReadVictim(const Blueprint *preset, u32 index, const Victim *previous, Victim &victim);
    bool PlaceVictims();
    bool CheckCamera(Victim &victim, const Vector3 &place, EntityId entity);
    Vector3 GetCameraOffset(const Victim &victim, f32 part) const;
    void TakeNextVictim();
    f32 GetVictimTime() const { return mElapsed - mVictims[mCurrent].mStart; }
    f32 GetVictimPart() const;

    Victim mVictims[kMostVictims];
    u32 mVictimCount = 0;
    u32 mCurrent = 0;
    Vector3 mCameraDirection;
};
}
