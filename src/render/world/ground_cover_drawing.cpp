#include "render/world/ground_cover_drawing.h"

#include "core/time/frame_timer.h"
#include "render/core/frame_constants.h"
#include "render/core/states.h"
#include "render/core/view.h"
#include "render/materials/material_table.h"
#include "render/world/ground_cover.h"
#include "render/world/visibility.h"
#include "resources/textures/texture_views.h"
#include "shaders/render.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kSwings = 16;
constexpr u32 kQuadsInDraw = 16384; // as many as 16-bit indices reach

struct StyleConstants
{
    Vector4 mSize;    // width, height; how large it is at a distance: z + w x distance
    Vector4 mTexture; // left, top, width, height
    Vector4 mSway;
};

struct GroundCoverConstants
{
    Vector4 mRight;    // of the picture, level
    Vector4 mMaterial; // lookup row
    Vector4 mSwings[kSwings];
    StyleConstants mStyles[GroundCover::kMostStyles];
};
static_assert(sizeof(GroundCoverConstants) == 5088);

struct GroundCoverResources
{
    Ref<GraphicsBuffer> mIndices;
    Ref<GraphicsBuffer> mConstants;
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertexShader;
    Ref<Shader> mPixelShader;
};
}

static GroundCoverResources sResources;
static GroundCoverConstants sConstants;
static u32 sFrame = 0;

void CreateGroundCoverResources()
{
    static constexpr VertexElement kElements[] = {{"Position", 0, PixelFormat::RGB32Float},
                                                  {"Normal", 0, PixelFormat::RGBA16Float},
                                                  {"Colour", 0, PixelFormat::RGBA16Float},
                                                  {"Texcoord", 0, PixelFormat::RGBA8Uint}};
    DynamicArray<u16> indices;
    if (!indices.ReserveArray(6 * kQuadsInDraw))
    {
        return;
    }
    for (u32 quad = 0; quad < kQuadsInDraw; ++quad)
    {
        for (const u32 corner : {0, 1, 2, 2, 3, 0})
        {
            indices.AppendToArray(static_cast<u16>(4 * quad + corner));
        }
    }
    sResources = {.mIndices = GraphicsDevice::CreateBuffer(
                      indices.GetCount() * sizeof(u16), kBindIndex, BufferUsage::Immutable, indices.GetData()),
                  .mConstants =
                      GraphicsDevice::CreateBuffer(sizeof(GroundCoverConstants), kBindConstant, BufferUsage::Default),
                  .mLayout = GraphicsDevice::CreateLayout(kElements, std::size(kElements)),
                  .mVertexShader = GraphicsDevice::CreateShader(Shaders::GroundCoverVertexShader),
                  .mPixelShader = GraphicsDevice::CreateShader(Shaders::GroundCoverPixel)};
}

void ReleaseGroundCoverResources()
{
    sResources = {};
}

/// Computes slow waves for plants with low numbers, and faster ones for those with high numbers.
static void ComputeSwings(f32 speed)
{
    const Vector3 right = GetCurrentView().mOrientation.GetRight();
    const Vector3 side = Normalised({right.x, 0, right.z});
    const f32 time = speed * gFrameTimer.mScaledTime;
    for (u32 i = 0; i < kSwings; ++i)
    {
        const auto number = static_cast<f32>(i);
        const f32 offset = 0.05f * std::sin(((kSwings - number) * 0.05f + 1) * time + 2 * number) +
                           0.1f * std::sin((number * 0.05f + 1) * time + number);
        sConstants.mSwings[i] = {side.x * offset, 0, side.z * offset, 0};
    }
    sConstants.mRight = {side.x, 0, side.z, 0};
}

static void FillConstants(const GroundCoverPatch &patch)
{
    const MaterialRecord *material = FindMaterial(0);
    const f32 row = static_cast<f32>(material ? std::clamp(material->mLookupRow, 0, 1023) : 0);
    sConstants.mMaterial = {(row + 0.5f) / 1024, 0, 0, 0};
    for (u32 i = 0; i < patch.mStyles.GetCount(); ++i)
    {
        const GroundCoverStyle &style = patch.mStyles[i];
        const f32 length = std::max(style.mFadeLength, 0.00001f);
        sConstants.mStyles[i] = {{style.mWidth, style.mHeight, style.mFadeEnd / length, -1 / length},
                                 {style.mLeft, style.mTop, style.mRight - style.mLeft, style.mBottom - style.mTop},
                                 {style.mSway, 0, 0, 0}};
    }
    gContext->Update(sResources.mConstants, &sConstants, sizeof(sConstants));
}

