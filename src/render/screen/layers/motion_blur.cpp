#include "render/screen/layers/motion_blur.h"

#include "core/console/registry.h"
#include "core/maths/quaternion.h"
#include "core/time/frame_timer.h"
#include "render/core/frame_constants.h"
#include "render/core/options.h"
#include "render/core/states.h"
#include "render/core/view.h"
#include "render/screen/layers/layer_drawing.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct MotionBlurState
{
    MotionBlurLayer *mLayer = nullptr; // that drew last; the console variables are its own
    bool mHasHistory = false;
    Matrix4 mPreviousView; // of the camera that is late
    Quaternion mRotation;  // of the real camera, when it was last seen
    Vector3 mPosition;
    u32 mFrame = ~0u - 1; // in which something was blurred
};
}

static MotionBlurState sMotion;
static bool sIsEnabled = true;

static constexpr const char16_t *kVariables[] = {u"Render.MotionBlur.Enabled",
                                                 u"Render.MotionBlur.BlurAmount",
                                                 u"Render.MotionBlur.DepthCutoffFrom",
                                                 u"Render.MotionBlur.DepthCutoffTo"};

void ResetMotionBlur()
{
    if (sMotion.mLayer)
    {
        for (const char16_t *name : kVariables)
        {
            UnregisterConsoleVariable(name);
        }
    }
    sMotion = {};
}

MotionBlurLayer::~MotionBlurLayer()
{
    if (sMotion.mLayer == this)
    {
        ResetMotionBlur();
    }
}

void MotionBlurLayer::VisitFields(LayerFields &fields)
{
    fields.Blended(mBlurAmount);
    fields.Kept(mReserved);
    fields.Blended(mDepthCutoffFrom, mDepthCutoffTo);
}

bool MotionBlurDrawnRecently()
{
    return gFrameTimer.mFrameCounter - sMotion.mFrame <= 1;
}

static void FollowLayer(MotionBlurLayer &layer)
{
    constexpr f32 kMostBlur = 20;
    constexpr f32 kMostCutoff = 100;
    if (sMotion.mLayer != &layer)
    {
        ResetMotionBlur();
        sMotion.mLayer = &layer;
        RegisterBoolVariable(kVariables[0], &sIsEnabled);
        RegisterFloatVariable(kVariables[1], &layer.mBlurAmount, 0, kMostBlur);
        RegisterFloatVariable(kVariables[2], &layer.mDepthCutoffFrom, 0, kMostCutoff);
        RegisterFloatVariable(kVariables[3], &layer.mDepthCutoffTo, 0, kMostCutoff);
    }
}

/// Forgets the previous view after a camera cut, so that the cut causes no blur.
static void DetectCameraCut(const RenderView &view)
{
    constexpr f32 kLeastLikeness = 0.9f; // about 52 degrees
    constexpr f32 kLongestWay = 3;       // metres in a frame
    const f32 likeness = std::abs(DotQuaternion(sMotion.mRotation, view.mRotation));
    const Vector3 way = view.mPosition - sMotion.mPosition;
    sMotion.mHasHistory &= likeness >= kLeastLikeness && Dot3(way, way) <= kLongestWay * kLongestWay;
    sMotion.mRotation = view.mRotation;
    sMotion.mPosition = view.mPosition;
}

/// rate: per second.
static void UpdatePreviousView(const Matrix4 &view, f32 rate)
{
    constexpr f32 kLongestFrame = 0.05f;
    const f32 time = std::min(1 / std::max(gFrameTimer.mAverageFrameRate, 1.0f), kLongestFrame);
    const f32 share = sMotion.mHasHistory ? 1 - std::exp(-time * rate) : 1;
    for (u32 row = 0; row < 4; ++row)
    {
        for (u32 column = 0; column < 4; ++column)
        {
            f32 &value = sMotion.mPreviousView.m[row][column];
            value = share * view.m[row][column] + (1 - share) * value;
        }
    }
    sMotion.mHasHistory = true;
}

static Vector2 ProjectOntoScreen(const Vector4 &place, const Matrix4 &viewProjection)
{
    const Vector4 clip = place * viewProjection;
    const f32 w = std::max(clip.w, 0.01f);
    return {clip.x / w, clip.y / w};
}

