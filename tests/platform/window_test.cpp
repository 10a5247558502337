#include "platform/window/window.h"

#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/startup/command_line.h"
#include "core/time/clock.h"
#include "core/window/main_window.h"
#include "platform/window/scripted_input.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Kovra
{
namespace
{
/// A screen in memory, with a real window system on it. Every machine that builds the game has it.
class VirtualScreen : public testing::Test
{
protected:
    void SetUp() override
    {
        int numbers[2];
        ASSERT_EQ(pipe(numbers), 0);
        const std::string number = std::to_string(numbers[1]);
        const char *arguments[] = {
            "Xvfb", "-displayfd", number.c_str(), "-screen", "0", "1280x1024x24", "-nolisten", "tcp", nullptr};
        ASSERT_EQ(posix_spawnp(&mServer, "Xvfb", nullptr, nullptr, const_cast<char **>(arguments), environ), 0);
        close(numbers[1]);
        std::string display = ":"; // the number comes once the screen is there, in one piece or in several
        char character = '\0';
        while (read(numbers[0], &character, 1) == 1 && character != '\n')
        {
            display += character;
        }
        close(numbers[0]);
        ASSERT_GT(display.size(), 1u);
        setenv("DISPLAY", display.c_str(), 1);
        setenv("SDL_VIDEODRIVER", "x11", 1);
    }

    void TearDown() override
    {
        ShutdownInputDevices();
        DestroyMainWindows();
        unsetenv("DISPLAY");
        unsetenv("SDL_VIDEODRIVER");
        kill(mServer, SIGTERM);
        waitpid(mServer, nullptr, 0);
    }

    static void Run(f32 seconds)
    {
        const u64 end = ReadPerformanceCounter() + static_cast<u64>(seconds * kTicksPerSecond);
        while (ReadPerformanceCounter() < end)
        {
            PumpWindowMessages();
            UpdateInputDevices();
            SleepMicroseconds(5000);
        }
    }

private:
    pid_t mServer = 0;
};

std::string GetPlace()
{
    const WindowStatus status = GetWindow()->GetStatus();
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    char text[128];
    std::snprintf(text,
                  sizeof(text),
                  "%dx%d at %d,%d picture %dx%d",
                  status.mWidth,
                  status.mHeight,
                  status.mX,
                  status.mY,
                  width,
                  height);
    return text;
}

TEST_F(VirtualScreen, WindowGoesFullScreenAndBack)
{
    ASSERT_TRUE(SplitCommandLine("-winpos=100,80 -winsize=800,600", nullptr));
    ReadStartupOptions();
    CreateMainWindow(false);
    InitInputDevices();
    ASSERT_NE(GetWindow(), nullptr);
    ASSERT_NE(GetWindow()->GetHandle(), nullptr);
    EXPECT_TRUE(GetWindow()->CanShowGraphics());
    Run(0.3f);
    EXPECT_EQ(GetPlace(), "800x600 at 100,80 picture 800x600");
    EXPECT_TRUE(IsMainWindowActive());

    // Full screen, back and again full screen, at once.
    FeedKey(kKeyLeftAlt, true);
    for (const bool down : {true, false, true, false, true, false})
    {
        FeedKey(kKeyReturn, down);
    }
    Run(0.7f);
    EXPECT_TRUE(IsFullScreen());
    EXPECT_EQ(GetPlace(), "1280x1024 at 0,0 picture 800x600");
    EXPECT_TRUE(IsMainWindowActive());
    EXPECT_FALSE(IsMainWindowMinimised());

    FeedKey(kKeyReturn, true);
    Run(0.7f);
    EXPECT_FALSE(IsFullScreen());
    EXPECT_EQ(GetPlace(), "800x600 at 100,80 picture 800x600");

    ScreenMode modes[8];
    ASSERT_GE(GetWindow()->GetScreenModes(modes), 1u);
    EXPECT_EQ(modes[0].mWidth, 1280);
    FreeCommandLine();
    ReadStartupOptions();
}

TEST_F(VirtualScreen, FullScreenFollowsTheMonitor)
{
    CreateMainWindow(true);
    Run(0.3f);
    EXPECT_EQ(GetPlace(), "1280x1024 at 0,0 picture 1280x1024");

    // What window managers do when a monitor with another size is plugged in. The list of screens stays as it was.
    ASSERT_EQ(std::system("xdotool search --name 'Corvane Velmoran 2' windowsize 1024 768"), 0);
    Run(0.3f);
    EXPECT_EQ(GetPlace(), "1024x768 at 0,0 picture 1024x768");
}

TEST(Clipboard, TextIsCutAtAWholeCharacter)
{
    SimulateWindow(true);
    CreateMainWindow(false);
    char text[6] = "none";
    EXPECT_FALSE(ReadClipboardText(text, sizeof(text)));
    FeedClipboard("abcd\xc3\xa9");
    EXPECT_TRUE(ReadClipboardText(text, sizeof(text)));
    EXPECT_STREQ(text, "abcd");
    DestroyMainWindows();
    SimulateWindow(false);
}
}
}
