#pragma once

#include "core/input/devices.h"
#include "core/input/pointer.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "platform/window/scripted_input.h"

#include <gtest/gtest.h>

namespace Kovra
{
/// A window of 1280 x 720 at (100, 80) on a simulated desktop, with a clock that advances 16 ms each frame.
class WindowFixture : public testing::Test
{
protected:
    void SetUp() override
    {
        static const ClockSource kClock = {[] { return sNow; }, [](u32 microseconds) { sNow += microseconds * 10; }};
        SetClockSource(&kClock);
        SimulateWindow(true);
        GetSimulatedDesktop() = {};
        GetPointer() = {};
        gFrameTimer.mFrameTime = 0.016f;
    }

    void TearDown() override
    {
        ShutdownInputDevices();
        DestroyMainWindows();
        gWindowHooks = {};
        gFrameTimer.mBackgroundRateLimit = 0;
        SimulateWindow(false);
        SetClockSource(nullptr);
    }

    void Open(bool fullScreen = false)
    {
        CreateMainWindow(fullScreen);
        InitInputDevices();
        if (!fullScreen)
        {
            FeedPlace(kPlace);
        }
        Frames(1);
    }

    static void Frames(u32 count)
    {
        for (u32 frame = 0; frame < count; ++frame)
        {
            sNow += 160'000;
            PumpWindowMessages();
            UpdateInputDevices();
        }
    }

    static constexpr ScreenRectangle kPlace = {100, 80, 1280, 720};
    static constexpr u32 kSettle = 40; // frames until the window accepts the desktop's state again

private:
    static inline u64 sNow = 0;
};
}
