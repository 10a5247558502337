// Players find each other in the menus, enter the fort together, and return.

#include "core/console/registry.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "frontend/match/match_end.h"
#include "frontend/online/server_settings.h"
#include "frontend/screens/result_pages.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/match/teams.h"
#include "game/moves/player/player_object.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "net/game/lobby_game.h"
#include "net/lobby/game_settings.h"
#include "net/lobby/lobby.h"
#include "net/service/online_layer.h"
#include "net/talk/chat.h"
#include "platform/network/bad_wire.h"
#include "platform/network/sockets.h"
#include "play/disconnect_reason.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "saves/boards/leaderboards.h"
#include "saves/profile/player_profile.h"
#include "tests/together/party.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr char kMatches[] = "FrontEnd.Main.OnMultiplayerPressed";

/// Copies of the program in their menus, at 30 frames a second.
class LobbyPlay : public testing::Test
{
protected:
    /// menu: the command that opens his multiplayer menu.
    Program &Add(const char *menu = "FrontEnd.Main.OnCoopPressed")
    {
        mPrograms.push_back(std::make_unique<Program>(GameOptions{.mDrawsWorld = false}));
        OpenMenu(*mPrograms.back(), menu);
        return *mPrograms.back();
    }

    static void OpenMenu(Program &program, const char *menu)
    {
        program.Do(
            [menu](GameDriver &game)
            {
                EXPECT_TRUE(game.ReachFrontEnd() && game.Run("FrontEnd.Start.OnPressStart"));
                EXPECT_TRUE(game.WaitUntil([] { return GetFeSubState() == FeMainMenu; }));
                EXPECT_TRUE(game.Run(menu));
            });
    }

    void Frame(f32 seconds = Party::kFrameTime)
    {
        for (const auto &program : mPrograms)
        {
            if (program->IsRunning())
            {
                program->Do([seconds](GameDriver &game) { game.Frame(seconds); });
            }
        }
    }

    void Wait(f32 seconds)
    {
        for (; seconds > 0; seconds -= Party::kFrameTime)
        {
            Frame();
        }
    }

    /// Returns the game's seconds until the condition holds for all of these programs, or more than `limit` if it never
    /// does.
    template <class Condition>
    f32 WaitFor(std::initializer_list<Program *> programs, Condition condition, f32 limit = 30)
    {
        const auto isTrue = [&](Program *program) { return !program->IsRunning() || program->Ask(condition); };
        f32 time = 0;
        for (; time <= limit && !std::all_of(programs.begin(), programs.end(), isTrue); time += Party::kFrameTime)
        {
            Frame();
        }
        for (Program *program : programs)
        {
            if (time > limit)
            {
                program->Do(PrintState);
            }
        }
        return time;
    }

    template <class Condition>
    f32 WaitForAll(Condition condition, f32 limit = 30)
    {
        f32 time = 0;
        for (const auto &program : mPrograms)
        {
            time += WaitFor({program.get()}, condition, limit);
        }
        return time;
    }

    /// Joins the only lobby that exists.
    void FindAndJoin(Program &program)
    {
        program.Do([](GameDriver &game)
                   { EXPECT_TRUE(game.Run("Frontend.Browse.Init") && game.Run("Frontend.Browse.Refresh")); });
        ASSERT_LT(
            WaitFor({&program}, [](GameDriver &) { return GetLobby().GetSearchState() == SearchState::Complete; }),
            0.5f);
        ASSERT_EQ(program.Ask([](GameDriver &) { return GetLobby().GetSearchResults().GetCount(); }), 1u);
        program.Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Frontend.Browse.ListJoinGame 0")); });
    }

    /// Takes a picture of each player's screen: build/pictures/lobby_NAME_0.png for the host. Only if PICTURES is set.
    void TakePictures(const char *name)
    {
        struct Name
        {
            char mText[64];
        } file;
        for (u32 i = 0; std::getenv("PICTURES") && i < mPrograms.size(); ++i)
        {
            if (!mPrograms[i]->IsRunning())
            {
                continue;
            }
            std::snprintf(file.mText, sizeof(file.mText), "lobby_%s_%u", name, i);
            mPrograms[i]->Do([file](GameDriver &game) { game.TakePicture(file.mText); });
        }
    }

    /// Helps to find the reason of a failure.
    static void PrintState(GameDriver &)
    {
        std::printf("lobby state %u, phase %u, error %u, program %d, level %d, machine %u\n",
                    u32(GetLobby().GetState()),
                    u32(GetLobby().GetPhase()),
                    u32(GetLobby().GetError()),
                    i32(GetApplicationState()),
                    i32(GetLevelState()),
                    GetLocalMachineId());
    }

    void PlayTogether(u32 games, u32 players);
    /// Takes both through the lobby into a mission.
    void BeginMission(Program &host, Program &guest);
    /// Wins it, and waits until all read their results.
    void WinMission(Program &host);
    void WinAndGoBack();
    void ExpectSuccessKept();

    std::vector<std::unique_ptr<Program>> mPrograms;
};

