#include "render/world/world_shadows.h"

#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "render/screen/world_shaders.h"
#include "render/world/world_geometry.h"
#include "resources/textures/texture_views.h"

namespace Kovra
{
static constexpr u32 kMatrixSlot = 11;
static constexpr u32 kTextureConstantsSlot = 12;
static constexpr u32 kTransparencySlot = 7;

static Ref<GraphicsBuffer> sMatrix;

void CreateWorldShadowResources()
{
    constexpr u32 kMaps = 16; // in two frames
    sMatrix = GraphicsDevice::CreateBuffer(sizeof(Matrix4), kBindConstant, BufferUsage::Default, nullptr, kMaps);
}

void ReleaseWorldShadowResources()
{
    sMatrix = {};
}

static void DrawSolid(u8 mask)
{
    gContext->SetShader(ShaderStage::Vertex, GetWorldShaderSet().mShadowVertex);
    gContext->SetShader(ShaderStage::Pixel, nullptr);
    WorldInstanceBatch batch;
    NameHash hash = 0;
    const MaterialRecord *material = FindMaterial(hash);
    const auto draw = [&](const WorldInstance &instance, u32)
    {
        if (instance.mMaterial != hash)
        {
            hash = instance.mMaterial;
            material = FindMaterial(hash);
        }
        if (material && !MaterialExcludedFromShadows(*material))
        {
            batch.Add(instance);
        }
    };
    VisitWorldInstances(InstanceGroup::Plain, GetWorldInstances().mCascadeMasks, mask, draw);
}

static void BindHoles(const MaterialRecord &material)
{
    const WorldShaderSet &shaders = GetWorldShaderSet();
    const Vector2 first = GetTextureAnimationOffset(material.mTextureAnimation);
    const Vector2 second = GetTextureAnimationOffset(0);
    const Vector4 offsets = {first.x, first.y, second.x, second.y};
    gContext->Update(shaders.mShadowTextureConstants, &offsets, sizeof(offsets));
    gContext->SetConstants(ShaderStage::Vertex, kTextureConstantsSlot, shaders.mShadowTextureConstants);
    gContext->SetTexture(
        ShaderStage::Pixel, kTransparencySlot, GetTexture(material.GetTexture(MaterialTexture::Transparency)));
}

static void DrawWithHoles(u8 mask)
{
    gContext->SetShader(ShaderStage::Vertex, GetWorldShaderSet().mShadowTexturedVertex);
    gContext->SetShader(ShaderStage::Pixel, GetWorldShaderSet().mShadowAlphaTestPixel);
    WorldInstanceBatch batch;
    NameHash hash = 0;
    const MaterialRecord *material = nullptr;
    const auto draw = [&](const WorldInstance &instance, u32)
    {
        if (!material || instance.mMaterial != hash)
        {
            batch.Flush();
            hash = instance.mMaterial;
            material = FindMaterial(hash);
            if (material && !MaterialExcludedFromShadows(*material))
            {
                BindHoles(*material);
            }
        }
        if (material && !MaterialExcludedFromShadows(*material))
        {
            batch.Add(instance);
        }
    };
    VisitWorldInstances(InstanceGroup::AlphaTested, GetWorldInstances().mCascadeMasks, mask, draw);
}

void PrepareWorldShadowDraws()
{
    const WorldShaderSet &shaders = GetWorldShaderSet();
    gContext->SetLayout(shaders.mLayout, Topology::Triangles);
    gContext->SetShader(ShaderStage::Vertex, shaders.mShadowVertex);
    gContext->SetShader(ShaderStage::Pixel, nullptr);
    gContext->PrepareDraws();
    gContext->SetShader(ShaderStage::Vertex, shaders.mShadowTexturedVertex);
    gContext->SetShader(ShaderStage::Pixel, shaders.mShadowAlphaTestPixel);
    gContext->PrepareDraws();
}

void DrawWorldShadows(const Matrix4 &lightViewProjection, u8 mask)
{
    gContext->Update(sMatrix, &lightViewProjection, sizeof(lightViewProjection));
    gContext->SetConstants(ShaderStage::Vertex, kMatrixSlot, sMatrix);
    gContext->SetLayout(GetWorldShaderSet().mLayout, Topology::Triangles);
    DrawSolid(mask);
    DrawWithHoles(mask);
}
}
