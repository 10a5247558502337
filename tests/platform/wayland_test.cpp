#include "core/time/clock.h"
#include "platform/window/window.h"
#include "platform/window/window_input.h"
#include "tests/platform/graphics_fixture.h"
#include "tests/platform/virtual_display.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include <signal.h>
#include <spawn.h>

namespace Kovra
{
namespace
{
/// Weston, which switches its screen off when nobody has moved the mouse for a while.
class Compositor
{
public:
    ~Compositor()
    {
        if (mProcess > 0)
        {
            kill(mProcess, SIGTERM);
            waitpid(mProcess, nullptr, 0);
        }
        unsetenv("XDG_RUNTIME_DIR");
        unsetenv("WAYLAND_DISPLAY");
        std::filesystem::remove_all(mFolder);
    }

    /// @param idleTime In seconds. 0 keeps the screen on.
    void Start(const char *backend, i32 idleTime)
    {
        ASSERT_TRUE(mkdtemp(mFolder));
        const std::string settings = std::string(mFolder) + "/weston.ini";
        std::FILE *file = std::fopen(settings.c_str(), "w");
        std::fprintf(file, "[core]\nidle-time=%d\n[shell]\nlocking=false\n", idleTime);
        std::fclose(file);
        setenv("XDG_RUNTIME_DIR", mFolder, 1);
        setenv("WAYLAND_DISPLAY", "wayland-test", 1);
        const std::string config = "--config=" + settings;
        const char *arguments[] = {"weston",
                                   backend,
                                   "--use-pixman",
                                   "--socket=wayland-test",
                                   "--width=640",
                                   "--height=480",
                                   "--log=/dev/null",
                                   config.c_str(),
                                   nullptr};
        ASSERT_EQ(posix_spawnp(&mProcess, "weston", nullptr, nullptr, const_cast<char **>(arguments), environ), 0);
    }

    bool IsReady() const { return std::filesystem::exists(std::string(mFolder) + "/wayland-test"); }

private:
    char mFolder[32] = "/tmp/wayland_XXXXXX";
    pid_t mProcess = -1;
};

/// A compositor in a window of the virtual display.
class Wayland : public GraphicsTest
{
protected:
    explicit Wayland(i32 idleTime = 1) : mIdleTime(idleTime) {}

    void SetUp() override
    {
        ASSERT_TRUE(mDisplay.Works());
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        mCompositor.Start("--backend=x11-backend.so", mIdleTime);
        // SDL crashes while the compositor has no screen yet.
        for (u32 attempt = 0; attempt < 200 && mDisplay.GetPixel(320, 240) == 0; ++attempt)
        {
            SDL_Delay(50);
        }
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "wayland");
        GraphicsTest::SetUp();
    }

    void TearDown() override
    {
        SwapChain::Stop();
        CloseWindow();
        GraphicsTest::TearDown();
    }

private:
    i32 mIdleTime;
    VirtualDisplay mDisplay;
    Compositor mCompositor;
};

class WaylandAlwaysOn : public Wayland
{
protected:
    WaylandAlwaysOn() : Wayland(0) {}
};
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // the desktop's own libraries leak and race
/// Switches the screen on. It goes off again a second later.
static void MoveMouse()
{
    EXPECT_EQ(std::system("xdotool mousemove 30 30 mousemove 40 40"), 0);
}

TEST_F(Wayland, HiddenWindowsNeverHoldTheProgram)
{
    Window *window = OpenWindow({.mTitle = "Test", .mWidth = 320, .mHeight = 200, .mGraphics = true});
    ASSERT_TRUE(window && window->CanShowGraphics());
    ASSERT_TRUE(SwapChain::Start(window->GetHandle(), 320, 200));
    for (const bool waitForScreen : {true, false})
    {
        u64 longest = 0;
        const auto runUntil = [&](bool hidden)
        {
            u32 frames = 0;
            const u64 end = ReadPerformanceCounter() + 20 * kTicksPerSecond;
            u64 nextMove = ReadPerformanceCounter() + 5 * kTicksPerSecond;
            while (window->GetStatus().mMinimised != hidden && ReadPerformanceCounter() < end)
            {
                if (ReadPerformanceCounter() > nextMove)
                {
                    MoveMouse(); // a screen that was to go off while Weston was still starting stays on until then
                    nextMove = ReadPerformanceCounter() + 5 * kTicksPerSecond;
                }
                const u64 start = ReadPerformanceCounter();
                PumpWindow([](const WindowMessage &) {});
                SwapChain::Present(waitForScreen);
                longest = std::max(longest, ReadPerformanceCounter() - start);
                SDL_Delay(1);
                ++frames;
            }
            EXPECT_EQ(window->GetStatus().mMinimised, hidden);
            return frames;
        };
        EXPECT_GT(runUntil(true), 20u) << "pictures are shown at first";
        MoveMouse();
        runUntil(false);
        EXPECT_LT(longest, 5 * kTicksPerSecond) << (waitForScreen ? "with" : "without") << " V-Sync";
    }
}

TEST_F(WaylandAlwaysOn, WindowsAreNotHiddenWhileThePictureIsDrawn)
{
    Window *window = OpenWindow({.mTitle = "Test", .mWidth = 320, .mHeight = 200, .mGraphics = true});
    ASSERT_TRUE(window && SwapChain::Start(window->GetHandle(), 320, 200));
    TextureView *large = MakeTarget(4096, 4096);
    u64 longest = 0;
    for (u32 clears = 1; longest < 2 * kTicksPerSecond && clears < 100'000; clears *= 2)
    {
        for (u32 clear = 0; clear < clears; ++clear)
        {
            gContext->ClearTarget(large, {0, 0, 0, static_cast<f32>(clear % 2)});
        }
        const u64 start = ReadPerformanceCounter();
        SwapChain::Present(true);
        longest = std::max(longest, ReadPerformanceCounter() - start);
        ASSERT_FALSE(window->GetStatus().mMinimised);
        PumpWindow([](const WindowMessage &) {});
    }
}

TEST(Desktop, CompositorsWithoutKeyboardAndMouseAreNotUsed)
{
    Compositor compositor;
    compositor.Start("--backend=headless-backend.so", 1);
    for (u32 attempt = 0; attempt < 200 && !compositor.IsReady(); ++attempt)
    {
        SDL_Delay(50);
    }
    ASSERT_TRUE(compositor.IsReady());
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "wayland");
    EXPECT_TRUE(OpenWindow({.mTitle = "Test", .mWidth = 320, .mHeight = 200}));
    EXPECT_STRNE(SDL_GetCurrentVideoDriver(), "wayland");
    CloseWindow();
}
#endif
}
