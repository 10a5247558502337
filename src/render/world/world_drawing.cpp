#include "render/world/world_drawing.h"

#include "core/time/frame_timer.h"
#include "render/core/passes.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "render/screen/world_shaders.h"
#include "render/world/lamp_layers.h"
#include "render/world/world_culling.h"
#include "render/world/world_geometry.h"
#include "resources/textures/texture_views.h"

#include <algorithm>

namespace Kovra
{
void (*gDrawParticlesBelowWater)() = nullptr;

namespace
{
/// The materials of the last instance. Neighbours mostly have the same.
class InstanceMaterials
{
public:
    InstanceMaterials() : mFirst(FindMaterial(0)), mSecond(mFirst) {}

    /// Returns false if the materials are those of the last call. mFirst is null if nothing is to be drawn.
    bool Change(const WorldInstance &instance)
    {
        if (instance.mMaterial == mFirstHash && instance.mSecondMaterial == mSecondHash && mIsValid)
        {
            return false;
        }
        mIsValid = true;
        mFirstHash = instance.mMaterial;
        mSecondHash = instance.mSecondMaterial;
        mFirst = FindMaterial(mFirstHash);
        mSecond = FindMaterial(mSecondHash);
        if (mFirst && IsMaterialHidden(*mFirst))
        {
            mFirst = nullptr;
        }
        return true;
    }

