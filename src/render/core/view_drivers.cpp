#include "render/core/view_drivers.h"

#include "core/maths/easing.h"
#include "core/maths/scalar.h"
#include "render/core/frame_constants.h"
#include "render/core/states.h"
#include "render/core/targets.h"

#include <cmath>
#include <utility>

namespace Kovra
{
ViewTuningBlock gViewTuning;
const ViewTuningBlock *gZoneTuning = nullptr;
const ViewTuningBlock *gSceneTuning = nullptr;

void ApplyCamera(const CameraView &camera)
{
    SelectView(0);
    ResetViewDepthRange();
    SetViewPosition(camera.mPosition);
    SetViewOrientation(camera.mOrientation);
    SetViewVerticalFov(camera.mFov);
    SetViewViewport({});
    if (camera.mNear > 0)
    {
        SetViewNear(camera.mNear);
    }
}

Vector2 FitAspect(f32 displayAspect, f32 letterboxAspect)
{
    if (displayAspect <= 0 || letterboxAspect <= 0)
    {
        return {1, 1};
    }
    return letterboxAspect > displayAspect ? Vector2{1, displayAspect / letterboxAspect}
                                           : Vector2{letterboxAspect / displayAspect, 1};
}

/// Widens the angle between the bars to that of the whole picture.
static f32 WidenForLetterbox(const ScriptedCamera &camera, f32 fov)
{
    const Vector2 covered = FitAspect(GetDisplayAspect(), camera.mLetterboxAspect);
    const f32 factor = camera.mIsFovHorizontal ? covered.x : covered.y;
    return factor < 1 ? 2 * std::atan(std::tan(fov / 2) / factor) : fov;
}

void ApplyScriptedCamera(const ScriptedCamera &camera)
{
    const f32 time = camera.mBlendTime > 0 ? ClampToUnit(camera.mElapsed / camera.mBlendTime) : 1;
    const f32 part = EvaluateEasing(time, Easing::SlowEnds);
    const CameraView &start = camera.mStart;
    const CameraView &target = camera.mTarget;
    SelectView(0);
    SetViewPosition(LerpVector3(start.mPosition, target.mPosition, part));
    SetViewOrientation(part == 1 ? target.mOrientation
                                 : MatrixFromQuaternion(SlerpQuaternion(QuaternionFromMatrix3(start.mOrientation),
                                                                        QuaternionFromMatrix3(target.mOrientation),
                                                                        part)));
    const f32 fov = WidenForLetterbox(camera, BlendValue(start.mFov, target.mFov, part));
    camera.mIsFovHorizontal ? SetViewHorizontalFov(fov) : SetViewVerticalFov(fov);
}

void ApplyCameraDepthRange(f32 near, f32 far)
{
    SelectView(0);
    ResetViewDepthRange();
    if (near >= 0)
    {
        SetViewNear(near);
    }
    if (far >= 0)
    {
        SetViewFar(far);
    }
}

ModelViewScope::ModelViewScope(const ModelView &view) : mBefore(GetCurrentView()), mViewport(gContext->GetViewport())
{
    const FrameSize &size = GetFrameSize();
    const Rect &rect = view.mRectangle;
    const Vector2 part = rect.mMax - rect.mMin;
    const f32 aspectFactor = view.mHasDisplayAspect || part.y <= 0 ? 1 : part.x / part.y;
    SetViewViewport(rect);
    SetViewPosition(view.mPosition);
    SetViewOrientation(view.mOrientation);
    view.mIsFovVertical ? SetViewVerticalFov(view.mFov, aspectFactor) : SetViewHorizontalFov(view.mFov, aspectFactor);
    RefreshFrameConstantsIfDirty();
    ResetScissorRect();
    gContext->SetViewport({.mX = rect.mMin.x * static_cast<f32>(size.mWidth),
                           .mY = rect.mMin.y * static_cast<f32>(size.mHeight),
                           .mWidth = part.x * static_cast<f32>(size.mWidth),
                           .mHeight = part.y * static_cast<f32>(size.mHeight)});
}

ModelViewScope::~ModelViewScope()
{
    SetCurrentView(mBefore);
    RefreshFrameConstantsIfDirty();
    ResetScissorRect();
    gContext->SetViewport(mViewport);
}

void ApplyExposureTuning()
{
    static bool sWasChanged = false;
    const ViewTuningBlock *changed = gSceneTuning ? gSceneTuning : gZoneTuning;
    if (changed || std::exchange(sWasChanged, false))
    {
        sWasChanged = changed != nullptr;
        return CopyViewTuningIn(changed ? *changed : gViewTuning);
    }
    const ViewTuningBlock &bloom = GetCurrentView().mTuning;
    ViewTuningBlock tuning = gViewTuning;
    tuning.mBloomEnabled = bloom.mBloomEnabled;
    tuning.mBloomParam0 = bloom.mBloomParam0;
    tuning.mBloomIntensity = bloom.mBloomIntensity;
    tuning.mBloomParam2 = bloom.mBloomParam2;
    tuning.mBloomPasses = bloom.mBloomPasses;
    tuning.mBloomParam1 = bloom.mBloomParam1;
    CopyViewTuningIn(tuning);
}

void ApplyFrontEndTuning()
{
    CopyViewTuningIn(gViewTuning);
}
}
