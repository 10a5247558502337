#include "render/glow/light_shafts.h"

#include "render/core/frame_constants.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/glow/glow_quads.h"
#include "render/glow/glow_set.h"
#include "resources/textures/texture_views.h"
#include "shaders/render.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
struct ShaftVertex
{
    Vector2 mDirection; // round the axis
    Vector2 mTexture;   // round it, along it
};

struct ShaftConstants
{
    Matrix4 mPlace;
    Vector4 mCone; // start and end: radii, distances
    Vector4 mNearColour;
    Vector4 mFarColour;
    Vector4 mTexture; // scale, offset
};
static_assert(sizeof(ShaftConstants) == 128);

struct ShaftDetail
{
    u32 mRings;
    u32 mSegments;
    constexpr u32 GetVertexCount() const { return 2 * (mSegments + 2) * mRings; }
};

constexpr ShaftDetail kDetails[] = {{16, 32}, {12, 28}, {8, 24}, {2, 16}};

struct ShaftResources
{
    Ref<GraphicsBuffer> mMeshes[std::size(kDetails)];
    Ref<GraphicsBuffer> mConstants;
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertexShader;
    Ref<Shader> mPixelShader;
};
}

static constexpr i32 kWhiteTexture = 0x7FFFFFFF; // an index that nobody has shows white

static GlowSet<LightShaftRecord> sShafts;
static ShaftResources sResources;

LightShaftRecord *AllocLightShaft()
{
    return sShafts.Add();
}

void FreeLightShaft(LightShaftRecord *shaft)
{
    sShafts.Remove(shaft);
}

void FreeLightShafts()
{
    sShafts.Clear();
}

void UpdateLightShaftBounds(LightShaftRecord &shaft)
{
    const f32 radius = std::max({shaft.mStartRadius, shaft.mGlowSize, shaft.mEndRadius});
    const f32 end = std::max(shaft.mEndDistance, shaft.mGlowScale);
    const Bounds own = {{-radius, radius},
                        {-radius, radius},
                        {std::min(shaft.mStartDistance, end), std::max(shaft.mStartDistance, end)}};
    shaft.mWorldBounds = TransformBoxBounds(own, shaft.mOrientation, false);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        shaft.mWorldBounds[axis].mMin += shaft.mPosition[axis];
        shaft.mWorldBounds[axis].mMax += shaft.mPosition[axis];
    }
}

f32 GetLightShaftFade(const LightShaftRecord &shaft, f32 distance)
{
    const auto fade = [](f32 beyond, f32 length) { return length > 0 ? std::fmax(1 - beyond / length, 0.0f) : 0; };
    if (distance < shaft.mNearFadeStart)
    {
        return fade(shaft.mNearFadeStart - distance, shaft.mNearFadeLength);
    }
    return distance > shaft.mFarFadeStart ? fade(distance - shaft.mFarFadeStart, shaft.mFarFadeLength) : 1;
}

u32 GetLightShaftDetail(const LightShaftRecord &shaft, f32 distance)
{
    const f32 size = std::max({2 * shaft.mEndRadius, shaft.mEndDistance, 0.01f});
    const f32 detail = distance / (4 * size);
    return detail < 1 ? 0 : detail < 2 ? 1 : detail < 3 ? 2 : 3;
}

/// Builds the cone as one strip. Every other ring is turned by half a segment, which makes it rounder.
static void BuildLightShaftMesh(const ShaftDetail &detail, DynamicArray<ShaftVertex> &vertices)
{
    const auto segments = static_cast<f32>(detail.mSegments);
    const auto add = [&](u32 ring, u32 segment)
    {
        const f32 part = (static_cast<f32>(segment) + (ring & 1 ? 0.5f : 0)) / segments;
        vertices.AppendToArray({{std::sin(2 * kPi * part), std::cos(2 * kPi * part)},
                                {part, static_cast<f32>(ring) / static_cast<f32>(detail.mRings)}});
    };
    for (u32 ring = 0; ring < detail.mRings; ++ring)
    {
        add(ring, 0); // twice: joins it to the ring before
        for (u32 segment = 0; segment <= detail.mSegments; ++segment)
        {
            add(ring, segment);
            add(ring + 1, segment);
        }
        add(ring + 1, detail.mSegments);
    }
}

void CreateLightShaftResources()
{
    static constexpr VertexElement kElements[] = {{"Position", 0, PixelFormat::RG32Float},
                                                  {"Texcoord", 0, PixelFormat::RG32Float}};
    constexpr u32 kWrites = 64;
    sResources = {.mConstants = GraphicsDevice::CreateBuffer(
                      sizeof(ShaftConstants), kBindConstant, BufferUsage::Default, nullptr, kWrites),
                  .mLayout = GraphicsDevice::CreateLayout(kElements, std::size(kElements)),
                  .mVertexShader = GraphicsDevice::CreateShader(Shaders::ShaftVertexShader),
                  .mPixelShader = GraphicsDevice::CreateShader(Shaders::ShaftPixel)};
    for (u32 i = 0; i < std::size(kDetails); ++i)
    {
        DynamicArray<ShaftVertex> vertices;
        if (vertices.ReserveArray(kDetails[i].GetVertexCount()))
        {
            BuildLightShaftMesh(kDetails[i], vertices);
            const u32 size = vertices.GetCount() * sizeof(ShaftVertex);
            sResources.mMeshes[i] =
                GraphicsDevice::CreateBuffer(size, kBindVertex, BufferUsage::Immutable, vertices.GetData());
        }
    }
}