void OpenLobbyFor(GameMode mode)
{
    gGameSettings.mMode = mode;
    gGameSettings.mMaximumPlayerCount = 12;
    char path[96];
    std::snprintf(path, sizeof path, "Envs/%s.pc", Names::kFortLevel);
    SelectLevel(path);
    GetLobby().CreateLobby({});
}

void OpenLobby(GameDriver &game)
{
    EXPECT_TRUE(game.Run("Frontend.ServerSettings.Init") && game.Run("Frontend.ServerSettings.Create"));
}

void SayReady(GameDriver &game)
{
    game.Run("Network.Lobby.ToggleReady");
}

bool IsInMenus()
{
    return GetApplicationState() == ApplicationState::FrontEnd && GetFeSubState() == FeMainMenu;
}

u32 CountCharacters(Program &program)
{
    return program.Ask(
        [](GameDriver &)
        {
            u32 count = 0;
            for (const PlayerInfoClient *info : GetPlayerInfoClients())
            {
                count += FindActorClient(info->mState.mCharacter) != nullptr;
            }
            return count;
        });
}

bool IsInLobby(GameDriver &)
{
    return IsInMenus() && GetLobby().GetState() == LobbyState::PreGame;
}

bool IsPlaying(GameDriver &)
{
    return GetLevelState() == LevelState::Play && !IsScreenFadeActive() && FindLocalCharacter() != kNoEntity;
}
}

static bool ReadsHello(GameDriver &game)
{
    game.TakeOutput();
    game.Run("Multiplayer.GetSpamMessageByIndex 0");
    return game.TakeOutput().find("Hello") != std::string::npos;
}

/// Writes so much that nobody could read the others. The last text is "Hello".
static void FloodChat(GameDriver &)
{
    constexpr u32 kTexts = 50;
    const u64 host = GetLobby().GetMembers()->GetHostMember()->mUser;
    for (u32 i = 1; i <= kTexts; ++i)
    {
        ChatRecord record;
        EXPECT_TRUE(FinalizeChatMessage(record, i == kTexts ? u"Hello" : u"Spam", 0));
        const Span<const u8> bytes = {reinterpret_cast<const u8 *>(&record), GetSentSize(record)};
        EXPECT_TRUE(GetPeers().SendP2PMessage(host, PeerMessage::Chat, 0, bytes, true));
    }
}

void LobbyPlay::BeginMission(Program &host, Program &guest)
{
    host.Do(OpenLobby);
    Wait(0.5f);
    FindAndJoin(guest);
    ASSERT_LT(WaitFor({&host, &guest}, IsInLobby), 1);
    host.Do(SayReady);
    guest.Do(SayReady);
    ASSERT_LT(WaitFor({&host, &guest}, IsPlaying, 40), 12);
}

void LobbyPlay::WinMission(Program &host)
{
    host.Do([](GameDriver &game) { game.Run("Dravik2.Cheat.SkipLevel"); });
    ASSERT_LT(WaitForAll([](GameDriver &) { return GetLevelState() == LevelState::Results && IsShowingResults(); }), 8);
}

/// Players who have finished reading their results wait in the lobby for the host.
void LobbyPlay::WinAndGoBack()
{
    Program &host = *mPrograms[0];
    ASSERT_NO_FATAL_FAILURE(WinMission(host));
    for (u32 i = 1; i < mPrograms.size(); ++i)
    {
        mPrograms[i]->Do([](GameDriver &game) { game.Run("Core.Quit"); });
        ASSERT_LT(WaitFor({mPrograms[i].get()}, IsInLobby), 5);
    }
    EXPECT_TRUE(mPrograms[1]->Ask([](GameDriver &) { return GetLobby().GetMembers()->GetHostMember()->mIsInGame; }));
    mPrograms[1]->Do(SayReady);
    Wait(2);
    TakePictures("won");
    EXPECT_TRUE(mPrograms[1]->Ask(IsInLobby)) << "he is ready for the next game, not for the last one";
    mPrograms[1]->Do(SayReady); // not any more
    EXPECT_TRUE(host.Ask([](GameDriver &) { return IsShowingResults(); }));
}

/// Each player has the others' scores, and the lobby continues with the next mission.
void LobbyPlay::ExpectSuccessKept()
{
    Wait(1);
    for (const auto &program : mPrograms)
    {
        const auto countScores = [](GameDriver &)
        {
            LoadBoards();
            return CountBoardRows(kFirstCoopBoard, false);
        };
        EXPECT_EQ(program->Ask(countScores), mPrograms.size());
        EXPECT_TRUE(program->Ask(
            [](GameDriver &)
            {
                constexpr NameHash kNext = HashName("Column_LVL02");
                const CampaignProgress &progress = gPlayerProfile.mProgress;
                return progress.mFarthestTogether == kNext && progress.mContinuedTogether == kNext &&
                       ApplyLobbySettingsBlock(GetLobby().GetMembers()->mBlock.mSettings) &&
                       GetCurrentLevelName() == kNext && GetDefaultHostSettings().mLevel == kNext;
            }));
    }
}

