/*
 * Keeps the lights of one effect in step with its state and template. UpdateLight releases them,
 * lets the particles fill them or drives a single one, and each way works on the same array,
 * mLights. A pointer stays there from the moment a light is taken until it goes back through
 * ReleaseObjectLight, so the array has to be shortened whenever lights are released.
 */
#include "effects/runtime/effect_instance.h"

#include "effects/data/effect_template.h"
#include "render/lights/render_light.h"

#include <algorithm>

namespace Kovra
{
void FillEffectLight(RenderLight &light, const EffectTemplate &effect, f32 time, const Vector3 &position)
{
    const Vector4 colour = EvaluateSampledCurve(effect.mLightColourTrack, time);
    const f32 intensity = std::max(EvaluateSampledCurve(effect.mLightIntensityCurve, time), 0.0f);
    light.mColour = Vector3(colour) * intensity;
    light.mPosition = position;
    light.mRange = std::max(effect.mLightRadius, 0.01f);
    // The clamp keeps the divisor at 0.01 or more, so the scale runs from 1 to 100; a start of
    // 0.75 gives 4.
    light.mFalloffScale = 1 / (1 - std::clamp(effect.mLightFalloffStart, 0.0f, 0.99f));
    light.mFadeStart = effect.mLightFadeStart;
    light.mFadeLength = effect.mLightFadeLength;
    light.mFadeEnabled = effect.mFlags & EffectTemplate::LightFades;
    SetRenderLightEnabled(light, intensity > 0);
    UpdateRenderLightProjection(light);
}

void EffectInstance::ReleaseEffectLights()
{
    for (RenderLight *light : mLights)
    {
        ReleaseObjectLight(light);
    }
    mLights.TruncateArray(0);
}

/// Returns the effect's only light, and creates it if necessary. Returns null if the pool has none left; the next frame
/// tries again.
RenderLight *EffectInstance::PrepareEffectLights()
{
    if (mLights.IsEmpty())
    {
        // Room comes first, so that no light is taken from the pool when the array can't grow.
        RenderLight *light = mLights.ReserveArray(1) ? AllocRenderLight() : nullptr;
        return light && mLights.AppendToArray(light) ? light : nullptr;
    }
    return mLights[0];
}

void EffectInstance::UpdateParticleLights()
{
    u32 count = 0;
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        if (mElements[i] && (mTemplate->mLightElement == -1 || mTemplate->mLightElement == i32(i)))
        {
            mElements[i]->AddLights(mLights, count);
        }
    }
    // count has run on through the elements; lights past it are left over from an earlier frame.
    for (u32 i = count; i < mLights.GetCount(); ++i)
    {
        ReleaseObjectLight(mLights[i]);
    }
    mLights.TruncateArray(count);
}

/// Returns true if the light will shine at any later time.
static bool HasLightAhead(const FloatCurve &intensity, f32 time)
{
    const u32 count = intensity.mSamples.GetCount();
    // With 5 samples and a time of 0.5 the place is 2, and the search begins at sample 3. An empty
    // curve gives false.
    const f32 place = std::clamp(time, 0.0f, 1.0f) * f32(count ? count - 1 : 0);
    for (u32 i = u32(place) + 1; i < count; ++i)
    {
        if (intensity.mSamples[i] > 0)
        {
            return true;
        }
    }
    return false;
}

void EffectInstance::UpdateSingleLight()
{
    const FloatCurve &intensity = mTemplate->mLightIntensityCurve;
    const bool isDark = !(EvaluateSampledCurve(intensity, mElapsed) > 0);
    // A dark light is given back only if it stays dark: a looping pass reaches the bright samples
    // again, and a later sample may still shine. Until then FillEffectLight just switches it off.
    if (isDark && !(mTemplate->mFlags & EffectTemplate::Loops) && !HasLightAhead(intensity, mElapsed))
    {
        ReleaseEffectLights();
    }
    else if (RenderLight *light = PrepareEffectLights())
    {
        FillEffectLight(*light, *mTemplate, mElapsed, mPosition);
    }
}

void EffectInstance::UpdateLight()
{
    if (!IsUpdated() || mIsHidden || !(mTemplate->mFlags & EffectTemplate::HasLight) ||
        (mSpawnFlags & kEffectWithoutLight))
    {
        ReleaseEffectLights();
    }
    else if (mTemplate->mFlags & EffectTemplate::LightForEachParticle)
    {
        UpdateParticleLights();
    }
    else
    {
        UpdateSingleLight();
    }
}
}
