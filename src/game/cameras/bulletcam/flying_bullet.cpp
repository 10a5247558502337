#include "game/cameras/bulletcam/flying_bullet.h"

#include "effects/effects.h"
#include "game/cameras/bulletcam/bullet_cam_attributes.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
void FlyingBullet::Start(const Blueprint &camera, const Vector3 &position, const Vector3 &direction)
{
    End();
    mPosition = position;
    mDirection = direction;
    mSpin = mTumble = 0;
    mHasJumped = mTumbles = mIsSpent = false;
    mModel = GetBlueprintInt(&camera, BulletCamAttribute::kModel, 0);
    mSpentModel = GetBlueprintInt(&camera, BulletCamAttribute::kSpentModel, 0);
    mTrailName = GetBlueprintInt(&camera, BulletCamAttribute::kTrail, 0);
    mSpentTrailName = GetBlueprintInt(&camera, BulletCamAttribute::kSpentTrail, 0);
    mTrail = mModel != 0 ? SpawnEffectAt(position, -direction, mTrailName) : kNoEffect;
}

void FlyingBullet::End()
{
    mModel = 0;
    mInstance.Clear();
    ReleaseEffect(mTrail);
    ReleaseEffect(mSpentTrail);
}

Matrix3 FlyingBullet::GetOrientation() const
{
    return MatrixFromDirection(mDirection) * MatrixFromEulerAngles({mTumble * 0.85f, mTumble * 0.15f, mSpin});
}

Vector3 FlyingBullet::GetTail() const
{
    ModelPlace tail;
    ModelInstance *model = GetInstance();
    return model && model->FindModelLocator(kBulletTail, tail, false)
               ? mPosition + ToWorld(GetOrientation(), tail.mPosition)
               : mPosition;
}

void FlyingBullet::Move(const Vector3 &position, const Vector3 &direction, f32 turn)
{
    mPosition = position;
    mDirection = direction;
    mSpin = std::fmod(mSpin + turn, 2 * kPi);
    mTumble = mTumbles ? mTumble - turn * 0.8f : 0;
    if (mHasJumped && mTrail != kNoEffect)
    {
        constexpr f32 kBehind = 10; // metres: as if it had always been there
        ReleaseEffect(mTrail);
        mTrail = SpawnEffectAt(position - direction * kBehind, -direction, mTrailName);
    }
    else if (!mIsSpent)
    {
        SetEffectTransform(mTrail, GetTail(), MatrixFromDirection(-direction));
    }
    mHasJumped = false;
    SetEffectTransform(mSpentTrail, GetTail(), MatrixFromDirection(-direction));
}

void FlyingBullet::Spend()
{
    mTumbles = true;
    if (mIsSpent || mModel == 0)
    {
        return;
    }
    mIsSpent = true;
    mModel = mSpentModel != 0 ? mSpentModel : mModel;
    StopEffect(mTrail, false);
    mSpentTrail = mSpentTrailName != 0 ? SpawnEffectAt(mPosition, -mDirection, mSpentTrailName) : kNoEffect;
}

void FlyingBullet::Draw()
{
    if (mModel != 0)
    {
        mInstance.Draw(0, mModel, mPosition, GetOrientation());
    }
}
}
