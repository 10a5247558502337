#include "render/sky/sky.h"
#include "tests/render/render_fixture.h"

#include <gtest/gtest-death-test.h>

#include <atomic>
#include <string>
#include <thread>

namespace Kovra
{
namespace
{
using Frame = RenderTest;

std::string sRun; // a letter for each pass that ran

template <char kLetter>
void Note()
{
    sRun += kLetter;
}

std::string RunFrame()
{
    sRun.clear();
    RenderGameFrame();
    return sRun;
}
}

TEST_F(Frame, ShowsWhatPassesDraw)
{
    RenderGameFrame();
    EXPECT_EQ(Capture().At(5, 5), 0x000000FFu);
    // Linear colours: half of the light is 188 on the screen.
    ASSERT_TRUE(InsertRenderPassBefore(kPassGuiDraw,
                                       1,
                                       [] {
                                           gContext->ClearTarget(GetOutputTarget(), {1, 0.5f, 0, 0});
                                       }));
    RenderGameFrame();
    EXPECT_EQ(Capture().At(0, 0), 0xFFBC00FFu);
    EXPECT_EQ(Capture().At(kWidth - 1, kHeight - 1), 0xFFBC00FFu);
    RemoveRenderPass(1);
    RenderGameFrame();
    EXPECT_EQ(Capture().At(5, 5), 0x000000FFu);
}

TEST_F(Frame, PassesRunInOrder)
{
    EXPECT_TRUE(InsertRenderPassBefore(kPassVisibility, 1, Note<'b'>));
    EXPECT_TRUE(InsertRenderPassAfter(kPassConsolePanel, 2, Note<'e'>));
    EXPECT_TRUE(InsertRenderPassAfter(kPassGlow, 3, Note<'c'>)); // behind all of its steps
    EXPECT_TRUE(InsertRenderPassAfter(3, 4, Note<'d'>));
    EXPECT_TRUE(InsertRenderPassBefore(kPassViewTuning, 5, Note<'a'>));
    EXPECT_FALSE(InsertRenderPassAfter(kPassGlow, 3, Note<'x'>));
    EXPECT_FALSE(InsertRenderPassAfter(99, 6, Note<'x'>));
    EXPECT_EQ(RunFrame(), "abcde");

    EXPECT_TRUE(EnableRenderPass(4, false));
    EXPECT_FALSE(EnableRenderPass(99, false));
    RemoveRenderPass(1);
    RemoveRenderPass(99);
    EXPECT_EQ(RunFrame(), "ace");

    EXPECT_TRUE(InsertRenderPassAfter(kPassParticlesLate, 7, Note<'o'>));
    sRun.clear();
    BeginFramePass();
    RunOverlayPassList();
    EndFramePass();
    EXPECT_EQ(sRun, "o");

    RegisterRenderPasses();
    EXPECT_EQ(RunFrame(), "");
}

TEST_F(Frame, SwitchesTurnPassesOff)
{
    const auto isSkyShown = []
    {
        RenderGameFrame();
        return Capture().At(0, 0) != 0x000000FFu;
    };
    SetSkySettings({.mIsOn = true, .mColour = {1, 1, 1}});
    EXPECT_TRUE(isSkyShown());
    EXPECT_TRUE(ExecuteConsoleLine(u"Render.Enable.Skybox 0", ConsoleLineSource::Program));
    EXPECT_FALSE(isSkyShown());
    ResetSky();
}

TEST_F(Frame, IsDoneBeforeTheNextOneWhenTheMouseMayNotLag)
{
    const Ref<EventQuery> query = GraphicsDevice::CreateQuery();
    gGraphicsOptions.mSyncToGpu = true;
    for (u32 frame = 0; frame < 5; ++frame)
    {
        RenderGameFrame();
        gContext->EndQuery(query);
        EXPECT_TRUE(gContext->IsQueryDone(query)) << frame;
    }
    gGraphicsOptions.mSyncToGpu = false;
}

TEST_F(Frame, SupersampledSceneComesDownToTheWindowsSize)
{
    static FrameSize sScene;
    static FrameSize sOverlay;
    static FrameSize sMenuTexture;
    InsertRenderPassBefore(kPassBindGBuffer,
                           3,
                           []
                           {
                               const RenderSizeScope scope(1280, 720);
                               sMenuTexture = GetFrameSize();
                           });
    InsertRenderPassBefore(kPassScreenEffects, 1, [] { sScene = GetFrameSize(); });
    InsertRenderPassBefore(kPassGuiDraw, 2, [] { sOverlay = GetFrameSize(); });
    ResizeRenderTarget(101, 61);
    EXPECT_TRUE(SetSupersamplingScale(1.5f));
    for (u32 frame = 0; frame < 2; ++frame)
    {
        RenderGameFrame();
        EXPECT_EQ(sMenuTexture.mWidth, 1280);
        EXPECT_EQ(sScene.mWidth, 151);
        EXPECT_EQ(sScene.mHeight, 91);
        EXPECT_EQ(sScene.mHalfWidth, 75);
        EXPECT_EQ(sScene.mHalfHeight, 45);
        EXPECT_EQ(sOverlay.mWidth, 101);
        EXPECT_EQ(sOverlay.mHeight, 61);
    }
    EXPECT_EQ(Capture().mWidth, 101u);
    EXPECT_EQ(GetSupersamplingLevel(), 1u);
    EXPECT_FALSE(SupersamplingCommand(3, false));
    EXPECT_TRUE(SupersamplingCommand(2, false));
    EXPECT_EQ(GetFrameSize().mWidth, 202);
    EXPECT_TRUE(SetSupersamplingScale(1.005f));
    EXPECT_EQ(GetFrameSize().mScale, 1);
}

TEST_F(Frame, TexturesAreMadeWhileAnotherThreadDraws)
{
    BeginFramePass();
    bool isMade = false;
    std::thread loader(
        [&isMade]
        {
            std::vector<u8> pixels(64 * 64 * 4, 0x80);
            const PixelData data = {.mData = pixels.data(), .mRowPitch = 64 * 4};
            const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = 64, .mHeight = 64}, &data);
            isMade = GraphicsDevice::CreateView(texture) &&
                     GraphicsDevice::CreateBuffer(100, kBindVertex, BufferUsage::Immutable, pixels.data());
        });
    loader.join(); // with the lock held
    EndFramePass();
    EXPECT_TRUE(isMade);
}

