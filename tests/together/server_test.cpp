// A dedicated server. Players find it, gather there, play a match on it, and return.

#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"

#include "core/console/run.h"
#include "entity/messages/message_router.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "net/game/lobby_game.h"
#include "net/game/network_game.h"
#include "net/lobby/lobby.h"
#include "net/lobby/lobby_messages.h"
#include "net/talk/chat.h"
#include "play/disconnect_reason.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/program_state.h"
#include "play/screen_fade.h"
#include "tests/together/party.h"

#include <unistd.h>

namespace Kovra
{
namespace
{
using Programs = std::vector<std::unique_ptr<Program>>;

/// Runs all programs together until the condition holds, or for so many seconds.
template <class Condition>
bool RunUntil(Programs &programs, Condition condition, f32 seconds)
{
    constexpr f32 kFrame = 0.05f;
    for (; seconds > 0 && !condition(); seconds -= kFrame)
    {
        for (const std::unique_ptr<Program> &program : programs)
        {
            program->Do([](GameDriver &game) { game.Frame(kFrame); });
        }
    }
    return condition();
}

template <class Condition>
bool RunUntilTrueFor(Programs &programs, u32 first, Condition condition, f32 seconds)
{
    const auto isTrue = [&]
    {
        return std::all_of(
            programs.begin() + first, programs.end(), [&](const auto &program) { return program->Ask(condition); });
    };
    const bool result = RunUntil(programs, isTrue, seconds);
    for (u32 i = 0; !result && i < programs.size(); ++i)
    {
        programs[i]->Do(
            [](GameDriver &)
            {
                std::printf("lobby %u, phase %u, error %u, members %u, program %d, level %d\n",
                            u32(GetLobby().GetState()),
                            u32(GetLobby().GetPhase()),
                            u32(GetLobby().GetError()),
                            GetLobby().GetMembers() ? GetLobby().GetMembers()->GetCount() : 0,
                            i32(GetApplicationState()),
                            i32(GetLevelState()));
            });
    }
    return result;
}

bool IsInLobby(GameDriver &)
{
    return GetApplicationState() == ApplicationState::FrontEnd && GetLobby().GetState() == LobbyState::PreGame;
}

LobbySettingsBlock GetRules(GameDriver &)
{
    return GetLobby().GetMembers()->mBlock.mSettings;
}

bool IsPlaying(GameDriver &)
{
    return GetLevelState() == LevelState::Play && !IsScreenFadeActive();
}

u32 CountCharacters(GameDriver &)
{
    u32 count = 0;
    for ([[maybe_unused]] const ActorClient *actor : GetActorClients())
    {
        ++count;
    }
    return count;
}
}

/// A server with two players in its lobby. One has found it, the other one knows its address.
static void GatherOnServer(Programs &programs)
{
    GameOptions options;
    options.mDrawsWorld = false;
    for (const char *arguments : {"-server=TDM", "", ""})
    {
        options.mArguments = arguments;
        programs.push_back(std::make_unique<Program>(options));
    }
    Program &server = *programs[0], &first = *programs[1], &second = *programs[2];
    ASSERT_TRUE(RunUntil(
        programs, [&] { return server.Ask(IsInLobby); }, 60));
    for (u32 i = 1; i < 3; ++i)
    {
        programs[i]->Do(
            [](GameDriver &game)
            {
                EXPECT_TRUE(game.ReachFrontEnd() && game.Run("FrontEnd.Start.OnPressStart"));
                EXPECT_TRUE(game.WaitUntil([] { return GetFeSubState() == FeMainMenu; }));
                EXPECT_TRUE(game.Run("FrontEnd.Main.OnMultiplayerPressed"));
                EXPECT_TRUE(game.Run("Frontend.Browse.Init") && game.Run("Frontend.Browse.Refresh"));
            });
    }
    const auto hasFound = [](GameDriver &)
    { return GetLobby().GetSearchState() == SearchState::Complete && GetLobby().GetSearchResults().GetCount() == 1; };
    ASSERT_TRUE(RunUntilTrueFor(programs, 1, hasFound, 2));
    first.Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Frontend.Browse.ListJoinGame 0")); });
    const u16 port = server.Ask([](GameDriver &) { return GetLobby().GetServerPort(); });
    second.Do([port](GameDriver &game) { EXPECT_TRUE(game.Run("connect 127.0.0.1:" + std::to_string(port))); });
    ASSERT_TRUE(RunUntilTrueFor(programs, 0, IsInLobby, 2));
}

static bool Reads(GameDriver &game, const char *text)
{
    game.TakeOutput();
    game.Run("Multiplayer.GetSpamMessageByIndex 0");
    return game.TakeOutput().find(text) != std::string::npos;
}

TEST(ServerPlay, WhoIsSentThereSeesTheCountdownAndReadsWhoRunsIt)
{
    Programs programs;
    ASSERT_NO_FATAL_FAILURE(GatherOnServer(programs));
    Program &server = *programs[0];
    const std::string arguments =
        "+connect 127.0.0.1:" + std::to_string(server.Ask([](GameDriver &) { return GetLobby().GetServerPort(); }));
    GameOptions options;
    options.mDrawsWorld = false;
    options.mArguments = arguments;
    programs.push_back(std::make_unique<Program>(options));
    ASSERT_TRUE(RunUntilTrueFor(programs, 3, IsInLobby, 20)) << "he needn't press anything";
    server.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(game.Run("Network.Chat.OutgoingMessage Last match today"));
            EXPECT_TRUE(game.Run("Network.Chat.ConsumeMessage"));
            game.Run("connect 10.0.0.7"); // would put its players out
            EXPECT_FALSE(game.Run("Core.HostMatch CTF") || game.Run(kStartFort)) << "it would leave them behind";
        });
    const auto knowsAll = [](GameDriver &game)
    { return GetMatchCountdown() > 10 && GetMatchCountdown() < 60 && Reads(game, "Last match today"); };
    EXPECT_TRUE(RunUntilTrueFor(programs, 1, knowsAll, 1));
    EXPECT_TRUE(RunUntilTrueFor(programs, 0, IsInLobby, 0));
    programs[3]->Do(
        [](GameDriver &game)
        {
            game.Run("Network.Chat.OutgoingMessage One more");
            game.Run("Network.Chat.ConsumeMessage");
        });
    const auto hasRead = [](GameDriver &game) { return Reads(game, "One more"); };
    EXPECT_TRUE(RunUntilTrueFor(programs, 1, hasRead, 1));
    EXPECT_NE(server.TakeOutput().find(": One more"), std::string::npos);

    // A program that writes without end would get slower players thrown out.
    programs[3]->Do(
        [](GameDriver &)
        {
            ChatRecord record;
            EXPECT_TRUE(FinalizeChatMessage(record, u"Spam", 0));
            for (u32 i = 0; i < 300; ++i)
            {
                GetLobby().SendLobbyMessage(LobbyMessage::Chat,
                                            {reinterpret_cast<const u8 *>(&record), GetSentSize(record)});
            }
        });
    RunUntil(
        programs, [] { return false; }, 1);
    const std::string log = server.TakeOutput();
    const size_t first = log.find("Spam");
    EXPECT_NE(first, std::string::npos);
    EXPECT_LT(log.rfind("Spam") - first, 1000u) << "he can write a few lines";

    // Calling a server from a lobby leads from one lobby to the other.
    const u16 port = server.Ask([](GameDriver &) { return GetLobby().GetServerPort(); });
    programs[3]->Do([port](GameDriver &game) { game.Run("connect 127.0.0.1:" + std::to_string(port)); });
    RunUntil(
        programs, [] { return false; }, 2);
    EXPECT_TRUE(programs[3]->Ask([](GameDriver &game)
                                 { return IsInLobby(game) && !IsMenuPageListedOpen(HashName(Names::kMatchMenuPage)); }))
        << "the menu lies over it";

    server.Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Lobby.MaxPlayers 2")); });
    const auto isLimited = [](GameDriver &game) { return GetRules(game).mPlayerLimit == 2; };
    EXPECT_FALSE(RunUntil(
        programs, [&] { return server.Ask(isLimited); }, 0.5f))
        << "three are there";
    programs[3]->Do([](GameDriver &game) { game.Run("Network.Lobby.LeaveLobby"); });
    EXPECT_TRUE(RunUntil(
        programs, [&] { return server.Ask(isLimited); }, 2));
}

