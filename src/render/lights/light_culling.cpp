#include "render/lights/light_culling.h"

#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "render/core/options.h"
#include "render/core/passes.h"
#include "render/core/view.h"
#include "render/lights/light_tree.h"
#include "render/lights/lights.h"
#include "render/world/visibility.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kPyramidLength = 2000;
static constexpr f32 kLeastRange = 0.001f;
static constexpr f32 kLeastShadowFade = 0.01f;
static constexpr f32 kLeastShadowFadeLength = 0.001f;

static VisibleLights sVisible;

VolumeCorners BuildViewPyramid(const RenderView &view)
{
    const Vector3 corner = Vector3{view.mHorizontal.mTangent, view.mVertical.mTangent, 1} * kPyramidLength;
    return MakeVolumeCorners(view.mOrientation, view.mPosition, {}, corner);
}

static Bounds::Range ProjectVolume(const VolumeCorners &volume, const Vector3 &axis)
{
    Bounds::Range range;
    for (const Vector3 &point : volume.mPoints)
    {
        const f32 place = Dot3(point, axis);
        range = {place < range.mMin ? place : range.mMin, place > range.mMax ? place : range.mMax};
    }
    return range;
}

bool VolumesOverlap(const VolumeCorners &a, const VolumeCorners &b)
{
    // Convex things are apart when they are so along the normal of a face, or across an edge of each. Any such axis is
    // the cross product of two edges, and a frustum's edges have six directions: four long ones, two of its ends.
    constexpr u32 kEdges = 6;
    static constexpr u8 kEdgeCorners[kEdges][2] = {{0, 4}, {1, 5}, {2, 6}, {3, 7}, {4, 5}, {4, 7}};
    Vector3 edges[2 * kEdges];
    for (u32 i = 0; i < kEdges; ++i)
    {
        const auto [from, to] = kEdgeCorners[i];
        edges[i] = a.mPoints[to] - a.mPoints[from];
        edges[kEdges + i] = b.mPoints[to] - b.mPoints[from];
    }
    for (u32 i = 0; i < 2 * kEdges; ++i)
    {
        for (u32 j = 0; j < i; ++j)
        {
            const Vector3 axis = Cross3(edges[i], edges[j]);
            const Bounds::Range first = ProjectVolume(a, axis);
            const Bounds::Range second = ProjectVolume(b, axis);
            if (first.mMax < second.mMin || second.mMax < first.mMin)
            {
                return false;
            }
        }
    }
    return true;
}

bool IsLightVisible(RenderLight &light)
{
    if (light.Has(RenderLight::Global))
    {
        return true;
    }
    return (light.Has(RenderLight::Projected) || IsSphereInView(light.mPosition, light.mRange)) &&
           TestVisibilityThrottled(light.mNextOcclusionTest, GetLightBounds(light));
}

f32 LightScreenSize(const RenderLight &light, f32 radius, const RenderView &view)
{
    constexpr f32 kLeastDistance = 0.00001f;
    return radius / std::fmax(Length3(light.mPosition - view.mPosition), kLeastDistance) * view.mVertical.mScale;
}

/// Returns 0 or less if the light has faded out.
static f32 GetDistanceFade(const RenderLight &light)
{
    const f32 beyond = Length3(light.mPosition - GetCurrentView().mPosition) - light.mFadeStart;
    const bool fades = light.mFadeEnabled || light.Has(RenderLight::Projected);
    return fades && beyond > 0 ? 1 - beyond / light.mFadeLength : 1;
}

/// Lights that look small cast no shadows.
static f32 GetShadowFade(const RenderLight &light)
{
    if (!(light.mShadow.mFlags & LightShadow::AnyCasters) || !IsRenderFeatureOn(RenderFeature::Shadows) ||
        gGraphicsOptions.mShadowDetail == 0)
    {
        return 0;
    }
    const f32 size = LightScreenSize(light, light.mRange, GetCurrentView());
    const f32 end = gLightingSwitches.mShadowFadeEnd;
    const f32 fade = ClampToUnit((size - end) / (gLightingSwitches.mShadowFadeStart - end)) * light.mShadow.mStrength;
    return fade >= kLeastShadowFade ? fade : 0;
}