static void BindCover()
{
    RefreshFrameConstantsIfDirty();
    SetBlendMode(BlendMode::Off);
    gContext->SetDepth();
    gContext->SetRaster(kNoCulling);
    gContext->SetLayout(sResources.mLayout, Topology::Triangles);
    gContext->SetIndexBuffer(sResources.mIndices);
    gContext->SetConstants(ShaderStage::Vertex, 5, sResources.mConstants);
    gContext->SetConstants(ShaderStage::Pixel, 5, sResources.mConstants);
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertexShader);
    gContext->SetShader(ShaderStage::Pixel, sResources.mPixelShader);
}

static f32 GetDistanceTo(const Bounds &box, const Vector3 &place)
{
    Vector3 way;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        way[axis] = std::max({box[axis].mMin - place[axis], place[axis] - box[axis].mMax, 0.0f});
    }
    return Length3(way);
}

/// Calls visit(range) for what is near and may be seen.
template <class Visit>
static void VisitCoverRanges(const GroundCoverPatch &patch, f32 reach, Visit &&visit)
{
    constexpr u32 kDeepest = 64; // what lies deeper isn't drawn
    u32 stack[kDeepest] = {0};
    u32 count = patch.mNodes.IsEmpty() ? 0 : 1;
    const auto push = [&](u32 node)
    {
        if (node != GroundCoverNode::kNone && count < kDeepest)
        {
            stack[count++] = node;
        }
    };
    while (count > 0)
    {
        const GroundCoverNode &node = patch.mNodes[stack[--count]];
        push(node.mSibling);
        if (GetDistanceTo(node.mBox, GetCurrentView().mPosition) < reach && IsBoxVisible(node.mBox, true, false))
        {
            if (node.mRange < patch.mRanges.GetCount())
            {
                visit(node.mRange);
            }
            push(node.mChild);
        }
    }
}

/// Returns false if there is no room for the range at the moment.
static bool EnsureCoverRange(GroundCoverPatch &patch, u32 index)
{
    GroundCoverRange &range = patch.mRanges[index];
    if (range.mVertexCount > 0)
    {
        range.mLastUse = sFrame;
        return true;
    }
    if (!AllocateCoverRange(patch, index, sFrame))
    {
        return false;
    }
    auto *vertices = static_cast<GroundCoverVertex *>(gContext->MapBuffer(patch.mVertices, MapMode::NoOverwrite)) +
                     range.mFirstVertex;
    const u32 count = GenerateCoverRange(patch, range, vertices);
    std::fill(vertices + count, vertices + range.mVertexCount, GroundCoverVertex()); // gaps show nothing
    return true;
}

namespace
{
/// Vertices that follow each other are drawn at once.
struct VertexRun
{
    void Add(const GroundCoverRange &range)
    {
        if (range.mFirstVertex != mFirst + mCount)
        {
            Draw();
            mFirst = range.mFirstVertex;
        }
        mCount += range.mVertexCount;
    }

    void Draw()
    {
        while (mCount > 0)
        {
            const u32 count = std::min(mCount, 4 * kQuadsInDraw);
            gContext->DrawIndexed(count / 4 * 6, 0, static_cast<i32>(mFirst));
            mFirst += count;
            mCount -= count;
        }
    }

    u32 mFirst = 0;
    u32 mCount = 0;
};
}

static void DrawCoverPatch(GroundCoverPatch &patch)
{
    if (!patch.mVertices)
    {
        patch.mVertices = GraphicsDevice::CreateBuffer(
            kGroundCoverVertices * sizeof(GroundCoverVertex), kBindVertex, BufferUsage::Dynamic);
    }
    if (!patch.mVertices)
    {
        return;
    }
    FillConstants(patch);
    gContext->SetTexture(ShaderStage::Pixel, 4, GetTexture(patch.mTexture));
    gContext->SetVertexBuffer(0, patch.mVertices, sizeof(GroundCoverVertex));
    VertexRun run;
    VisitCoverRanges(patch,
                     patch.mDrawDistance,
                     [&](u32 index)
                     {
                         if (EnsureCoverRange(patch, index))
                         {
                             run.Add(patch.mRanges[index]);
                         }
                     });
    run.Draw();
}

void GroundCoverPass()
{
    if (!sResources.mIndices)
    {
        return;
    }
    bool isBound = false;
    for (GroundCoverPatch &patch : GetGroundCover().mPatches)
    {
        if (GetDistanceTo(patch.mBox, GetCurrentView().mPosition) > patch.mDrawDistance ||
            !IsBoxVisible(patch.mBox, true, false))
        {
            continue;
        }
        if (!std::exchange(isBound, true))
        {
            ++sFrame;
            ComputeSwings(GetGroundCover().mSwaySpeed);
            BindCover();
        }
        DrawCoverPatch(patch);
    }
}
}
