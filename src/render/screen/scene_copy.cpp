#include "render/screen/scene_copy.h"

#include "render/core/display.h"
#include "render/core/render_lock.h"
#include "render/core/states.h"
#include "render/screen/effects.h"
#include "shaders/render.h"

namespace Kovra
{
namespace
{
struct SceneCopy
{
    Ref<Shader> mCopyPixel;
    TextureViews mTarget;
    bool mHoldsPicture = false; // the latest picture is here, not in the output target
    bool mHasRegion = false;
};
}

static SceneCopy sCopy;

static void CreateSceneCopyTarget()
{
    const FrameSize &size = GetFrameSize();
    CreateTextureViews(sCopy.mTarget,
                       {.mWidth = static_cast<u32>(size.mWidth),
                        .mHeight = static_cast<u32>(size.mHeight),
                        .mFormat = PixelFormat::RGBA8Srgb,
                        .mBind = kBindTexture | kBindTarget});
    sCopy.mHoldsPicture = false;
}

void CreateScreenEffectResources()
{
    const RenderLockScope lock;
    sCopy.mCopyPixel = GraphicsDevice::CreateShader(Shaders::ExactCopyPixel);
    CreateSceneCopyTarget();
    AddResizeListener(CreateSceneCopyTarget);
    CreateEffects();
}

void ReleaseScreenEffectResources()
{
    const RenderLockScope lock;
    ReleaseEffects();
    RemoveResizeListener(CreateSceneCopyTarget);
    sCopy = {};
}

/// Draws what `source` shows into `target`. Reading is only possible once the old target is left.
static void BindStep(TextureView *source, TextureView *target)
{
    gContext->SetTarget(target);
    gContext->SetTexture(ShaderStage::Pixel, 0, source);
}

void BeginScreenEffectStep()
{
    if (sCopy.mHasRegion)
    {
        // The rest of the picture must stay, so the target does too.
        gContext->SetTexture(ShaderStage::Pixel, 0, ResolveSceneCopy());
        return;
    }
    if (sCopy.mHoldsPicture)
    {
        BindStep(sCopy.mTarget.mShaderView, GetOutputTarget());
    }
    else
    {
        BindStep(GetSceneColourView(), sCopy.mTarget.mTargetView);
    }
    sCopy.mHoldsPicture = !sCopy.mHoldsPicture;
}

void SetScreenEffectStates(bool wholeScreen)
{
    BindFullScreenTriangle();
    gContext->SetRaster(sCopy.mHasRegion && !wholeScreen ? kNoCullingInScissor : kNoCulling);
    gContext->SetDepth(kNoDepth);
}

void DrawScreenEffectTriangle(bool wholeScreen)
{
    SetScreenEffectStates(wholeScreen);
    gContext->Draw(3);
}

static void DrawCopy()
{
    SetBlendMode(BlendMode::Off);
    gContext->SetShader(ShaderStage::Pixel, sCopy.mCopyPixel);
    DrawScreenEffectTriangle(true);
    gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
}

void CopySceneToOutput()
{
    if (sCopy.mHoldsPicture)
    {
        BindStep(sCopy.mTarget.mShaderView, GetOutputTarget());
        DrawCopy();
        sCopy.mHoldsPicture = false;
    }
}

TextureView *ResolveSceneCopy()
{
    if (!gContext || !sCopy.mTarget.mShaderView)
    {
        return nullptr;
    }
    const TargetScope scope;
    if (sCopy.mHoldsPicture)
    {
        BindStep(sCopy.mTarget.mShaderView, GetOutputTarget());
    }
    else
    {
        BindStep(GetSceneColourView(), sCopy.mTarget.mTargetView);
    }
    DrawCopy();
    return sCopy.mHoldsPicture ? GetSceneColourView() : sCopy.mTarget.mShaderView.Get();
}

TextureView *GetPictureView()
{
    return sCopy.mHoldsPicture ? sCopy.mTarget.mShaderView.Get() : GetSceneColourView();
}

void DrawPictureBytes(TextureView *target)
{
    BindStep(GetSceneColourViewLinear(), target);
    DrawCopy();
}

const TextureViews &GetSceneCopyTarget()
{
    return sCopy.mTarget;
}

void SetScreenEffectRegion(f32 x, f32 y, f32 width, f32 height)
{
    if (!gContext)
    {
        return;
    }
    const FrameSize &size = GetFrameSize();
    const f32 fullWidth = static_cast<f32>(size.mWidth);
    const f32 fullHeight = static_cast<f32>(size.mHeight);
    gContext->SetScissor({.mX = static_cast<i32>((x - 0.5f) * fullWidth + size.mHalfWidth),
                          .mY = static_cast<i32>((y - 0.5f) * fullHeight + size.mHalfHeight),
                          .mWidth = static_cast<i32>(fullWidth * width),
                          .mHeight = static_cast<i32>(fullHeight * height)});
    sCopy.mHasRegion = x > 0 || y > 0 || width < 1 || height < 1;
}
}
