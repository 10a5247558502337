#include "render/draw2d/batch2d.h"

#include "core/window/main_window.h"
#include "render/core/targets.h"
#include "resources/textures/texture_views.h"
#include "shaders/render.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr u32 kBufferVertices = 24576;
static_assert(kMaxQuadsAtOnce * kQuadVertices <= kBufferVertices);

namespace
{
struct Resources
{
    Ref<GraphicsBuffer> mVertices;
    Ref<GraphicsBuffer> mStyle;
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertexShader;
    Ref<Shader> mUntextured;
    Ref<Shader> mTextured;
    Ref<Shader> mPointTextured;
    Ref<Shader> mDistanceField;
};

/// Vertices are written straight into the buffer's memory. A full buffer is replaced.
struct Batch2D
{
    Vertex2D *mMemory = nullptr; // of the whole buffer
    u32 mFirst = 0;              // not drawn yet, up to mEnd
    u32 mEnd = 0;
    DrawState2D mState;
    bool mHasPointSampling = false;
    bool mIsBound = false; // our layout, shaders and states, and the target that doesn't convert colours
    bool mHasReplacedTarget = false;
};
}

static Resources sResources;
static Batch2D sBatch;
static DistanceFieldStyle sStyle;
static bool sIsStyleNew = true;
static Draw2DObserver sObserver = nullptr;

/// Receives the vertices if there is no device, so that observers still get them.
static Vertex2D sNowhere[kMaxQuadsAtOnce * kQuadVertices];

PictureSize GetPictureSize()
{
    const FrameSize &size = GetFrameSize();
    if (gContext && size.mWidth > 0)
    {
        return {static_cast<f32>(size.mWidth), static_cast<f32>(size.mHeight)};
    }
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    return {static_cast<f32>(std::max(width, 1)), static_cast<f32>(std::max(height, 1))};
}

static void BindPixelShader(const DrawState2D &state)
{
    Shader *shader = state.mIsDistanceField         ? sResources.mDistanceField
                     : state.mTexture == kNoTexture ? sResources.mUntextured
                     : sBatch.mHasPointSampling     ? sResources.mPointTextured
                                                    : sResources.mTextured;
    gContext->SetShader(ShaderStage::Pixel, shader);
    if (state.mIsDistanceField && sIsStyleNew)
    {
        gContext->Update(sResources.mStyle, &sStyle, sizeof(sStyle));
        sIsStyleNew = false;
    }
}

/// Sets the state that all 2D draws share.
static void Set2DState()
{
    if (sBatch.mIsBound)
    {
        return;
    }
    sBatch.mIsBound = true;
    gContext->SetLayout(sResources.mLayout, Topology::Triangles);
    gContext->SetVertexBuffer(0, sResources.mVertices, sizeof(Vertex2D));
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertexShader);
    gContext->SetConstants(ShaderStage::Pixel, 1, sResources.mStyle);
    gContext->SetRaster({.mCull = CullMode::Back, .mScissor = true});
    gContext->SetDepth(kNoDepth);
    sBatch.mHasReplacedTarget = gContext->GetTarget(0) && gContext->GetTarget(0) == GetOutputTarget();
    if (sBatch.mHasReplacedTarget)
    {
        gContext->SetTarget(GetOutputTargetLinear(), gContext->GetDepthView());
    }
}

/// Leaves everything bound for the next quads.
static void DrawPending()
{
    const u32 first = std::exchange(sBatch.mFirst, sBatch.mEnd);
    const u32 count = sBatch.mEnd - first;
    if (count == 0)
    {
        return;
    }
    if (sObserver)
    {
        sObserver(sBatch.mState, sBatch.mMemory + first, count);
    }
    if (gContext && sResources.mVertices)
    {
        Set2DState();
        SetBlendMode(sBatch.mState.mBlendMode);
        BindPixelShader(sBatch.mState);
        gContext->SetTexture(ShaderStage::Pixel, 0, GetTexture(sBatch.mState.mTexture));
        gContext->Draw(count, first);
    }
}

void Flush2DBatch()
{
    DrawPending();
    if (sBatch.mIsBound)
    {
        if (sBatch.mHasReplacedTarget)
        {
            gContext->SetTarget(GetOutputTarget(), gContext->GetDepthView());
        }
        gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
        sBatch.mIsBound = false;
    }
}

/// Gets new memory for the buffer. Draws that were submitted keep the old one.
static void TakeMemory()
{
    DrawPending();
    void *memory =
        gContext && sResources.mVertices ? gContext->MapBuffer(sResources.mVertices, MapMode::Discard) : nullptr;
    sBatch.mMemory = memory ? static_cast<Vertex2D *>(memory) : sNowhere;
    sBatch.mFirst = 0;
    sBatch.mEnd = 0;
}

