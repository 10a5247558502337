#include "render/sky/sky_presets.h"

#include <cmath>

namespace Kovra
{
namespace
{
/// The colours for a height of the sun.
struct SkyColours
{
    f32 mSunHeight; // radians
    Vector3 mZenith;
    Vector3 mHaze;    // of the deep layer
    Vector3 mHorizon; // of the flat one
    Vector3 mGlow;
    Vector3 mDisc;
};
}

static constexpr SkyColours kColours[] = {
    {-0.3f, {0.01f, 0.015f, 0.04f}, {0.02f, 0.03f, 0.07f}, {0.04f, 0.05f, 0.08f}, {0.05f, 0.05f, 0.08f}, {}},
    {-0.05f, {0.03f, 0.05f, 0.16f}, {0.2f, 0.14f, 0.24f}, {0.7f, 0.28f, 0.2f}, {1.6f, 0.5f, 0.16f}, {}},
    {0.03f, {0.06f, 0.11f, 0.3f}, {0.45f, 0.3f, 0.36f}, {1.4f, 0.65f, 0.32f}, {2.6f, 1.1f, 0.42f}, {31, 20, 12}},
    {0.2f, {0.12f, 0.26f, 0.62f}, {0.6f, 0.58f, 0.64f}, {1.3f, 1, 0.74f}, {2.8f, 2, 1.1f}, {31, 27, 20}},
    {0.8f, {0.18f, 0.4f, 1}, {0.5f, 0.74f, 1.15f}, {0.95f, 1.1f, 1.3f}, {2.2f, 2.2f, 2.1f}, {31, 30, 27}},
};
static constexpr u32 kColourCount = sizeof(kColours) / sizeof(kColours[0]);

static SkyColours MixColours(f32 sunHeight)
{
    u32 index = 1;
    while (index + 1 < kColourCount && sunHeight > kColours[index].mSunHeight)
    {
        ++index;
    }
    const SkyColours &low = kColours[index - 1];
    const SkyColours &high = kColours[index];
    const f32 t = ClampToUnit((sunHeight - low.mSunHeight) / (high.mSunHeight - low.mSunHeight));
    return {sunHeight,
            LerpVector3(low.mZenith, high.mZenith, t),
            LerpVector3(low.mHaze, high.mHaze, t),
            LerpVector3(low.mHorizon, high.mHorizon, t),
            LerpVector3(low.mGlow, high.mGlow, t),
            LerpVector3(low.mDisc, high.mDisc, t)};
}

SkySettings MakeSky(const SkyMood &mood)
{
    constexpr f32 kDiscPower = 4000;
    const SkyColours colours = MixColours(mood.mSunHeight);
    const f32 level = std::cos(mood.mSunHeight);
    const Vector3 light = {
        -std::sin(mood.mSunHeading) * level, std::sin(mood.mSunHeight), -std::cos(mood.mSunHeading) * level};
    const f32 haze = ClampToUnit(mood.mHaze);
    return {.mIsOn = true,
            .mColour = LerpVector3(colours.mZenith, colours.mHaze, 0.4f * haze),
            .mHazes = {{.mColour = colours.mHaze, .mPower = BlendValue(6, 1.8f, haze), .mIsOn = true},
                       {.mColour = colours.mHorizon, .mPower = BlendValue(30, 7, haze), .mIsOn = true}},
            .mSuns = {{colours.mGlow, light, BlendValue(40, 10, haze), true},
                      {colours.mDisc, light, kDiscPower, colours.mDisc.x > 0}}};
}

FogSettings MakeHazeFog(const SkySettings &sky, f32 start, f32 end)
{
    const Vector3 horizon = GetSkyHorizonColour(sky);
    FogSettings fog;
    fog.mColour = {horizon.x, horizon.y, horizon.z, 1};
    fog.mRange = {start, end};
    RefreshRange(fog.mRange);
    fog.mUseCurve = true; // seen from the ground, a straight rise would end in a line below the horizon
    fog.mCurveShape = {0.35f, 0.85f};
    BuildFogCurve(fog);
    return fog;
}
}