void LobbyPlay::PlayTogether(u32 games, u32 players)
{
    for (u32 i = 0; i < players; ++i)
    {
        Add();
    }
    Program &host = *mPrograms[0], &guest = *mPrograms[1];
    host.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(game.Run("Frontend.ServerSettings.Init"));
            EXPECT_TRUE(game.Run("Frontend.ServerSettings.LobbyPassword lamp"));
            EXPECT_TRUE(game.Run("Frontend.ServerSettings.Create"));
        });
    Wait(0.5f);
    for (u32 i = 1; i < players; ++i)
    {
        mPrograms[i]->Do([](GameDriver &game) { game.Run("Lobby.Password lamp"); });
        FindAndJoin(*mPrograms[i]);
    }
    ASSERT_LT(WaitForAll(IsInLobby, 5), 0.5f);
    for (u32 game = 0; game < games; ++game)
    {
        Wait(1);
        TakePictures(game == 0 ? "gathered" : "back");
        for (const auto &program : mPrograms)
        {
            program->Do(SayReady);
        }
        Wait(2);
        TakePictures("ready");
        ASSERT_LT(WaitForAll(IsPlaying, 40), 8) << "game " << game;

        const auto getCharacter = [](GameDriver &) { return FindLocalCharacter(); };
        EXPECT_NE(host.Ask(getCharacter), guest.Ask(getCharacter));
        EXPECT_FALSE(guest.Ask(ReadsHello)) << "that was in the last game";
        EXPECT_EQ(CountCharacters(host), players);
        EXPECT_EQ(CountCharacters(guest), players);
        if (game == 0)
        {
            guest.Do(
                [](GameDriver &game)
                {
                    game.Run("Network.Chat.OutgoingMessage Hello");
                    game.Run("Dravik2.Chat.SubmitChatText");
                });
            Wait(0.3f);
            EXPECT_TRUE(host.Ask(ReadsHello) && guest.Ask(ReadsHello));
            guest.Do(FloodChat);
            Wait(0.3f);
            EXPECT_FALSE(host.Ask(ReadsHello)) << "he can write a few lines";

            host.Do(
                [](GameDriver &driver)
                {
                    driver.Run("Rcon.Password fort");
                    driver.Run("Frontend.SinglePlayer.Difficulty.SetDifficulty hard");
                });
            guest.Do(
                [](GameDriver &driver)
                {
                    EXPECT_TRUE(driver.Run("Rcon.Password fort") && driver.Run("Rcon Match.ScoreLimit"));
                    driver.Run("Frontend.SinglePlayer.Difficulty.SetDifficulty easy");
                });
            Wait(0.5f);
            for (const auto &program : mPrograms)
            {
                EXPECT_TRUE(program->Ask([](GameDriver &)
                                         { return gGameSettings.mOptions.mWeaponDifficulty == HashName("hard"); }))
                    << "the host decides for all";
            }
            EXPECT_NE(guest.TakeOutput().find("[R] Match.ScoreLimit: "), std::string::npos);
            WinAndGoBack();
        }
        else
        {
            for (const auto &program : mPrograms)
            {
                program->Do([](GameDriver &driver) { driver.Run("Core.Restart"); });
            }
            Wait(1);
            ASSERT_LT(WaitForAll(IsPlaying), 10) << "all begin anew";
            EXPECT_EQ(CountCharacters(guest), players);
        }
        host.Do([](GameDriver &) { QuitNetworkGame(); });
        ASSERT_LT(WaitForAll(IsInLobby), 5) << "back from game " << game;
        EXPECT_EQ(guest.Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), players);
        if (game == 0)
        {
            ExpectSuccessKept();
        }
    }
}

TEST_F(LobbyPlay, IntoTheFortTogetherAndBack)
{
    PlayTogether(1, 2);
}

TEST_F(LobbyPlay, OnePlayerStopsTheStartOnce)
{
    Program &host = Add(), &guest = Add();
    host.Do(OpenLobby);
    Wait(0.5f);
    FindAndJoin(guest);
    ASSERT_LT(WaitForAll(IsInLobby, 5), 0.5f);
    host.Do(SayReady);
    for (u32 time = 0; time < 2; ++time)
    {
        guest.Do(SayReady);
        Wait(1.5f);
        EXPECT_TRUE(guest.Ask([](GameDriver &) { return GetMatchCountdown() > 0; }));
        guest.Do(SayReady); // not any more
        Wait(1.5f);
        EXPECT_EQ(guest.Ask([](GameDriver &) { return GetMatchCountdown() > 0; }), time == 1) << time;
    }
}

// These take too long for every run.

TEST_F(LobbyPlay, DISABLED_OneGameAfterTheOther)
{
    PlayTogether(3, 3);
}