TEST_F(Frame, OthersGetTheLockBetweenTwoFrames)
{
    constexpr u32 kOften = 10, kMostFrames = 2000;
    std::atomic<u32> frame = 0;
    std::atomic<bool> isDone = false;
    u32 promptly = 0; // the system may let a thread wait for other reasons, so he tries until it has been often
    std::thread loader(
        [&]
        {
            while (promptly < kOften && frame < kMostFrames)
            {
                const u32 start = frame;
                const RenderLockScope lock;
                const RenderLockScope again;
                promptly += frame - start <= 3;
            }
            isDone = true;
        });
    while (!isDone)
    {
        BeginFramePass();
        ++frame;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EndFramePass();
    }
    loader.join();
    EXPECT_EQ(promptly, kOften);
    EXPECT_FALSE(HoldsRenderLock());
}

TEST_F(Frame, GammaBrightensTheShownPictureOnly)
{
    InsertRenderPassBefore(kPassGuiDraw, 1, [] { gContext->ClearTarget(GetOutputTarget(), {0.25f, 0, 1, 1}); });
    gGraphicsOptions.mOutputGamma = 0.5f;
    RenderGameFrame();
    gGraphicsOptions = {};
    EXPECT_EQ(Capture().At(3, 3), 0xBC00FFFFu);
}

TEST(FrameWithoutDriver, EndsWithAMessageAndExitCode1)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            setenv("VK_ICD_FILENAMES", "/nowhere", 1);
            setenv("VK_DRIVER_FILES", "/nowhere", 1);
            InitRenderer();
        },
        testing::ExitedWithCode(1),
        "Corvane Velmoran 2: Failed to initialise D3D11; Error Code 0\n\nThere is no Vulkan driver");
}
}