/// Returns true if any of five points, `depth` metres away, moves visibly. most: pixels of the longest blur.
static bool IsMotionBlurNeeded(const FrameConstants &now, const Matrix4 &previous, f32 depth, f32 most)
{
    static constexpr Vector2 kPoints[] = {{0, 0}, {-0.5f, -0.5f}, {0.5f, -0.5f}, {-0.5f, 0.5f}, {0.5f, 0.5f}};
    const RenderView &view = GetCurrentView();
    const FrameSize &size = GetFrameSize();
    for (const Vector2 &point : kPoints)
    {
        const Vector2 slope = {point.x * view.mAspect * view.mVertical.mTangent, point.y * view.mVertical.mTangent};
        const Vector3 way = view.mOrientation.GetAxis(0) * slope.x + view.mOrientation.GetAxis(1) * slope.y +
                            view.mOrientation.GetAxis(2);
        const Vector3 place = view.mPosition + way * depth;
        const Vector4 point4 = {place.x, place.y, place.z, 1};
        const Vector2 moved = ProjectOntoScreen(point4, now.mViewProjection) - ProjectOntoScreen(point4, previous);
        const f32 pixels = std::hypot(moved.x * size.mHalfWidth, moved.y * size.mHalfHeight);
        if ((pixels * 2 / most - 0.15f) * 3 > 0.85f)
        {
            return true;
        }
    }
    return false;
}

void MotionBlurLayer::Draw(f32 weight)
{
    if (weight <= 0 || !sIsEnabled || !gGraphicsOptions.mUseMotionBlur)
    {
        return;
    }
    FollowLayer(*this);
    const RenderView &view = GetCurrentView();
    const FrameSize &size = GetFrameSize();
    const FrameConstants now = MakeFrameConstants(view, size.mWidth, size.mHeight);
    DetectCameraCut(view);
    UpdatePreviousView(now.mView, 20 / std::max(mBlurAmount, 0.00001f));
    const Matrix4 previous = sMotion.mPreviousView * now.mProjection;
    const f32 most = static_cast<f32>(size.mHeight) / 9;
    if (!IsMotionBlurNeeded(now, previous, mDepthCutoffTo * 1.5f + 2, most))
    {
        return;
    }
    const TextureViews &velocity = GetEffectTarget(EffectTarget::MotionVelocity);
    const TextureViews &blur1 = GetEffectTarget(EffectTarget::MotionBlur1);
    const TextureViews &blur2 = GetEffectTarget(EffectTarget::MotionBlur2);
    if (!velocity.mTexture || !blur1.mTexture || !blur2.mTexture)
    {
        return;
    }
    sMotion.mFrame = gFrameTimer.mFrameCounter;
    const Vector4 half = MakeSizeConstants(velocity.mTexture);
    BindEffectConstants(
        2,
        MotionBlurConstants{
            .mPictureSize = MakeSizeConstants(GetSceneCopyTarget().mTexture),
            .mHalfSize = half,
            .mInverseView = now.mInverseView,
            .mViewProjection = now.mViewProjection,
            .mPreviousViewProjection = previous,
            .mScreenToWorld = {view.mAspect * view.mVertical.mTangent, view.mVertical.mTangent, 2 * half.z, 2 * half.w},
            .mDepthCutoff = {std::min(mDepthCutoffFrom, mDepthCutoffTo),
                             std::abs(mDepthCutoffFrom - mDepthCutoffTo) + 0.00001f,
                             0,
                             0},
            .mVelocityPacking = {half.x / most, half.y / most, most / half.x, most / half.y},
            .mOther = {0, weight, most / 2, 2 / most}});
    {
        const TargetScope scope;
        gContext->SetTexture(ShaderStage::Pixel, 3, GetMotionNoise());
        DrawBetween(EffectShader::MotionVelocity, velocity, GetGBuffer1View(), 1);
        gContext->SetTarget(blur2.mTargetView);
        gContext->SetTexture(ShaderStage::Pixel, 2, velocity.mShaderView);
        DrawBetween(EffectShader::MotionPrepare, blur2, GetPictureView());
        for (u32 step = 0; step < 3; ++step)
        {
            const bool isEven = step % 2 == 0;
            BindEffectConstants(3,
                                MotionBlurIterationConstants{static_cast<f32>(step), 1 / static_cast<f32>(1 << step)});
            DrawBetween(EffectShader::MotionBlur, isEven ? blur1 : blur2, (isEven ? blur2 : blur1).mShaderView, 4);
        }
    }
    BeginScreenEffectStep();
    gContext->SetTexture(ShaderStage::Pixel, 4, blur1.mShaderView);
    SetBlendMode(BlendMode::Off);
    BindEffect(EffectShader::MotionComposite);
    DrawScreenEffectTriangle();
    UnbindEffectTextures();
}
}
