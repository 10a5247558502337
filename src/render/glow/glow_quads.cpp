#include "render/glow/glow_quads.h"

#include "render/core/frame_constants.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "resources/textures/texture_views.h"
#include "shaders/render.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
struct GlowVertex
{
    Vector3 mPosition;
    f32 mSoftRange;
    Vector3 mColour;
    f32 mMostFog;
    Vector2 mTexture;
};
static_assert(sizeof(GlowVertex) == 40);

struct GlowResources
{
    Ref<GraphicsBuffer> mVertices;
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertexShader;
    Ref<Shader> mPixelShader;
};

constexpr u32 kMostQuads = 256;
constexpr u32 kQuadVertices = 6;
}

static GlowResources sResources;
static GlowQuad sQuads[kMostQuads];
static u32 sCount = 0;

void CreateGlowResources()
{
    static constexpr VertexElement kElements[] = {{"Position", 0, PixelFormat::RGBA32Float},
                                                  {"Colour", 0, PixelFormat::RGBA32Float},
                                                  {"Texcoord", 0, PixelFormat::RG32Float}};
    constexpr u32 kSize = kMostQuads * kQuadVertices * sizeof(GlowVertex);
    constexpr u32 kWrites = 4;
    sResources = {.mVertices = GraphicsDevice::CreateBuffer(kSize, kBindVertex, BufferUsage::Dynamic, nullptr, kWrites),
                  .mLayout = GraphicsDevice::CreateLayout(kElements, std::size(kElements)),
                  .mVertexShader = GraphicsDevice::CreateShader(Shaders::GlowVertexShader),
                  .mPixelShader = GraphicsDevice::CreateShader(Shaders::GlowPixel)};
}

void ReleaseGlowResources()
{
    sResources = {};
    sCount = 0;
}

bool AddGlowQuad(const GlowQuad &quad)
{
    if (sCount == kMostQuads)
    {
        return false;
    }
    sQuads[sCount++] = quad;
    return true;
}

static GlowVertex *WriteQuad(GlowVertex *out, const GlowQuad &quad, const Matrix3 &view)
{
    static constexpr Vector2 kCorners[kQuadVertices] = {{0, 0}, {1, 0}, {1, 1}, {1, 1}, {0, 1}, {0, 0}};
    for (const Vector2 &corner : kCorners)
    {
        const Vector3 local = {(2 * corner.x - 1) * quad.mHalfSize, (2 * corner.y - 1) * quad.mHalfSize, 0};
        *out++ = {quad.mCentre + ToWorld(view, local), quad.mSoftRange, quad.mColour, quad.mMostFog, corner};
    }
    return out;
}

static bool FillVertices()
{
    auto *out = static_cast<GlowVertex *>(
        sResources.mVertices ? gContext->MapBuffer(sResources.mVertices, MapMode::Discard) : nullptr);
    for (u32 i = 0; out && i < sCount; ++i)
    {
        out = WriteQuad(out, sQuads[i], GetCurrentView().mOrientation);
    }
    return out != nullptr;
}

static void BindGlow()
{
    RefreshFrameConstantsIfDirty();
    SetBlendMode(BlendMode::Additive);
    gContext->SetDepth({.mWrite = false});
    gContext->SetRaster(kNoCulling);
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    gContext->SetLayout(sResources.mLayout, Topology::Triangles);
    gContext->SetVertexBuffer(0, sResources.mVertices, sizeof(GlowVertex));
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertexShader);
    gContext->SetShader(ShaderStage::Pixel, sResources.mPixelShader);
}

void DrawGlowQuads()
{
    std::sort(sQuads, sQuads + sCount, [](const GlowQuad &a, const GlowQuad &b) { return a.mTexture < b.mTexture; });
    if (sCount > 0 && FillVertices())
    {
        BindGlow();
        for (u32 first = 0, end = 0; first < sCount; first = end)
        {
            const i32 texture = sQuads[first].mTexture;
            for (; end < sCount && sQuads[end].mTexture == texture; ++end)
            {
            }
            gContext->SetTexture(ShaderStage::Pixel, 0, GetTexture(texture));
            gContext->Draw((end - first) * kQuadVertices, first * kQuadVertices);
        }
        gContext->SetTexture(ShaderStage::Pixel, 1, nullptr);
    }
    sCount = 0;
}
}
