#include "render/screen/fog.h"

#include "render/core/passes.h"
#include "render/core/render_lock.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/screen/world_shaders.h"
#include "render/sky/sky.h"

#include <algorithm>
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

/// Returns how much the suns shine through the fog: fully if it has the colour of the horizon, so that the ground
/// blends into the sky. Fog of another colour, as in a cellar, hides them.
static f32 GetGlowInFog(const SkySettings &sky)
{
    constexpr f32 kStrictness = 4;
    const Vector3 horizon = GetSkyHorizonColour(sky);
    const Vector3 difference = gCurrentFog.mColour - horizon;
    return ClampToUnit(1 - kStrictness * Length3(difference) / std::max(Length3(horizon), 0.01f));
}

/// Adds the wide glow around each sun, which lies in the haze before the horizon. A disc-like sun is behind the haze
/// and adds nothing.
static void AddSunGlows(FogConstants &constants, const SkySettings &sky)
{
    constexpr f32 kNarrowestGlow = 100; // power; at twice as much nothing is left
    for (u32 i = 0; i < 2; ++i)
    {
        const SkySun &sun = sky.mSuns[i];
        const Vector3 way = Normalised(sun.mDirection);
        const f32 share = sun.mIsOn ? GetGlowInFog(sky) * ClampToUnit(2 - sun.mPower / kNarrowestGlow) : 0;
        constants.mGlowDirections[i] = {way.x, way.y, way.z, sun.mPower};
        constants.mGlowColours[i] = {sun.mColour.x, sun.mColour.y, sun.mColour.z, share};
    }
}

void FogConstantsPass()
{
    FogConstants constants = {
        .mColour = gCurrentFog.mColour,
        .mNear = gCurrentFog.mRange.mStart,
        .mInverseDepth = gCurrentFog.mRange.mInverseLength,
        .mEnabled = IsFogActive() && IsRenderFeatureOn(RenderFeature::Fog),
    };
    if (GetSkySettings().mIsOn && IsRenderFeatureOn(RenderFeature::Skybox))
    {
        AddSunGlows(constants, GetSkySettings());
    }
    gContext->Update(GetFogShaderSet().mConstants, &constants, sizeof(constants));
}

void BuildFogTable()
{
    constexpr u32 kSize = 128;
    const RenderLockScope lock;
    const FogShaderSet &shaders = GetFogShaderSet();
    if (!gContext || !shaders.mTable)
    {
        return;
    }
    const ScaledRange &range = gCurrentFog.mRange;
    u16 table[kSize];
    for (u32 i = 0; i < kSize; ++i)
    {
        const f32 distance = range.mStart + static_cast<f32>(i) / kSize * (range.mEnd - range.mStart);
        table[i] = static_cast<u16>(std::lround(ClampToUnit(FogAmountAt(distance)) * 65535));
    }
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
    gContext->SetTarget(GetGBufferTarget(0), GetReadOnlyDepthTarget());
    gContext->SetTexture(ShaderStage::Pixel, 0, GetDepthView());
    BindFullScreenTriangle();
    gContext->SetDepth(kOutsideSky, kSkyStencil);
    gContext->SetShader(ShaderStage::Pixel, GetFogShaderSet().mPixel);
    SetBlendMode(BlendMode::Alpha);
    gContext->Draw(3);
    gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
}
}
