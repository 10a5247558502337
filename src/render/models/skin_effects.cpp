#include "render/models/skin_effects.h"

#include "core/containers/dynamic_array.h"
#include "render/core/states.h"
#include "render/models/model_attachment.h"
#include "render/models/model_groups.h"
#include "render/screen/world_shaders.h"
#include "shaders/render.h"

namespace Kovra
{
namespace
{
struct EffectResources
{
    Ref<Shader> mVertex;
    Ref<Shader> mPixel;
    Ref<Shader> mTranslucentPixel;
    Ref<Shader> mDistortionPixel;
    Ref<Shader> mNoisyDistortionPixel;
    Ref<GraphicsBuffer> mParams;
};

struct QueuedEffect
{
    SkinEffect *mEffect;
    ModelInstance *mInstance;
};

enum class EffectPass : u8
{
    Surface,    // in the half of the frame that is drawn now
    DepthOnly,  // before the translucent surface
    Distortion, // of the lit scene
};

constexpr DepthState kEffectDepth = {.mCompare = CompareTest::LessEqual};
constexpr u32 kMostQueued = 100;
}

static EffectResources sResources;
static DynamicArray<QueuedEffect> sQueue;

void CreateSkinEffectResources()
{
    sResources = {.mVertex = GraphicsDevice::CreateShader(Shaders::SkinEffectVertex),
                  .mPixel = GraphicsDevice::CreateShader(Shaders::SkinEffectPixel),
                  .mTranslucentPixel = GraphicsDevice::CreateShader(Shaders::SkinEffectTranslucentPixel),
                  .mDistortionPixel = GraphicsDevice::CreateShader(Shaders::SkinDistortionPixel),
                  .mNoisyDistortionPixel = GraphicsDevice::CreateShader(Shaders::SkinNoisyDistortionPixel),
                  .mParams =
                      GraphicsDevice::CreateBuffer(sizeof(SkinEffectParams), kBindConstant, BufferUsage::Default)};
}

void ReleaseSkinEffectResources()
{
    sResources = {};
    sQueue.ClearBuffer();
}

static bool UploadParams(SkinEffect &effect, ModelInstance &instance)
{
    SkinEffectParams params;
    if (!effect.FillParams(params))
    {
        return false;
    }
    const Vector3 &eye = GetCurrentView().mPosition;
    params.mCameraPosition = Vector4{eye.x, eye.y, eye.z, 1} * instance.GetModelBoneMatrices().mInverseWorld;
    gContext->Update(sResources.mParams, &params, sizeof(params));
    gContext->SetConstants(ShaderStage::Vertex, 7, sResources.mParams);
    gContext->SetConstants(ShaderStage::Pixel, 7, sResources.mParams);
    return true;
}

static Shader *GetPixelShader(const SkinEffect &effect, EffectPass pass)
{
    const bool distorts = pass == EffectPass::Distortion;
    return pass == EffectPass::DepthOnly  ? nullptr
           : distorts && effect.mHasNoise ? sResources.mNoisyDistortionPixel.Get()
           : distorts                     ? sResources.mDistortionPixel.Get()
           : IsDrawingTranslucentModels() ? sResources.mTranslucentPixel.Get()
                                          : sResources.mPixel.Get();
}

static void DrawGroup(const SkinEffect &effect, const ModelInstance &instance, const GroupDraw &group, EffectPass pass)
{
    const MaterialUser user = {.mClock = &instance.mClock, .mModel = &instance};
    BindMaterialPairNoShader(ComputeShaderKey(group.mFirst, group.mSecond, true), group.mFirst, group.mSecond, user);
    gContext->SetRaster(kWorldRaster);
    if (pass == EffectPass::Surface)
    {
        ApplyDrawBlendState(group.mFirst);
    }
    else
    {
        SetBlendMode(pass == EffectPass::Distortion ? BlendMode::Alpha : BlendMode::Off);
        gContext->SetDepth(kEffectDepth);
    }
    gContext->SetShader(ShaderStage::Pixel, GetPixelShader(effect, pass));
    group.Draw();
}

static void DrawParts(SkinEffect &effect, ModelInstance &instance, EffectPass pass)
{
    if (!instance.GetPart(0) || !UploadParams(effect, instance) || !UploadSkinConstants(instance))
    {
        return;
    }
    PrepareModelLighting(instance, 0);
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertex);
    const auto drawMesh = [&](const MeshRecord &mesh)
    {
        const auto draw = [&](const GroupDraw &group)
        {
            if (instance.IsGroupShown(group.mGroup->mVisibilitySlot))
            {
                DrawGroup(effect, instance, group, pass);
            }
        };
        VisitGroups(mesh, instance.mUsesRemap, draw);
    };
    ForEachModelPartLod(instance, 0, ModelInstance::kParts, drawMesh);
}

