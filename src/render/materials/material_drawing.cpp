#include "render/materials/material_drawing.h"

#include "render/core/states.h"
#include "render/core/targets.h"
#include "resources/textures/texture_views.h"

#include <algorithm>
#include <cstddef>

namespace Kovra
{
namespace
{
/// Material1 and Material2 in shaders/shared.hlsli.
struct MaterialConstants
{
    f32 mLookupRow; // 0 to 1
    f32 mReflectivity;
    f32 mRefractivity;
    f32 mParallaxScale;
    f32 mParallaxBias;
    f32 mAlbedoDetailUVScale;
    f32 mAlbedoDetailScale;
    f32 mNormalDetailUVScale;
    f32 mNormalDetailScale;
    f32 mPrelightStrength;
    u32 mBlendsBackground;
    u32 mIsDecal;
};
static_assert(sizeof(MaterialConstants) == 48);

struct PrimitiveConstants
{
    AmbientLight mAmbient;
    Vector4 mGlow; // its own colour, the surface's share
    Vector3 mAlbedoModifier;
    f32 mFogColourShare; // 0 for additive materials: fog only takes from them
    Vector2 mOffsets[2]; // of the two materials' textures
};
static_assert(sizeof(PrimitiveConstants) == 96 && offsetof(PrimitiveConstants, mFogColourShare) == 76);

constexpr u32 kFirstTextureSlot = 4;
}

ObjectLighting gObjectLighting;
AmbientLight (*gGetLampsAt)(const Vector3 &position) = nullptr;
void (*gAlbedoHook)(const ModelInstance *model, u32 materialClass, Vector3 &albedo) = nullptr;
void (*gMaterialDrawHook)(i32 firstClass, i32 secondClass) = nullptr;

static Vector4 Add(const Vector4 &a, const Vector4 &b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}

AmbientLight operator+(const AmbientLight &a, const AmbientLight &b)
{
    return {Add(a.mRed, b.mRed), Add(a.mGreen, b.mGreen), Add(a.mBlue, b.mBlue)};
}

void CreateMaterialConstants(MaterialRecord &material)
{
    const f32 row = static_cast<f32>(std::clamp(material.mLookupRow, 0, 1023));
    const MaterialConstants constants = {.mLookupRow = (row + 0.5f) / 1024,
                                         .mReflectivity = material.mReflectivity,
                                         .mRefractivity = material.mRefractivity,
                                         .mParallaxScale = material.mParallaxScale,
                                         .mParallaxBias = material.mParallaxScale * -0.5f,
                                         .mAlbedoDetailUVScale = material.mAlbedoDetailUVScale,
                                         .mAlbedoDetailScale = material.mAlbedoDetailScale,
                                         .mNormalDetailUVScale = material.mNormalDetailUVScale,
                                         .mNormalDetailScale = material.mNormalDetailScale,
                                         .mPrelightStrength = material.mPrelightStrength,
                                         .mBlendsBackground = material.mBlend == MaterialBlend::Alpha,
                                         .mIsDecal = material.IsDecal()};
    material.mConstants =
        GraphicsDevice::CreateBuffer(sizeof(constants), kBindConstant, BufferUsage::Immutable, &constants);
}

static u32 GetAnimatedFlags(const MaterialRecord &material, const AnimationClock *clock)
{
    return ApplyTextureAnimationFlags(material.mTextureAnimation, clock, kAnimationGlows);
}

bool IsMaterialHidden(const MaterialRecord &material)
{
    return material.mVisibility == MaterialVisibility::Hidden ||
           (material.mTextureAnimation && (GetAnimatedFlags(material, nullptr) & kAnimationHides));
}

bool MaterialExcludedFromShadows(const MaterialRecord &material)
{
    return material.mVisibility == MaterialVisibility::NoShadow ||
           (material.mTextureAnimation && (GetAnimatedFlags(material, nullptr) & kAnimationHides));
}

static Vector4 MakeGlow(const MaterialRecord &material, const AnimationClock *clock)
{
    f32 strength = material.mGlowStrength;
    f32 share = material.mGlowColourShare;
    Vector4 colour = material.mGlowColour;
    if (clock && clock->mGlow && clock->mGlow->mIsOn)
    {
        strength = clock->mGlow->mStrength;
        share = clock->mGlow->mColourShare;
        colour = clock->mGlow->mColour;
    }
    else if (material.mTextureAnimation && !(GetAnimatedFlags(material, clock) & kAnimationGlows))
    {
        strength = 0;
    }
    const f32 own = strength * share;
    return {colour.x * own, colour.y * own, colour.z * own, strength - own};
}

void UpdatePrimitiveConstants(const MaterialRecord *first, const MaterialRecord *second, const MaterialUser &user)
{
    PrimitiveConstants constants = {};
    constants.mAmbient = gObjectLighting.mAmbient;
    if (first->IsTranslucent())
    {
        constants.mAmbient = constants.mAmbient + gObjectLighting.mLamps;
    }
    constants.mGlow = MakeGlow(*first, user.mClock);
    constants.mAlbedoModifier = first->mAlbedoModifier;
    if (gAlbedoHook)
    {
        gAlbedoHook(user.mModel, first->mClass, constants.mAlbedoModifier);
    }
    constants.mFogColourShare = first->mBlend == MaterialBlend::Additive ? 0 : 1;
    constants.mOffsets[0] = GetTextureAnimationOffset(first->mTextureAnimation, user.mClock) + user.mOffset;
    constants.mOffsets[1] = second ? GetTextureAnimationOffset(second->mTextureAnimation, user.mClock) : Vector2();
    gContext->Update(GetPrimitiveConstants(), &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Vertex, 3, GetPrimitiveConstants());
    gContext->SetConstants(ShaderStage::Pixel, 3, GetPrimitiveConstants());
}

static void BindTextures(u32 slot, const MaterialRecord &material)
{
    for (u32 texture = 0; texture < kMaterialTextures; ++texture)
    {
        const i32 index = material.GetTexture(static_cast<MaterialTexture>(texture));
        gContext->SetTexture(ShaderStage::Pixel, slot + texture, GetTexture(index));
    }
}

/// Returns the features.
static u32 BindRecords(u64 key, const MaterialRecord *first, const MaterialRecord *second, const MaterialUser &user)
{
    const u32 features = GetMaterialFeatures(key, first, second);
    BindMaterialFeatures(features);
    gContext->SetConstants(ShaderStage::Pixel, 1, first->mConstants);
    gContext->SetConstants(ShaderStage::Pixel, 2, second ? second->mConstants.Get() : nullptr);
    UpdatePrimitiveConstants(first, second, user);
    BindTextures(kFirstTextureSlot, *first);
    if (second)
    {
        BindTextures(kFirstTextureSlot + kMaterialTextures, *second);
    }
    return features;
}

void BindMaterialPair(u64 key, const MaterialRecord *first, const MaterialRecord *second, const MaterialUser &user)
{
    const u32 features = BindRecords(key, first, second, user);
    gContext->SetShader(ShaderStage::Pixel, GetMaterialShader(key, features));
}

void BindMaterialPairNoShader(u64 key, const MaterialRecord *first, const MaterialRecord *second,
                              const MaterialUser &user)
{
    BindRecords(key, first, second, user);
}

void ApplyDrawBlendState(const MaterialRecord *material)
{
    if (material && material->IsDecal())
    {
        gContext->SetDepth(kTranslucentDepth);
        gContext->SetBlend(GetDecalBlendState(material->mBlend, material->HasTexture(MaterialTexture::Normal)));
        return;
    }
    const bool isTranslucent = material && material->IsTranslucent();
    gContext->SetDepth(isTranslucent ? kTranslucentDepth : kOpaqueDepth);
    SetBlendMode(!isTranslucent || material->NeedsScreenCopies() ? BlendMode::Off
                 : material->mBlend == MaterialBlend::Additive   ? BlendMode::Additive
                                                                 : BlendMode::Alpha);
}

void BindMaterialTargets(const MaterialRecord &material)
{
    TextureView *const targets[] = {GetGBufferTarget(0), GetGBufferTarget(1), GetGBufferTarget(2)};
    gContext->SetTargets(targets, material.IsTranslucent() ? 1 : 3, GetDepthTarget());
}

void BindScreenCopies()
{
    PrepareSceneCopy();
    gContext->SetTexture(ShaderStage::Pixel, 2, GetSceneCopyView());
    gContext->SetTexture(ShaderStage::Pixel, 3, GetGBuffer1View());
}

void BindSceneSurfaces()
{
    gContext->SetTexture(ShaderStage::Pixel, 3, GetGBuffer1View());
}

void UnbindScreenCopies()
{
    gContext->SetTexture(ShaderStage::Pixel, 2, nullptr);
    gContext->SetTexture(ShaderStage::Pixel, 3, nullptr);
}

void CallMaterialDrawHook(const MaterialRecord *first, const MaterialRecord *second)
{
    if (gMaterialDrawHook)
    {
        gMaterialDrawHook(first ? static_cast<i32>(first->mClass) : -1, second ? static_cast<i32>(second->mClass) : -1);
    }
}
}
