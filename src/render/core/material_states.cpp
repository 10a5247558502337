/*
 * Owns the decal blend states, the lookup texture and the constant buffer that material drawing
 * shares. CreateModelDrawStates fills one static structure, and the getters lend plain pointers
 * from it, which callers should not keep beyond ReleaseModelDrawStates.
 */
#include "render/core/material_states.h"

namespace Kovra
{
namespace
{
struct MaterialStates
{
    Ref<BlendState> mDecals[2][2]; // additive, alpha; without and with a normal map
    Ref<Texture> mLookup;
    Ref<TextureView> mLookupView;
    Ref<GraphicsBuffer> mPrimitiveConstants;
};
}

static MaterialStates sStates;

BlendState *GetDecalBlendState(MaterialBlend blend, bool hasNormalMap)
{
    // Opaque and unknown numbers both end in the default case and get null.
    switch (blend)
    {
    case MaterialBlend::Additive:
        return sStates.mDecals[0][hasNormalMap];
    case MaterialBlend::Alpha:
        return sStates.mDecals[1][hasNormalMap];
    default:
        return nullptr;
    }
}

Texture *GetMaterialLookupTexture()
{
    return sStates.mLookup;
}

void BindMaterialLookupTexture()
{
    gContext->SetTexture(ShaderStage::Pixel, 0, sStates.mLookupView);
}

GraphicsBuffer *GetPrimitiveConstants()
{
    return sStates.mPrimitiveConstants;
}

/// Alpha never gets into the G-buffer, because it holds the view depth.
static Ref<BlendState> CreateDecalBlendState(BlendFactor source, BlendFactor dest, bool hasNormalMap)
{
    // The bits are red 1, green 2, blue 4 and alpha 8, so 7 writes the colours without alpha.
    constexpr u8 kColours = 7;
    constexpr u8 kBlue = 4; // of the surface: the material's row
    const BlendTarget target = {.mOn = true,
                                .mSource = source,
                                .mDest = dest,
                                .mSourceAlpha = BlendFactor::Zero,
                                .mDestAlpha = BlendFactor::InvSrcAlpha,
                                .mMask = kColours};
    // Independent blending lets the second target have its own mask; otherwise the first target's
    // settings would count for all three.
    BlendDesc desc = {.mIndependent = true, .mTargets = {target, target, target}};
    desc.mTargets[1].mMask = hasNormalMap ? kColours : kBlue;
    return GraphicsDevice::CreateBlendState(desc);
}

void CreateModelDrawStates()
{
    for (const bool hasNormalMap : {false, true})
    {
        sStates.mDecals[0][hasNormalMap] = CreateDecalBlendState(BlendFactor::One, BlendFactor::One, hasNormalMap);
        // A decal of 1 with alpha 0.25 over 0.5 gives 0.25 + 0.375 = 0.625; the additive state
        // would give 1.5 before the format's limit.
        sStates.mDecals[1][hasNormalMap] =
            CreateDecalBlendState(BlendFactor::SrcAlpha, BlendFactor::InvSrcAlpha, hasNormalMap);
    }
    // At 8 bytes a texel this takes 2 MB.
    sStates.mLookup =
        GraphicsDevice::CreateTexture({.mWidth = 256, .mHeight = 1024, .mFormat = PixelFormat::RGBA16Unorm});
    if (sStates.mLookup)
    {
        sStates.mLookupView = GraphicsDevice::CreateView(sStates.mLookup);
    }
    sStates.mPrimitiveConstants = GraphicsDevice::CreateBuffer(96, kBindConstant, BufferUsage::Default, nullptr, 512);
}

void ReleaseModelDrawStates()
{
    sStates = {};
}
}