TEST_F(LobbyPlay, DISABLED_TheHostTakesHisFriendsToTheNextMission)
{
    Program &host = Add(), &guest = Add();
    ASSERT_NO_FATAL_FAILURE(BeginMission(host, guest));
    ASSERT_NO_FATAL_FAILURE(WinMission(host));
    Wait(0.5f);
    TakePictures("results");
    for (Program *program : {&guest, &host})
    {
        program->Do([](GameDriver &game) { game.Run("FrontEnd.InGame.MissionComplete.ContinueToNextLevel"); });
        Wait(0.5f);
        EXPECT_EQ(guest.Ask([](GameDriver &) { return IsShowingResults(); }), program == &guest) << "the host decides";
    }
    Wait(1);
    EXPECT_GT(guest.Ask([](GameDriver &) { return GetMatchCountdown(); }), 0) << "he sees it, too";
    ASSERT_LT(WaitForAll([](GameDriver &game)
                         { return IsPlaying(game) && GetCurrentLevelName() != HashName("Fort_LVL01"); },
                         60),
              20);
    EXPECT_EQ(CountCharacters(guest), 2u);
}

TEST_F(LobbyPlay, DISABLED_NewHostsGoOnWhereTheLastOneWas)
{
    Program &first = Add(), &guest = Add(), &third = Add();
    first.Do(OpenLobby);
    Wait(0.5f);
    FindAndJoin(guest);
    FindAndJoin(third);
    ASSERT_LT(WaitForAll(IsInLobby), 1);
    first.Do([](GameDriver &game) { game.Run("Frontend.Lobby.AllowJoinInProgress 0"); });
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    Wait(2);
    first.Do([](GameDriver &) { GetLobby().LeaveLobby(DisconnectReason::ClientQuit); });
    Wait(2);
    for (Program *program : {&guest, &third})
    {
        EXPECT_TRUE(program->Ask([](GameDriver &) { return GetMatchCountdown() > 0; })) << "both are ready";
        EXPECT_TRUE(program->Ask(
            [](GameDriver &)
            {
                const Var *choice = FindConsoleVariable(u"Frontend.Lobby.AllowJoinInProgress");
                return !GetLobby().IsJoinInProgressAllowed() && !*choice->mStorage.mBool;
            }));
    }
    ASSERT_LT(WaitFor({&guest, &third}, IsPlaying), 10);

    // One player leaves his results before the host, who then quits on the way into the lobby.
    Program &second = guest.Ask([](GameDriver &) { return GetLobby().IsLobbyActive(); }) ? guest : third;
    Program &last = &second == &guest ? third : guest;
    second.Do([](GameDriver &game) { game.Run("Dravik2.Cheat.SkipLevel"); });
    ASSERT_LT(WaitFor({&second, &last}, [](GameDriver &) { return IsShowingResults(); }), 8);
    last.Do([](GameDriver &game) { game.Run("Core.Quit"); });
    ASSERT_LT(WaitFor({&last}, IsInLobby), 5);
    second.Do([](GameDriver &) { QuitNetworkGame(); });
    ASSERT_LT(WaitFor({&last}, [](GameDriver &) { return GetLobby().GetPhase() != LobbyPhase::InGame; }), 8);
    second.Kill();
    ASSERT_LT(WaitFor({&last}, [](GameDriver &) { return GetLobby().IsLobbyActive(); }), 5);
    Wait(1);
    EXPECT_EQ(last.Ask([](GameDriver &) { return GetLobby().GetMembers()->mBlock.mSettings.mLevel; }),
              HashName("Column_LVL02"));
}

TEST_F(LobbyPlay, DISABLED_SomebodyComesLateSomebodyLeavesAndTheHostsProgramEnds)
{
    Program &host = Add(), &guest = Add(), &late = Add();
    ASSERT_NO_FATAL_FAILURE(BeginMission(host, guest));

    FindAndJoin(late);
    ASSERT_LT(WaitFor({&late}, IsPlaying), 5) << "he needn't wait for anybody";
    EXPECT_EQ(CountCharacters(host), 3u);

    guest.Do([](GameDriver &) { QuitNetworkGame(); });
    ASSERT_LT(WaitFor({&guest}, [](GameDriver &) { return GetLobby().GetState() == LobbyState::Idle && IsInMenus(); }),
              5);
    EXPECT_EQ(CountCharacters(host), 2u);
    EXPECT_TRUE(host.Ask(IsPlaying) && late.Ask(IsPlaying));

    host.Kill();
    ASSERT_LT(WaitFor({&late}, [](GameDriver &) { return GetLobby().GetState() == LobbyState::Idle && IsInMenus(); }),
              5);
    EXPECT_EQ(late.Ask([](GameDriver &) { return GetLobby().GetError(); }), DisconnectReason::Timeout);
}

/// He has asked the host for a restart on the page with the results.
TEST_F(LobbyPlay, DISABLED_ThatTheHostIsGoneIsReadOnce)
{
    Program &host = Add(), &guest = Add();
    ASSERT_NO_FATAL_FAILURE(BeginMission(host, guest));
    ASSERT_NO_FATAL_FAILURE(WinMission(host));
    guest.Do([](GameDriver &game) { game.Run("Core.Restart"); });
    Wait(0.5f);
    host.Kill();
    const auto readsIt = [](GameDriver &)
    { return GetFirstMessageBox() && GetFirstMessageBox()->mTextKey == HashName("Lobby_NDR_11"); };
    ASSERT_LT(WaitFor({&guest}, readsIt), 20);
    guest.Do(
        [](GameDriver &game)
        {
            game.Wait(0.5f);
            game.PressKey(kKeyReturn);
            EXPECT_TRUE(IsShowingResults());
            game.Run("Core.Quit");
        });
    ASSERT_LT(WaitFor({&guest}, [](GameDriver &) { return GetLobby().GetState() == LobbyState::Idle && IsInMenus(); }),
              5);
    Wait(1);
    EXPECT_FALSE(guest.Ask([](GameDriver &) { return GetFirstMessageBox() != nullptr; }));
}

