#include "render/models/model_drawing.h"

#include "core/maths/float4.h"
#include "core/time/frame_timer.h"
#include "render/core/frame_constants.h"
#include "render/core/options.h"
#include "render/core/passes.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "render/models/model_attachment.h"
#include "render/models/model_groups.h"
#include "render/models/model_shadows.h"
#include "render/models/model_store.h"
#include "render/models/model_views.h"
#include "render/models/skin_effects.h"
#include "render/models/xray_cutaway.h"
#include "render/screen/world_shaders.h"
#include "shaders/render.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
struct ModelDrawState
{
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertex;
    Ref<GraphicsBuffer> mSkinConstants;
};

/// The bones of an instance, for all shadow maps and views of a frame.
struct ShaderBones
{
    const ModelInstance *mInstance = nullptr; // null: none
    const ModelResource *mModel = nullptr;
    u32 mFrame = 0;
    Ref<GraphicsBuffer> mBuffer; // of SkinBones; null before somebody needs it
};
}

// By the instance's address. Two that share a place only take turns.
static constexpr u32 kShaderBonesBits = 9;
static ShaderBones sShaderBones[1 << kShaderBonesBits];

static ModelDrawState sState;
static Matrix4 sViewProjection;
static bool sHasScreenCopies = false, sHasSceneSurfaces = false; // bound for translucent models

VertexLayout *GetSkinnedLayout()
{
    return sState.mLayout;
}

Shader *GetSkinnedVertexShader()
{
    return sState.mVertex;
}

void InitModelRenderer()
{
    static constexpr VertexElement kElements[] = {
        {"POSITION", 0, PixelFormat::RGBA16Float},
        {"TANGENT", 0, PixelFormat::RGBA16Float},
        {"BINORMAL", 0, PixelFormat::RGBA16Float},
        {"NORMAL", 0, PixelFormat::RGBA16Float},
        {"TEXCOORD", 0, PixelFormat::RGBA16Float},
        {"BLENDWEIGHT", 0, PixelFormat::RGBA8Unorm},
        {"UNUSED", 0, PixelFormat::RGBA8Unorm},
        {"BLENDINDICES", 0, PixelFormat::RGBA8Uint},
    };
    sState.mLayout = GraphicsDevice::CreateLayout(kElements, sizeof(kElements) / sizeof(VertexElement));
    sState.mVertex = GraphicsDevice::CreateShader(Shaders::SkinnedVertex);
    constexpr u32 kModels = 64; // in two frames of a usual fight
    sState.mSkinConstants =
        GraphicsDevice::CreateBuffer(sizeof(SkinConstants), kBindConstant, BufferUsage::Dynamic, nullptr, kModels);
    CreateModelShadowResources();
    CreateSkinEffectResources();
    CreateXRayResources();
}

void ReleaseModelRenderer()
{
    ReleaseModelViewResources();
    ReleaseXRayResources();
    ReleaseSkinEffectResources();
    ReleaseModelShadowResources();
    std::fill(std::begin(sShaderBones), std::end(sShaderBones), ShaderBones());
    sState = {};
}

/// Returns a * b. Both may only rotate, scale and move.
static Matrix4 MultiplyAffine(const Matrix4 &a, const Matrix4 &b)
{
    const Float4 b0 = Load4(b.m[0]), b1 = Load4(b.m[1]), b2 = Load4(b.m[2]), b3 = Load4(b.m[3]);
    Matrix4 out;
    for (u32 row = 0; row < 4; ++row)
    {
        const f32(&m)[4] = a.m[row];
        const Float4 turned = Splat4(m[0]) * b0 + Splat4(m[1]) * b1 + Splat4(m[2]) * b2;
        *reinterpret_cast<Float4 *>(out.m[row]) = row == 3 ? turned + b3 : turned;
    }
    return out;
}

const BoneMatrixBlock &ModelInstance::GetModelBoneMatrices()
{
    RefreshModelBoneMatrices();
    return mMatrices;
}

