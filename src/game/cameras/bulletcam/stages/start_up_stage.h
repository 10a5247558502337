#pragma once

#include "game/cameras/bulletcam/bullet_cam_shot.h"

namespace Kovra
{
/// The camera stands beside the shooter while the bullet leaves his rifle.
class StartUpStage : public BulletCamShot
{
public:
    using BulletCamShot::BulletCamShot;

    void Init(const StagePresets &presets) override;
    void Link(const BulletCamShot *previous, const BulletCamShot *next) override;
    bool BuildPath() override;
    void Enter() override;
    void Leave() override;
    bool ConsumeTime(f32 &time) override;
    void GetCameraPose(StagePose &pose) override;
    void MirrorSide() override { mAngle = -mAngle; }
    bool GetStartSide() const override { return WrapAngle(mAngle) <= 0; }
    bool GetEndSide() const override { return WrapAngle(mAngle) <= 0; }
    f32 GetStartDistance() const override { return mFirstDistance; }
    f32 GetEndDistance() const override { return mLastDistance; }

private:
    f32 mAnimationSpeed = 0; // of the shooter, a real second
    f32 mFirstDistance = 0, mLastDistance = 0;
    NameHash mTargetLocator = 0, mAnchorLocator = 0; // of the shooter's model
    f32 mAngle = 0;                                  // about the anchor, from where he looks
    bool mUsesAnchorRotation = false;
    Vector3 mTarget, mAnchor;
    Vector3 mSide; // from the anchor to the camera
    Vector3 mMuzzle, mMuzzleDirection;
};
}
