#include "core/maths/random.h"
#include "core/startup/command_line.h"
#include "platform/window/window.h"
#include "tests/platform/virtual_display.h"
#include "tests/render/render_fixture.h"

namespace Kovra
{
namespace
{
Ref<TextureView> sGreen;

/// Red, with a green lower right quarter.
void DrawMarks()
{
    const FrameSize &size = GetFrameSize();
    const i32 x = size.mWidth / 2;
    const i32 y = size.mHeight / 2;
    gContext->ClearTarget(GetOutputTarget(), {1, 0, 0, 1});
    CopyTextureToTarget(sGreen, GetOutputTarget(), size.mWidth - x, size.mHeight - y, x, y);
}

void ExpectMarks(const Picture &picture, const char *what)
{
    const u32 right = picture.mWidth - 1;
    const u32 bottom = picture.mHeight - 1;
    EXPECT_EQ(picture.At(0, 0), 0xFF0000FFu) << what;
    EXPECT_EQ(picture.At(right, bottom / 2 - 2), 0xFF0000FFu) << what;
    EXPECT_EQ(picture.At(right / 2 - 2, bottom), 0xFF0000FFu) << what;
    EXPECT_EQ(picture.At(right / 2 + 3, bottom / 2 + 3), 0x00FF00FFu) << what;
    EXPECT_EQ(picture.At(right, bottom), 0x00FF00FFu) << what;
}

class Display : public RenderTest
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mDisplay.Works());
        InitConsole();
        ASSERT_TRUE(SplitCommandLine("-winsize=200,150", nullptr));
        ReadStartupOptions();
        CreateMainWindow(false);
        StartRenderer();
        constexpr u32 kColour = 0xFF00FF00;
        const PixelData pixels = {.mData = &kColour, .mRowPitch = 4};
        const Ref<Texture> texture = GraphicsDevice::CreateTexture({}, &pixels);
        sGreen = GraphicsDevice::CreateView(texture);
        InsertRenderPassBefore(kPassScreenEffects, 1, DrawMarks);
    }

    void TearDown() override
    {
        sGreen = nullptr;
        RenderTest::TearDown();
        DestroyMainWindows();
        FreeCommandLine();
        ReadStartupOptions();
    }

    static SDL_Window *GetSdlWindow() { return static_cast<SDL_Window *>(GetWindow()->GetHandle()); }

    static void Frames(u32 count)
    {
        for (u32 frame = 0; frame < count; ++frame)
        {
            PumpWindowMessages();
            RenderGameFrame();
        }
    }

    VirtualDisplay mDisplay;
};
}

TEST_F(Display, PictureStaysRightWhateverChanges)
{
    static constexpr struct
    {
        const char *mName;
        void (*mChange)();
    } kChanges[] = {
        {"large", [] { EXPECT_TRUE(ResizeRenderTarget(400, 300)); }},
        {"odd", [] { EXPECT_TRUE(ResizeRenderTarget(301, 203)); }},
        {"scale 1.5", [] { EXPECT_TRUE(SetSupersamplingScale(1.5f)); }},
        {"scale 2", [] { EXPECT_TRUE(SetSupersamplingScale(2)); }},
        {"scale 1", [] { EXPECT_TRUE(SetSupersamplingScale(1)); }},
        {"full screen", ToggleFullScreen},
        {"hidden", [] { SDL_HideWindow(GetSdlWindow()); }},
        {"shown", [] { SDL_ShowWindow(GetSdlWindow()); }},
    };
    RandomState random = {1, 2};
    for (u32 step = 0; step < 40; ++step)
    {
        const auto &change = kChanges[RandomIntInRange(random, 0, 7)];
        change.mChange();
        Frames(1);
        i32 width = 0;
        i32 height = 0;
        GetRenderSize(width, height);
        const Picture picture = Capture();
        EXPECT_EQ(picture.mWidth, static_cast<u32>(width)) << change.mName;
        EXPECT_EQ(picture.mHeight, static_cast<u32>(height)) << change.mName;
        ExpectMarks(picture, change.mName);
    }

    // The final state of the screen.
    SDL_ShowWindow(GetSdlWindow());
    if (IsFullScreen())
    {
        ToggleFullScreen();
    }
    Frames(2);
    ResizeRenderTarget(200, 150);
    for (u32 attempt = 0; attempt < 200 && mDisplay.GetPixel(190, 140) != 0x00FF00; ++attempt)
    {
        Frames(1);
        SDL_Delay(10);
    }
    EXPECT_EQ(mDisplay.GetPixel(190, 140), 0x00FF00u);
    EXPECT_EQ(mDisplay.GetPixel(2, 2), 0xFF0000u);

    // The program goes on without a window.
    DestroyMainWindows();
    Frames(1);
    EXPECT_TRUE(SetSupersamplingScale(2));
    Frames(1);
    ExpectMarks(Capture(), "without a window");
}

TEST(DisplayModes, MenusOfferEachSizeOnce)
{
    static constexpr DisplayMode kModes[] = {
        {640, 480, 60, 1},
        {800, 600, 60, 1},
        {1280, 720, 50, 1},
        {1280, 720, 60000, 1001},
        {1280, 720, 75, 1, true},
        {1280, 720, 60, 1},
        {1920, 1080, 60, 1, true},
        {1920, 1080, 24, 1},
        {1920, 1080, 30, 1},
    };
    // 640 x 480 is too small for the menus; 1920 x 1080 comes again because its first mode is interlaced.
    DisplayMode menu[8];
    ASSERT_EQ(FilterMenuModes(kModes, menu), 4u);
    EXPECT_EQ(menu[0].mWidth, 800u);
    EXPECT_EQ(menu[1].mRateNumerator, 50u);
    EXPECT_TRUE(menu[2].mInterlaced);
    EXPECT_EQ(menu[3].mRateNumerator, 24u);
    EXPECT_EQ(FilterMenuModes(kModes, {menu, 2}), 2u);
}
}
