#include "render/models/model_shadows.h"

#include "render/models/model_attachment.h"
#include "render/models/model_groups.h"
#include "render/screen/world_shaders.h"
#include "resources/textures/texture_views.h"
#include "shaders/render.h"

namespace Kovra
{
namespace
{
struct ShadowResources
{
    Ref<Shader> mVertex;
    Ref<Shader> mTexturedVertex;
    Ref<GraphicsBuffer> mConstants;
    Ref<GraphicsBuffer> mTextureConstants; // offsets (u, v), two unused
};
}

static ShadowResources sResources;
static Matrix4 sLightViewProjection;

void CreateModelShadowResources()
{
    sResources.mVertex = GraphicsDevice::CreateShader(Shaders::SkinnedShadowVertex);
    sResources.mTexturedVertex = GraphicsDevice::CreateShader(Shaders::SkinnedShadowTexturedVertex);
    sResources.mConstants = GraphicsDevice::CreateBuffer(sizeof(SkinConstants), kBindConstant, BufferUsage::Dynamic);
    sResources.mTextureConstants = GraphicsDevice::CreateBuffer(sizeof(Vector4), kBindConstant, BufferUsage::Default);
}

void ReleaseModelShadowResources()
{
    sResources = {};
}

void BeginModelShadows(const Matrix4 &lightViewProjection)
{
    sLightViewProjection = lightViewProjection;
    gContext->SetLayout(GetSkinnedLayout(), Topology::Triangles);
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertex);
    gContext->SetShader(ShaderStage::Pixel, nullptr);
}

/// Binds the transparency texture if there is one, so that holes throw no shadow.
static void BindAlphaTest(const MaterialRecord &material)
{
    const Vector2 offset = GetTextureAnimationOffset(material.mTextureAnimation);
    const Vector4 constants = {offset.x, offset.y, 0, 0};
    gContext->Update(sResources.mTextureConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Vertex, 12, sResources.mTextureConstants);
    gContext->SetShader(ShaderStage::Vertex, sResources.mTexturedVertex);
    gContext->SetShader(ShaderStage::Pixel, GetWorldShaderSet().mShadowAlphaTestPixel);
    gContext->SetTexture(ShaderStage::Pixel, 7, GetTexture(material.GetTexture(MaterialTexture::Transparency)));
}

static void DrawModelShadow(const ModelInstance &instance, const MeshRecord &mesh)
{
    const MaterialRecord *tested = nullptr;
    const auto setTested = [&tested](const MaterialRecord *material)
    {
        if (material == tested)
        {
            return;
        }
        if (material)
        {
            BindAlphaTest(*material);
        }
        else
        {
            gContext->SetShader(ShaderStage::Vertex, sResources.mVertex);
            gContext->SetShader(ShaderStage::Pixel, nullptr);
        }
        tested = material;
    };
    const auto draw = [&](const GroupDraw &group)
    {
        if (instance.IsGroupShown(group.mGroup->mVisibilitySlot) && !MaterialExcludedFromShadows(*group.mFirst))
        {
            setTested(group.mFirst->HasTexture(MaterialTexture::Transparency) ? group.mFirst : nullptr);
            group.Draw();
        }
    };
    VisitAllGroups(mesh, instance.mUsesRemap, draw);
    setTested(nullptr);
}

void SubmitModelShadow(ModelInstance &instance)
{
    if (instance.GetPart(0) && BindSkinConstants(sResources.mConstants, instance, sLightViewProjection))
    {
        for (u32 slot = 0; slot < ModelInstance::kParts; ++slot)
        {
            const ModelResource *part = instance.GetPart(slot);
            if (const MeshRecord *mesh = part ? GetModelMesh(*part) : nullptr)
            {
                BindMesh(*mesh);
                DrawModelShadow(instance, *mesh);
            }
        }
    }
    for (ModelAttachment *other = instance.GetAttachments(); other; other = other->GetNext())
    {
        other->Visit([](ModelInstance &carried, void *) { SubmitModelShadow(carried); }, nullptr);
    }
}
}