Vertex2D *Add2DQuads(const DrawState2D &state, u32 count)
{
    if (!(state == sBatch.mState))
    {
        DrawPending();
        sBatch.mState = state;
    }
    const u32 capacity = sBatch.mMemory == sNowhere ? std::size(sNowhere) : kBufferVertices;
    const u32 vertices = count * kQuadVertices;
    if (!sBatch.mMemory || sBatch.mEnd + vertices > capacity)
    {
        TakeMemory();
    }
    Vertex2D *added = sBatch.mMemory + sBatch.mEnd;
    sBatch.mEnd += vertices;
    return added;
}

void BuildQuadVertices(Vertex2D *outVertices, const OverlayQuad &quad, const PictureSize &size)
{
    static constexpr u8 kCorners[kQuadVertices] = {0, 1, 2, 2, 3, 0};
    const f32 scaleX = 2 / size.mWidth;
    const f32 scaleY = 2 / size.mHeight;
    for (u32 i = 0; i < kQuadVertices; ++i)
    {
        const u32 corner = kCorners[i];
        outVertices[i] = {quad.mX[corner] * scaleX - 1,
                          1 - quad.mY[corner] * scaleY,
                          quad.mU[corner],
                          quad.mV[corner],
                          quad.mColours[quad.mHasCornerColours ? corner : 0]};
    }
}

void Queue2DQuad(const OverlayQuad &quad)
{
    Vertex2D *vertices = Add2DQuads({quad.mTexture, quad.mBlendMode, false}, 1);
    BuildQuadVertices(vertices, quad, GetPictureSize());
}

bool SetPointSampling2D(bool isOn)
{
    if (isOn != sBatch.mHasPointSampling)
    {
        DrawPending();
    }
    return std::exchange(sBatch.mHasPointSampling, isOn);
}

void SetDistanceFieldStyle(const DistanceFieldStyle &style)
{
    if (std::memcmp(&style, &sStyle, sizeof(style)) != 0)
    {
        if (sBatch.mState.mIsDistanceField)
        {
            DrawPending();
        }
        sStyle = style;
        sIsStyleNew = true;
    }
}

void Draw2DQuadImmediate(const OverlayQuad &quad, TextureView *view, bool linearTarget)
{
    Flush2DBatch();
    if (!gContext || !sResources.mVertices)
    {
        return;
    }
    Vertex2D *vertices = Add2DQuads({0, quad.mBlendMode, false}, 1);
    BuildQuadVertices(vertices, quad, GetPictureSize());
    const u32 first = std::exchange(sBatch.mFirst, sBatch.mEnd);
    Set2DState();
    if (!linearTarget && sBatch.mHasReplacedTarget)
    {
        gContext->SetTarget(GetOutputTarget(), gContext->GetDepthView());
    }
    SetBlendMode(quad.mBlendMode);
    BindPixelShader(sBatch.mState);
    gContext->SetTexture(ShaderStage::Pixel, 0, view);
    gContext->Draw(kQuadVertices, first);
    Flush2DBatch();
}

void SetDraw2DObserver(Draw2DObserver observer)
{
    sObserver = observer;
}

void Create2DResources()
{
    static constexpr VertexElement kElements[] = {{"SV_Position", 0, PixelFormat::RG32Float},
                                                  {"Texcoords", 0, PixelFormat::RG32Float},
                                                  {"Colour", 0, PixelFormat::BGRA8Unorm}};
    sResources.mLayout = GraphicsDevice::CreateLayout(kElements, std::size(kElements));
    sResources.mVertexShader = GraphicsDevice::CreateShader(Shaders::Vertex2DVertex);
    sResources.mUntextured = GraphicsDevice::CreateShader(Shaders::Untextured2DPixel);
    sResources.mTextured = GraphicsDevice::CreateShader(Shaders::Textured2DPixel);
    sResources.mPointTextured = GraphicsDevice::CreateShader(Shaders::PointTextured2DPixel);
    sResources.mDistanceField = GraphicsDevice::CreateShader(Shaders::DistanceFieldPixel);
    sResources.mStyle = GraphicsDevice::CreateBuffer(sizeof(sStyle), kBindConstant, BufferUsage::Dynamic);
    sResources.mVertices =
        GraphicsDevice::CreateBuffer(kBufferVertices * sizeof(Vertex2D), kBindVertex, BufferUsage::Dynamic);
    sBatch = {};
    sIsStyleNew = true;
}

void Release2DResources()
{
    sResources = {};
    sBatch = {};
}
}
