// People find each other in the menus, go into the fort together, and come back.

#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "net/game/lobby_game.h"
#include "online/lobby/lobby.h"
#include "play/disconnect_reason.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "tests/together/party.h"

namespace Kovra
{
namespace
{
/// Copies of the program in their menus, at 30 frames a second.
class LobbyPlay : public testing::Test
{
protected:
    Program &Add()
    {
        mPrograms.push_back(std::make_unique<Program>(GameOptions{.mDrawsWorld = false}));
        mPrograms.back()->Do(
            [](GameDriver &game)
            {
                EXPECT_TRUE(game.ReachFrontEnd() && game.Run("FrontEnd.Start.OnPressStart"));
                EXPECT_TRUE(game.WaitUntil([] { return GetFeSubState() == FeMainMenu; }));
                EXPECT_TRUE(InitLobbyController());
            });
        return *mPrograms.back();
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

    /// Seconds of the game's time until it's so for all; more than `limit` when it never was.
    /// Or the first that isn't so is shown.
    template <class Condition>
    f32 WaitForAll(Condition condition, f32 limit = 30)
    {
        f32 time = 0;
        for (; time <= limit; time += Party::kFrameTime)
        {
            bool isTrue = true;
            for (const auto &program : mPrograms)
            {
                isTrue = isTrue && (!program->IsRunning() || program->Ask(condition));
            }
            if (isTrue)
            {
                break;
            }
            Frame();
        }
        if (time > limit)
        {
            for (const auto &program : mPrograms)
            {
                program->Do(
                    [](GameDriver &)
                    {
                        std::printf("lobby state %u, phase %u, error %u, program %d, level %d, machine %u\n",
                                    u32(GetLobby().GetState()),
                                    u32(GetLobby().GetPhase()),
                                    u32(GetLobby().GetError()),
                                    i32(GetApplicationState()),
                                    i32(GetLevelState()),
                                    GetLocalMachineId());
                    });
            }
        }
        return time;
    }

    std::vector<std::unique_ptr<Program>> mPrograms;
};

void OpenLobby(GameDriver &)
{
    gGameSettings.mMode = GameMode::CoopCampaign;
    gGameSettings.mMaximumPlayerCount = 4;
    char path[96];
    std::snprintf(path, sizeof path, "Envs/%s.pc", Names::kFortLevel);
    SelectLevel(path);
    GetLobby().CreateLobby({});
}

bool IsInLobby(GameDriver &)
{
    return GetApplicationState() == ApplicationState::FrontEnd && GetLobby().GetState() == LobbyState::PreGame;
}

bool IsPlaying(GameDriver &)
{
    return GetLevelState() == LevelState::Play && !IsScreenFadeActive() && FindLocalCharacter() != kNoEntity;
}
}

TEST_F(LobbyPlay, IntoTheFortAndBackTwice)
{
    Program &host = Add();
    Program &guest = Add();
    host.Do(OpenLobby);
    EXPECT_LT(WaitForAll(
                  [](GameDriver &game) {
                      return !GetLobby().IsInitialised() || IsInLobby(game) ||
                             GetLobby().GetState() == LobbyState::Idle;
                  }),
              1);
    Frame();
    Frame();
    guest.Do([](GameDriver &) { GetLobby().BeginListRefresh(); });
    EXPECT_LT(WaitForAll([](GameDriver &) { return GetLobby().GetSearchState() != SearchState::Listing; }), 0.5f);
    guest.Do([](GameDriver &) { GetLobby().JoinSearchResult(0); });
    EXPECT_LT(WaitForAll(IsInLobby, 5), 0.5f);
    for (u32 game = 0; game < 2; ++game)
    {
        for (const auto &program : mPrograms)
        {
            program->Do([](GameDriver &driver) { driver.Run("Network.Lobby.ToggleReady"); });
        }
        EXPECT_LT(WaitForAll(IsPlaying, 40), 10) << "game " << game;

        const auto getCharacter = [](GameDriver &) { return FindLocalCharacter(); };
        const EntityId characters[] = {host.Ask(getCharacter), guest.Ask(getCharacter)};
        EXPECT_NE(characters[0], characters[1]);
        for (const auto &program : mPrograms)
        {
            for (const EntityId id : characters)
            {
                EXPECT_TRUE(program->Ask([id](GameDriver &) { return FindActorClient(id) != nullptr; }));
            }
        }
        host.Do([](GameDriver &) { QuitNetworkGame(); });
        EXPECT_LT(WaitForAll(IsInLobby), 20) << "back from game " << game;
        EXPECT_EQ(guest.Ask([](GameDriver &) { return GetLobby().GetMembers()->GetCount(); }), 2u);
    }
}
}
