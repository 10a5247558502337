#include "render/models/object_lighting.h"

#include "physics/collision/ray_cast.h"
#include "render/lights/light_sampling.h"
#include "render/lights/light_tree.h"
#include "render/models/light_probes.h"
#include "render/models/model_instance.h"

#include <algorithm>

namespace Kovra
{
void MoveLightingRecord(ObjectLightingRecord &record, const Vector3 &position)
{
    constexpr f32 kStep = 0.1f;
    constexpr f32 kJump = 1;
    const Vector3 way = position - record.mPosition;
    const bool isUpToDate = record.mHasProbes && record.mProbeChanges == GetLightProbeChanges();
    if (isUpToDate && Dot3(way, way) < kStep * kStep)
    {
        return;
    }
    record.mIsWalking = isUpToDate && Dot3(way, way) < kJump * kJump;
    record.mHasProbes = false;
    record.mHasSunTest = false;
    record.mPosition = position;
}

static bool SeesSun(const Vector3 &position, const Vector3 &towardsSun)
{
    RayHit hit;
    return !RayTestStaticWorld({.mStart = position + 0.05f * towardsSun, .mDirection = towardsSun}, hit);
}

/// Approximates the sun by a constant and a linear term, like other lights.
static AmbientLight MakeSunlight(const RenderLight &sun, const Vector3 &towardsSun)
{
    const Vector3 linear = towardsSun * (8.0f / 17);
    const Vector4 terms = {linear.x, linear.y, linear.z, 4.0f / 17};
    const Vector3 colour = sun.GetShownColour();
    return {terms * colour.x, terms * colour.y, terms * colour.z};
}

static AmbientLight BlendLight(const AmbientLight &a, const AmbientLight &b, f32 share)
{
    const auto blend = [share](const Vector4 &from, const Vector4 &to) { return from * (1 - share) + to * share; };
    return {blend(a.mRed, b.mRed), blend(a.mGreen, b.mGreen), blend(a.mBlue, b.mBlue)};
}

void UpdateObjectLighting(ObjectLightingRecord &record, bool addLights)
{
    gObjectLighting = {};
    if (!record.mHasProbes)
    {
        constexpr f32 kShare = 0.2f; // for each step
        const AmbientLight there = SampleLightProbes(GetLightProbes(), record.mPosition);
        record.mAmbient = record.mIsWalking ? BlendLight(record.mAmbient, there, kShare) : there;
        record.mProbeChanges = GetLightProbeChanges();
        record.mHasProbes = true;
    }
    gObjectLighting.mAmbient = record.mAmbient;
    if (!addLights)
    {
        return;
    }
    gObjectLighting.mLamps = AddDynamicLights(record.mPosition);
    const RenderLight *sun = GetCurrentGlobalLight();
    if (!sun)
    {
        return;
    }
    const Vector3 towardsSun = -sun->GetDirection();
    if (!record.mHasSunTest)
    {
        record.mSeesSun = SeesSun(record.mPosition, towardsSun);
        record.mHasSunTest = true;
    }
    if (record.mSeesSun)
    {
        gObjectLighting.mLamps = gObjectLighting.mLamps + MakeSunlight(*sun, towardsSun);
    }
}

static AmbientLight MakeFixedLight(const Vector3 &colour)
{
    return {{0, 0, 0, colour.x}, {0, 0, 0, colour.y}, {0, 0, 0, colour.z}};
}

void PrepareModelLighting(ModelInstance &instance, u32 drawFlags)
{
    ModelInstance *lit = &instance; // what is carried has the light of who carries it
    while (lit->GetParent())
    {
        lit = lit->GetParent();
    }
    if (drawFlags & ModelInstance::FixedLight)
    {
        gObjectLighting = {MakeFixedLight(lit->GetLightColour()), {}};
        return;
    }
    if (lit->GetPart(0))
    {
        lit->SubmitForDrawing(drawFlags & ModelInstance::LitAtPosition ? lit->GetPosition() : lit->GetLitPlace());
    }
}

Vector4 EvaluateLightingAlong(const AmbientLight &light, const Vector3 &direction)
{
    const auto evaluate = [&](const Vector4 &terms) { return std::max(terms.w + Dot3(terms, direction), 0.0f); };
    return {evaluate(light.mRed), evaluate(light.mGreen), evaluate(light.mBlue), 1};
}
}
