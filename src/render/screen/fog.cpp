#include "render/screen/fog.h"

#include "render/core/passes.h"
#include "render/core/render_lock.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/screen/world_shaders.h"

#include <cmath>

namespace Kovra
{
FogSettings gCurrentFog;
FogSettings gLevelFog;
static bool sIsOn = false;

void BuildFogCurve(FogSettings &fog)
{
    constexpr u32 kSamples = 33; // stored settings have only them
    InitCurveFromPoints(fog.mCurve, kSamples, 0.0f, fog.mMaxDensity, 0, 1);
    InsertCurveKey(fog.mCurve, fog.mCurveShape.y, fog.mCurveShape.x);
    ExtrapolateSplineEnds(fog.mCurve); // at either end, or fog that grows fast at first gets thinner again
    ResampleCurve(fog.mCurve);
}

static void FreeFogCurve(FogSettings &fog)
{
    fog.mCurve.mKeys.ClearBuffer();
    fog.mCurve.mSamples.ClearBuffer();
}

bool IsFogActive()
{
    return sIsOn && gCurrentFog.mMaxDensity > 0;
}

f32 FogAmountAt(f32 distance)
{
    const FogSettings &fog = gCurrentFog;
    if (!sIsOn || distance < fog.mRange.mStart)
    {
        return 0;
    }
    if (distance > fog.mRange.mEnd)
    {
        return fog.mMaxDensity;
    }
    const f32 part = (distance - fog.mRange.mStart) * fog.mRange.mInverseLength;
    return fog.mUseCurve ? EvaluateCurve(fog.mCurve, part) : part * fog.mMaxDensity;
}

void BuildFogTable()
{
    constexpr u32 kSize = 128;
    const RenderLockScope lock;
    const FogShaderSet &shaders = GetFogShaderSet();
    if (!gContext || !shaders.mConstants || !shaders.mTable)
    {
        return;
    }
    const ScaledRange &range = gCurrentFog.mRange;
    const FogConstants constants = {
        .mColour = gCurrentFog.mColour,
        .mNear = range.mStart,
        .mInverseDepth = range.mInverseLength,
        .mEnabled = IsFogActive() && IsRenderFeatureOn(RenderFeature::Fog),
    };
    u16 table[kSize];
    for (u32 i = 0; i < kSize; ++i)
    {
        const f32 distance = range.mStart + static_cast<f32>(i) / kSize * (range.mEnd - range.mStart);
        table[i] = static_cast<u16>(std::lround(ClampToUnit(FogAmountAt(distance)) * 65535));
    }
    gContext->Update(shaders.mConstants, &constants, sizeof(constants));
    gContext->UpdateTexture(shaders.mTable, {.mData = table, .mRowPitch = sizeof(table)});
}

/// Changes both settings.
template <class Change>
static void ChangeFog(const Change &change)
{
    change(gCurrentFog);
    change(gLevelFog);
    BuildFogTable();
}

void SetFogSwitch(bool isOn)
{
    sIsOn = isOn;
    BuildFogTable();
}

void SetFogColour(const Vector4 &colour)
{
    ChangeFog([&](FogSettings &fog) { fog.mColour = colour; });
}

void SetFogStart(f32 distance)
{
    ChangeFog([&](FogSettings &fog) { SetRangeStart(fog.mRange, distance); });
}

void SetFogEnd(f32 distance)
{
    ChangeFog([&](FogSettings &fog) { SetRangeEnd(fog.mRange, distance); });
}

void SetFogMaxDensity(f32 density)
{
    ChangeFog([&](FogSettings &fog) { fog.mMaxDensity = density; });
}

void SetFogAuxAmount(f32 amount)
{
    ChangeFog([&](FogSettings &fog) { fog.mAuxAmount = ClampToUnit(amount); });
}

void SetFogUseCurve(bool useCurve)
{
    ChangeFog(
        [&](FogSettings &fog)
        {
            if (useCurve != fog.mUseCurve)
            {
                fog.mUseCurve = useCurve;
                useCurve ? BuildFogCurve(fog) : FreeFogCurve(fog);
            }
        });
}

void SetFogCurveShape(f32 position, f32 value)
{
    ChangeFog(
        [&](FogSettings &fog)
        {
            fog.mCurveShape = {position, value};
            if (!fog.mCurve.mKeys.IsEmpty())
            {
                BuildFogCurve(fog);
            }
        });
}

void ResetFog()
{
    sIsOn = false;
    const FogSettings fresh;
    ChangeFog([&](FogSettings &fog) { CopyFogSettings(fog, fresh); });
}

void BlendCurrentFog(const FogSettings &settings, f32 t)
{
    if (t != 0)
    {
        t == 1 ? CopyFogSettings(gCurrentFog, settings) : LerpFogSettings(gCurrentFog, settings, t);
        BuildFogTable();
    }
}

void CopyFogSettings(FogSettings &to, const FogSettings &from)
{
    if (&to != &from)
    {
        to.mColour = from.mColour;
        to.mRange = from.mRange;
        to.mMaxDensity = from.mMaxDensity;
        to.mAuxAmount = from.mAuxAmount;
        to.mUseCurve = from.mUseCurve;
        to.mCurveShape = from.mCurveShape;
        CopyCurve(to.mCurve, from.mCurve);
    }
}

void LerpFogSettings(FogSettings &to, const FogSettings &from, f32 t)
{
    to.mColour = to.mColour + (from.mColour + to.mColour * -1) * t;
    to.mRange.mStart = BlendValue(to.mRange.mStart, from.mRange.mStart, t);
    to.mRange.mEnd = BlendValue(to.mRange.mEnd, from.mRange.mEnd, t);
    RefreshRange(to.mRange);
    to.mMaxDensity = BlendValue(to.mMaxDensity, from.mMaxDensity, t);
    to.mAuxAmount = BlendValue(to.mAuxAmount, from.mAuxAmount, t);
}

/// Takes the depth of the scene as a texture and as a depth target at once, which only a view that can't change it may
/// do: the stencil tells where the sky and its objects are.
static void BindSceneForFog()
{
    const Ref<TextureView> depth = GraphicsDevice::CreateView(
        GetDepthTarget()->GetTexture(), {.mUse = kBindDepth, .mFormat = PixelFormat::D24S8, .mReadOnlyDepth = true});
    gContext->SetTarget(GetGBufferTarget(0), depth);
    gContext->SetTexture(ShaderStage::Pixel, 0, GetDepthView());
}

void DrawFogIfActive()
{
    if (!IsFogActive())
    {
        return;
    }
    constexpr StencilFace kWhereNoSkyIs = {.mCompare = CompareTest::NotEqual};
    constexpr DepthState kOutsideSky = {.mTest = false,
                                        .mWrite = false,
                                        .mStencil = true,
                                        .mReadMask = kSkyStencil,
                                        .mWriteMask = 0,
                                        .mFront = kWhereNoSkyIs,
                                        .mBack = kWhereNoSkyIs};
    const TargetScope targets;
    BindSceneForFog();
    BindFullScreenTriangle();
    gContext->SetDepth(kOutsideSky, kSkyStencil);
    gContext->SetConstants(ShaderStage::Pixel, 3, GetSkyShaderSet().mConstants);
    gContext->SetShader(ShaderStage::Pixel, GetFogShaderSet().mPixel);
    SetBlendMode(BlendMode::Alpha);
    gContext->Draw(3);
    gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
}
}
