// The driver compiles shaders while levels load, not in the middle of the game.

#include "platform/graphics/pipelines.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cstdio>

namespace Kovra
{
namespace
{
struct FirstSeconds
{
    u32 mCompiled = 0;   // pipelines, once the level is seen
    double mLongest = 0; // milliseconds
};
}

/// Turns, runs, aims and fires.
static FirstSeconds PlayFirstSeconds()
{
    FirstSeconds result;
    GameDriver game({.mWidth = 320, .mHeight = 180});
    EXPECT_TRUE(game.ReachFrontEnd() && game.Run("Core.StartGame " + std::string(Names::kFortLevel)) &&
                game.WaitUntil([] { return GetLevelState() == LevelState::FadeIn; }, 0.2f));
    const u32 before = GetCompiledPipelineCount();
    for (u32 frame = 0; frame < 120; ++frame)
    {
        FeedKey('W', frame > 40 && frame < 60);
        FeedMouseButton(1, frame > 70 && frame < 100);
        FeedMouseButton(0, frame > 90 && frame < 93);
        FeedMouseMotion(frame > 100 ? 60 : 0, 0);
        const auto start = std::chrono::steady_clock::now();
        game.Frame(1.0f / 30);
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        result.mLongest = std::max(result.mLongest, time.count());
    }
    result.mCompiled = GetCompiledPipelineCount() - before;
    std::printf("Longest frame: %.0f ms, %u pipelines compiled\n", result.mLongest, result.mCompiled);
    return result;
}

TEST(Hitches, DriverCompilesBeforeTheGameIsSeen)
{
    constexpr u32 kFewOfAll =
        12; // of passes, marks and streaks; a file in the user's folder spares later runs these, too
    EXPECT_LE(PlayFirstSeconds().mCompiled, kFewOfAll);
}
}