void ModelInstance::RefreshModelBoneMatrices()
{
    GetAnimatedPose();
    const Pose &pose = mTree.GetPose();
    const u32 count = std::min(GetBoneCount(), kMaxBones);
    if (!(pose.mFlags & Pose::HasBones) || pose.GetBoneCount() == 0 || !mMatrices.mBones.ReserveArray(count))
    {
        return;
    }
    const bool isInWorld = pose.mFlags & Pose::InWorldSpace;
    const Matrix4 root = AffineFromQuaternion(pose.mBones[0].mRotation, pose.mBones[0].mPosition);
    mMatrices.mWorld = isInWorld ? root : MultiplyAffine(root, MakeTransform(mOrientation, mPosition));
    mMatrices.mInverseWorld = InvertRigidAffine(mMatrices.mWorld);
    if (mMatrices.mStamp == mTree.mBonesStamp && mMatrices.mBones.GetCount() == count)
    {
        return;
    }
    DropShaderBones(*this);
    mMatrices.mStamp = mTree.mBonesStamp;
    mMatrices.mBones.TruncateArray(0);
    mMatrices.mBones.AppendToArray({});
    const Skeleton &skeleton = mParts[0]->mSkeleton;
    for (u32 bone = 1; bone < count; ++bone)
    {
        const BoneTransform &entry = pose.mBones[bone < pose.GetBoneCount() ? bone : 0];
        const Matrix4 &parent = isInWorld ? mMatrices.mInverseWorld : mMatrices.mBones[skeleton.mParents[bone]];
        mMatrices.mBones.AppendToArray(MultiplyAffine(AffineFromQuaternion(entry.mRotation, entry.mPosition), parent));
    }
}

void BuildSkinningPalette(SkinningPalette &palette, ModelInstance &instance)
{
    const BoneMatrixBlock &block = instance.GetModelBoneMatrices();
    const ModelResource &model = *instance.GetPart(0);
    palette.mCount = block.mBones.GetCount();
    palette.mMatrices = block.mBones.GetData();
    if (!model.mIsSkinned)
    {
        return;
    }
    palette.mCount = std::min(palette.mCount, model.mInverseBindMatrices.GetCount());
    for (u32 bone = 0; bone < palette.mCount; ++bone)
    {
        palette.mOwn[bone] = MultiplyAffine(model.mInverseBindMatrices[bone], block.mBones[bone]);
    }
    palette.mMatrices = palette.mOwn;
}

static ShaderBones &GetShaderBonesSlot(const ModelInstance &instance)
{
    constexpr u64 kGoldenRatio = 0x9E3779B97F4A7C15; // of 2^64: spreads addresses evenly
    return sShaderBones[reinterpret_cast<u64>(&instance) * kGoldenRatio >> (64 - kShaderBonesBits)];
}

void DropShaderBones(const ModelInstance &instance)
{
    ShaderBones &slot = GetShaderBonesSlot(instance);
    slot.mInstance = slot.mInstance == &instance ? nullptr : slot.mInstance;
}

static void FillSkinBones(SkinBones &bones, ModelInstance &instance)
{
    SkinningPalette palette;
    BuildSkinningPalette(palette, instance);
    for (u32 bone = 0; bone < palette.mCount; ++bone)
    {
        const f32(&m)[4][4] = palette.mMatrices[bone].m;
        Vector4(&rows)[3] = bones.mBones[bone];
        rows[0] = {m[0][0], m[1][0], m[2][0], m[3][0]};
        rows[1] = {m[0][1], m[1][1], m[2][1], m[3][1]};
        rows[2] = {m[0][2], m[1][2], 1, m[3][2]}; // the shader works out the third
    }
}

