#include "render/core/render_textures.h"

#include "render/core/view.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_views.h"
#include "tests/render/render_fixture.h"

namespace Kovra
{
namespace
{
class RenderTextures : public RenderTest
{
protected:
    void SetUp() override
    {
        RenderTest::SetUp();
        StartRenderTextures();
    }

    void TearDown() override
    {
        StopRenderTextures();
        RenderTest::TearDown();
    }
};
}

TEST_F(RenderTextures, MenusStandForTheScreensTextureUntilTheFrameEnds)
{
    const i32 screen = AcquireTextureIndex("\\GUIMenu_Output.bmp");
    TextureView *before = GetTexture(screen);
    gGuiRenderTexture.Activate();
    EXPECT_EQ(GetTexture(screen), before) << "there are no menus";
    ASSERT_TRUE(gGuiRenderTexture.Create(32, 16));

    BeginFramePass();
    const Viewport viewport = gContext->GetViewport();
    gGuiRenderTexture.Activate();
    gGuiRenderTexture.Activate();
    gGuiRenderTexture.BeginDraw({1, 0, 0, 1});
    EXPECT_EQ(gContext->GetViewport().mWidth, 32);
    gGuiRenderTexture.EndDraw();
    EXPECT_EQ(gContext->GetViewport().mWidth, viewport.mWidth);
    ASSERT_NE(GetTexture(screen), before);
    EXPECT_EQ(ReadPicture(GetTexture(screen)->GetTexture()).At(31, 15), 0xFF0000FFu);
    EndFramePass();
    EXPECT_EQ(GetTexture(screen), before);
}

TEST_F(RenderTextures, EveryFrameAsksForWhatItsViewsSee)
{
    static StreamingView sSeen;
    static u32 sCalls;
    sCalls = 0;
    SetStreamingSource(StreamingSource::Objects,
                       [](const StreamingView &view)
                       {
                           sSeen = view;
                           ++sCalls;
                       });
    SetViewPosition({1, 2, 3});
    SetViewVerticalFov(kDefaultVerticalFov / 2);
    for (u32 frame = 0; frame < 1000 && sCalls == 0; ++frame) // the thread has to be there
    {
        RenderGameFrame();
    }
    SetStreamingSource(StreamingSource::Objects, nullptr);
    EXPECT_GT(sCalls, 0u);
    EXPECT_EQ(sSeen.mPosition, Vector3(1, 2, 3));
    EXPECT_NEAR(sSeen.mZoom, 2, 1e-5f);
}
}