static f32 AdvanceScroll(f32 offset, f32 rate, f32 amplitude)
{
    if (rate <= 0)
    {
        return 0;
    }
    if (amplitude > 0)
    {
        return std::sin(rate * gFrameTimer.mScaledTime) * amplitude;
    }
    offset += rate * gFrameTimer.mScaledFrameTime;
    return offset > 1 ? offset - 1 : offset;
}

static void AdvanceDetailOffset(RenderLight &light)
{
    if (light.mDetailTexture != kNoTexture)
    {
        Vector2 &offset = light.mDetailOffset;
        offset.x = AdvanceScroll(offset.x, light.mDetailScrollRate.x, light.mDetailScrollAmplitude.x);
        offset.y = AdvanceScroll(offset.y, light.mDetailScrollRate.y, light.mDetailScrollAmplitude.y);
    }
}

/// Runs the modifier of a visible light. Returns false if the light is dark afterwards.
static bool ModifySeenLight(RenderLight &light)
{
    if (light.mModifierHook)
    {
        light.mModifierHook->ModifyLight(light);
    }
    return !IsLightDark(light);
}

static void CullPointLight(RenderLight &light)
{
    const f32 fade = GetDistanceFade(light);
    if (IsRenderFeatureOn(RenderFeature::Photons) && light.mRange > kLeastRange && fade > 0 && IsLightVisible(light) &&
        ModifySeenLight(light))
    {
        sVisible.mPointLights.GrowAndAppend({&light, fade, GetShadowFade(light)});
    }
}

static void CullProjectedLight(RenderLight &light, const VolumeCorners &pyramid)
{
    const f32 fade = GetDistanceFade(light);
    if (!IsRenderFeatureOn(RenderFeature::Projectors) || !(fade > 0) || !IsLightVisible(light) ||
        !VolumesOverlap(pyramid, light.mFrustumCorners))
    {
        return;
    }
    AdvanceDetailOffset(light);
    if (ModifySeenLight(light))
    {
        sVisible.mProjectedLights.GrowAndAppend({&light, fade, GetShadowFade(light)});
    }
}

void LightCullingPass()
{
    LightingSwitches &switches = gLightingSwitches;
    switches.mShadowFadeEnd = std::fmin(switches.mShadowFadeEnd, switches.mShadowFadeStart - kLeastShadowFadeLength);
    FreeVisibleLights();
    UpdateLightTree(); // for frames that are drawn without an update
    const LightTree *tree = GetLightTree();
    // With room reserved for all lights, turning the camera allocates nothing.
    if (!tree || !sVisible.mPointLights.ReserveArray(tree->mLights.GetCapacity()) ||
        !sVisible.mProjectedLights.ReserveArray(tree->mLights.GetCapacity()))
    {
        return;
    }
    const VolumeCorners pyramid = BuildViewPyramid(GetCurrentView());
    const auto cullLight = [&pyramid](RenderLight &light)
    {
        if (light.Has(RenderLight::Enabled))
        {
            light.Has(RenderLight::Projected) ? CullProjectedLight(light, pyramid) : CullPointLight(light);
        }
    };
    WalkLightTree(*tree, GetViewPlanes(GetCurrentView()), cullLight);

    RenderLight *sun = GetCurrentGlobalLight();
    sVisible.mSun = sun && sun->Has(RenderLight::Enabled) && ModifySeenLight(*sun) ? sun : nullptr;
}

const VisibleLights &GetVisibleLights()
{
    return sVisible;
}

void FreeVisibleLights()
{
    sVisible.mPointLights.TruncateArray(0);
    sVisible.mProjectedLights.TruncateArray(0);
    sVisible.mSun = nullptr;
}
}