/// Returns null if out of memory.
static GraphicsBuffer *GetSkinBones(ModelInstance &instance)
{
    ShaderBones &slot = GetShaderBonesSlot(instance);
    const u32 frame = gFrameTimer.mFrameCounter;
    if (slot.mInstance == &instance && slot.mModel == instance.GetPart(0) && slot.mFrame == frame)
    {
        return slot.mBuffer;
    }
    if (!slot.mBuffer)
    {
        slot.mBuffer = GraphicsDevice::CreateBuffer(sizeof(SkinBones), kBindConstant, BufferUsage::Dynamic, nullptr, 2);
    }
    void *memory = gContext->MapBuffer(slot.mBuffer, MapMode::Discard);
    slot.mInstance = memory ? &instance : nullptr;
    slot.mModel = instance.GetPart(0);
    slot.mFrame = frame;
    if (!memory)
    {
        return nullptr;
    }
    FillSkinBones(*static_cast<SkinBones *>(memory), instance);
    return slot.mBuffer;
}

bool BindSkinConstants(GraphicsBuffer *constants, ModelInstance &instance, const Matrix4 &viewProjection)
{
    const Matrix4 &world = instance.GetModelBoneMatrices().mWorld; // drops the bones when the pose is another
    GraphicsBuffer *bones = GetSkinBones(instance);
    void *memory = bones ? gContext->MapBuffer(constants, MapMode::Discard) : nullptr;
    if (!memory)
    {
        return false;
    }
    auto &skin = *static_cast<SkinConstants *>(memory);
    skin.mWorld = world;
    skin.mWorldViewProjection = world * viewProjection;
    gContext->SetConstants(ShaderStage::Vertex, 5, constants);
    gContext->SetConstants(ShaderStage::Vertex, 9, bones);
    return true;
}

bool UploadSkinConstants(ModelInstance &instance)
{
    return BindSkinConstants(sState.mSkinConstants, instance, sViewProjection);
}

const ModelResource *SelectModelLod(const ModelResource &model, f32 distance)
{
    const f32 scaled = distance * GetCurrentView().mLodFactor / std::max(gGraphicsOptions.mLodMultiplier, 0.01f);
    if (model.mMaxDistance > 0 && scaled > model.mMaxDistance)
    {
        return nullptr;
    }
    const ModelResource *level = &model;
    while (level->mNextLevel && level->mNextLevel->mSwitchDistance <= scaled)
    {
        level = level->mNextLevel;
    }
    return level;
}

const ModelResource *SelectLevel(ModelInstance &instance, const ModelResource &part)
{
    const f32(&world)[4][4] = instance.GetModelBoneMatrices().mWorld.m;
    const Vector3 position = {world[3][0], world[3][1], world[3][2]};
    return SelectModelLod(part, Length3(position - GetCurrentView().mPosition));
}

void BindMesh(const MeshRecord &mesh)
{
    gContext->SetVertexBuffer(0, mesh.mVertexBuffer, sizeof(ModelVertex));
    gContext->SetIndexBuffer(mesh.mIndexBuffer);
}

void BeginModelBatch()
{
    const FrameSize &size = GetFrameSize();
    sViewProjection = MakeFrameConstants(GetCurrentView(), size.mWidth, size.mHeight).mViewProjection;
    sHasScreenCopies = sHasSceneSurfaces = false;
    BindMaterialLookupTexture();
    gContext->SetLayout(sState.mLayout, Topology::Triangles);
    gContext->SetShader(ShaderStage::Vertex, sState.mVertex);
}

void EndModelBatch()
{
    if (sHasSceneSurfaces)
    {
        UnbindScreenCopies();
        sHasScreenCopies = sHasSceneSurfaces = false;
    }
}

static void BindGroup(const GroupDraw &draw, const MaterialUser &user)
{
    if (draw.mFirst->NeedsScreenCopies() && !sHasScreenCopies)
    {
        BindScreenCopies();
        sHasScreenCopies = sHasSceneSurfaces = true;
    }
    if (draw.mFirst->mFlags & kMaterialIsSoft && draw.mFirst->IsTranslucent() && !sHasSceneSurfaces)
    {
        BindSceneSurfaces();
        sHasSceneSurfaces = true;
    }
    gContext->SetRaster(draw.mFirst->IsDecal() ? kWorldDecalRaster : kWorldRaster);
    BindMaterialPair(ComputeShaderKey(draw.mFirst, draw.mSecond, true), draw.mFirst, draw.mSecond, user);
    ApplyDrawBlendState(draw.mFirst);
    CallMaterialDrawHook(draw.mFirst, draw.mSecond);
}