TEST(ServerPlay, LockedServersAskCallersForThePassword)
{
    Programs programs;
    GameOptions options;
    options.mDrawsWorld = false;
    for (const char *arguments : {"-server=CTF", "", ""})
    {
        options.mArguments = arguments;
        programs.push_back(std::make_unique<Program>(options));
    }
    Program &server = *programs[0], &knows = *programs[1], &isAsked = *programs[2];
    server.Do(
        [](GameDriver &)
        {
            // Piped in from a file that was written on Windows
            constexpr char kLines[] = "Lobby.Password Lämpchen\r\nLobby.MaxPlayers 6\r\nCore.HostMatch CTF\r\n"
                                      "Dravik2.Settings.GameType 12\r\nMatch.ScoreLimit 7\r\n";
            int ends[2];
            EXPECT_TRUE(pipe(ends) == 0 && write(ends[1], kLines, sizeof kLines - 1) > 0 && dup2(ends[0], 0) == 0);
        });
    ASSERT_TRUE(RunUntil(
        programs, [&] { return server.Ask(IsInLobby); }, 60));
    EXPECT_EQ(server.Ask(GetRules).mGameMode, u32(GameMode::AttackDefend));
    EXPECT_EQ(server.Ask(GetRules).mScoreLimit, 7);
    EXPECT_EQ(server.Ask(GetRules).mPlayerLimit, 6u);
    const u16 port = server.Ask([](GameDriver &) { return GetLobby().GetServerPort(); });
    for (Program *player : {&knows, &isAsked})
    {
        const bool hasPassword = player == &knows;
        player->Do(
            [port, hasPassword](GameDriver &game)
            {
                EXPECT_TRUE(game.ReachFrontEnd() && game.Run("FrontEnd.Start.OnPressStart"));
                EXPECT_TRUE(game.WaitUntil([] { return GetFeSubState() == FeMainMenu; }));
                EXPECT_TRUE(!hasPassword || RunConsoleLine(u"Lobby.Password Lämpchen"));
                EXPECT_TRUE(game.Run("connect 127.0.0.1:" + std::to_string(port)));
            });
    }
    const auto isQuestioned = [](GameDriver &)
    { return GetFirstMessageBox() && GetFirstMessageBox()->GetFlags() & MessageBox::TextInput; };
    EXPECT_TRUE(RunUntil(
        programs, [&] { return knows.Ask(IsInLobby) && isAsked.Ask(isQuestioned); }, 5));
    isAsked.Do(
        [](GameDriver &game)
        {
            game.Type("Lämpchen");
            game.PressKey(kKeyReturn);
        });
    EXPECT_TRUE(RunUntilTrueFor(programs, 0, IsInLobby, 5));
}

