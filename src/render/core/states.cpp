/*
 * Prepares blend states, samplers and the parts of a full-screen copy once and keeps them in
 * sStates. CreateSharedStates must fill it before SetBlendMode or a copy uses it. Both copy
 * functions end in Copy, which sets target, constants and source and draws through
 * DrawFullScreenTriangle. Copy puts targets and viewport back and unbinds its source, but the
 * other states it binds stay, so a later pass has to set its own.
 */
#include "render/core/states.h"

#include "render/core/frame_state.h"
#include "render/core/options.h"
#include "render/core/render_lock.h"
#include "render/core/targets.h"
#include "shaders/render.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// The copy shaders' layout.
struct CopyConstants
{
    f32 mScale[2]; // from pixels to the place in the source
    f32 mOffset[2];
    // Copy fills just the first number; the other three become 0 and complete a row of four
    // floats.
    f32 mGamma[4];
};

constexpr u32 kBlendModes = static_cast<u32>(BlendMode::Count);
constexpr u32 kSamplers = static_cast<u32>(SharedSampler::Count);

struct SharedStates
{
    Ref<BlendState> mBlends[kBlendModes];
    Ref<Sampler> mSamplers[kSamplers];
    Ref<Shader> mFullScreenVertex;
    Ref<Shader> mCopyPixel;
    Ref<Shader> mGammaCopyPixel;
    Ref<GraphicsBuffer> mCopyConstants;
};
}

static SharedStates sStates;

static BlendTarget Blend(BlendFactor source, BlendFactor dest, BlendFactor sourceAlpha, BlendFactor destAlpha)
{
    return {.mOn = true, .mSource = source, .mDest = dest, .mSourceAlpha = sourceAlpha, .mDestAlpha = destAlpha};
}

/// Uses the same factors for colour and alpha.
static BlendTarget Blend(BlendFactor source, BlendFactor dest)
{
    return Blend(source, dest, source, dest);
}

static BlendTarget DescribeBlendMode(BlendMode mode)
{
    using F = BlendFactor;
    // Off, AsItIs and the free number 11 have no case and get the default description, so the
    // array has an entry for each number below Count.
    switch (mode)
    {
    case BlendMode::Alpha:
        return Blend(F::SrcAlpha, F::InvSrcAlpha);
    case BlendMode::MultiplyInverse:
        return Blend(F::Zero, F::InvSrcColour, F::Zero, F::InvSrcAlpha);
    case BlendMode::Multiply:
        return Blend(F::DestColour, F::Zero, F::DestAlpha, F::Zero);
    case BlendMode::MultiplyTwice:
        // Both products are the same and add up to 2 * source * destination: a source of 0.5
        // leaves the target as it is, 1 doubles it.
        return Blend(F::DestColour, F::SrcColour, F::DestAlpha, F::SrcAlpha);
    case BlendMode::Additive:
        return Blend(F::SrcAlpha, F::One);
    case BlendMode::InverseDestination:
        return Blend(F::InvDestColour, F::Zero, F::InvDestAlpha, F::Zero);
    case BlendMode::Keep:
        return Blend(F::Zero, F::One);
    case BlendMode::DestinationAlpha:
        return Blend(F::DestAlpha, F::Zero);
    case BlendMode::MultiplyAndAdd:
        return Blend(F::DestColour, F::One, F::DestAlpha, F::One);
    case BlendMode::Minimum:
        return {.mOn = true, .mDest = F::One, .mDestAlpha = F::One, .mMinimum = true};
    case BlendMode::Add:
        return Blend(F::One, F::One);
    case BlendMode::AddAndFade:
        return Blend(F::One, F::SrcAlpha);
    case BlendMode::PremultipliedAlpha:
        return Blend(F::One, F::InvSrcAlpha);
    default:
        return {};
    }
}

void SetBlendMode(BlendMode mode)
{
    if (mode != BlendMode::AsItIs)
    {
        const u32 index = static_cast<u32>(mode);
        // Count is 16, so a 20 from a data file selects entry 0, which is Off.
        gContext->SetBlend(sStates.mBlends[index < kBlendModes ? index : 0]);
    }
}

void CreateSamplerStates()
{
    static constexpr TextureFilter kFilters[] = {
        TextureFilter::Point, TextureFilter::Linear, TextureFilter::Anisotropic, TextureFilter::MagPoint};
    const RenderLockScope lock;
    for (u32 slot = 0; slot < kSamplers && gContext; ++slot)
    {
        // Relies on the order of SharedSampler, where pairs share a filter and wrap comes before
        // clamp. Slot 5 gives kFilters[2] and, being odd, Clamp: that is FilteredClamp.
        const SamplerDesc desc = {.mFilter = kFilters[slot / 2],
                                  .mAddress = slot % 2 == 0 ? TextureAddress::Wrap : TextureAddress::Clamp,
                                  .mAnisotropy = std::clamp(gGraphicsOptions.mMaxAnisotropy, 1u, 16u)};
        sStates.mSamplers[slot] = GraphicsDevice::CreateSampler(desc);
        // The context still holds the previous sampler, so a new one has no effect until it is
        // bound.
        gContext->SetSampler(ShaderStage::Vertex, slot, sStates.mSamplers[slot]);
        gContext->SetSampler(ShaderStage::Pixel, slot, sStates.mSamplers[slot]);
        gContext->SetSampler(ShaderStage::Compute, slot, sStates.mSamplers[slot]);
    }
}