void PrepareModelDraws()
{
    BeginModelBatch();
    sHasScreenCopies = sHasSceneSurfaces = true; // nothing reads them
    const auto prepare = [](const GroupDraw &draw)
    {
        BindMaterialTargets(*draw.mFirst);
        BindGroup(draw, {});
        gContext->PrepareDraws();
    };
    const auto visit = [&](u32, const ModelResource &model)
    {
        if (const MeshRecord *mesh = GetModelMesh(model))
        {
            VisitAllGroups(*mesh, false, prepare);
        }
        return true;
    };
    GetModelStore().VisitStore(visit);
    sHasScreenCopies = sHasSceneSurfaces = false;
}

/// Draws only depth, so that only the nearest surface of a translucent model is seen.
static void DrawDepthFirst(const ModelInstance &instance, const MeshRecord &mesh)
{
    gContext->SetShader(ShaderStage::Pixel, nullptr);
    gContext->SetDepth(kOpaqueDepth);
    gContext->SetRaster(kWorldRaster);
    const auto draw = [&](const GroupDraw &group)
    {
        if ((group.mFirst->mFlags & kMaterialHasDepthPass) && instance.IsGroupShown(group.mGroup->mVisibilitySlot))
        {
            group.Draw();
        }
    };
    VisitGroups(mesh, instance.mUsesRemap, draw);
}

static void DrawModelMesh(const ModelInstance &instance, const MeshRecord &mesh)
{
    if (IsDrawingTranslucentModels())
    {
        DrawDepthFirst(instance, mesh);
    }
    const MaterialUser user = {.mClock = &instance.mClock, .mModel = &instance};
    const auto draw = [&](const GroupDraw &group)
    {
        if (instance.IsGroupShown(group.mGroup->mVisibilitySlot))
        {
            BindGroup(group, user);
            group.Draw();
        }
    };
    VisitGroups(mesh, instance.mUsesRemap, draw);
}

static void DrawSingleItem(ModelInstance &instance, u32 drawFlags)
{
    if (instance.GetUserWord() < 1)
    {
        return DrawFadingModel(instance);
    }
    PrepareModelLighting(instance, drawFlags);
    if (!UploadSkinConstants(instance))
    {
        return;
    }
    ForEachModelPartLod(
        instance, 0, ModelInstance::kParts, [&](const MeshRecord &mesh) { DrawModelMesh(instance, mesh); });
}

const Matrix4 &GetModelViewProjection()
{
    return sViewProjection;
}

void DrawModelParts(ModelInstance &instance, u32 slots)
{
    BeginModelBatch();
    PrepareModelLighting(instance, 0);
    if (instance.GetPart(0) && UploadSkinConstants(instance))
    {
        ForEachModelPartLod(instance, 0, slots, [&](const MeshRecord &mesh) { DrawModelMesh(instance, mesh); });
    }
    EndModelBatch();
    for (ModelAttachment *other = instance.GetAttachments(); other; other = other->GetNext())
    {
        if (ModelInstance *carried = other->GetCarriedInstance())
        {
            DrawModelParts(*carried, slots);
        }
    }
}

void DrawModelInLight(ModelInstance &instance, const AmbientLight &light)
{
    BeginModelBatch();
    gObjectLighting = {light, {}};
    if (UploadSkinConstants(instance))
    {
        ForEachModelPartLod(
            instance, 0, ModelInstance::kParts, [&](const MeshRecord &mesh) { DrawModelMesh(instance, mesh); });
    }
    EndModelBatch();
    for (ModelAttachment *other = instance.GetAttachments(); other; other = other->GetNext())
    {
        ModelInstance *carried = other->GetCarriedInstance();
        ModelPlace place;
        if (carried && other->GetAttachmentTransform(place))
        {
            carried->SetModelTransform(place.mPosition, place.mOrientation);
            DrawModelInLight(*carried, light);
        }
    }
}

