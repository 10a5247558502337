#include "render/screen/tone_mapping.h"

#include "core/time/frame_timer.h"
#include "render/core/view_drivers.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprints.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/render/render_fixture.h"

#include <cmath>
#include <limits>

namespace Kovra
{
namespace
{
constexpr f32 kNotANumber = std::numeric_limits<f32>::quiet_NaN();
constexpr f32 kInfinite = std::numeric_limits<f32>::infinity();

/// A scene of one brightness, with a spot in it.
struct Scene
{
    f32 mLight = 1;
    f32 mSpot = 1;
    ScissorRect mPlace; // of the spot
};

class ToneMapping : public RenderTest
{
protected:
    void SetUp() override
    {
        RenderTest::SetUp();
        sSpotShader = GraphicsDevice::CompileShader(
            ShaderStage::Pixel,
            "cbuffer Spot : register(b2) { float4 light; } float4 main() : SV_Target { return light; }");
        sSpotLight = GraphicsDevice::CreateBuffer(16, kBindConstant, BufferUsage::Default);
        InsertRenderPassAfter(kPassGlow, 1, DrawScene);
        gViewTuning = {};
        gFrameTimer.mFrameTime = 1 / 30.0f;
    }

    void TearDown() override
    {
        gViewTuning = {};
        sSpotShader = nullptr;
        sSpotLight = nullptr;
        RenderTest::TearDown();
    }

    /// Returns the luminance that the exposure has adapted to after some frames.
    static f32 Show(const Scene &scene, u32 frames = 1)
    {
        sScene = scene;
        for (; frames > 0; --frames)
        {
            RenderGameFrame();
        }
        const RenderLockScope lock;
        f32 luminance = 0;
        EXPECT_TRUE(gContext->ReadTexture(GetAdaptedLuminance()->GetTexture(), &luminance, sizeof(luminance)));
        return luminance;
    }

    static i32 GetShade(u32 x = 40, u32 y = 30) { return static_cast<i32>(Capture().At(x, y) >> 24); }

private:
    static void DrawScene()
    {
        const Scene &scene = sScene;
        gContext->ClearTarget(GetGBufferTarget(0), {scene.mLight, scene.mLight, scene.mLight, 1});
        const Vector4 light = {scene.mSpot, scene.mSpot, scene.mSpot, 1};
        gContext->SetTarget(GetGBufferTarget(0));
        gContext->Update(sSpotLight, &light, sizeof(light));
        gContext->SetConstants(ShaderStage::Pixel, 2, sSpotLight);
        gContext->SetScissor(scene.mPlace);
        BindFullScreenTriangle();
        gContext->SetRaster(kNoCullingInScissor);
        gContext->SetDepth(kNoDepth);
        gContext->SetShader(ShaderStage::Pixel, sSpotShader);
        SetBlendMode(BlendMode::Off);
        gContext->Draw(3);
    }