void ResetScissorRect()
{
    // Takes the current render size, which SetRenderSize may have made different from the
    // window's.
    gContext->SetScissor({.mWidth = GetFrameSize().mWidth, .mHeight = GetFrameSize().mHeight});
}

void SetWholeViewport()
{
    const FrameSize &size = GetFrameSize();
    gContext->SetViewport({.mWidth = static_cast<f32>(size.mWidth), .mHeight = static_cast<f32>(size.mHeight)});
}

// If bindVertexShader is false, the caller's vertex shader stays bound. It gets no vertex data
// either, as the layout is null.
void BindFullScreenTriangle(bool bindVertexShader)
{
    gContext->SetLayout(nullptr, Topology::Triangles);
    gContext->SetRaster(kNoCulling);
    if (bindVertexShader)
    {
        gContext->SetShader(ShaderStage::Vertex, sStates.mFullScreenVertex);
    }
}

void DrawFullScreenTriangle(Shader *pixelShader)
{
    BindFullScreenTriangle();
    gContext->SetDepth(kNoDepth);
    gContext->SetShader(ShaderStage::Pixel, pixelShader);
    gContext->Draw(3);
}

static void Copy(Shader *shader, TextureView *source, TextureView *target, const ScissorRect &place, f32 gamma)
{
    // Has to come before SetTarget: it keeps the caller's targets and viewport and puts them back
    // when Copy ends.
    const TargetScope scope;
    const Viewport viewport = {.mX = static_cast<f32>(place.mX),
                               .mY = static_cast<f32>(place.mY),
                               .mWidth = static_cast<f32>(place.mWidth),
                               .mHeight = static_cast<f32>(place.mHeight)};
    // A pixel at p reads the source at (p - x) / width. With x 100 and width 200, the pixel centre
    // 150.5 gives 0.7525 - 0.5 = 0.2525. Width and height must not be 0.
    const CopyConstants constants = {{1 / viewport.mWidth, 1 / viewport.mHeight},
                                     {-viewport.mX / viewport.mWidth, -viewport.mY / viewport.mHeight},
                                     {gamma}};
    gContext->SetTarget(target);
    gContext->SetViewport(viewport);
    gContext->Update(sStates.mCopyConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Pixel, 7, sStates.mCopyConstants);
    gContext->SetTexture(ShaderStage::Pixel, 0, source);
    SetBlendMode(BlendMode::Off);
    DrawFullScreenTriangle(shader);
    // A texture can't be read while it is a target, so the source is let go for passes that draw
    // to it later.
    gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
}

void CopyTextureToTarget(TextureView *source, TextureView *target, i32 width, i32 height, i32 x, i32 y)
{
    Copy(sStates.mCopyPixel, source, target, {x, y, width, height}, 1);
}

void CopyWithGamma(TextureView *source, TextureView *target, i32 width, i32 height, f32 gamma)
{
    Copy(sStates.mGammaCopyPixel, source, target, {0, 0, width, height}, gamma);
}

FarDepthScope::FarDepthScope() : mSaved(gContext->GetViewport())
{
    constexpr f32 kFarDepth = 0.999f;
    Viewport viewport = mSaved;
    // Raises the near end only. With a saved maximum of 1, depth 0.5 ends up at 0.9995, behind
    // nearly everything drawn with the full range.
    viewport.mMinDepth = kFarDepth;
    gContext->SetViewport(viewport);
}

FarDepthScope::~FarDepthScope()
{
    // Puts the whole saved viewport back, so one that was set during the scope is lost.
    gContext->SetViewport(mSaved);
}

bool CreateSharedStates()
{
    for (u32 mode = 0; mode < kBlendModes; ++mode)
    {
        sStates.mBlends[mode] =
            GraphicsDevice::CreateBlendState({.mTargets = {DescribeBlendMode(static_cast<BlendMode>(mode))}});
    }
    CreateSamplerStates();
    sStates.mFullScreenVertex = GraphicsDevice::CreateShader(Shaders::FullScreenVertex);
    sStates.mCopyPixel = GraphicsDevice::CreateShader(Shaders::CopyPixel);
    sStates.mGammaCopyPixel = GraphicsDevice::CreateShader(Shaders::GammaCopyPixel);
    sStates.mCopyConstants = GraphicsDevice::CreateBuffer(sizeof(CopyConstants), kBindConstant, BufferUsage::Default);
    // Copy uses these four without checking them, so the caller must not go on after false.
    return sStates.mFullScreenVertex && sStates.mCopyPixel && sStates.mGammaCopyPixel && sStates.mCopyConstants;
}

void ReleaseSharedStates()
{
    sStates = {};
}
}
