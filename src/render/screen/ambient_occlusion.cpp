#include "render/screen/ambient_occlusion.h"

#include "core/console/modes.h"
#include "core/console/registry.h"
#include "render/core/options.h"
#include "render/core/states.h"
#include "render/screen/effects.h"
#include "render/screen/scene_copy.h"

#include <cfloat>

namespace Kovra
{
namespace
{
enum class SsaoMode : u32
{
    Off,
    On,
    Opaque, // for the developer: shows nothing else
};

/// The shader's layout.
struct SSAOConstants
{
    f32 mContrast = 2.2f;
    f32 mDistanceFade = 0.8f;
    f32 mDistanceBiasMul = 0.998f;
    f32 mDistanceBiasAdd = 0.001f;
};
}

static SSAOConstants sConstants;
static SsaoMode sMode;

static bool SsaoModeCommand(bool forward, bool noArgument)
{
    static constexpr const char *kNames[] = {"OFF", "SSAO_ON", "SSAO_OPAQUE"};
    return StepConsoleMode(sMode, kNames, forward, noArgument);
}

void RegisterSsaoVariables()
{
    sConstants = {};
    sMode = SsaoMode::On;
    RegisterBoolCommand(u"Render.SSAO.Mode", SsaoModeCommand);
    RegisterFloatVariable(u"Render.SSAO.SSAODistanceFade", &sConstants.mDistanceFade, 0, FLT_MAX);
    RegisterFloatVariable(u"Render.SSAO.SSAOContrast", &sConstants.mContrast, -FLT_MAX, FLT_MAX);
    RegisterFloatVariable(u"Render.SSAO.SSAODistanceBiasMul", &sConstants.mDistanceBiasMul, 0, FLT_MAX);
    RegisterFloatVariable(u"Render.SSAO.SSAODistanceBiasAdd", &sConstants.mDistanceBiasAdd, 0, FLT_MAX);
}

void ApplySsao()
{
    if (!gGraphicsOptions.mUseSSAO || sMode == SsaoMode::Off)
    {
        return;
    }
    const TextureViews &occlusion = GetEffectTarget(EffectTarget::Occlusion);
    if (!occlusion.mTexture)
    {
        return;
    }
    const TargetScope targets;
    BindEffectConstants(1, sConstants);
    DrawBetween(EffectShader::Occlusion, occlusion, GetGBuffer1View(), 1);

    gContext->SetTarget(GetGBufferTarget(0));
    SetWholeViewport();
    gContext->SetTexture(ShaderStage::Pixel, 2, occlusion.mShaderView);
    SetBlendMode(sMode == SsaoMode::Opaque ? BlendMode::Off : BlendMode::Multiply);
    BindEffect(EffectShader::OcclusionSmooth);
    DrawScreenEffectTriangle(true);
    gContext->SetTexture(ShaderStage::Pixel, 2, nullptr);
}
}