    static inline Scene sScene;
    static inline Ref<Shader> sSpotShader;
    static inline Ref<GraphicsBuffer> sSpotLight;
};
}

TEST_F(ToneMapping, EyeGetsUsedToTheLightWithoutPumping)
{
    const f32 dim = Show({0.4f, 0.4f}, 600);
    EXPECT_NEAR(dim, 0.4f, 0.01f);
    const i32 shade = GetShade();
    EXPECT_NEAR(shade, 110, 5);
    EXPECT_NEAR(Show({0.4f, 0.4f}), dim, 1e-5f); // at rest

    f32 before = Show({4, 4});
    EXPECT_LT(before, 0.5f);
    EXPECT_GT(GetShade(), shade + 80); // dazzled
    for (u32 frame = 0; frame < 300; ++frame)
    {
        const f32 now = Show({4, 4});
        EXPECT_GE(now, before);
        EXPECT_LE(now, 4.001f);
        before = now;
    }
    EXPECT_NEAR(before, 4, 0.1f);
    EXPECT_NEAR(GetShade(), shade, 3);

    // A lamp that flickers at the edge of the picture has no visible effect.
    const ScissorRect lamp = {20, 20, 4, 4};
    const f32 off = Show({4, 4, lamp}, 300);
    EXPECT_NEAR(Show({4, 1000, lamp}, 10), off, off * 0.02f);
}

TEST_F(ToneMapping, EyeStaysWithinItsLimits)
{
    EXPECT_EQ(Show({0, 0}, 3), gViewTuning.mMinLuminance); // from the first frame on
    gFrameTimer.mFrameTime = 100;
    EXPECT_NEAR(Show({3, 3}), 3, 0.01f); // at once
    EXPECT_EQ(Show({50, 50}), gViewTuning.mMaxLuminance);

    gViewTuning.mDynamicExposure = false;
    Show({0.18f, 0.18f});
    const i32 dim = GetShade();
    Show({3, 3});
    EXPECT_NEAR(dim, 110, 5);
    EXPECT_EQ(GetShade(), 255); // the white point
}

TEST_F(ToneMapping, BrokenPixelsHarmNobody)
{
    const f32 good = Show({1, 1}, 300);
    const i32 shade = GetShade();
    for (const f32 bad : {kNotANumber, kInfinite, -kInfinite, -1000.0f})
    {
        const f32 whole = Show({bad, bad}, 2);
        EXPECT_TRUE(std::isfinite(whole)) << bad;
        const f32 spot = Show({1, bad, {30, 20, 2, 2}}, 300);
        EXPECT_NEAR(spot, good, 0.05f) << bad;
        EXPECT_NEAR(GetShade(), shade, 4) << bad;
        EXPECT_EQ(GetShade(30, 20), 0) << bad;
    }
    gViewTuning.mMinLuminance = kNotANumber;
    gViewTuning.mWhitePoint = 0;
    Show({1, 1}, 3);
    gViewTuning = {};
    EXPECT_NEAR(Show({1, 1}, 300), good, 0.05f);
    EXPECT_NEAR(GetShade(), shade, 4);
}

TEST_F(ToneMapping, OnlyTheMeteredPartCounts)
{
    static constexpr struct
    {
        f32 mAspect;
        f32 mHalfWidth;
        f32 mHalfHeight;
        MeteringWindow mWindow;
    } kCases[] = {
        {4.0f / 3, 0.9f, 0.9f, {{0.675f, 0.9f}, {0.1625f, 0.05f}}},
        {1.5f, 1.5f, 1, {{1, 1}, {0, 0}}},
    };
    for (const auto &test : kCases)
    {
        ViewTuningBlock tuning;
        tuning.mMeterLeft = -test.mHalfWidth;
        tuning.mMeterRight = test.mHalfWidth;
        tuning.mMeterBottom = -test.mHalfHeight;
        tuning.mMeterTop = test.mHalfHeight;
        const MeteringWindow window = GetMeteringWindow(tuning, test.mAspect);
        EXPECT_NEAR(window.mScale.x, test.mWindow.mScale.x, 1e-5f);
        EXPECT_NEAR(window.mScale.y, test.mWindow.mScale.y, 1e-5f);
        EXPECT_NEAR(window.mOffset.x, test.mWindow.mOffset.x, 1e-5f);
        EXPECT_NEAR(window.mOffset.y, test.mWindow.mOffset.y, 1e-5f);
    }
    // The upper left quarter.
    gViewTuning.mMeterLeft = -4.0f / 3;
    gViewTuning.mMeterRight = 0;
    gViewTuning.mMeterBottom = 0;
    gViewTuning.mMeterTop = 1;
    gFrameTimer.mFrameTime = 100;
    EXPECT_NEAR(Show({1, 5, {0, 0, 32, 24}}), 5, 0.01f);
    EXPECT_NEAR(Show({1, 5, {32, 24, 32, 24}}), 1, 0.01f);
}

TEST_F(ToneMapping, BloomIsAdded)
{
    constexpr u16 kHalf[4] = {0x3800, 0x3800, 0x3800, 0x3C00};
    const PixelData data = {.mData = kHalf, .mRowPitch = sizeof(kHalf)};
    const Ref<Texture> bloom = GraphicsDevice::CreateTexture({.mFormat = PixelFormat::RGBA16Float}, &data);
    const Ref<TextureView> view = GraphicsDevice::CreateView(bloom);
    EnableRenderPass(kPassGlow, false); // it has a picture of its own
    gFrameTimer.mFrameTime = 100;
    EXPECT_NEAR(Show({1, 1}), 1, 0.01f);
    SetBloomPicture(view);
    EXPECT_NEAR(Show({1, 1}), 2.6f, 0.01f); // intensity 0.1
    ExecuteConsoleLine(u"Render.Enable.HDRbloom 0", ConsoleLineSource::Program);
    EXPECT_NEAR(Show({1, 1}), 1, 0.01f);
    ExecuteConsoleLine(u"Render.Enable.HDRbloom 1", ConsoleLineSource::Program);
    EXPECT_TRUE(OnWindowResized(100, 80)); // the next one has another size
    EXPECT_NEAR(Show({1, 1}), 1, 0.01f);
}

TEST(ViewTuning, ComesFromABlueprint)
{
    const auto load = [](Span<const BlueprintAttributeData> attributes)
    {
        const BlueprintData blueprint = {0x8a2c618b, 0, attributes};
        const BlueprintCategoryData category = {0xe3810363, {&blueprint, 1}};
        ChunkFileWriter file;
        WriteBlueprintsChunk(file, {&category, 1});
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "tuning"));
        LoadViewTuning();
    };
    InitBlueprints();
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Float(0xa737080c, 20),
        BlueprintAttributeData::Bool(0xef51155e, false),
        BlueprintAttributeData::Integer(0xf9ff1c69, 3),
        BlueprintAttributeData::Integer(0x5c17b09b, 9)}; // of another kind: doesn't count
    load(attributes);
    EXPECT_EQ(gViewTuning.mMaxLuminance, 20);
    EXPECT_FALSE(gViewTuning.mBloomEnabled);
    EXPECT_TRUE(gViewTuning.mDynamicExposure);
    EXPECT_EQ(gViewTuning.mBloomPasses, 3u);
    EXPECT_EQ(gViewTuning.mKeyValue, 0.18f);
    load({});
    EXPECT_EQ(gViewTuning.mMaxLuminance, 10);
    EXPECT_TRUE(gViewTuning.mBloomEnabled);
    ClearBlueprints();
}
}
