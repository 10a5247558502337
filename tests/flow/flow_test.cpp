#include "tests/flow/flow_fixture.h"

#include "core/memory/aligned.h"
#include "flow/checkpoint.h"
#include "game/characters/players.h"
#include "gui/core/page_registry.h"
#include "play/disconnect_reason.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "tests/support/count_threads.h"
#include "tests/support/heap_growth.h"

namespace Kovra
{
TEST_F(FlowTest, PlaysLevelsFromTheFrontEndAndLeavesNothingBehind)
{
    WriteLevel("Envs/Test/Test.pc", 50);
    HeapGrowth growth;
    for (u32 run = 0; run < 6; ++run)
    {
        CountingEntity::sActivated = CountingEntity::sUpdated = CountingClient::sStarted = 0;
        Start(run % 2 == 1);
        ASSERT_TRUE(ReachFrontEnd()) << TakeStates();
        EXPECT_EQ(TakeStates(), "S F");

        for (u32 level = 1; level <= 2; ++level)
        {
            gGameSettings.mLocalPlayerCount = level == 1 ? 1 : 0; // a benchmark has none
            RunConsoleLine(u"Core.StartGame Test/Test");
            ASSERT_TRUE(ReachPlay());
            EXPECT_EQ(TakeStates().substr(0, 16), "0 1 3 4 6 7 8");
            EXPECT_EQ(GetEntityCount(), 50u);
            EXPECT_EQ(GetClientObjectCount(), 50u);
            EXPECT_EQ(CountingEntity::sActivated, 50 * level);
            EXPECT_EQ(CountingClient::sStarted, 50 * level);
            EXPECT_EQ(GetLocalPlayerObject() ? GetLocalPlayerObject()->GetId() : kNoEntity,
                      level == 1 ? kHostId : kNoEntity);
            const u32 updated = CountingEntity::sUpdated;
            Frame();
            Frame();
            EXPECT_GE(CountingEntity::sUpdated, updated + 50);

            RunConsoleLine(u"Core.Quit");
            ASSERT_TRUE(ReachFrontEnd());
            EXPECT_EQ(GetEntityCount(), 0u);
            EXPECT_EQ(GetClientObjectCount(), 0u);
            EXPECT_EQ(GetLocalPlayerObject(), nullptr);
            EXPECT_EQ(GetLevelState(), LevelState::None);
            TakeStates();
        }

        RunConsoleLine(u"Core.OnQuitApplicationPressed");
        EXPECT_FALSE(Frame());
        TakeStates();
        Stop();
        EXPECT_TRUE(WaitForThreadsToEnd());
        growth.EndRound();
    }
    EXPECT_LE(growth.GetLeast(), 0);
}

TEST_F(FlowTest, SaysWhatIsWrongWithALevelAndGoesBack)
{
    WriteLevel("Envs/Cut.pc", 3);
    u32 size;
    char *data = ReadWholeFile("Envs/Cut.pc", 1 << 20, size);
    ASSERT_TRUE(WriteWholeFile("Envs/Cut.pc", data, size - 20));
    FreeHeap(data);
    ASSERT_TRUE(WriteWholeFile("Envs/Text.pc", "No level at all", 15));
    ASSERT_TRUE(WriteWholeFile("Envs/Empty.pc", "", 0));
    const struct
    {
        const char16_t *mLine;
        const char *mMessage;
    } cases[] = {
        {u"Core.StartGame Nowhere", "Envs\\Nowhere.pc is missing"},
        {u"Core.StartGame Empty", "Envs\\Empty.pc is damaged or empty"},
        {u"Core.StartGame Text", "Envs\\Text.pc is damaged: it doesn't begin as a data file"},
        {u"Core.StartGame Cut", "Envs\\Cut.pc: ENTI at byte"},
    };
    Start(true);
    ASSERT_TRUE(ReachFrontEnd());
    for (const auto &test : cases)
    {
        TakeStates();
        RunConsoleLine(test.mLine);
        Frame();
        ASSERT_TRUE(ReachFrontEnd());
        EXPECT_TRUE(ConsoleSays(test.mMessage)) << test.mMessage;
        EXPECT_EQ(TakeStates(), "0 12 F") << test.mMessage;
    }
    EXPECT_FALSE(ConsoleSays("connection terminated"));
    Stop();
}

TEST_F(FlowTest, LeavesALevelWhileItLoads)
{
    WriteLevel("Envs/Large.pc", 20000);
    WriteLevel("Envs/Small.pc", 5);
    Start(true);
    ASSERT_TRUE(ReachFrontEnd());
    for (u32 frames = 0; frames < 6; ++frames)
    {
        RunConsoleLine(u"Core.StartGame Large");
        for (u32 frame = 0; frame <= frames; ++frame)
        {
            Frame();
        }
        RunConsoleLine(u"Core.Quit");
        ASSERT_TRUE(ReachFrontEnd());
        EXPECT_EQ(GetEntityCount(), 0u);
        RunConsoleLine(u"Core.StartGame Small");
        ASSERT_TRUE(ReachPlay()) << "after " << frames;
        EXPECT_EQ(GetEntityCount(), 5u);
        RunConsoleLine(u"Core.Quit");
        ASSERT_TRUE(ReachFrontEnd());
    }
    // The program ends in the middle of a load.
    RunConsoleLine(u"Core.StartGame Large");
    Frame();
    Frame();
    Stop();
}

TEST_F(FlowTest, EndsALevelByItsRules)
{
    WriteLevel("Envs/Test.pc", 1);
    Start(false);
    ASSERT_TRUE(ReachFrontEnd());
    RunConsoleLine(u"Core.StartGame Test");
    ASSERT_TRUE(ReachPlay());
    TakeStates();

    const auto endGame = []
    {
        EntityMessage *message = CreateEntityMessage(MessageId::EndGame, EndGamePayload{.mOutcome = 5});
        message->mAddress = ToGameSystem;
        PostEntityMessage(message);
    };
    endGame();
    EXPECT_TRUE(IsLevelComplete());
    EXPECT_EQ(GetLevelResult().mOutcome, 5u);
    const u64 start = ReadPerformanceCounter();
    ASSERT_TRUE(ReachFrontEnd());
    EXPECT_GT(ReadPerformanceCounter() - start, 3 * kTicksPerSecond) << "the picture fades before";
    EXPECT_EQ(TakeStates(), "8 11 F");

    // With results the player goes on to the next level himself.
    RunConsoleLine(u"Core.StartGame Test");
    ASSERT_TRUE(ReachPlay());
    CreateMenuPage(Names::kMissionCompletePage, {{0, 0}, {100, 100}});
    endGame();
    ASSERT_TRUE(RunUntil([] { return GetLevelState() == LevelState::Results; }));
    TakeStates();
    ContinueToNextLevel();
    ASSERT_TRUE(RunUntil([] { return GetLevelState() == LevelState::Load; }));
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(TakeStates(), "12 Y 0 1 3 4 6 7 8");

    LeaveCheckpoints();
    RunConsoleLine(u"Core.Restart");
    Frame();
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(TakeStates(), "12 Y 0 1 3 4 6 7 8") << "without a kept state from its files";
    RunConsoleLine(u"Core.Restart");
    Frame();
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(TakeStates(), "9 10 4 6 7 8");

    gFlowHooks.mGetSessionEnd = [] { return DisconnectReason::Timeout; };
    ASSERT_TRUE(ReachFrontEnd());
    EXPECT_TRUE(ConsoleSays("connection terminated/failed, reason = KOVRA_NDR_TIMEOUT"));
    Stop();
    DestroyAllMenuPages();
}

/// After days on one clock, a server's game would stutter.
TEST_F(FlowTest, BeginsTheTimeOfAGameAnewWithEachLevel)
{
    WriteLevel("Envs/Test.pc", 1);
    Start(false);
    ASSERT_TRUE(ReachFrontEnd());
    for (u32 frame = 0; frame < 1000; ++frame)
    {
        TestClock::Advance(0.2);
        UpdateFrameTimer();
    }
    const f32 before = gFrameTimer.mScaledTime;
    RunConsoleLine(u"Core.StartGame Test");
    ASSERT_TRUE(ReachPlay());
    EXPECT_LT(gFrameTimer.mScaledTime, before - 100);
    Stop();
}

TEST_F(FlowTest, KeepsStartUpScreensWithoutPagesAsLong)
{
    Start(false);
    const u64 start = ReadPerformanceCounter();
    ASSERT_TRUE(ReachFrontEnd());
    EXPECT_NEAR(static_cast<f64>(ReadPerformanceCounter() - start) / kTicksPerSecond, 12.3, 0.3);
    Stop();
}
}
