#include "render/particles/particle_drawing.h"

#include "effects/data/texture_ref.h"
#include "effects/particles/draw_buckets.h"
#include "render/core/frame_constants.h"
#include "render/core/render_lock.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "resources/textures/texture_views.h"
#include "shaders/render.h"

#include <iterator>
#include <optional>

namespace Kovra
{
namespace
{
struct ParticleResources
{
    Ref<GraphicsBuffer> mBuffer;
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertexShader;
    Ref<Shader> mPixelShader;
    Ref<Shader> mRefractingPixelShader;
};
}

static ParticleResources sResources;
static ParticleVertex *sVertices = nullptr; // while they are written
static u32 sCursor = 0;                     // changed by any worker
static std::optional<FarDepthScope> sFarDepth;

void CreateParticleResources()
{
    static constexpr VertexElement kElements[] = {{"Position", 0, PixelFormat::RGBA32Float},
                                                  {"Colour", 0, PixelFormat::RGBA32Float},
                                                  {"Texcoord", 0, PixelFormat::RG32Float},
                                                  {"Texcoord", 1, PixelFormat::RG32Float},
                                                  {"Texcoord", 2, PixelFormat::RG32Float}};
    sResources = {.mBuffer = GraphicsDevice::CreateBuffer(
                      kMaxParticleVertices * sizeof(ParticleVertex), kBindVertex, BufferUsage::Dynamic),
                  .mLayout = GraphicsDevice::CreateLayout(kElements, std::size(kElements)),
                  .mVertexShader = GraphicsDevice::CreateShader(Shaders::ParticleVertexShader),
                  .mPixelShader = GraphicsDevice::CreateShader(Shaders::ParticlePixel),
                  .mRefractingPixelShader = GraphicsDevice::CreateShader(Shaders::RefractingParticlePixel)};
}

void ReleaseParticleResources()
{
    sResources = {};
    sVertices = nullptr;
}

bool MapParticleStream()
{
    sVertices = nullptr;
    sCursor = 0;
    const RenderLockScope lock;
    if (gContext && sResources.mBuffer)
    {
        sVertices = static_cast<ParticleVertex *>(gContext->MapBuffer(sResources.mBuffer, MapMode::Discard));
    }
    return sVertices != nullptr;
}

ParticleVertex *ReserveParticleVertices(u32 count, u32 &outFirst)
{
    u32 first = __atomic_load_n(&sCursor, __ATOMIC_RELAXED);
    do
    {
        if (!sVertices || count > kMaxParticleVertices - first)
        {
            return nullptr;
        }
    } while (!__atomic_compare_exchange_n(&sCursor, &first, first + count, true, __ATOMIC_RELAXED, __ATOMIC_RELAXED));
    outFirst = first;
    return sVertices + first;
}

void BeginParticleDraw(bool isFar, bool refracts)
{
    if (isFar)
    {
        sFarDepth.emplace();
    }
    if (refracts)
    {
        PrepareSceneCopy();
        gContext->SetTexture(ShaderStage::Pixel, 2, GetSceneCopyView());
    }
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    gContext->SetLayout(sResources.mLayout, Topology::Triangles);
    gContext->SetVertexBuffer(0, sResources.mBuffer, sizeof(ParticleVertex));
    gContext->SetRaster(kNoCulling);
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertexShader);
    gContext->SetShader(ShaderStage::Pixel, refracts ? sResources.mRefractingPixelShader : sResources.mPixelShader);
}

void EndParticleDraw()
{
    gContext->SetTexture(ShaderStage::Pixel, 1, nullptr);
    gContext->SetTexture(ShaderStage::Pixel, 2, nullptr);
    sFarDepth.reset();
}

static void SetParticleMaterial(const TextureRef &texture)
{
    const bool isOpaque = texture.mBlendMode == BlendMode::Off;
    gContext->SetTexture(ShaderStage::Pixel, 0, GetTexture(__atomic_load_n(&texture.mTexture, __ATOMIC_RELAXED)));
    gContext->SetDepth({.mWrite = isOpaque, .mCompare = CompareTest::LessEqual});
    SetBlendMode(texture.mBlendMode == kRefractingBlend ? BlendMode::Alpha : texture.mBlendMode);
}

void DrawParticleRange(const TextureRef &texture, u32 views, u32 first, u32 count)
{
    if (__atomic_load_n(&texture.mTexture, __ATOMIC_RELAXED) < 0 || !sResources.mBuffer)
    {
        return;
    }
    SetParticleMaterial(texture);
    const u32 current = GetCurrentViewIndex();
    for (u32 view = 0; view < GetViewCount(); ++view)
    {
        if (!(views & 1u << view))
        {
            continue;
        }
        if (view != GetCurrentViewIndex())
        {
            SelectView(view);
        }
        RefreshFrameConstantsIfDirty();
        gContext->Draw(count, first);
        first += count;
    }
    if (current != GetCurrentViewIndex())
    {
        SelectView(current);
    }
}
}
