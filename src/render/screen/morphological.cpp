#include "render/screen/morphological.h"

#include "core/console/modes.h"
#include "core/console/registry.h"
#include "render/core/options.h"
#include "render/screen/effects.h"
#include "render/screen/scene_copy.h"

namespace Kovra
{
namespace
{
enum class MlaaMode : u32
{
    Off,
    Normal,
    ShowEdges,
    ShowZShapes, // these three show how much is mixed
    ShowSimpleShapes,
    ShowFinalBlur,
};

/// The shaders' layout.
struct RMLAAGlobals
{
    f32 mDepthThreshold = 0.05f;
    f32 mColourAlwaysThreshold = 0.2f;
    f32 mColourAllowThreshold = 0.05f;
    f32 mNormalThreshold = 0.25f;
};
}

static MlaaMode sMode;

static bool MlaaModeCommand(bool forward, bool noArgument)
{
    static constexpr const char *kNames[] = {
        "OFF", "NORMAL", "SHOW_EDGES", "SHOW_ZSHAPES_BLURMAP", "SHOW_SIMPLESHAPES_BLURMAP", "SHOW_FINALBLURMAP"};
    const bool asks = noArgument;
    if (asks && !IsMlaaSelected() && sMode != MlaaMode::Off)
    {
        return ConsolePrint(u"Disabled in Kovra_PC_GraphicsOptions");
    }
    return StepConsoleMode(sMode, kNames, forward, asks);
}

void RegisterMlaaVariables()
{
    sMode = MlaaMode::Off;
    if (IsFeatureLevel11())
    {
        sMode = MlaaMode::Normal;
        RegisterBoolCommand(u"Render.RMLAA_DX11.!Mode", MlaaModeCommand);
    }
}

bool IsMlaaSelected()
{
    constexpr u32 kHigh = 3;
    return UsesComputeEffects() && gGraphicsOptions.mAntiAliasing == kHigh && sMode != MlaaMode::Off;
}

bool DrawMlaa(TextureView *picture)
{
    const TextureViews &edges = GetEffectTarget(EffectTarget::Edges);
    const TextureViews &weights = GetEffectTarget(EffectTarget::EdgeWeights);
    if (!picture || !edges.mTexture || !weights.mTexture)
    {
        return false;
    }
    {
        const TargetScope scope;
        BindEffectConstants(4, RMLAAGlobals());
        gContext->SetTarget(nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
        DrawBetween(EffectShader::Edges, edges, picture);
        ComputeBetween(EffectCompute::EdgeWeights, weights, edges.mShaderView, 16, 8, 3);
    }
    gContext->SetTexture(ShaderStage::Pixel, 0, picture);
    gContext->SetTexture(ShaderStage::Pixel, 3, edges.mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 4, weights.mShaderView);
    BindEffect(sMode == MlaaMode::Normal      ? EffectShader::MixEdges
               : sMode == MlaaMode::ShowEdges ? EffectShader::ShowEdges
                                              : EffectShader::ShowEdgeWeights);
    DrawScreenEffectTriangle(true);
    UnbindEffectTextures();
    return true;
}
}
