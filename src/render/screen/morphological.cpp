#include "render/screen/morphological.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "render/core/display.h"
#include "render/core/options.h"
#include "render/core/render_lock.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "shaders/render.h"

namespace Kovra
{
namespace
{
enum class MlaaMode : i32
{
    Off,
    Normal,
    ShowEdges,
    ShowZShapes, // these three show how much is mixed
    ShowSimpleShapes,
    ShowFinalBlur,
    Count,
};

/// As the shaders have it.
struct RMLAAGlobals
{
    f32 mDepthThreshold = 0.05f;
    f32 mColourAlwaysThreshold = 0.2f;
    f32 mColourAllowThreshold = 0.05f;
    f32 mNormalThreshold = 0.25f;
};

struct MlaaResources
{
    Ref<Shader> mEdgesPixel;
    Ref<Shader> mWeightsCompute;
    Ref<Shader> mMixPixel;
    Ref<Shader> mShowEdgesPixel;
    Ref<Shader> mShowWeightsPixel;
    Ref<GraphicsBuffer> mConstants;
    TextureViews mEdges; // made when they are first needed
    TextureViews mWeights;
    Ref<TextureView> mWeightsUnordered;
};
}

static MlaaResources sMlaa;
static MlaaMode sMode;

static bool MlaaModeCommand(bool forward, bool noArgument, bool showHelp)
{
    static constexpr const char *kNames[] = {
        "OFF", "NORMAL", "SHOW_EDGES", "SHOW_ZSHAPES_BLURMAP", "SHOW_SIMPLESHAPES_BLURMAP", "SHOW_FINALBLURMAP"};
    constexpr i32 kCount = static_cast<i32>(MlaaMode::Count);
    if (showHelp || noArgument)
    {
        return ConsolePrint(u"%s",
                            IsMlaaSelected() || sMode == MlaaMode::Off ? kNames[static_cast<i32>(sMode)]
                                                                       : "Disabled in Kovra_PC_GraphicsOptions");
    }
    sMode = static_cast<MlaaMode>((static_cast<i32>(sMode) + (forward ? 1 : kCount - 1)) % kCount);
    return true;
}

static void ForgetMlaaTargets()
{
    sMlaa.mEdges = {};
    sMlaa.mWeights = {};
    sMlaa.mWeightsUnordered = nullptr;
}

void CreateMlaaResources()
{
    sMode = MlaaMode::Off;
    if (!IsFeatureLevel11())
    {
        return;
    }
    const RenderLockScope lock;
    sMode = MlaaMode::Normal;
    RegisterBoolCommand(u"Render.RMLAA_DX11.!Mode", MlaaModeCommand);
    sMlaa.mEdgesPixel = GraphicsDevice::CreateShader(Shaders::EdgesPixel);
    sMlaa.mWeightsCompute = GraphicsDevice::CreateShader(Shaders::EdgeWeightsCompute);
    sMlaa.mMixPixel = GraphicsDevice::CreateShader(Shaders::MixEdgesPixel);
    sMlaa.mShowEdgesPixel = GraphicsDevice::CreateShader(Shaders::ShowEdgesPixel);
    sMlaa.mShowWeightsPixel = GraphicsDevice::CreateShader(Shaders::ShowWeightsPixel);
    sMlaa.mConstants = GraphicsDevice::CreateBuffer(sizeof(RMLAAGlobals), kBindConstant, BufferUsage::Default);
    AddResizeListener(ForgetMlaaTargets);
}

void ReleaseMlaaResources()
{
    const RenderLockScope lock;
    RemoveResizeListener(ForgetMlaaTargets);
    sMlaa = {};
    sMode = MlaaMode::Off;
}

bool IsMlaaSelected()
{
    constexpr u32 kHigh = 3;
    return gGraphicsOptions.mUseComputeShaders && gGraphicsOptions.mAntiAliasing == kHigh && sMode != MlaaMode::Off;
}

static bool CreateMlaaTargets(const TextureDesc &picture)
{
    if (!sMlaa.mWeightsUnordered)
    {
        TextureDesc desc = {.mWidth = picture.mWidth,
                            .mHeight = picture.mHeight,
                            .mFormat = PixelFormat::R8Unorm,
                            .mBind = kBindTexture | kBindTarget};
        CreateTextureViews(sMlaa.mEdges, desc);
        desc.mFormat = PixelFormat::RGBA8Unorm;
        desc.mBind = kBindTexture | kBindUnordered;
        CreateTextureViews(sMlaa.mWeights, desc);
        sMlaa.mWeightsUnordered = sMlaa.mWeights.mTexture
                                      ? GraphicsDevice::CreateView(sMlaa.mWeights.mTexture, {.mUse = kBindUnordered})
                                      : Ref<TextureView>();
    }
    return sMlaa.mEdges.mTargetView && sMlaa.mWeights.mShaderView && sMlaa.mWeightsUnordered;
}

static void DrawEdges()
{
    const RMLAAGlobals constants;
    gContext->Update(sMlaa.mConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Pixel, 4, sMlaa.mConstants);
    gContext->SetTarget(sMlaa.mEdges.mTargetView);
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    DrawFullScreenTriangle(sMlaa.mEdgesPixel);
    gContext->SetTexture(ShaderStage::Pixel, 1, nullptr);
}

/// From the edges.
static void FindWeights(const TextureDesc &size)
{
    constexpr u32 kGroupWidth = 16;
    constexpr u32 kGroupHeight = 8;
    gContext->SetTarget(nullptr);
    gContext->SetShader(ShaderStage::Compute, sMlaa.mWeightsCompute);
    gContext->SetTexture(ShaderStage::Compute, 3, sMlaa.mEdges.mShaderView);
    gContext->SetUnordered(0, sMlaa.mWeightsUnordered);
    gContext->Dispatch((size.mWidth + kGroupWidth - 1) / kGroupWidth, (size.mHeight + kGroupHeight - 1) / kGroupHeight);
    gContext->SetTexture(ShaderStage::Compute, 3, nullptr);
    gContext->SetUnordered(0, nullptr);
}

bool DrawMlaa(TextureView *picture)
{
    if (!picture || !CreateMlaaTargets(picture->GetTexture()->GetDesc()))
    {
        return false;
    }
    SetBlendMode(BlendMode::Off);
    gContext->SetTexture(ShaderStage::Pixel, 0, picture);
    {
        const TargetScope scope;
        DrawEdges();
        FindWeights(picture->GetTexture()->GetDesc());
    }
    gContext->SetTexture(ShaderStage::Pixel, 3, sMlaa.mEdges.mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 4, sMlaa.mWeights.mShaderView);
    DrawFullScreenTriangle(sMode == MlaaMode::Normal      ? sMlaa.mMixPixel
                           : sMode == MlaaMode::ShowEdges ? sMlaa.mShowEdgesPixel
                                                          : sMlaa.mShowWeightsPixel);
    for (const u32 slot : {0u, 3u, 4u})
    {
        gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
    }
    return true;
}
}