TEST_F(LobbyPlay, DISABLED_WhoLosesTheLineOnTheWayIntoTheGameStaysBehind)
{
    Program &host = Add(), &guest = Add(), &lost = Add();
    host.Do(OpenLobby);
    Wait(0.5f);
    FindAndJoin(guest);
    FindAndJoin(lost);
    ASSERT_LT(WaitForAll(IsInLobby), 1);
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    ASSERT_LT(WaitFor({&lost}, [](GameDriver &) { return GetLobby().GetState() == LobbyState::PreparingGame; }), 8);
    lost.Do(
        [](GameDriver &)
        {
            const WireFaults faults = {.mLost = 1};
            SetSocketFaults(&faults, 1);
        });
    ASSERT_LT(WaitFor({&host, &guest}, IsPlaying, 50), 35);
    EXPECT_EQ(CountCharacters(guest), 2u);
    ASSERT_LT(WaitFor({&lost}, [](GameDriver &) { return GetLobby().GetState() == LobbyState::Idle && IsInMenus(); }),
              15);
    lost.Do([](GameDriver &) { SetSocketFaults(nullptr, 0); });
    FindAndJoin(lost);
    ASSERT_LT(WaitFor({&lost}, IsPlaying), 8) << "he comes late";
}

/// Needs memory for a dozen programs: 6 GB. PLAYERS=6 uses fewer.
TEST_F(LobbyPlay, DISABLED_TwelveInTheFort)
{
    const char *players = std::getenv("PLAYERS");
    const u32 count = players ? static_cast<u32>(std::atoi(players)) : 12;
    for (u32 i = 0; i < count; ++i) // they start side by side
    {
        mPrograms.push_back(std::make_unique<Program>(GameOptions{.mDrawsWorld = false}));
    }
    for (const auto &program : mPrograms)
    {
        OpenMenu(*program, kMatches);
    }
    Program &host = *mPrograms[0];
    host.Do([](GameDriver &) { OpenLobbyFor(GameMode::TeamDeathmatch); });
    Wait(0.5f);
    for (u32 i = 1; i < count; ++i)
    {
        FindAndJoin(*mPrograms[i]);
        ASSERT_FALSE(HasFatalFailure());
    }
    const auto countThose = [this](bool (*condition)(GameDriver &))
    {
        return static_cast<u32>(
            std::ranges::count_if(mPrograms, [&](const auto &program) { return program->Ask(condition); }));
    };
    const auto waitForAll = [&](bool (*condition)(GameDriver &), f32 limit)
    {
        for (; limit > 0 && countThose(condition) < count; limit -= 0.5f)
        {
            Wait(0.5f);
        }
        return countThose(condition);
    };
    ASSERT_EQ(waitForAll(IsInLobby, 2), count);
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    EXPECT_EQ(waitForAll(IsPlaying, 20), count);
    for (const auto &program : mPrograms)
    {
        program->Do(PrintState);
        EXPECT_EQ(CountCharacters(*program), count);
    }
    TakePictures("twelve");
    host.Do([](GameDriver &) { QuitNetworkGame(); });
    EXPECT_EQ(waitForAll(IsInLobby, 10), count);
}

TEST_F(LobbyPlay, DISABLED_AMatchFromTheLobbyToItsResultAndBack)
{
    Program &host = Add(kMatches), &guest = Add(kMatches);
    host.Do(
        [](GameDriver &)
        {
            gGameSettings.mMatchTimeLimit = 1;
            OpenLobbyFor(GameMode::TeamDeathmatch);
        });
    Wait(0.5f);
    FindAndJoin(guest);
    ASSERT_LT(WaitForAll(IsInLobby), 1);
    Wait(1);
    host.Do(SayReady);
    guest.Do(SayReady);
    ASSERT_LT(WaitForAll(IsPlaying, 40), 12);
    const auto getTeam = [](GameDriver &) { return GetPlayerTeam(GetLocalPlayerEntityId()); };
    EXPECT_NE(host.Ask(getTeam), guest.Ask(getTeam));
    ASSERT_LT(WaitForAll([](GameDriver &) { return IsMatchEndShown(); }, 80), 75);
    TakePictures("match");
    guest.Do([](GameDriver &game) { game.Run("Dravik2.Multiplayer.MatchEndTimeOutSkip"); });
    ASSERT_LT(WaitFor({&guest}, IsInLobby), 5);
    const auto isHostReading = [](GameDriver &)
    { return GetLobby().GetMembers()->GetHostMember()->mData.mReadsResults != 0; };
    EXPECT_TRUE(guest.Ask(isHostReading));
    ASSERT_LT(WaitForAll(IsInLobby), 20) << "the host reads on, but not for ever";
    Wait(0.5f);
    EXPECT_FALSE(guest.Ask(isHostReading));
    EXPECT_EQ(guest.Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 2u);
}

