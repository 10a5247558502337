// 10,000 quads, each in another texture than the one before, as the 2D layer draws them: all state is set for every
// quad. Beside it the same draw calls recorded by hand, with descriptor sets that were made before. Only the time of
// the recording thread counts.

#include "bench.h"
#include "platform/graphics/context_state.h"
#include "platform/graphics/device.h"
#include "shaders/tests.h"

#include <algorithm>
#include <malloc.h>

namespace Kovra
{
namespace
{
constexpr u32 kQuads = 10000;
constexpr u32 kTextures = 64;
constexpr u32 kFrames = 50;

// 20 bytes without padding: two floats, two floats and a packed colour. The order and formats of
// kElements in Create must match, and sizeof(QuadVertex) is the stride in both ways of drawing.
struct QuadVertex
{
    f32 mPosition[2];
    f32 mUv[2];
    u32 mColour;
};

struct Scene
{
    // Has to succeed before the other methods are used, since they take the resources for granted.
    [[nodiscard]] bool Create();
    void BeginFrame();
    void DrawQuads(u32 count);
    f64 MeasureLayer();
    f64 MeasureBare();

    Ref<TextureView> mTarget;
    Ref<TextureView> mTextures[kTextures];
    Ref<GraphicsBuffer> mVertices;
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertexShader;
    Ref<Shader> mPixelShader;
    Ref<BlendState> mBlend;
    Ref<Sampler> mSampler;
};
}

bool Scene::Create()
{
    static constexpr VertexElement kElements[] = {{"SV_Position", 0, PixelFormat::RG32Float},
                                                  {"Texcoords", 0, PixelFormat::RG32Float},
                                                  {"Colour", 0, PixelFormat::RGBA8Unorm}};
    const Ref<Texture> target = GraphicsDevice::CreateTexture({.mWidth = 64, .mHeight = 64, .mBind = kBindTarget});
    mTarget = GraphicsDevice::CreateView(target, {.mUse = kBindTarget});
    for (Ref<TextureView> &view : mTextures)
    {
        const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = 4, .mHeight = 4});
        view = GraphicsDevice::CreateView(texture);
    }
    // Room for 10,000 quads of 6 vertices, 1,200,000 bytes. DrawQuads must not be asked for more
    // than kQuads.
    mVertices = GraphicsDevice::CreateBuffer(kQuads * 6 * sizeof(QuadVertex), kBindVertex, BufferUsage::Dynamic);
    mLayout = GraphicsDevice::CreateLayout(kElements, 3);
    mVertexShader = GraphicsDevice::CreateShader(Shaders::QuadVertex);
    mPixelShader = GraphicsDevice::CreateShader(Shaders::QuadPixel);
    mBlend = GraphicsDevice::CreateBlendState({.mTargets = {{.mOn = true, .mDest = BlendFactor::InvSrcAlpha}}});
    mSampler = GraphicsDevice::CreateSampler({});
    return mTarget && mTextures[kTextures - 1] && mVertices && mLayout && mVertexShader && mPixelShader && mSampler;
}

// Places the quads on a grid of 100 by 100 across the target, in clip space. Quad 250 is in column
// 50 of row 2, so it starts at x = 0 and y = -0.96. Its size of 0.01 is half the grid's step of
// 0.02, so neighbours don't touch.
static void WriteQuad(QuadVertex *vertices, u32 quad)
{
    const f32 x = static_cast<f32>(quad % 100) / 50 - 1;
    const f32 y = static_cast<f32>(quad / 100) / 50 - 1;
    for (u32 i = 0; i < 6; ++i)
    {
        const f32 size = 0.01f;
        vertices[i] = {{x + (i & 1 ? size : 0), y + (i & 2 ? size : 0)}, {0, 0}, 0xFFFFFFFF};
    }
}