void ReleaseLightShaftResources()
{
    sResources = {};
}

static void BindShafts()
{
    RefreshFrameConstantsIfDirty();
    SetBlendMode(BlendMode::Additive);
    gContext->SetDepth({.mWrite = false});
    gContext->SetRaster({.mCull = CullMode::Back});
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    gContext->SetConstants(ShaderStage::Vertex, 1, sResources.mConstants);
    gContext->SetConstants(ShaderStage::Pixel, 1, sResources.mConstants);
    gContext->SetLayout(sResources.mLayout, Topology::TriangleStrip);
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertexShader);
    gContext->SetShader(ShaderStage::Pixel, sResources.mPixelShader);
}

static Vector4 Multiply(const Vector4 &a, const Vector4 &b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z, a.w * b.w};
}

/// Returns false if the cone has no size, or is black at both ends.
static bool HasCone(const LightShaftRecord &shaft)
{
    constexpr f32 kDarkest = 0.5f / 255;
    const Vector4 &near = shaft.mNearColour, &far = shaft.mFarColour;
    return shaft.mStartRadius + shaft.mEndRadius > 0 && shaft.mStartDistance != shaft.mEndDistance &&
           std::max({near.x, near.y, near.z, far.x, far.y, far.z}) >= kDarkest;
}

static void DrawCone(const LightShaftRecord &shaft, f32 distance, f32 fade)
{
    const auto scroll = [](f32 rate) { return std::fmod(rate * gFrameTimer.mScaledTime, 1.0f); };
    const Vector4 colour = shaft.mColourMultiplier * fade;
    const ShaftConstants constants = {
        .mPlace = MakeTransform(shaft.mOrientation, shaft.mPosition),
        .mCone = {shaft.mStartRadius, shaft.mEndRadius, shaft.mStartDistance, shaft.mEndDistance},
        .mNearColour = Multiply(shaft.mNearColour, colour),
        .mFarColour = Multiply(shaft.mFarColour, colour),
        .mTexture = {shaft.mTextureScale.x,
                     shaft.mTextureScale.y,
                     scroll(shaft.mTextureScrollRate.x),
                     scroll(shaft.mTextureScrollRate.y)}};
    const u32 detail = GetLightShaftDetail(shaft, distance);
    gContext->Update(sResources.mConstants, &constants, sizeof(constants));
    gContext->SetTexture(ShaderStage::Pixel, 0, GetTexture(shaft.mTexture >= 0 ? shaft.mTexture : kWhiteTexture));
    gContext->SetTexture(ShaderStage::Pixel, 2, GetTexture(shaft.mTexture2 >= 0 ? shaft.mTexture2 : kWhiteTexture));
    gContext->SetVertexBuffer(0, sResources.mMeshes[detail], sizeof(ShaftVertex));
    gContext->Draw(kDetails[detail].GetVertexCount());
}

static void AddGlow(const LightShaftRecord &shaft, const Vector3 &toCamera, f32 fade)
{
    f32 strength = 1;
    if (shaft.mGlowFacing < 1)
    {
        const f32 cosine = Dot3(shaft.mOrientation.GetForward(), toCamera);
        strength = shaft.mGlowFacing > 0 ? (cosine - 1 + shaft.mGlowFacing) / shaft.mGlowFacing * fade : 0;
    }
    if (strength > 0)
    {
        const Vector4 colour = Multiply(shaft.mGlowColour, shaft.mColourMultiplier);
        const GlowQuad quad = {.mCentre = shaft.mPosition + toCamera * (shaft.mGlowScale * strength),
                               .mHalfSize = (strength + 0.5f) * 0.666f * shaft.mGlowSize,
                               .mColour = Vector3{colour.x, colour.y, colour.z} * strength,
                               .mSoftRange = shaft.mGlowScale * strength,
                               .mTexture = shaft.mGlowTexture};
        if (!AddGlowQuad(quad))
        {
            DrawGlowQuads();
            BindShafts();
            (void)AddGlowQuad(quad);
        }
    }
}

static void DrawLightShaft(LightShaftRecord &shaft)
{
    if (!shaft.mIsEnabled)
    {
        return;
    }
    if (shaft.mModifier)
    {
        shaft.mModifier->ModifyLightShaft(shaft);
    }
    const Vector3 toCamera = GetCurrentView().mPosition - shaft.mPosition;
    const f32 distance = Length3(toCamera);
    const f32 fade = GetLightShaftFade(shaft, distance);
    if (fade > 0 && HasCone(shaft))
    {
        DrawCone(shaft, distance, fade);
    }
    if (fade > 0 && shaft.mGlowTexture >= 0)
    {
        AddGlow(shaft, Normalised(toCamera), fade);
    }
}

void DrawVisibleLightShafts()
{
    bool isBound = false;
    sShafts.VisitVisible(
        [&isBound](LightShaftRecord &shaft)
        {
            if (!std::exchange(isBound, true))
            {
                BindShafts();
            }
            DrawLightShaft(shaft);
        });
    if (isBound)
    {
        gContext->SetTexture(ShaderStage::Pixel, 1, nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 2, nullptr);
    }
    DrawGlowQuads();
}
}