static void DrawSkinEffectInstance(SkinEffect &effect, ModelInstance &instance, EffectPass pass)
{
    DrawParts(effect, instance, pass);
    for (ModelAttachment *other = instance.GetAttachments(); other; other = other->GetNext())
    {
        if (ModelInstance *carried = other->GetCarriedInstance())
        {
            DrawSkinEffectInstance(effect, *carried, pass);
        }
    }
}

void DrawSkinEffectEntity(SkinEffect &effect, ModelInstance &instance)
{
    if (!IsDrawingTranslucentModels())
    {
        const ModelBounds &bounds = instance.GetModelBoundingSphere();
        const f32 distance = Length3(bounds.mCentre - GetCurrentView().mPosition);
        if (effect.mDistortionRange > 0 && distance <= effect.mDistortionRange + bounds.mRadius &&
            sQueue.GetCount() < kMostQueued)
        {
            sQueue.GrowAndAppend({&effect, &instance});
        }
    }
    if (effect.DrawsNothing())
    {
        return;
    }
    BeginModelBatch();
    if (IsDrawingTranslucentModels())
    {
        DrawSkinEffectInstance(effect, instance, EffectPass::DepthOnly);
    }
    DrawSkinEffectInstance(effect, instance, EffectPass::Surface);
    EndModelBatch();
}

SkinEffectParams MakeDissolvingParams(f32 share, const Vector3 &rimColour)
{
    constexpr f32 kRimWidth = 0.012f, kGrain = 0.07f; // metres
    SkinEffectParams params = {
        .mTransitionColour = {rimColour.x, rimColour.y, rimColour.z, 1}, .mSizes = {kRimWidth, kGrain}, .mUseNoise = 1};
    params.mOffset.w = share;
    return params;
}

void DrawFadingModel(ModelInstance &instance)
{
    class Fading final : public SkinEffect
    {
    public:
        explicit Fading(f32 share) : mShare(share) {}
        bool FillParams(SkinEffectParams &params) override
        {
            params = MakeDissolvingParams(mShare, {0.6f, 0.27f, 0.07f});
            return true;
        }

    private:
        f32 mShare;
    };
    Fading effect(1 - instance.GetUserWord());
    DrawParts(effect, instance, EffectPass::Surface);
    gContext->SetShader(ShaderStage::Vertex, GetSkinnedVertexShader());
}

void DrawQueuedSkinEffects()
{
    if (sQueue.IsEmpty())
    {
        return;
    }
    BeginModelBatch();
    BindScreenCopies();
    for (const QueuedEffect &queued : sQueue)
    {
        DrawSkinEffectInstance(*queued.mEffect, *queued.mInstance, EffectPass::Distortion);
    }
    UnbindScreenCopies();
    EndModelBatch();
    sQueue.TruncateArray(0);
}

void ForgetSkinEffect(const SkinEffect &effect)
{
    for (u32 i = sQueue.GetCount(); i-- > 0;)
    {
        if (sQueue[i].mEffect == &effect)
        {
            sQueue.RemoveArrayElements(i);
        }
    }
}
}
