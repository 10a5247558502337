// A server without a player of its own, and people who come to it by its address.

#include "flow/app_state.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "play/game_rules.h"
#include "play/level_state.h"
#include "play/program_state.h"
#include "play/screen_fade.h"
#include "tests/together/party.h"

namespace Kovra
{
namespace
{
/// All go on together until it's so, or until they have lived for so many seconds.
template <class Condition>
bool RunUntil(std::vector<std::unique_ptr<Program>> &programs, Condition condition, f32 seconds)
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

bool IsPlaying(Program &program)
{
    return program.Ask([](GameDriver &) { return GetLevelState() == LevelState::Play && !IsScreenFadeActive(); });
}

u32 CountCharacters(Program &program)
{
    return program.Ask(
        [](GameDriver &)
        {
            u32 count = 0;
            for ([[maybe_unused]] const ActorClient *actor : GetActorClients())
            {
                ++count;
            }
            return count;
        });
}
}

// Takes 20 seconds: by hand.
TEST(ServerPlay, DISABLED_HostsMatchesForOthers)
{
    GameOptions options;
    options.mDrawsWorld = false;
    std::vector<std::unique_ptr<Program>> programs;
    for (const char *arguments : {"-server=TDM", "", ""})
    {
        options.mArguments = arguments;
        programs.push_back(std::make_unique<Program>(options));
    }
    Program &server = *programs[0];
    const u16 port = server.Ask([](GameDriver &) { return OpenWire({}, 1); });
    ASSERT_TRUE(RunUntil(
        programs, [&] { return IsPlaying(server); }, 600));
    for (u32 i = 1; i < 3; ++i)
    {
        programs[i]->Do(
            [port](GameDriver &game)
            {
                EXPECT_TRUE(game.ReachFrontEnd());
                EXPECT_NE(OpenWire({}, 2), 0);
                EXPECT_TRUE(game.Run("Core.JoinMatch 127.0.0.1:" + std::to_string(port) + " TDM"));
            });
    }
    EXPECT_TRUE(RunUntil(
        programs, [&] { return IsPlaying(*programs[1]) && IsPlaying(*programs[2]); }, 600));
    const auto seesBoth = [&] {
        return CountCharacters(server) == 2 && CountCharacters(*programs[1]) == 2 && CountCharacters(*programs[2]) == 2;
    };
    EXPECT_TRUE(RunUntil(programs, seesBoth, 20));
    EXPECT_EQ(server.Ask([](GameDriver &) { return FindLocalCharacter(); }), kNoEntity);
    EXPECT_NE(programs[1]->Ask([](GameDriver &) { return FindLocalCharacter(); }), kNoEntity);

    // After a match comes the next one.
    server.Do([](GameDriver &) { ReturnToFrontEnd(); });
    EXPECT_TRUE(RunUntil(
        programs, [&] { return !IsPlaying(server); }, 20));
    EXPECT_TRUE(RunUntil(
        programs, [&] { return IsPlaying(server); }, 600));
    EXPECT_EQ(CountCharacters(server), 0u);
}
}
