#include "render/screen/ambient_occlusion.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "render/core/display.h"
#include "render/core/options.h"
#include "render/core/render_lock.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "shaders/render.h"

#include <cfloat>

namespace Kovra
{
namespace
{
enum class SsaoMode : i32
{
    Off,
    On,
    Opaque, // for the developer: shows nothing else
    Count,
};

/// As the shader has it.
struct SSAOConstants
{
    f32 mContrast = 2.2f;
    f32 mDistanceFade = 0.8f;
    f32 mDistanceBiasMul = 0.998f;
    f32 mDistanceBiasAdd = 0.001f;
};

struct SsaoResources
{
    Ref<Shader> mOcclusionPixel;
    Ref<Shader> mSmoothPixel;
    Ref<GraphicsBuffer> mConstants;
    TextureViews mOcclusion; // made when it is first needed
};
}

static SsaoResources sSsao;
static SSAOConstants sConstants;
static SsaoMode sMode;

static bool SsaoModeCommand(bool forward, bool noArgument, bool showHelp)
{
    static constexpr const char *kNames[] = {"OFF", "SSAO_ON", "SSAO_OPAQUE"};
    constexpr i32 kCount = static_cast<i32>(SsaoMode::Count);
    if (showHelp || noArgument)
    {
        return ConsolePrint(u"%s", kNames[static_cast<i32>(sMode)]);
    }
    sMode = static_cast<SsaoMode>((static_cast<i32>(sMode) + (forward ? 1 : kCount - 1)) % kCount);
    return true;
}

static void RegisterSsaoVariables()
{
    sConstants = {};
    sMode = SsaoMode::On;
    RegisterBoolCommand(u"Render.SSAO.Mode", SsaoModeCommand);
    RegisterFloatVariable(u"Render.SSAO.SSAODistanceFade", &sConstants.mDistanceFade, 0, FLT_MAX);
    RegisterFloatVariable(u"Render.SSAO.SSAOContrast", &sConstants.mContrast, -FLT_MAX, FLT_MAX);
    RegisterFloatVariable(u"Render.SSAO.SSAODistanceBiasMul", &sConstants.mDistanceBiasMul, 0, FLT_MAX);
    RegisterFloatVariable(u"Render.SSAO.SSAODistanceBiasAdd", &sConstants.mDistanceBiasAdd, 0, FLT_MAX);
}

static void ForgetOcclusion()
{
    sSsao.mOcclusion = {};
}

void CreateSsaoResources()
{
    const RenderLockScope lock;
    RegisterSsaoVariables();
    sSsao.mOcclusionPixel = GraphicsDevice::CreateShader(Shaders::OcclusionPixel);
    sSsao.mSmoothPixel = GraphicsDevice::CreateShader(Shaders::OcclusionSmoothPixel);
    sSsao.mConstants = GraphicsDevice::CreateBuffer(sizeof(SSAOConstants), kBindConstant, BufferUsage::Default);
    AddResizeListener(ForgetOcclusion);
}

void ReleaseSsaoResources()
{
    const RenderLockScope lock;
    RemoveResizeListener(ForgetOcclusion);
    sSsao = {};
}

static bool PrepareOcclusion()
{
    const FrameSize &size = GetFrameSize();
    if (!sSsao.mOcclusion.mTexture)
    {
        CreateTextureViews(sSsao.mOcclusion,
                           {.mWidth = static_cast<u32>(size.mWidth),
                            .mHeight = static_cast<u32>(size.mHeight),
                            .mFormat = PixelFormat::RG16Float,
                            .mBind = kBindTexture | kBindTarget});
    }
    return sSsao.mOcclusion.mTargetView && sSsao.mOcclusion.mShaderView;
}

void ApplySsao()
{
    if (!gGraphicsOptions.mUseSSAO || sMode == SsaoMode::Off || !sSsao.mSmoothPixel || !PrepareOcclusion())
    {
        return;
    }
    const TargetScope targets;
    gContext->Update(sSsao.mConstants, &sConstants, sizeof(sConstants));
    gContext->SetConstants(ShaderStage::Pixel, 1, sSsao.mConstants);
    gContext->SetTarget(sSsao.mOcclusion.mTargetView);
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    SetBlendMode(BlendMode::Off);
    DrawFullScreenTriangle(sSsao.mOcclusionPixel);

    gContext->SetTarget(GetGBufferTarget(0));
    gContext->SetTexture(ShaderStage::Pixel, 2, sSsao.mOcclusion.mShaderView);
    SetBlendMode(sMode == SsaoMode::Opaque ? BlendMode::Off : BlendMode::Multiply);
    DrawFullScreenTriangle(sSsao.mSmoothPixel);
    gContext->SetTexture(ShaderStage::Pixel, 1, nullptr);
    gContext->SetTexture(ShaderStage::Pixel, 2, nullptr);
}
}