/// Plays all modes and maps that lists offer, one after the other. The lobby changes to the next after each match.
TEST_F(LobbyPlay, DISABLED_EachModeFromTheLobbyToItsResult)
{
    Program &host = Add(kMatches), &guest = Add(kMatches);
    host.Do([](GameDriver &) { OpenLobbyFor(GameMode::TeamDeathmatch); });
    Wait(0.5f);
    FindAndJoin(guest);
    ASSERT_LT(WaitForAll(IsInLobby), 1);
    host.Do(
        [](GameDriver &game)
        {
            for (const char *mode : {"TDM", "DM", "TDK", "DK", "CTF", "TH", "TTH"})
            {
                EXPECT_TRUE(game.Run(std::string("MapRotation.AddMap \"The Sluice\" ") + mode + " TL=1"));
            }
            game.TakeOutput();
        });
    for (u32 mode = u32(GameMode::TeamDeathmatch); mode <= u32(GameMode::TeamTagHarvest); ++mode)
    {
        SCOPED_TRACE(mode);
        Wait(1.2f);
        for (Program *program : {&host, &guest})
        {
            program->Do(SayReady);
        }
        ASSERT_LT(WaitForAll(IsPlaying, 40), 15);
        for (Program *program : {&host, &guest})
        {
            EXPECT_EQ(program->Ask([](GameDriver &) { return u32(gGameSettings.mMode); }), mode);
            EXPECT_EQ(program->Ask([](GameDriver &) { return gGameSettings.mMatchTimeLimit; }), 1u);
            program->Do([](GameDriver &) { SetLevelTimer(gFrameTimer.mGameClock - 57); });
        }
        EXPECT_EQ(CountCharacters(guest), 2u);
        ASSERT_LT(WaitForAll([](GameDriver &) { return IsMatchEndShown(); }, 80), 75);
        Wait(1);
        TakePictures(("mode_" + std::to_string(mode)).c_str());
        for (Program *program : {&host, &guest})
        {
            program->Do([](GameDriver &game) { game.Run("Dravik2.Multiplayer.MatchEndTimeOutSkip"); });
        }
        ASSERT_LT(WaitForAll(IsInLobby), 10);
        EXPECT_EQ(guest.TakeOutput(), "");
    }
}

static void PressVoteKeyInVain(GameDriver &game)
{
    game.PressKey(kKeyF1);
    game.TakeOutput();
    game.Run("Vote.HasVoted");
    EXPECT_EQ(game.TakeOutput(), "0\n");
}

/// Nobody can vote while a level loads, but a running vote continues, and its result counts.
TEST_F(LobbyPlay, DISABLED_AVoteGoesOnWhileTheLevelLoads)
{
    Program &host = Add(kMatches), &guest = Add(kMatches), &rude = Add(kMatches);
    host.Do(
        [](GameDriver &)
        {
            gGameSettings.mOptions.mWarmupTime = 5;
            OpenLobbyFor(GameMode::TeamDeathmatch);
        });
    Wait(0.5f);
    FindAndJoin(guest);
    FindAndJoin(rude);
    ASSERT_LT(WaitForAll(IsInLobby), 1);
    Wait(1);
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    const auto isLoading = [](GameDriver &) { return GetApplicationState() == ApplicationState::InLevel; };
    ASSERT_LT(WaitFor({&host, &guest}, isLoading), 12);
    guest.Do([](GameDriver &game) { game.Run("Vote.Choose 1"); });
    Wait(0.3f);
    TakePictures("vote_while_loading");
    host.Do(
        [](GameDriver &game)
        {
            PressVoteKeyInVain(game); // that is for his weapons
            game.PressKey(kKeyEscape);
            game.Run("Vote.CastYes");
        });
    ASSERT_LT(WaitFor({&host, &guest}, IsPlaying, 40), 15);
    ASSERT_LT(WaitFor({&rude}, [](GameDriver &) { return IsInMenus(); }), 25);
    EXPECT_EQ(rude.Ask([](GameDriver &) { return GetLobby().GetState(); }), LobbyState::Idle);
    for (Program *program : {&host, &guest})
    {
        EXPECT_TRUE(program->Ask(IsPlaying));
        EXPECT_EQ(CountCharacters(*program), 2u);
    }
}

/// All players have just restarted together.
TEST_F(LobbyPlay, DISABLED_AVoteEndsAGameThatBeginsAgain)
{
    Program &host = Add(), &guest = Add();
    ASSERT_NO_FATAL_FAILURE(BeginMission(host, guest));
    guest.Do([](GameDriver &game) { game.Run("Vote.Call endgame"); });
    host.Do([](GameDriver &game) { game.Run("Core.Restart"); });
    guest.Do([](GameDriver &game) { game.Run("Core.Restart"); });
    ASSERT_LT(WaitFor({&host}, [](GameDriver &) { return GetLevelState() == LevelState::Restore; }), 2);
    host.Do([](GameDriver &game) { game.Run("Vote.CastYes"); });
    EXPECT_LT(WaitForAll(IsInLobby), 10);
}