// Started by hand, because each takes 20 to 30 seconds.
TEST(ServerPlay, DISABLED_HostsMatchesForOthers)
{
    Programs programs;
    ASSERT_NO_FATAL_FAILURE(GatherOnServer(programs));
    Program &server = *programs[0], &first = *programs[1];

    // The server's admin can send commands from anywhere.
    server.Do([](GameDriver &game) { game.Run("Rcon.Password fort"); });
    first.Do([](GameDriver &game)
             { EXPECT_TRUE(game.Run("Rcon.Password fort") && game.Run("Rcon Match.ScoreLimit")); });
    RunUntil(
        programs, [] { return false; }, 0.5f);
    EXPECT_NE(first.TakeOutput().find("[R] Match.ScoreLimit: "), std::string::npos);
    first.Do(
        [](GameDriver &game)
        {
            game.Run("Network.Chat.OutgoingMessage Hello");
            game.Run("Dravik2.Chat.SubmitChatText");
        });

    const NameHash level = server.Ask(GetRules).mLevel;
    EXPECT_NE(level, 0u);
    for (u32 match = 0; match < 2; ++match)
    {
        for (u32 i = 1; i < 3; ++i)
        {
            programs[i]->Do([](GameDriver &game) { game.Run("Network.Lobby.ToggleReady"); });
        }
        ASSERT_TRUE(RunUntilTrueFor(programs, 0, IsPlaying, 60)) << "match " << match;
        const auto seesBoth = [](GameDriver &game) { return CountCharacters(game) == 2; };
        EXPECT_TRUE(RunUntilTrueFor(programs, 0, seesBoth, 20));
        EXPECT_EQ(server.Ask([](GameDriver &) { return FindLocalCharacter(); }), kNoEntity);
        EXPECT_NE(first.Ask([](GameDriver &) { return FindLocalCharacter(); }), kNoEntity);
        if (match == 0)
        {
            server.Do(
                [](GameDriver &)
                {
                    EntityMessage *message = CreateEntityMessage(MessageId::EndGame, EndGamePayload{.mKind = 1});
                    message->mAddress = ToGameSystem;
                    PostEntityMessage(message);
                });
            ASSERT_TRUE(RunUntilTrueFor(programs, 0, IsInLobby, 90)) << "after a match comes the next one";
            for (const auto &program : programs)
            {
                EXPECT_EQ(program->Ask(GetRules).mGameMode, u32(GameMode::TeamDeathmatch));
                EXPECT_EQ(program->Ask(GetRules).mLevel, level);
            }
        }
    }

    // In the middle of the match one player is banned, and the last one leaves.
    server.TakeOutput();
    server.Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Lobby.BanMember 0")); });
    EXPECT_NE(server.TakeOutput().find("left the game, reason = KOVRA_NDR_SERVERKICK"), std::string::npos);
    for (u32 i = 1; i < 3; ++i)
    {
        programs[i]->Do([](GameDriver &game) { game.Run("Network.Lobby.LeaveLobby"); });
    }
    EXPECT_TRUE(RunUntil(
        programs, [&] { return server.Ask(IsInLobby); }, 20));
    EXPECT_EQ(server.Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 0u);
}

