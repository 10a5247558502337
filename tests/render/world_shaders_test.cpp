/*
 * Draws the small scene of SceneTest and compares pixels of the captured pictures: the dry world
 * under its sky, then with water, then with fog as well. The water is drawn by a pass that the
 * test inserts, with a sky cube and ripples made in code. A second test renders the scene's
 * vertices into a depth map of its own, with and without a texture that has holes, and reads the
 * depths back. The vertices up to mWaterStart are the world and the six from there on are the
 * water.
 */
#include "render/screen/fog.h"
#include "tests/render/scene_fixture.h"

namespace Kovra
{
namespace
{
using WorldShaders = SceneTest;

/// Blue above, green below.
Ref<TextureView> MakeSkyCube()
{
    u32 faces[6];
    PixelData data[6];
    for (u32 face = 0; face < 6; ++face)
    {
        // Each face is a single texel, with red in the lowest byte. As y runs down, face 3,
        // towards -y, is the sky above and face 2 the ground below.
        faces[face] = face == 3 ? 0xFFFFB040 : face == 2 ? 0xFF3C5A46 : 0xFFFFD0A0;
        data[face] = {.mData = &faces[face], .mRowPitch = 4};
    }
    const Ref<Texture> cube =
        GraphicsDevice::CreateTexture({.mLayers = 6, .mFormat = PixelFormat::RGBA8Srgb, .mCube = true}, data);
    return GraphicsDevice::CreateView(cube);
}

/// Slopes of waves that run both ways.
Ref<TextureView> MakeRipples()
{
    constexpr u32 kSize = 64;
    std::vector<u8> texels;
    for (u32 i = 0; i < kSize * kSize; ++i)
    {
        const f32 x = static_cast<f32>(i % kSize) * 2 * kPi / kSize;
        const f32 y = static_cast<f32>(i / kSize) * 2 * kPi / kSize;
        // Both waves go through whole periods across the texture (3 and 1, 4 and -1), so it
        // repeats without a seam. The values stay between 88 and 168.
        texels.push_back(static_cast<u8>(128 + 40 * std::sin(3 * x + y)));
        texels.push_back(static_cast<u8>(128 + 40 * std::sin(4 * y - x)));
        texels.insert(texels.end(), {255, 255});
    }
    const PixelData data = {.mData = texels.data(), .mRowPitch = kSize * 4};
    const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = kSize, .mHeight = kSize}, &data);
    return GraphicsDevice::CreateView(texture);
}

// Runs as a render pass in the middle of a frame, so it binds all that it needs itself. A failed
// assertion only leaves this function, and the frame goes on without water.
void DrawWater()
{
    const Ref<TextureView> sky = MakeSkyCube();
    const Ref<TextureView> ripples = MakeRipples();
    const WorldShaderSet &shaders = GetWorldShaderSet();
    const WaterConstants constants = {.mScroll1 = {0, 0, 1},
                                      .mFogColour = {0.02f, 0.15f, 0.2f, 1},
                                      .mDepthScale = 1.5f,
                                      .mRippleScale = 0.3f,
                                      .mUseNormalMap = 1};
    // The copy must be made before the draw: the shader reads the scene through it while it writes
    // to target 0.
    ASSERT_TRUE(PrepareSceneCopy());
    gContext->SetTarget(GetGBufferTarget(0), GetDepthTarget());
    gContext->Update(shaders.mWaterConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Vertex, 1, shaders.mWaterConstants);
    gContext->SetConstants(ShaderStage::Pixel, 1, shaders.mWaterConstants);
    gContext->SetTexture(ShaderStage::Pixel, 0, GetGBuffer1View());
    gContext->SetTexture(ShaderStage::Pixel, 1, GetSceneCopyView());
    gContext->SetTexture(ShaderStage::Pixel, 2, sky);
    gContext->SetTexture(ShaderStage::Pixel, 3, ripples);
    gContext->SetLayout(shaders.mLayout, Topology::Triangles);
    gContext->SetVertexBuffer(0, sScene.mVertices, sizeof(WorldVertex));
    gContext->SetShader(ShaderStage::Vertex, shaders.mWaterVertex);
    gContext->SetShader(ShaderStage::Pixel, shaders.mWaterPixel);
    gContext->SetRaster(kWaterRaster);
    gContext->SetDepth(kWaterDepth);
    SetBlendMode(BlendMode::Alpha);
    gContext->Draw(6, sScene.mWaterStart);
}
}

