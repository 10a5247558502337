#pragma once

#include "game/cameras/bulletcam/bullet_cam_shot.h"
#include "game/cameras/bulletcam/flight_model.h"

namespace Kovra
{
/// The bullet in flight and, if no other stage follows, its hit.
class TravelStageBase : public BulletCamShot
{
public:
    using BulletCamShot::BulletCamShot;

    void Init(const StagePresets &presets) override;
    void Link(const BulletCamShot *previous, const BulletCamShot *next) override;
    void Enter() override;
    bool ConsumeTime(f32 &time) override;
    f32 GetTimeScale() const override { return mIsLast && mHasHit ? mLateTimeScale : mTimeScale; }
    f32 GetStartDistance() const override { return mStartDistance; }
    f32 GetEndDistance() const override { return mEndOffset; }

protected:
    virtual void ReadTravelPreset(const Blueprint *preset) = 0;
    /// Returns the bullet's distance along the leg. start: where the stage takes the bullet over.
    f32 GetBulletDistance(f32 start) const;
    void PlaceBullet(StagePose &pose, f32 distance) const;

    f32 mImpactTime = 0;
    f32 mLateTimeScale = 0;
    f32 mStartDistance = 0;
    f32 mEndOffset = 0; // from the end of the leg
    NameHash mSound = 0;
    f32 mSoundTime = 0;
    bool mHasHit = false;
    bool mIsFirst = true, mIsLast = true;
};

/// The camera flies along, and swings around the line of flight.
class TravelStage : public TravelStageBase
{
public:
    using TravelStageBase::TravelStageBase;

    bool BuildPath() override;
    void Enter() override;
    void GetCameraPose(StagePose &pose) override;
    void MirrorSide() override;
    bool GetStartSide() const override;
    bool GetEndSide() const override;
    bool AllowsRicochet() const override { return false; }

protected:
    void ReadTravelPreset(const Blueprint *preset) override;

private:
    void CheckSwings(f32 end);
    bool FindFreeInterval(f32 end);
    void NoteObstruction(const Vector3 &camera);

    Wobble mWobble;
    f32 mLeastFree = 1;                    // part of the path
    f32 mSlowest = 0.1f, mFastest = 1e30f; // metres a second of real time
    f32 mCameraRadius = 1;
    NameHash mObstructionSound = 0;
    bool mLooksAtBullet = true; // also after the hit
    bool mKeepsWobble = false;
    f32 mFreeStart = 0, mFreeEnd = 0; // metres along the path
    Vector3 mFixedPlace, mLookPoint;
    Vector3 mLastPlace;
    EntityId mTarget = kNoEntity;
    bool mHasPlayedObstruction = false;
};

/// The camera stands by the victim, and turns to him from the shooter while the bullet comes.
class TravelVictimStage : public TravelStageBase
{
public:
    using TravelStageBase::TravelStageBase;

    bool BuildPath() override;
    void Enter() override;
    void GetCameraPose(StagePose &pose) override;
    f32 GetFieldOfView() const override;
    void MirrorSide() override;
    bool GetStartSide() const override { return mFirstSide <= 0; }
    bool GetEndSide() const override { return mLastSide <= 0; }

protected:
    void ReadTravelPreset(const Blueprint *preset) override;

private:
    bool FindPlaces(EntityId victim);

    NameHash mShooterLocator = 0, mTargetLocator = 0, mAnchorLocator = 0;
    f32 mFirstLook = 0, mLastLook = 0; // 0 at the shooter, 1 at the victim
    f32 mFirstSide = 0, mLastSide = 0; // metres
    f32 mNearFov = 0, mNearDistance = 0, mFarDistance = 0;
    Vector3 mShooter, mTarget, mAnchor;
    f32 mStartFov = 0;
};
}
