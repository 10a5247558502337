#include "core/time/frame_timer.h"
#include "play/screen_fade.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(ScreenFade, GoesToItsColourAndBack)
{
    struct Point
    {
        f32 mTime;
        u32 mColour;
        bool mIsSettled;
    };
    const struct
    {
        FadeMode mMode;
        f32 mSeconds;
        u32 mColour;
        Point mPoints[3];
    } cases[] = {
        {FadeMode::ToColour, 1, 0xFF102030, {{0, 0x00102030, false}, {0.5f, 0x80102030, false}, {1, 0xFF102030, true}}},
        {FadeMode::FromColour, 1, 0xFF000000, {{0, 0xFF000000, false}, {0.5f, 0x80000000, false}, {1, 0, true}}},
        {FadeMode::ToColour, 0, 0x80000000, {{0, 0, false}, {0.5f, 0x80000000, true}, {9, 0x80000000, true}}},
    };
    gFrameTimer.mFrameTime = 0.125f;
    for (const auto &test : cases)
    {
        StartScreenFade(test.mMode, test.mSeconds, test.mColour);
        f32 time = 0;
        for (const Point &point : test.mPoints)
        {
            for (; time < point.mTime; time += gFrameTimer.mFrameTime)
            {
                AdvanceScreenFade();
            }
            EXPECT_EQ(GetScreenFadeColour(), point.mColour) << "at " << point.mTime;
            EXPECT_EQ(IsScreenFadeSettled(), point.mIsSettled || (test.mSeconds == 0)) << "at " << point.mTime;
        }
    }
    StopScreenFade();
    EXPECT_EQ(GetScreenFadeColour(), 0u);
}
}