    const MaterialRecord *mFirst;
    const MaterialRecord *mSecond;

private:
    NameHash mFirstHash = 0;
    NameHash mSecondHash = 0;
    bool mIsValid = false;
};
}

/// Returns false if there is nothing to draw.
static bool PrepareWorldDraw()
{
    if (GetWorldInstances().mInstances.IsEmpty())
    {
        return false;
    }
    ClassifyWorldInstances();
    FinishWorldInstanceCulling();
    UpdateLampLayers();
    return true;
}

template <class Visit>
static void VisitVisibleInstances(InstanceGroup group, Visit &&visit)
{
    VisitWorldInstances(group, GetWorldInstances().mVisible, 255, visit);
}

/// The vertices carry the light that falls on them.
static void BeginWorldDraw()
{
    gObjectLighting = {};
    BindMaterialLookupTexture();
    gContext->SetLayout(GetWorldShaderSet().mLayout, Topology::Triangles);
    gContext->SetShader(ShaderStage::Vertex, GetWorldShaderSet().mVertex);
}

static void BindWorldMaterial(const MaterialRecord *first, const MaterialRecord *second)
{
    u64 key = ComputeShaderKey(first, second, false);
    if (key & kShaderKeyAlbedoOnly)
    {
        key |= kShaderKeyDecal;
    }
    ApplyDrawBlendState(first);
    gContext->SetRaster(first->IsDecal() ? kWorldDecalRaster : kWorldRaster);
    BindMaterialPair(key, first, second);
    CallMaterialDrawHook(first, second);
}

void PrepareWorldDraws()
{
    BeginWorldDraw();
    InstanceMaterials materials;
    for (const WorldInstance &instance : GetWorldInstances().mInstances)
    {
        if (materials.Change(instance) && materials.mFirst)
        {
            BindMaterialTargets(*materials.mFirst);
            BindWorldMaterial(materials.mFirst, materials.mSecond);
            gContext->PrepareDraws();
        }
    }
}

void EnvPass()
{
    if (!PrepareWorldDraw())
    {
        return;
    }
    BeginWorldDraw();
    WorldInstanceBatch batch;
    InstanceMaterials materials;
    const auto draw = [&](const WorldInstance &instance, u32)
    {
        if (materials.Change(instance))
        {
            batch.Flush();
            if (materials.mFirst)
            {
                BindWorldMaterial(materials.mFirst, materials.mSecond);
            }
        }
        if (materials.mFirst)
        {
            batch.Add(instance);
        }
    };
    VisitVisibleInstances(InstanceGroup::Plain, draw);
    VisitVisibleInstances(InstanceGroup::AlphaTested, draw);
    VisitVisibleInstances(InstanceGroup::GBufferBlended, draw);
}

/// The copies cost time, so they are made only for materials that need them.
static bool NeedScreenCopies()
{
    bool isNeeded = false;
    const auto ask = [&](const WorldInstance &instance, u32)
    {
        const MaterialRecord *material = isNeeded ? nullptr : FindMaterial(instance.mMaterial);
        isNeeded |= material && material->NeedsScreenCopies();
    };
    VisitVisibleInstances(InstanceGroup::Forward, ask);
    return isNeeded;
}

void EnvForwardPass()
{
    if (!IsRenderFeatureOn(RenderFeature::Env) || !PrepareWorldDraw())
    {
        return;
    }
    NeedScreenCopies() ? BindScreenCopies() : BindSceneSurfaces();
    BeginWorldDraw();
    WorldInstanceBatch batch;
    InstanceMaterials materials;
    const auto draw = [&](const WorldInstance &instance, u32)
    {
        gObjectLighting.mLamps = gGetLampsAt ? gGetLampsAt(instance.mBox.GetCentre()) : AmbientLight();
        const bool isChanged = materials.Change(instance);
        if (!materials.mFirst)
        {
            return;
        }
        if (isChanged)
        {
            BindWorldMaterial(materials.mFirst, materials.mSecond);
        }
        else
        {
            UpdatePrimitiveConstants(materials.mFirst, materials.mSecond);
        }
        batch.Add(instance);
        batch.Flush(); // each has its own light
    };
    VisitVisibleInstances(InstanceGroup::Forward, draw);
    UnbindScreenCopies();
}

static WaterConstants MakeWaterConstants(const MaterialRecord &material, const MaterialRecord *second)
{
    const WaterSurface &water = material.mWater;
    const f32 time = gFrameTimer.mScaledTime;
    return {.mScroll1 = {water.mScroll1.x * time, water.mScroll1.y * time, water.mScroll1.z},
            .mScroll2 = {water.mScroll2.x * time, water.mScroll2.y * time, water.mScroll2.z},
            .mFogColour = water.mFogColour,
            .mReflectionColour = water.mReflectionColour,
            .mRefractionColour = water.mRefractionColour,
            .mFogScale = water.mFogScale,
            .mDepthScale = 5 / std::max(water.mDepth, 0.001f),
            .mRippleScale = water.mRippleScale,
            .mDistortionScale = water.mDistortionScale,
            .mWavesX = {water.mWavesX.x, water.mWavesX.y, water.mWavesX.z * time},
            .mUseNormalMap = material.HasTexture(MaterialTexture::Normal),
            .mDualNormalMap = second && second->HasTexture(MaterialTexture::Normal),
            .mWavesZ = {water.mWavesZ.x, water.mWavesZ.y, water.mWavesZ.z * time},
            .mUseTransparencyMap = material.HasTexture(MaterialTexture::Transparency)};
}

static void BeginWater()
{
    const WorldShaderSet &shaders = GetWorldShaderSet();
    if (gDrawParticlesBelowWater && IsRenderFeatureOn(RenderFeature::PFX))
    {
        gDrawParticlesBelowWater();
    }
    PrepareSceneCopy();
    gContext->SetLayout(shaders.mLayout, Topology::Triangles);
    gContext->SetRaster(kWaterRaster);
    gContext->SetDepth(kWaterDepth);
    SetBlendMode(BlendMode::Alpha);
    gContext->SetShader(ShaderStage::Vertex, shaders.mWaterVertex);
    gContext->SetShader(ShaderStage::Pixel, shaders.mWaterPixel);
    gContext->SetConstants(ShaderStage::Vertex, 1, shaders.mWaterConstants);
    gContext->SetConstants(ShaderStage::Pixel, 1, shaders.mWaterConstants);
    gContext->SetTexture(ShaderStage::Pixel, 0, GetGBuffer1View());
    gContext->SetTexture(ShaderStage::Pixel, 1, GetSceneCopyView());
}

static void BindWaterMaterial(const MaterialRecord &material, const MaterialRecord *second)
{
    const WaterConstants constants = MakeWaterConstants(material, second);
    gContext->Update(GetWorldShaderSet().mWaterConstants, &constants, sizeof(constants));
    const i32 secondNormals = second ? second->GetTexture(MaterialTexture::Normal) : kNoTexture;
    const i32 textures[] = {material.GetTexture(MaterialTexture::Surroundings),
                            material.GetTexture(MaterialTexture::Normal),
                            secondNormals,
                            material.GetTexture(MaterialTexture::Transparency)};
    u32 slot = 2;
    for (const i32 texture : textures)
    {
        gContext->SetTexture(ShaderStage::Pixel, slot++, GetTexture(texture));
    }
}

void WaterPass()
{
    if (!IsRenderFeatureOn(RenderFeature::Env) || !IsRenderFeatureOn(RenderFeature::Water) || !PrepareWorldDraw())
    {
        return;
    }
    bool hasBegun = false;
    WorldInstanceBatch batch;
    InstanceMaterials materials;
    const auto draw = [&](const WorldInstance &instance, u32)
    {
        const bool isChanged = materials.Change(instance);
        if (!materials.mFirst)
        {
            return;
        }
        if (!hasBegun)
        {
            hasBegun = true;
            BeginWater();
        }
        if (isChanged)
        {
            batch.Flush();
            BindWaterMaterial(*materials.mFirst, materials.mSecond);
        }
        batch.Add(instance);
    };
    VisitVisibleInstances(InstanceGroup::Water, draw);
    batch.Flush();
    if (hasBegun)
    {
        gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 1, nullptr);
    }
}
}
