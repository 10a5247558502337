#include "render/models/xray_cutaway.h"

#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/models/model_attachment.h"
#include "render/models/model_groups.h"
#include "render/screen/world_shaders.h"
#include "shaders/render.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <new>

// In the picture with the lights, a stencil bit marks where the model is. There the far side of a capsule of darkness
// is drawn over everything, with its depth. What is inside comes in front of it, and then the model as a thin shell.

namespace Kovra
{
namespace
{
constexpr u32 kLongitudes = 32;
constexpr u32 kRings = 8; // of each half sphere
constexpr u32 kVertices = 2 + kLongitudes * kRings * 2;
constexpr u32 kIndices = kLongitudes * (kRings * 2 - 1 + 1) * 6;
static_assert(kVertices == 514 && kIndices == 3072);

constexpr f32 kVolumeScale = 1.45f; // the volume reaches beyond the rim, where it fades
constexpr u8 kStencil = 8;
constexpr u32 kOuterParts = 2; // of an instance; the third is what is inside

struct CapsuleConstants // of the vertices
{
    Matrix4 mWorldViewProjection;
    Vector4 mSize; // radius along each axis, length of the segment
};
static_assert(sizeof(CapsuleConstants) == 80);

struct CutConstants // of the pixels
{
    Vector4 mEnds[2]; // slopes to the right and down, view depth, radius as a slope
    Vector4 mFade;    // 1 / the share of the radius in which it fades; how much of the skin is left
    Vector4 mPixelToScreen;
    Vector4 mTanHalfFov;
    Vector4 mColour;
};
static_assert(sizeof(CutConstants) == 96);

struct XRayResources
{
    Ref<VertexLayout> mLayout;
    Ref<Shader> mCapsuleVertex;
    Ref<Shader> mCapsulePixel;
    Ref<Shader> mModelPixel;
    Ref<GraphicsBuffer> mVertices;
    Ref<GraphicsBuffer> mIndices;
    Ref<GraphicsBuffer> mCapsuleConstants;
    Ref<GraphicsBuffer> mCutConstants;
};

constexpr StencilFace kWhereMarked = {.mCompare = CompareTest::Equal};
constexpr StencilFace kMark = {.mPass = StencilOp::Replace};
constexpr StencilFace kUnmark = {.mPass = StencilOp::Zero};

constexpr DepthState MakeDepth(const StencilFace &face, CompareTest compare, bool writes)
{
    return {.mWrite = writes,
            .mCompare = compare,
            .mStencil = true,
            .mReadMask = kStencil,
            .mWriteMask = kStencil,
            .mFront = face,
            .mBack = face};
}

/// One cut, as the camera sees it.
struct Cut
{
    Vector3 mStart, mEnd;
    f32 mRadius;
    Vector4 mColour;
    f32 mFadeShare; // of the radius
};
}

static XRayResources sResources;

EffectHandleObject *CreateEffectHandleObject(i32 kind)
{
    class XRayCutawayRenderer final : public XRayCutaway
    {
        void DrawHandledModel(ModelInstance &instance) override { DrawXRayCutaway(*this, instance); }
    };
    return kind == EffectHandleObject::kXRay ? new (std::nothrow) XRayCutawayRenderer : nullptr;
}

void XRayCutaway::SetCutStart(const Vector3 &point)
{
    mFirstStart = point;
    mSecondStart = point;
}

void XRayCutaway::SetCutEnd(const Vector3 &point)
{
    mFirstEnd = point;
    mSecondEnd = point;
}

void XRayCutaway::SetSecondCutRadius(f32 radius)
{
    mSecondRadius = radius;
    mHasSecondCut = radius > 0;
}

bool GrowCut(XRayCutaway &xray, const GrowingCut &cut, ModelInstance &instance, f32 seconds)
{
    ModelPlace start, end;
    if (!instance.GetBoneModelSpaceTransform(cut.mStartBone, start, true) ||
        !instance.GetBoneModelSpaceTransform(cut.mEndBone, end, true))
    {
        return false;
    }
    const auto getShare = [&](f32 duration) { return duration > 0 ? std::min(seconds / duration, 1.0f) : 0.0f; };
    const Vector3 tip = start.mPosition + (end.mPosition - start.mPosition) * getShare(cut.mWaySeconds);
    const f32 radius = cut.mRadius * getShare(cut.mRadiusSeconds);
    if (cut.mIsSecondCut)
    {
        xray.mSecondEnd = start.mPosition;
        xray.mSecondStart = tip;
        xray.SetSecondCutRadius(radius);
        return true;
    }
    xray.SetCutEnd(start.mPosition);
    xray.SetCutStart(tip);
    xray.mFirstRadius = radius;
    return true;
}

/// Builds two half spheres. Each vertex stores at which end of the segment it is.
static void BuildCapsuleVertices(Vector4 (&vertices)[kVertices])
{
    u32 next = 0;
    vertices[next++] = {0, 0, -1, 0};
    for (u32 longitude = 0; longitude < kLongitudes; ++longitude)
    {
        const f32 a = static_cast<f32>(longitude) * 2 * kPi / kLongitudes;
        for (u32 ring = 1; ring <= 2 * kRings; ++ring)
        {
            const bool isLower = ring <= kRings;
            const f32 b = static_cast<f32>(isLower ? ring : 2 * kRings - ring) * (kPi / 2) / kRings;
            const f32 z = isLower ? -std::cos(b) : std::cos(b);
            vertices[next++] = {std::sin(b) * std::sin(a), std::sin(b) * std::cos(a), z, isLower ? 0.0f : 1.0f};
        }
    }
    vertices[next] = {0, 0, 1, 1};
}

static void BuildCapsuleIndices(u16 (&indices)[kIndices])
{
    u32 next = 0;
    const auto add = [&](u32 a, u32 b, u32 c)
    {
        for (const u32 index : {a, b, c})
        {
            indices[next++] = static_cast<u16>(index);
        }
    };
    constexpr u32 kRow = 2 * kRings;
    for (u32 longitude = 0; longitude < kLongitudes; ++longitude)
    {
        const u32 s = kRow * longitude;
        const u32 n = kRow * ((longitude + 1) % kLongitudes);
        add(0, s + 1, n + 1);
        for (u32 ring = 0; ring < kRow - 1; ++ring)
        {
            add(n + ring + 1, s + ring + 1, s + ring + 2);
            add(s + ring + 2, n + ring + 2, n + ring + 1);
        }
        add(n + kRow, s + kRow, kVertices - 1);
    }
}

void CreateXRayResources()
{
    static constexpr VertexElement kElements[] = {{"POSITION", 0, PixelFormat::RGBA32Float}};
    static Vector4 sVertices[kVertices];
    static u16 sIndices[kIndices];
    BuildCapsuleVertices(sVertices);
    BuildCapsuleIndices(sIndices);
    const auto createBuffer = [](u32 size, u32 bind, const void *data)
    { return GraphicsDevice::CreateBuffer(size, bind, data ? BufferUsage::Immutable : BufferUsage::Default, data); };
    sResources = {.mLayout = GraphicsDevice::CreateLayout(kElements, 1),
                  .mCapsuleVertex = GraphicsDevice::CreateShader(Shaders::XRayCapsuleVertex),
                  .mCapsulePixel = GraphicsDevice::CreateShader(Shaders::XRayCapsulePixel),
                  .mModelPixel = GraphicsDevice::CreateShader(Shaders::XRayModelPixel),
                  .mVertices = createBuffer(sizeof(sVertices), kBindVertex, sVertices),
                  .mIndices = createBuffer(sizeof(sIndices), kBindIndex, sIndices),
                  .mCapsuleConstants = createBuffer(sizeof(CapsuleConstants), kBindConstant, nullptr),
                  .mCutConstants = createBuffer(sizeof(CutConstants), kBindConstant, nullptr)};
}

void ReleaseXRayResources()
{
    sResources = {};
}

/// Returns false if one end is so near that the camera would be inside the cut.
static bool ProjectCapsule(const Cut &cut, CutConstants &out)
{
    const RenderView &view = GetCurrentView();
    const Vector3 places[2] = {cut.mStart, cut.mEnd};
    for (u32 end = 0; end < 2; ++end)
    {
        const Vector3 seen = ToLocal(view.mOrientation, places[end] - view.mPosition);
        if (seen.z < view.mNear + cut.mRadius)
        {
            return false;
        }
        out.mEnds[end] = {seen.x / seen.z, seen.y / seen.z, seen.z, cut.mRadius / seen.z};
    }
    return true;
}

/// skinShare: 1 for what is inside the body. Returns false if the cut isn't visible.
static bool BindCut(const Cut &cut, f32 skinShare)
{
    CutConstants constants = {};
    if (!ProjectCapsule(cut, constants))
    {
        return false;
    }
    const Viewport &viewport = gContext->GetViewport();
    const RenderView &view = GetCurrentView();
    constants.mFade = {1 / cut.mFadeShare, skinShare, 0, 0};
    const f32 across = 2 / viewport.mWidth;
    const f32 down = 2 / viewport.mHeight;
    constants.mPixelToScreen = {across, down, viewport.mX * across + 1, viewport.mY * down + 1};
    constants.mTanHalfFov = {view.mHorizontal.mTangent, view.mVertical.mTangent, 0, 0};
    constants.mColour = cut.mColour;
    gContext->Update(sResources.mCutConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Pixel, 8, sResources.mCutConstants);
    return true;
}

static void DrawCapsuleVolume(const Cut &cut)
{
    Vector3 way = cut.mEnd - cut.mStart;
    const f32 length = NormaliseVector3(way);
    const f32 radius = cut.mRadius * kVolumeScale;
    const CapsuleConstants constants = {MakeTransform(MatrixFromDirection(way), cut.mStart) * GetModelViewProjection(),
                                        {radius, radius, radius, length}};
    gContext->Update(sResources.mCapsuleConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Vertex, 7, sResources.mCapsuleConstants);
    gContext->SetLayout(sResources.mLayout, Topology::Triangles);
    gContext->SetShader(ShaderStage::Vertex, sResources.mCapsuleVertex);
    gContext->SetShader(ShaderStage::Pixel, sResources.mCapsulePixel);
    gContext->SetVertexBuffer(0, sResources.mVertices, sizeof(Vector4));
    gContext->SetIndexBuffer(sResources.mIndices);
    gContext->SetRaster(); // its far side
    gContext->SetDepth(MakeDepth(kWhereMarked, CompareTest::Always, true), kStencil);
    SetBlendMode(BlendMode::Alpha);
    gContext->DrawIndexed(kIndices);
    BeginModelBatch();
}

/// Calls bind(group) before each group, also of what hangs on the instance.
template <class Bind>
static void DrawXRayParts(ModelInstance &instance, u32 firstSlot, u32 slots, const Bind &bind)
{
    if (instance.GetPart(0) && UploadSkinConstants(instance))
    {
        PrepareModelLighting(instance, 0);
        const auto drawMesh = [&](const MeshRecord &mesh)
        {
            const auto draw = [&](const GroupDraw &group)
            {
                if (instance.IsGroupShown(group.mGroup->mVisibilitySlot) && !IsMaterialHidden(*group.mFirst))
                {
                    bind(instance, group);
                    group.Draw();
                }
            };
            VisitAllGroups(mesh, instance.mUsesRemap, draw);
        };
        ForEachModelPartLod(instance, firstSlot, slots, drawMesh);
    }
    for (ModelAttachment *other = instance.GetAttachments(); other; other = other->GetNext())
    {
        if (ModelInstance *carried = other->GetCarriedInstance())
        {
            DrawXRayParts(*carried, firstSlot, slots, bind);
        }
    }
}

/// Marks all pixels that the model covers, even behind other things.
static void MarkModel(ModelInstance &instance, const StencilFace &face)
{
    gContext->SetShader(ShaderStage::Pixel, nullptr);
    gContext->SetRaster(kWorldRaster);
    gContext->SetDepth(MakeDepth(face, CompareTest::Always, false), kStencil);
    DrawXRayParts(instance, 0, ModelInstance::kParts, [](ModelInstance &, const GroupDraw &) {});
}

static void DrawModelXRay(ModelInstance &instance, u32 firstSlot, u32 slots, bool isInside)
{
    const auto bind = [](ModelInstance &user, const GroupDraw &group)
    {
        BindMaterialPairNoShader(
            ComputeShaderKey(group.mFirst, group.mSecond, true), group.mFirst, group.mSecond, {&user.mClock});
        gContext->SetShader(ShaderStage::Pixel, sResources.mModelPixel);
    };
    gContext->SetRaster(kWorldRaster);
    gContext->SetDepth(MakeDepth(kWhereMarked, CompareTest::LessEqual, isInside), kStencil);
    SetBlendMode(BlendMode::Alpha);
    DrawXRayParts(instance, firstSlot, slots, bind);
}

static void DrawCut(const Cut &cut, const XRayCutaway &xray, ModelInstance &instance)
{
    constexpr f32 kShellShare = 0.1f;
    if (cut.mRadius <= 0 || !BindCut(cut, 1))
    {
        return;
    }
    DrawCapsuleVolume(cut);
    DrawModelXRay(instance, kOuterParts, 1, true);
    if (xray.mInnerModel)
    {
        DrawModelXRay(*xray.mInnerModel, 0, ModelInstance::kParts, true);
    }
    BindCut(cut, kShellShare);
    DrawModelXRay(instance, 0, kOuterParts, false);
}

void DrawXRayCuts(const XRayCutaway &xray, ModelInstance &instance)
{
    BeginModelBatch();
    MarkModel(instance, kMark);
    DrawCut({xray.mFirstStart, xray.mFirstEnd, xray.mFirstRadius, {0, 0, 0, 1}, 0.4f}, xray, instance);
    if (xray.mHasSecondCut)
    {
        DrawCut({xray.mSecondStart, xray.mSecondEnd, xray.mSecondRadius, {0, 0, 0, 9}, 0.7f}, xray, instance);
    }
    MarkModel(instance, kUnmark);
    EndModelBatch();
}

void DrawXRayCutaway(const XRayCutaway &xray, ModelInstance &instance)
{
    if (IsDrawingTranslucentModels())
    {
        return DrawXRayCuts(xray, instance);
    }
    DrawModelParts(instance, kOuterParts);
}
}
