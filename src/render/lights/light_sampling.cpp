#include "render/lights/light_sampling.h"

#include "core/maths/scalar.h"
#include "render/lights/light_culling.h"
#include "render/lights/light_tree.h"

#include <cmath>

namespace Kovra
{
// The best fit of a constant and a linear term to max(normal . direction, 0).
static constexpr f32 kConstantShare = 4.0f / 17;
static constexpr f32 kDirectionShare = 8.0f / 17;

static constexpr f32 kFrustumMargin = 0.001f;
static constexpr f32 kLeastDistance = 0.00001f;

/// part: distance as a fraction of the light's range. Matches shaders/render/lights.hlsli.
static f32 GetFalloff(const RenderLight &light, f32 part)
{
    const f32 strength = ClampToUnit((1 - part) * light.mFalloffScale);
    return strength > 0 ? ClampToUnit(std::pow(strength, light.mFalloffPower)) : 0;
}

static f32 GetConeFalloff(const RenderLight &light, const Vector3 &offset)
{
    const f32 distance = Length3(offset);
    const f32 cosine = Dot3(light.GetDirection(), offset) / distance;
    return distance < kLeastDistance ? 1 : ClampToUnit((cosine + light.mConeOffset) * light.mConeScale);
}

bool LightIntensityAt(RenderLight &light, const Vector3 &position, Vector3 &outColour)
{
    const Vector3 offset = position - light.mPosition;
    const bool isProjected = light.Has(RenderLight::Projected);
    const bool reaches = isProjected ? PointInLightFrustum(light, position, kFrustumMargin)
                                     : light.mRange > 0 && Length3(offset) <= light.mRange;
    if (!reaches || light.Has(RenderLight::Global) || !light.Has(RenderLight::Enabled) || !IsLightVisible(light))
    {
        return false;
    }
    const f32 near = light.mNearDistance;
    const f32 part = isProjected ? (Dot3(offset, light.GetDirection()) - near) / (light.mRange - near)
                                 : Length3(offset) / light.mRange;
    const bool hasCone = light.Has(isProjected ? RenderLight::SpotCone : RenderLight::LimitCone);
    outColour = light.GetShownColour() * (GetFalloff(light, part) * (hasCone ? GetConeFalloff(light, offset) : 1));
    return true;
}

static void AccumulateLightSH(AmbientLight &sum, RenderLight &light, const Vector3 &position)
{
    Vector3 colour;
    if (!LightIntensityAt(light, position, colour))
    {
        return;
    }
    const Vector3 towards =
        light.Has(RenderLight::FixedSize) ? -light.GetDirection() : Normalised(light.mPosition - position);
    const Vector3 linear = towards * kDirectionShare;
    const Vector4 terms = {linear.x, linear.y, linear.z, kConstantShare};
    sum = sum + AmbientLight{terms * colour.x, terms * colour.y, terms * colour.z};
}

AmbientLight AddDynamicLights(const Vector3 &position)
{
    AmbientLight sum;
    if (const LightTree *tree = GetLightTree())
    {
        VisitLightsAtPoint(*tree, position, [&](RenderLight &light) { AccumulateLightSH(sum, light, position); });
    }
    return sum;
}
}