void DrawModelItem(ModelInstance &instance, u32 viewMask, u32 drawFlags)
{
    if (!IsRenderFeatureOn(RenderFeature::Objects) || !(instance.GetUserWord() > 0))
    {
        return;
    }
    if (IsDrawListOpen())
    {
        SubmitDrawItem(instance, viewMask, drawFlags);
    }
    else if (gContext && instance.GetPart(0) && (viewMask & GetViewMask()))
    {
        BeginModelBatch();
        DrawSingleItem(instance, drawFlags);
        EndModelBatch();
    }
}

/// Draws those of one level group by group, so that each material is bound once.
static void DrawLevelRun(Span<const DrawItem> items, const ModelResource &level, const ModelResource *const *levels)
{
    const MeshRecord *mesh = GetModelMesh(level);
    if (!mesh || mesh->mGroups.IsEmpty())
    {
        return;
    }
    BindMesh(*mesh);
    const auto drawAll = [&](const GroupDraw &group)
    {
        bool isBound = false;
        for (u32 i = 0; i < items.mCount; ++i)
        {
            ModelInstance &instance = *items[i].mInstance;
            if (levels[i] != &level || !instance.IsGroupShown(group.mGroup->mVisibilitySlot))
            {
                continue;
            }
            const MaterialUser user = {.mClock = &instance.mClock, .mModel = &instance};
            PrepareModelLighting(instance, items[i].mDrawFlags);
            if (isBound)
            {
                UpdatePrimitiveConstants(group.mFirst, group.mSecond, user);
                CallMaterialDrawHook(group.mFirst, group.mSecond);
            }
            else
            {
                BindGroup(group, user);
                isBound = true;
            }
            if (UploadSkinConstants(instance))
            {
                group.Draw();
            }
        }
    };
    VisitGroups(*mesh, items[0].mInstance->mUsesRemap, drawAll);
}

/// Returns true if all items draw the same rigid model with the same materials, and nothing but its first part.
static bool CanShareMaterials(Span<const DrawItem> items)
{
    const auto isPlain = [&items](const DrawItem &item)
    {
        return item.mInstance && item.mInstance->GetPartCount() == 1 && item.mInstance->GetUserWord() == 1 &&
               item.mInstance->mUsesRemap == items[0].mInstance->mUsesRemap;
    };
    return items.mCount > 1 && items[0].mKind == DrawItem::Rigid && std::all_of(items.begin(), items.end(), isPlain);
}

static void DrawSharedRun(Span<const DrawItem> items)
{
    constexpr u32 kMostAtOnce = 512;
    const ModelResource *levels[kMostAtOnce];
    for (; items.mCount > 0; items = {items.mData + std::min(items.mCount, kMostAtOnce),
                                      items.mCount - std::min(items.mCount, kMostAtOnce)})
    {
        const Span<const DrawItem> part = {items.mData, std::min(items.mCount, kMostAtOnce)};
        const ModelResource &model = *part[0].mInstance->GetPart(0);
        for (u32 i = 0; i < part.mCount; ++i)
        {
            levels[i] = SelectLevel(*part[i].mInstance, model);
        }
        for (const ModelResource *level = &model; level; level = level->mNextLevel)
        {
            if (std::find(levels, levels + part.mCount, level) != levels + part.mCount)
            {
                DrawLevelRun(part, *level, levels);
            }
        }
    }
}

void DrawItemRun(Span<const DrawItem> items)
{
    if (CanShareMaterials(items))
    {
        return DrawSharedRun(items);
    }
    for (const DrawItem &item : items)
    {
        if (item.mInstance && item.mInstance->GetPart(0))
        {
            DrawSingleItem(*item.mInstance, item.mDrawFlags);
        }
    }
}
}