// Expects BeginFrame to have set target and viewport. The states are deliberately set again for
// each quad, though only the texture differs, since filtering out repeated state is part of the
// layer's cost.
void Scene::DrawQuads(u32 count)
{
    for (u32 quad = 0; quad < count; ++quad)
    {
        // The first quad discards the old contents, so vertices that an earlier frame may still be
        // reading aren't overwritten. The later ones promise not to touch what has been written
        // this frame, which holds because each quad has its own 6 vertices.
        const MapMode mode = quad == 0 ? MapMode::Discard : MapMode::NoOverwrite;
        WriteQuad(static_cast<QuadVertex *>(gContext->MapBuffer(mVertices, mode)) + quad * 6, quad);
        gContext->SetLayout(mLayout, Topology::Triangles);
        gContext->SetShader(ShaderStage::Vertex, mVertexShader);
        gContext->SetShader(ShaderStage::Pixel, mPixelShader);
        gContext->SetBlend(mBlend);
        gContext->SetRaster({.mCull = CullMode::None});
        gContext->SetDepth({.mTest = false});
        gContext->SetVertexBuffer(0, mVertices, sizeof(QuadVertex));
        gContext->SetSampler(ShaderStage::Pixel, 2, mSampler);
        gContext->SetTexture(ShaderStage::Pixel, 1, mTextures[quad % kTextures]);
        gContext->Draw(6, quad * 6);
    }
}

void Scene::BeginFrame()
{
    gContext->SetTarget(mTarget);
    gContext->SetViewport({.mWidth = 64, .mHeight = 64});
}

f64 Scene::MeasureLayer()
{
    const f64 start = GetWorkedTime();
    BeginFrame();
    DrawQuads(kQuads);
    // The time is taken before Present, so presenting isn't counted.
    const f64 time = GetWorkedTime() - start;
    SwapChain::Present(false);
    return time;
}

/// Borrows pipeline and descriptor sets from quads that the layer draws first.
f64 Scene::MeasureBare()
{
    // Filled anew in each call and used before Present, so no set is carried over into another
    // frame.
    VkDescriptorSet sets[kTextures];
    const f64 start = GetWorkedTime();
    BeginFrame();
    // Sets all the state once and maps the vertex buffer with Discard for this frame. This draw
    // and the 64 that follow fall within the measured time.
    DrawQuads(1);
    for (u32 i = 0; i < kTextures; ++i)
    {
        gContext->SetTexture(ShaderStage::Pixel, 1, mTextures[i]);
        gContext->Draw(6);
        // Changing the texture and drawing makes the layer bind a set for it, which is then read
        // back. Index 1 is the set number, the same that vkCmdBindDescriptorSets gets as its first
        // set below.
        sets[i] = gRecording.mSets[1].mHandle;
    }
    // One pipeline serves all the quads, because the draws above differ in nothing but their
    // texture.
    const Pipeline *pipeline = gRecording.mPipeline;
    const VkCommandBuffer commands = gRecording.mCommands;
    auto *buffer = static_cast<VulkanBuffer *>(mVertices.Get());
    const VkDeviceSize offset = buffer->mOffset;
    const VkDeviceSize stride = sizeof(QuadVertex);
    auto *vertices = reinterpret_cast<QuadVertex *>(buffer->GetMemory());

    vkCmdBindPipeline(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, pipeline->mHandle);
    // The null pointer stands for the sizes, which leaves the range open to the end of the buffer.
    // The stride is given here with the binding.
    vkCmdBindVertexBuffers2(commands, 0, 1, &buffer->mHandle, &offset, nullptr, &stride);
    for (u32 quad = 0; quad < kQuads; ++quad)
    {
        // Writes straight to the buffer's memory, without a map call for each quad.
        WriteQuad(vertices + quad * 6, quad);
        vkCmdBindDescriptorSets(
            commands, VK_PIPELINE_BIND_POINT_GRAPHICS, pipeline->mLayout, 1, 1, &sets[quad % kTextures], 0, nullptr);
        vkCmdDraw(commands, 6, 1, quad * 6, 0);
    }
    const f64 time = GetWorkedTime() - start;
    SwapChain::Present(false);
    return time;
}

void Bench_graphics()
{
    // The software driver takes memory for each command; giving it back after each frame would take most of the time.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    if (!GraphicsDevice::Start(false) || !SwapChain::Start(nullptr, 64, 64))
    {
        return;
    }
    {
        // The inner block releases the scene's resources before GraphicsDevice::Stop ends the
        // device they belong to.
        Scene scene;
        if (scene.Create())
        {
            f64 layer = 1e30;
            f64 bare = 1e30;
            for (u32 frame = 0; frame < kFrames; ++frame)
            {
                // Both ways take turns frame by frame, so a slow spell of the machine affects
                // both.
                layer = std::min(layer, scene.MeasureLayer());
                bare = std::min(bare, scene.MeasureBare());
            }
            // The target is a multiple of the bare time: the layer may take up to three times as
            // long.
            ReportBenchmark("10,000 quads in changing textures", layer, bare, 3);
        }
    }
    GraphicsDevice::Stop();
}
}
