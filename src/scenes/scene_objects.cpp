#include "scenes/scene_objects.h"

#include "animation/animation_clip.h"
#include "core/maths/scalar.h"
#include "entity/core/client_object.h"
#include "gui/draw2d/screen_bars.h"
#include "physics/physics_component.h"
#include "render/core/view.h"
#include "scenes/cutscene_character.h"

#include <cmath>
#include <utility>

namespace Kovra
{
CutsceneSceneObject::~CutsceneSceneObject()
{
    DestroyPhysicsBody(mBody);
}

void CutsceneSceneObject::Begin()
{
    mTime = 0;
    mIsCarried = false;
    mTracks.Restart();
    mPosition = mTracks.GetPosition(0);
    mOrientation = mTracks.GetOrientation(0);
    BindEntity(true);
}

void CutsceneSceneObject::End()
{
    BindEntity(false);
    DestroyPhysicsBody(std::exchange(mBody, nullptr));
}

void CutsceneSceneObject::BindEntity(bool isOn)
{
    PlacedClientObject *entity = mControlled != kNoEntity ? FindPlacedObject(mControlled) : nullptr;
    mWaitsForEntity = isOn && !entity && mControlled != kNoEntity;
    if (entity && isOn != mHasHidden)
    {
        entity->SetHiddenBit2(isOn);
    }
    mHasHidden = entity && isOn;
}

void CutsceneSceneObject::Place(const Vector3 &position, const Matrix3 &orientation)
{
    mPosition = position;
    mOrientation = orientation;
}

void CutsceneSceneObject::Update(f32 dt)
{
    if (mWaitsForEntity)
    {
        BindEntity(true);
    }
    if (mTracks.IsEmpty())
    {
        return;
    }
    if (!(mFlags & ClockStands))
    {
        mTime += dt;
        mTracks.SelectAt(mTime);
    }
    if (!mIsCarried)
    {
        Place(mTracks.GetPosition(mTime), mTracks.GetOrientation(mTime));
    }
    if (mFlags & HasBody)
    {
        MoveBody();
    }
}

void CutsceneSceneObject::MoveBody()
{
    if (!mBody)
    {
        mBody = CreatePhysicsComponent(BodyKind::OwnerMoved);
        if (!mBody || !ShapeBody(*mBody))
        {
            DestroyPhysicsBody(std::exchange(mBody, nullptr));
            return;
        }
    }
    mBody->SetPhysicsBodyPosition(mPosition);
    mBody->SetPhysicsBodyOrientation(mOrientation);
}

void CutsceneSceneObject::TransferFields(SceneFields &fields) const
{
    fields(mName);
    fields.From(5, mEntity);
    fields.From(14, mControlled);
    fields.From(12, mFlags);
    fields.Unused(fields.mVersion >= 20 ? 4 : 0);
}

// Camera

void CutsceneCamera::Begin()
{
    CutsceneSceneObject::Begin();
    mTarget = mScene.FindObject(mTargetName.GetText());
    mClip = nullptr;
    mFieldOfViewBefore = mFieldOfView;
    mLookLimitsBefore = mLookLimits;
    mShakeFrom = mShakeTo = mShake;
    mShakeStart = mShakeEnd = mShakePhase = 0;
    const RenderView &view = GetCurrentView();
    const bool isHorizontal = mScene.mFlags & CutsceneObject::MeasuresWidth;
    mStartView = {view.mPosition, view.mOrientation, 2 * (isHorizontal ? view.mHorizontal : view.mVertical).mAngle};
    if (!mScene.GetCurrentCamera())
    {
        mScene.SetCurrentCamera(*this);
    }
}

void CutsceneCamera::End()
{
    CutsceneSceneObject::End();
    mFieldOfView = mFieldOfViewBefore;
    mLookLimits = mLookLimitsBefore;
}

void CutsceneCamera::Update(f32 dt)
{
    if (mTracks.IsEmpty())
    {
        return;
    }
    CutsceneSceneObject::Update(dt);
    Aim();
    ApplyClip();
    Shake(dt);
    if (mScene.GetCurrentCamera() == this && mScene.TakesView())
    {
        GiveView();
    }
}

void CutsceneCamera::Aim()
{
    if (!mTarget || mTarget->mTracks.IsEmpty() || (mClip && !(mFlags & AimsDuringClip)))
    {
        return;
    }
    mOrientation = MatrixFromDirection(mTarget->GetLookAtPoint() - mPosition);
    if (mTracks.GetCurrent()->mFlags & CutsceneTrack::RollsByKeys)
    {
        const Matrix3 turn = mTracks.GetOrientation(mTime);
        mOrientation = mOrientation * MatrixFromEulerAngles({0, 0, std::atan2(turn.m[1][0], turn.m[1][1])});
    }
}

void CutsceneCamera::PlayCameraAnimation(i32 index, f32 startTime)
{
    const char *name = mScene.mClips.Find(index);
    mClip = name ? FindAnimationClip(HashName(name)) : nullptr;
    mClipStart = startTime;
}

void CutsceneCamera::ApplyClip()
{
    if (!mClip || mClip->mDuration <= 0)
    {
        return;
    }
    f32 time = (mScene.GetTime() - mClipStart) / mClip->mDuration;
    time = mFlags & LoopsCameraClip ? time - std::floor(time) : time;
    BoneTransform move;
    if (EvaluateTrack(*mClip, 0, ClampToUnit(time), move, nullptr))
    {
        mPosition += ToWorld(mOrientation, move.mPosition);
        mOrientation = mOrientation * MatrixFromQuaternion(move.mRotation);
    }
}

/// If one of the two is off, fades only the angles of the other, so that its rhythm stays.
static NoiseRotation MixShakes(const NoiseRotation &from, const NoiseRotation &to, f32 part)
{
    if (!from.mIsOn || !to.mIsOn)
    {
        NoiseRotation shake = from.mIsOn ? from : to;
        shake.mAngles *= from.mIsOn ? 1 - part : part;
        return shake;
    }
    return {.mFrequency = BlendValue(from.mFrequency, to.mFrequency, part),
            .mAngles = LerpVector3(from.mAngles, to.mAngles, part),
            .mStrengthScale = BlendValue(from.mStrengthScale, to.mStrengthScale, part),
            .mLeastStrength = BlendValue(from.mLeastStrength, to.mLeastStrength, part),
            .mIsOn = true};
}

void CutsceneCamera::BlendShake(const NoiseRotation &shake, f32 seconds)
{
    mShakeFrom = mShakeTo;
    mShakeTo = shake;
    mShakeStart = mTime;
    mShakeEnd = mTime + seconds;
}

void CutsceneCamera::Shake(f32 dt)
{
    const f32 part = mTime >= mShakeEnd ? 1 : ClampToUnit((mTime - mShakeStart) / (mShakeEnd - mShakeStart));
    NoiseRotate(MixShakes(mShakeFrom, mShakeTo, part), dt, GetSpeed(), mShakePhase, mOrientation);
}

void CutsceneCamera::GiveView()
{
    const bool isHorizontal = mScene.mFlags & CutsceneObject::MeasuresWidth;
    Vector3 place = mPosition;
    if (mScene.mFlags & CutsceneObject::MovesWithView)
    {
        place += mStartView.mPosition;
    }
    ApplyScriptedCamera({.mStart = mStartView,
                         .mTarget = {place, mOrientation, mFieldOfView},
                         .mBlendTime = mBlendTime,
                         .mElapsed = mScene.GetTime(),
                         .mIsFovHorizontal = isHorizontal,
                         .mLetterboxAspect = GetLetterboxAspect()});
    ApplyCameraDepthRange(mViewFlags & SetsNear ? mNear : -1, mViewFlags & SetsFar ? mFar : -1);
}

/// Older records store the horizontal angle of a 16:9 picture.
static f32 GetVerticalAngle(f32 horizontal)
{
    constexpr f32 kWide = 16.0f / 9;
    return 2 * std::atan(std::tan(horizontal / 2) / kWide);
}

void TransferShake(SceneFields &fields, const NoiseRotation &shake)
{
    const u32 version = fields.Value(2u);
    fields.Set(shake.mIsOn, version > 1 ? fields.Value(u32(shake.mIsOn)) & 1 : version != 0);
    fields(shake.mFrequency,
           shake.mAngles.x,
           shake.mAngles.z,
           shake.mAngles.y,
           shake.mStrengthScale,
           shake.mLeastStrength);
}

void CutsceneCamera::TransferFields(SceneFields &fields) const
{
    CutsceneSceneObject::TransferFields(fields);
    fields.From(12, mTargetName);
    if (fields.mVersion < 12)
    {
        DynamicString &target = fields.Edit(mTargetName);
        target.AssignText("Camera Target");
        for (const CutsceneSceneObject *object : mScene.mObjects)
        {
            if (object->mType == SceneObjectType::Plain)
            {
                target.AssignText(object->mName.GetText());
                break;
            }
        }
    }
    fields.From(13, mFieldOfView);
    fields.Set(mFieldOfView,
               fields.mVersion >= 13 && fields.mVersion < 23 ? GetVerticalAngle(mFieldOfView) : mFieldOfView);
    if (fields.mVersion > 14)
    {
        TransferShake(fields, mShake);
    }
    fields.From(17, mViewFlags, mLookLimits.x, mLookLimits.y);
    fields.From(22, mNear, mFar);
    fields.From(27, mBlendTime);
}

CutsceneSceneObject *CreateSceneObject(SceneObjectType type, CutsceneObject &scene)
{
    switch (type)
    {
    case SceneObjectType::Camera:
        return new CutsceneCamera(scene);
    case SceneObjectType::Plain:
        return new CutsceneSceneObject(scene);
    case SceneObjectType::Character:
        return new CutsceneCharacter(scene);
    }
    return nullptr;
}
}
