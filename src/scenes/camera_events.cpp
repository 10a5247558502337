#include "scenes/camera_events.h"

#include "core/maths/scalar.h"
#include "scenes/scene_objects.h"

#include <cmath>

namespace Kovra
{
void CutToCameraEvent::Trigger()
{
    if (CutsceneCamera *camera = GetCamera())
    {
        mScene.SetCurrentCamera(*camera);
    }
}

void SetCameraTargetEvent::Trigger()
{
    if (CutsceneCamera *camera = GetCamera())
    {
        camera->mTarget = mScene.FindObject(mLookedAt.GetText());
    }
}

void SetCameraTargetEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mLookedAt);
}

// Field of view

void BlendCameraFovEvent::Trigger()
{
    const CutsceneCamera *camera = mTargetName.IsEmpty() ? mScene.GetCurrentCamera() : GetCamera();
    mStart = camera ? camera->mFieldOfView : mFieldOfView;
    mIsDone = false;
    Update();
}

void BlendCameraFovEvent::Update()
{
    if (mIsDone)
    {
        return;
    }
    const f32 part = GetPart(mSeconds);
    const f32 angle = BlendValue(mStart, mFieldOfView, EaseInOut(part, mEaseIn, mEaseOut));
    mIsDone = part >= 1;
    for (CutsceneSceneObject *object : mScene.mObjects)
    {
        CutsceneCamera *camera = object->AsCamera();
        if (camera && (mTargetName.IsEmpty() || camera == GetCamera()))
        {
            camera->mFieldOfView = angle;
        }
    }
}

void BlendCameraFovEvent::TransferFields(SceneFields &fields) const
{
    constexpr f32 kWide = 16.0f / 9;
    TransferBase(fields);
    fields(mSeconds, mFieldOfView);
    if (fields.mVersion < 15) // degrees from side to side
    {
        fields.Set(mFieldOfView, 2 * std::atan(std::tan(mFieldOfView * kDegree / 2) / kWide));
    }
    fields.From(17, mEaseIn, mEaseOut);
}

// The hand that holds it

void BlendCameraSettingsEvent::Trigger()
{
    if (CutsceneCamera *camera = GetCamera())
    {
        camera->BlendShake(mShake, mSeconds);
    }
}

void BlendCameraSettingsEvent::TransferFields(SceneFields &fields) const
{
    fields.Unused(4);
    TransferBase(fields);
    TransferShake(fields, mShake);
    fields(mSeconds);
}

void SetCameraLookLimitsEvent::Trigger()
{
    mStart = GetCamera() ? GetCamera()->mLookLimits : mLimits;
    Update();
}

void SetCameraLookLimitsEvent::Update()
{
    if (CutsceneCamera *camera = GetCamera())
    {
        camera->mLookLimits = LerpVector2(mStart, mLimits, GetPart(mSeconds));
    }
}

void SetCameraLookLimitsEvent::TransferFields(SceneFields &fields) const
{
    fields.Unused(4);
    TransferBase(fields);
    fields(mLimits.x, mLimits.y, mSeconds);
}
}