TEST_F(WorldShaders, DrawTheWorldUnderItsSky)
{
    // Index 0 is the highest byte. Callers use 0 for red and 2 for blue, as signed numbers, so
    // that adding and comparing can't wrap round.
    const auto channel = [](u32 colour, u32 index) { return static_cast<i32>(colour >> (24 - index * 8) & 255); };
    RenderGameFrame();
    const Picture dry = Capture();
    ShowPicture(dry, "world");
    EXPECT_GT(channel(dry.At(20, 5), 2), channel(dry.At(20, 5), 0) + 40);     // the sky is blue above
    EXPECT_LT(channel(dry.At(20, 100), 2), channel(dry.At(20, 100), 0) + 40); // and pale at the horizon
    EXPECT_GT(channel(dry.At(278, 35), 0), 230);                              // the sun stands to the right
    // The lit side is warm, with far more red than blue, and is brighter than the side at x = 134.
    EXPECT_GT(channel(dry.At(118, 140), 0), channel(dry.At(118, 140), 2) + 50);
    EXPECT_GT(channel(dry.At(118, 140), 0), channel(dry.At(134, 140), 0) + 30); // light from the left

    // The pass stays for the later frames, which is why the foggy picture is compared with the wet
    // one.
    InsertRenderPassBefore(kPassDeferredLighting, 4, DrawWater);
    RenderGameFrame();
    const Picture wet = Capture();
    ShowPicture(wet, "water");
    EXPECT_GT(channel(wet.At(340, 200), 2), channel(wet.At(340, 200), 0) + 30);
    // Water must not touch pixels outside it, so these are compared exactly.
    EXPECT_EQ(wet.At(240, 255), dry.At(240, 255));
    EXPECT_EQ(wet.At(134, 140), dry.At(134, 140));

    SetFogColour({0.8f, 0.5f, 0.3f, 1});
    SetFogStart(5);
    SetFogEnd(50);
    SetFogSwitch(true);
    RenderGameFrame();
    // The fog can be reset before the capture because the frame is already drawn.
    ResetFog();
    const Picture foggy = Capture();
    ShowPicture(foggy, "fog");
    EXPECT_EQ(foggy.At(20, 100), wet.At(20, 100)); // the sky has its own haze
    // What lies nearer than the fog's start of 5 m has to stay exactly as it was.
    EXPECT_EQ(foggy.At(240, 268), wet.At(240, 268));
    EXPECT_GT(channel(foggy.At(215, 125), 0), channel(wet.At(215, 125), 0) + 15);
}

TEST_F(WorldShaders, ShadowMapsHaveHolesWhereSurfacesDo)
{
    constexpr u32 kSize = 64;
    // Alpha is the highest byte: 0 in the first texel, 255 in the second.
    constexpr u32 kTexels[2] = {0x00FFFFFF, 0xFFFFFFFF}; // the first half of u is a hole
    const WorldShaderSet &shaders = GetWorldShaderSet();
    // Held to the end of the test, as all the draws and reads below use the context outside a
    // frame.
    const RenderLockScope lock;
    const PixelData data = {.mData = kTexels, .mRowPitch = 8};
    const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = 2}, &data);
    const Ref<TextureView> holes = GraphicsDevice::CreateView(texture);
    // Bound as depth to be drawn to, and as a texture too.
    const Ref<Texture> map = GraphicsDevice::CreateTexture(
        {.mWidth = kSize, .mHeight = kSize, .mFormat = PixelFormat::D32Float, .mBind = kBindDepth | kBindTexture});
    const Ref<TextureView> target = GraphicsDevice::CreateView(map, {.mUse = kBindDepth});

    // Straight down from 10 m above the pillar at (4.5, 3.5). The picture's right is +x.
    const Matrix4 light =
        InvertRigidAffine(MakeTransform(MatrixFromAxes({1, 0, 0}, {0, 0, -1}, {0, 1, 0}), {4.5f, -10, 3.5f}));
    // Depth is linear from 0 to 20 m, so a stored 0.5 means 10 m.
    const Matrix4 matrix = light * OrthographicMatrix(1.6f, 1.6f, 0, 20);
    const Ref<GraphicsBuffer> constants =
        GraphicsDevice::CreateBuffer(sizeof(matrix), kBindConstant, BufferUsage::Immutable, &matrix);
    const auto draw = [&](Shader *vertex, Shader *pixel)
    {
        gContext->SetTargets(nullptr, 0, target);
        // A texel that nothing covers keeps 1, which reads as 20 m and can't be taken for ground
        // or pillar.
        gContext->ClearDepth(target, 1, 0);
        gContext->SetViewport({.mWidth = kSize, .mHeight = kSize});
        gContext->SetLayout(shaders.mLayout, Topology::Triangles);
        gContext->SetVertexBuffer(0, sScene.mVertices, sizeof(WorldVertex));
        gContext->SetShader(ShaderStage::Vertex, vertex);
        gContext->SetShader(ShaderStage::Pixel, pixel);
        gContext->SetConstants(ShaderStage::Vertex, 11, constants);
        gContext->SetConstants(ShaderStage::Vertex, 12, shaders.mShadowTextureConstants);
        gContext->SetTexture(ShaderStage::Pixel, 7, holes);
        gContext->SetRaster(kNoCulling);
        gContext->SetDepth();
        // Stops short of the water, which would otherwise hide the ground.
        gContext->Draw(sScene.mWaterStart);
        std::vector<f32> depths(kSize * kSize);
        EXPECT_TRUE(gContext->ReadTexture(map, depths.data(), kSize * kSize * 4));
        return depths;
    };
    // Reads the middle row and turns the depth into metres.
    const auto at = [](const std::vector<f32> &depths, u32 x) { return depths[kSize / 2 * kSize + x] * 20; };
    // Without a pixel shader nothing can be discarded, so this gives the depths without holes.
    const std::vector<f32> whole = draw(shaders.mShadowVertex, nullptr);
    EXPECT_NEAR(at(whole, 2), 10, 0.01f); // the ground
    EXPECT_NEAR(at(whole, 24), 8, 0.01f); // the pillar is 2 m high
    EXPECT_NEAR(at(whole, 40), 8, 0.01f);
    const std::vector<f32> holed = draw(shaders.mShadowTexturedVertex, shaders.mShadowAlphaTestPixel);
    // One column falls through the hole to the ground at 10 m and the other stays on the pillar at
    // 8 m. The sum is 18 whichever side the hole is on; with no holes it would be 16.
    EXPECT_NEAR(at(holed, 24) + at(holed, 40), 18, 0.1f) << at(holed, 24);
}
}
