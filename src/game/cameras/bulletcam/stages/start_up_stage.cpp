#include "game/cameras/bulletcam/stages/start_up_stage.h"

#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/weapons/weapon_attributes.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
void StartUpStage::Init(const StagePresets &presets)
{
    const Blueprint *preset = presets.mStartUp;
    ReadPreset(preset);
    mAnimationSpeed = ReadStageFloat(preset, "Shooter.AnimationSpeed");
    mFirstDistance = ReadStageFloat(preset, "Bullet.Distance.Initial");
    mLastDistance = ReadStageFloat(preset, "Bullet.Distance.Final");
    mTargetLocator = GetBlueprintInt(preset, HashName("Camera.Target"), 0);
    mAnchorLocator = GetBlueprintInt(preset, HashName("Camera.Anchor"), 0);
    mAngle = ReadStageAngle(preset, "Camera.Angle");
    mUsesAnchorRotation = GetBlueprintBool(preset, HashName("Camera.UseAnchorRotation"), false);
}

void StartUpStage::Link(const BulletCamShot *, const BulletCamShot *next)
{
    if (next && next->GetStartSide() != GetEndSide())
    {
        MirrorSide();
    }
}

bool StartUpStage::BuildPath()
{
    const EntityId shooterId = mOwner.GetShooter();
    const ActorClient *shooter = FindActorClient(shooterId);
    Matrix3 orientation;
    if (!HasDuration() || !shooter || shooter->IsProne() ||
        !mOwner.FindShooterPlace(mTargetLocator, mTarget, orientation) ||
        !mOwner.FindShooterPlace(mAnchorLocator, mAnchor, orientation))
    {
        return false;
    }
    if (!mUsesAnchorRotation)
    {
        const Vector3 look = shooter->GetLookDirection();
        orientation = MatrixFromDirection({look.x, 0, look.z});
    }
    mSide = ToWorld(orientation, {std::sin(mAngle), 0, std::cos(mAngle)});
    Vector3 start = mAnchor + mSide * mFirstOffset, end = mAnchor + mSide * mLastOffset;
    if (!CheckCameraPath(start, end, mTarget, shooterId))
    {
        return false;
    }
    mFirstOffset = Dot3(start - mAnchor, mSide);
    mLastOffset = Dot3(end - mAnchor, mSide);
    return true;
}

void StartUpStage::Enter()
{
    BulletCamShot::Enter();
    Matrix3 muzzle;
    if (mOwner.FindShooterPlace(kMuzzleLocator, mMuzzle, muzzle))
    {
        mMuzzleDirection = muzzle.GetForward();
    }
    else
    {
        mMuzzle = mOwner.GetFlightStart();
        mMuzzleDirection = mOwner.GetFlightDirection();
    }
}

void StartUpStage::Leave()
{
    mOwner.ReleaseShooter();
}

bool StartUpStage::ConsumeTime(f32 &time)
{
    const f32 before = mElapsed;
    const bool goesOn = AdvanceStageTime(time);
    const ActorClient *shooter = FindActorClient(mOwner.GetShooter());
    if (shooter && shooter->GetModel() && mAnimationSpeed > 0)
    {
        shooter->GetModel()->TickModelAnimation((mElapsed - before) * mAnimationSpeed, true);
    }
    return goesOn;
}

void StartUpStage::GetCameraPose(StagePose &pose)
{
    const f32 part = GetProgress();
    pose.mBulletPosition = mMuzzle + mMuzzleDirection * Interpolate(mFirstDistance, mLastDistance, part);
    pose.mBulletDirection = mMuzzleDirection;
    pose.mPosition = mAnchor + mSide * Interpolate(mFirstOffset, mLastOffset, part);
    pose.mOrientation = MatrixFromDirection(mTarget - pose.mPosition);
}
}
