#include "program/application.h"

#include "core/console/run.h"
#include "core/window/main_window.h"
#include "platform/window/scripted_input.h"
#include "tests/support/test_clock.h"
#include "world/flow/app_state.h"

#include <chrono>
#include <thread>

#include <gtest/gtest.h>

namespace Kovra
{
TEST(Application, FindsItsFolderAboveTheExecutables)
{
    const struct
    {
        const char *mPath;
        const char *mFolder;
    } cases[] = {
        {"/games/x/bin/game", "/games/x"},
        {"bin/game", "bin"},
        {"game", ".."},
        {"/game", ".."},
    };
    for (const auto &test : cases)
    {
        char folder[260];
        FindWorkingFolder(test.mPath, folder, sizeof(folder));
        EXPECT_STREQ(folder, test.mFolder) << test.mPath;
    }
}

TEST(Application, EndsWhenTheWindowIsClosed)
{
    SimulateWindow(true);
    TestClock clock;
    for (u32 run = 0; run < 2; ++run)
    {
        ASSERT_TRUE(StartApplication("-subwindow"));
        for (u32 frame = 0; frame < 20000 && GetApplicationState() != ApplicationState::FrontEnd; ++frame)
        {
            TestClock::Advance(0.1); // the screens at the start want to be seen
            EXPECT_TRUE(StepApplication());
            std::this_thread::sleep_for(std::chrono::milliseconds(1)); // the loader's own time
        }
        EXPECT_EQ(GetApplicationState(), ApplicationState::FrontEnd);
        FeedClose();
        u32 frames = 0;
        while (StepApplication() && frames < 10)
        {
            ++frames;
        }
        EXPECT_LT(frames, 3u);
        StopApplication();
    }
}
}