TEST_F(LobbyPlay, DISABLED_VotesBeginAndEndAMatchWhileSomebodyJoins)
{
    Program &host = Add(kMatches), &guest = Add(kMatches), &late = Add(kMatches);
    host.Do([](GameDriver &) { OpenLobbyFor(GameMode::TeamDeathmatch); });
    Wait(0.5f);
    FindAndJoin(guest);
    ASSERT_LT(WaitFor({&host, &guest}, IsInLobby), 1);
    Wait(1);
    guest.Do([](GameDriver &game) { game.Run("Vote.Call startgame"); });
    Wait(0.5f);
    TakePictures("vote");
    host.Do([](GameDriver &game) { game.PressKey(kKeyF1); });
    ASSERT_LT(WaitFor({&host, &guest}, IsPlaying, 40), 12) << "nobody has said that he is ready";

    Wait(5); // the first result has been read
    host.Do([](GameDriver &game) { game.Run("Vote.Call endgame"); });
    Wait(0.5f);
    TakePictures("vote_in_game");
    FindAndJoin(late);
    const auto isIn = [](GameDriver &) { return GetLobby().GetState() == LobbyState::PreparingGame; };
    ASSERT_LT(WaitFor({&late}, isIn), 1) << "nobody may come any more when the match is over";
    guest.Do([](GameDriver &game) { game.PressKey(kKeyEscape); });
    ASSERT_LT(WaitFor({&guest}, [](GameDriver &) { return GetFocusedPage() != nullptr; }), 1);
    Wait(1); // it fades in
    guest.Do(
        [](GameDriver &game)
        {
            PressVoteKeyInVain(game); // that is for the page
            game.PressKey(kKeyEscape);
        });
    ASSERT_LT(WaitFor({&guest}, [](GameDriver &) { return !GetFocusedPage(); }), 1);
    guest.Do([](GameDriver &game) { game.PressKey(kKeyF1); });
    ASSERT_LT(WaitFor({&host, &guest}, [](GameDriver &) { return IsMatchEndShown(); }), 25);
    for (Program *program : {&host, &guest})
    {
        program->Do([](GameDriver &game) { game.Run("Dravik2.Multiplayer.MatchEndTimeOutSkip"); });
    }
    ASSERT_LT(WaitForAll(IsInLobby), 40);
    for (const auto &program : mPrograms)
    {
        EXPECT_EQ(program->Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 3u);
    }
}

TEST_F(LobbyPlay, DISABLED_AMatchGoesOnWhenSomebodyIsPutOut)
{
    Program &host = Add(kMatches), &guest = Add(kMatches), &rude = Add(kMatches);
    host.Do([](GameDriver &) { OpenLobbyFor(GameMode::Deathmatch); });
    Wait(0.5f);
    FindAndJoin(guest);
    ASSERT_LT(WaitFor({&host, &guest}, IsInLobby), 1);
    FindAndJoin(rude);
    ASSERT_LT(WaitForAll(IsInLobby), 1);
    Wait(1);
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    ASSERT_LT(WaitForAll(IsPlaying, 40), 12);
    Wait(1);
    guest.Do([](GameDriver &game) { game.Run("Vote.Choose 1"); }); // nobody may put out the host or himself
    Wait(0.5f);
    TakePictures("kick");
    EXPECT_TRUE(rude.Ask(IsPlaying));
    host.Do([](GameDriver &game) { game.PressKey(kKeyF1); });
    rude.Do([](GameDriver &game) { game.PressKey(kKeyF1 + 1); });
    ASSERT_LT(WaitFor({&rude}, [](GameDriver &) { return IsInMenus(); }), 10);
    Wait(2);
    TakePictures("kicked");
    const auto isOut = [](GameDriver &) { return GetLobby().GetState() == LobbyState::Idle; };
    EXPECT_TRUE(rude.Ask(isOut));
    FindAndJoin(rude);
    EXPECT_LT(WaitFor({&rude}, isOut), 2) << "he may come again when the match is over";
    EXPECT_EQ(rude.Ask([](GameDriver &) { return GetLobby().GetError(); }), DisconnectReason::Voted);
    for (Program *program : {&host, &guest})
    {
        EXPECT_TRUE(program->Ask(IsPlaying));
        EXPECT_EQ(program->Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 2u);
        EXPECT_EQ(CountCharacters(*program), 2u);
    }
}