TEST(ServerPlay, DISABLED_WhoComesAtAMatchsEndGoesBackToTheLobby)
{
    Programs programs;
    ASSERT_NO_FATAL_FAILURE(GatherOnServer(programs));
    Program &server = *programs[0], &second = *programs[2];
    const u16 port = server.Ask([](GameDriver &) { return GetLobby().GetServerPort(); });
    for (u32 i = 1; i < 3; ++i)
    {
        programs[i]->Do([](GameDriver &game) { game.Run("Network.Lobby.ToggleReady"); });
    }
    ASSERT_TRUE(RunUntilTrueFor(programs, 0, IsPlaying, 60));
    second.Do([](GameDriver &game) { game.Run("Network.Lobby.LeaveLobby"); });
    const auto isOut = [](GameDriver &)
    { return GetApplicationState() == ApplicationState::FrontEnd && GetLobby().GetState() == LobbyState::Idle; };
    ASSERT_TRUE(RunUntilTrueFor(programs, 2, isOut, 20));
    second.Do([port](GameDriver &game) { EXPECT_TRUE(game.Run("connect 127.0.0.1:" + std::to_string(port))); });
    const auto isOnItsWay = [](GameDriver &) { return GetLobby().GetState() == LobbyState::InGame; };
    ASSERT_TRUE(RunUntilTrueFor(programs, 2, isOnItsWay, 20));
    EXPECT_EQ(second.Ask([](GameDriver &) { return GetApplicationState(); }), ApplicationState::FrontEnd);
    server.Do([](GameDriver &) { ReturnToFrontEnd(); });
    ASSERT_TRUE(RunUntilTrueFor(programs, 0, IsInLobby, 20));
    EXPECT_EQ(server.Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 2u);
}

TEST(ServerPlay, DISABLED_IdlePlayersLeaveTheLobbyToo)
{
    Programs programs;
    ASSERT_NO_FATAL_FAILURE(GatherOnServer(programs));
    for (u32 i = 1; i < 3; ++i)
    {
        programs[i]->Do([](GameDriver &game) { game.Run("Network.Lobby.ToggleReady"); });
    }
    ASSERT_TRUE(RunUntilTrueFor(programs, 0, IsPlaying, 60));
    programs[0]->Do([](GameDriver &)
                    { DisconnectPlayer(GetLobby().GetMembers()->GetLobbyMember(0)->mId, DisconnectReason::Idle); });
    const auto hasLeft = [](GameDriver &)
    { return GetLobby().GetState() == LobbyState::Idle && GetLobby().GetError() == DisconnectReason::Idle; };
    EXPECT_TRUE(RunUntil(
        programs, [&] { return programs[1]->Ask(hasLeft) || programs[2]->Ask(hasLeft); }, 10));
    EXPECT_EQ(programs[0]->Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 1u);
}

TEST(ServerPlay, DISABLED_WhoCutsTheLineIsOutAtOnce)
{
    Programs programs;
    ASSERT_NO_FATAL_FAILURE(GatherOnServer(programs));
    for (u32 i = 1; i < 3; ++i)
    {
        programs[i]->Do([](GameDriver &game) { game.Run("Network.Lobby.ToggleReady"); });
    }
    ASSERT_TRUE(RunUntilTrueFor(programs, 0, IsPlaying, 60));
    const auto cutLine = [](GameDriver &game) { game.Run("Network.NetLink.Disconnect"); };
    const auto isOut = [](GameDriver &) { return GetApplicationState() == ApplicationState::FrontEnd; };
    programs[1]->Do(cutLine);
    EXPECT_TRUE(RunUntil(
        programs, [&] { return programs[1]->Ask(isOut); }, 2));
    EXPECT_TRUE(programs[2]->Ask(IsPlaying));
    programs[0]->Do(cutLine);
    EXPECT_TRUE(RunUntilTrueFor(programs, 0, isOut, 2));
    EXPECT_TRUE(RunUntil(
        programs, [&] { return programs[0]->Ask(IsInLobby); }, 10))
        << "the server opens its next lobby";
}
}
