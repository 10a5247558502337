#include "shaders/tests.h"
#include "tests/platform/graphics_fixture.h"
#include "tests/platform/virtual_display.h"

namespace Kovra
{
namespace
{
class GraphicsWindow : public GraphicsTest
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mDisplay.Works());
        GraphicsTest::SetUp();
    }

    static SDL_Window *OpenWindow(int width, int height)
    {
        return SDL_CreateWindow("Test", 0, 0, width, height, SDL_WINDOW_VULKAN | SDL_WINDOW_BORDERLESS);
    }

    /// Red, with a quarter of dull green in the upper left corner, a shade that a wrong conversion would change. Drawn
    /// like a frame of the game, under a single target.
    static void DrawPicture()
    {
        Texture *picture = SwapChain::GetBackBuffer();
        const Ref<TextureView> target = GraphicsDevice::CreateView(picture, {.mUse = kBindTarget});
        const u32 width = picture->GetDesc().mWidth / 2;
        const u32 height = picture->GetDesc().mHeight / 2;
        std::vector<u32> green(width * height, 0xFF208040);
        gContext->ClearTarget(target, {1, 0, 0, 1});
        gContext->UpdateTexture(picture, {.mData = green.data(), .mRowPitch = width * 4}, 0, 0, width, height);
    }

    /// Expects black bars of this size at the left and right, or above and below.
    void ExpectPictureInWindow(u32 width, u32 height, u32 barWidth = 0, u32 barHeight = 0)
    {
        const u32 right = width - 1 - barWidth;
        const u32 bottom = height - 1 - barHeight;
        EXPECT_TRUE(mDisplay.WaitForPixel(barWidth + 2, barHeight + 2, 0x408020)) << width << " x " << height;
        EXPECT_TRUE(mDisplay.WaitForPixel(right, barHeight, 0xFF0000)) << width << " x " << height;
        EXPECT_TRUE(mDisplay.WaitForPixel(barWidth, bottom, 0xFF0000)) << width << " x " << height;
        if (barWidth + barHeight != 0)
        {
            EXPECT_EQ(mDisplay.GetPixel(0, 0), 0u);
            EXPECT_EQ(mDisplay.GetPixel(width - 1, height - 1), 0u);
        }
    }

    static void ExpectPictureInMemory()
    {
        const u32 width = SwapChain::GetBackBuffer()->GetDesc().mWidth;
        const u32 height = SwapChain::GetBackBuffer()->GetDesc().mHeight;
        Picture picture = {width, height, std::vector<u8>(width * height * 4)};
        ASSERT_TRUE(SwapChain::Capture(picture.mBytes.data(), width * height * 4));
        EXPECT_EQ(picture.At(1, 1), 0x408020FFu);
        EXPECT_EQ(picture.At(width - 1, 0), 0xFF0000FFu);
    }

    VirtualDisplay mDisplay;
};
}

TEST_F(GraphicsWindow, ShowsThePictureInEverySize)
{
    SDL_Window *window = OpenWindow(64, 48);
    ASSERT_TRUE(SwapChain::Start(window, 64, 48));
    static constexpr struct
    {
        int mWindow[2];
        u32 mPicture[2];
        bool mWait;
        u32 mBars[2] = {0, 0};
    } kSizes[] = {{{64, 48}, {64, 48}, false},
                  {{300, 200}, {300, 200}, true},
                  {{300, 200}, {100, 60}, true, {0, 10}}, // scaled, in its own shape
                  {{300, 200}, {250, 500}, false, {100, 0}},
                  {{40, 100}, {40, 100}, true}};
    for (const auto &size : kSizes)
    {
        SDL_SetWindowSize(window, size.mWindow[0], size.mWindow[1]);
        SwapChain::Resize(size.mPicture[0], size.mPicture[1]);
        for (u32 frame = 0; frame < 4; ++frame)
        {
            SDL_PumpEvents();
            DrawPicture();
            SwapChain::Present(size.mWait);
        }
        ExpectPictureInWindow(
            static_cast<u32>(size.mWindow[0]), static_cast<u32>(size.mWindow[1]), size.mBars[0], size.mBars[1]);
        ExpectPictureInMemory();
    }
    SDL_DestroyWindow(window);
}

TEST_F(GraphicsWindow, WindowsMayGoAtAnyTime)
{
    const auto present = []
    {
        DrawPicture();
        SwapChain::Present(false);
        SDL_PumpEvents();
    };
    // A window that is closed while its swap chain goes on.
    SDL_Window *first = OpenWindow(64, 48);
    ASSERT_TRUE(SwapChain::Start(first, 64, 48));
    present();
    SDL_DestroyWindow(first);
    present();
    ExpectPictureInMemory();

    // Another one in its place, hidden for a while.
    SDL_Window *second = OpenWindow(100, 80);
    ASSERT_TRUE(SwapChain::Start(second, 100, 80));
    present();
    SDL_HideWindow(second);
    present();
    SDL_ShowWindow(second);
    present();
    present();
    ExpectPictureInWindow(100, 80);

    // Replaced while it is open, then closed without a picture in between.
    SDL_Window *third = OpenWindow(50, 50);
    ASSERT_TRUE(SwapChain::Start(third, 50, 50));
    SDL_DestroyWindow(second);
    present();
    ExpectPictureInWindow(50, 50);
    SDL_DestroyWindow(third);
    SwapChain::Stop();

    // SDL's video is shut down before the device.
    ASSERT_TRUE(SwapChain::Start(OpenWindow(50, 50), 50, 50));
    present();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    present();
    ExpectPictureInMemory();
}

TEST_F(GraphicsWindow, ListsTheDisplaysModes)
{
    DisplayMode modes[8];
    ASSERT_EQ(SwapChain::GetDisplayModes(modes, 8), 1u); // a virtual display has one
    EXPECT_EQ(modes[0].mWidth, 640u);
    EXPECT_EQ(modes[0].mHeight, 480u);
}
}