TEST_F(LobbyPlay, DISABLED_AMatchEndsWithItsHostAndAllMeetInTheLobby)
{
    Program &host = Add(kMatches), &guest = Add(kMatches), &third = Add(kMatches);
    for (const auto &program : mPrograms)
    {
        program->Do([](GameDriver &game) { EXPECT_TRUE(game.Run("FrontEnd.Main.OnMultiplayerPressed")); });
    }
    host.Do([](GameDriver &) { OpenLobbyFor(GameMode::TeamDeathmatch); });
    Wait(0.5f);
    FindAndJoin(guest);
    FindAndJoin(third);
    ASSERT_FALSE(HasFatalFailure());
    ASSERT_LT(WaitForAll(IsInLobby), 1);
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    ASSERT_LT(WaitForAll(IsPlaying), 12);
    Wait(1);
    for (const auto &program : mPrograms)
    {
        EXPECT_TRUE(program->Ask(
            [](GameDriver &)
            {
                bool isRight = true;
                for (const LobbyMember *member : GetLobby().GetMembers()->GetMembers())
                {
                    const PlayerInfoRecord *record = FindPlayerRecord(member->mId);
                    isRight = isRight && record && record->mTeamSlot == member->mTeam;
                }
                return isRight;
            }))
            << "everybody plays for the team that he has chosen";
    }

    host.Do(
        [](GameDriver &)
        {
            EntityMessage *message = CreateEntityMessage(MessageId::EndGame, EndGamePayload{.mKind = 1});
            message->mAddress = ToGameSystem;
            PostEntityMessage(message);
        });
    ASSERT_LT(WaitForAll([](GameDriver &) { return GetLevelState() == LevelState::Results; }), 12);
    Wait(1);
    TakePictures("match");
    ASSERT_LT(WaitForAll(IsInLobby), 40);
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    ASSERT_LT(WaitForAll(IsPlaying), 12);
    host.Do([](GameDriver &) { QuitNetworkGame(); });
    ASSERT_LT(WaitForAll(IsInLobby), 8) << "he takes all back to it";
    Wait(1);
    for (const auto &program : mPrograms)
    {
        program->Do(SayReady);
    }
    ASSERT_LT(WaitForAll(IsPlaying), 12);
    host.Kill();
    ASSERT_LT(WaitForAll(IsInLobby), 5);
    EXPECT_EQ(guest.Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 2u);
    EXPECT_NE(guest.Ask([](GameDriver &) { return GetLobby().IsLobbyActive(); }),
              third.Ask([](GameDriver &) { return GetLobby().IsLobbyActive(); }));
}

/// One host after the other quits: on the way into a match, while its level loads, and while players read the results.
TEST_F(LobbyPlay, DISABLED_AMatchsHostEndsAtTheWorstMoment)
{
    for (u32 i = 0; i < 4; ++i)
    {
        Add(kMatches);
    }
    const auto gather = [this](u32 host)
    {
        mPrograms[host]->Do([](GameDriver &) { OpenLobbyFor(GameMode::TeamDeathmatch); });
        Wait(0.5f);
        for (u32 i = host + 1; i < mPrograms.size(); ++i)
        {
            FindAndJoin(*mPrograms[i]);
        }
        ASSERT_LT(WaitForAll(IsInLobby), 1);
    };
    const auto begin = [this]
    {
        Wait(1);
        for (const auto &program : mPrograms)
        {
            if (program->IsRunning())
            {
                program->Do(SayReady);
            }
        }
    };
    const auto isOut = [](GameDriver &) { return IsInMenus() && GetLobby().GetState() == LobbyState::Idle; };

    ASSERT_NO_FATAL_FAILURE(gather(0));
    begin();
    Program &last = *mPrograms[3];
    ASSERT_LT(WaitFor({&last}, [](GameDriver &) { return GetLobby().GetState() == LobbyState::PreparingGame; }), 8);
    mPrograms[0]->Kill();
    ASSERT_LT(WaitForAll(isOut), 15);
    EXPECT_NE(last.Ask([](GameDriver &) { return GetLobby().GetError(); }), DisconnectReason::None);

    TakePictures("lost_on_the_way");
    for (u32 i = 1; i < 4; ++i)
    {
        mPrograms[i]->Do([](GameDriver &game) { game.PressKey(kKeyReturn); });
    }
    Wait(2);
    ASSERT_NO_FATAL_FAILURE(gather(1));
    begin();
    ASSERT_LT(WaitFor({&last}, [](GameDriver &) { return GetLevelState() >= LevelState::Load; }), 15);
    mPrograms[1]->Kill();
    ASSERT_LT(WaitForAll(IsInLobby), 20);
    EXPECT_EQ(last.Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 2u);

    begin();
    ASSERT_LT(WaitForAll(IsPlaying), 12);
    const u32 host = mPrograms[2]->Ask([](GameDriver &) { return GetLobby().IsLobbyActive(); }) ? 2 : 3;
    mPrograms[host]->Do(
        [](GameDriver &)
        {
            EntityMessage *message = CreateEntityMessage(MessageId::EndGame, EndGamePayload{.mKind = 1});
            message->mAddress = ToGameSystem;
            PostEntityMessage(message);
        });
    ASSERT_LT(WaitForAll([](GameDriver &) { return GetLevelState() == LevelState::Results; }), 12);
    mPrograms[host]->Kill();
    ASSERT_LT(WaitForAll(IsInLobby), 40);
    EXPECT_EQ(mPrograms[5 - host]->Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 1u);
}
}
