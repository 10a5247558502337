// Two to four friends play the whole mission, from the bridge to its end, and can die. Started by hand: PLAYERS, SEED
// and DIFFICULTY choose how.
//
//     PLAYERS=3 SEED=3 build/dev/tests/together_test --gtest_also_run_disabled_tests
//     --gtest_filter=Together.DISABLED_Mission

#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/objectives/objective.h"
#include "frontend/screens/result_pages.h"
#include "game/characters/player_info.h"
#include "play/game_settings.h"
#include "tests/program/fighter.h"
#include "tests/together/friends.h"
#include "tests/together/rival.h"

namespace Kovra
{
namespace
{
/// The host. He revives his friend when no enemy is near.
class Leader final : public Fighter
{
public:
    using Fighter::Fighter;

private:
    void Plan() override
    {
        if (!HelpFriend())
        {
            Fighter::Plan();
        }
    }
};

void Lead(GameDriver &game, u32 seed)
{
    static Leader *sLeader = nullptr;
    static bool sWasAlive = true;
    if (!sLeader)
    {
        sLeader = new Leader(
            game, {.mSeed = seed}, {{At(14.2f, 14.2f, 17), {At(0, -45, 0), At(0, -80, -4), At(17, 17, 16)}}});
        sLeader->mIsTalkative = std::getenv("TELLS");
    }
    const ActorClient *me = FindLocalPlayerActor();
    const bool isAlive = me && me->IsAlive() && me->GetCharacterCamera();
    if (isAlive != std::exchange(sWasAlive, isAlive))
    {
        std::printf("%5.0f s the host %s\n", sLeader->mTime, isAlive ? "is back" : "has died");
        sLeader->BeginAgain();
    }
    if (!isAlive || !sLeader->Step())
    {
        sLeader->mTime += isAlive ? 0 : Fighter::kFrame;
        game.Frame(Fighter::kFrame);
    }
}

/// The state of the mission on one machine.
struct Progress
{
    u32 mDone = 0; // objectives, as bits
    bool mIsOver = false;
    u32 mEnemies = 0;
    f32 mTimeLeft = 0;
    // This machine's player.
    Vector3 mPlace;
    f32 mHealth = 0;
    bool mIsDown = false;
};

void Print(const char *who, const Progress &progress)
{
    std::printf("%s (%.0f %.0f %.0f) %.0f%s; ",
                who,
                progress.mPlace.x,
                progress.mPlace.z,
                -progress.mPlace.y,
                progress.mHealth,
                progress.mIsDown ? " lies there" : "");
}

Progress GetProgress(GameDriver &)
{
    Progress progress;
    for (const ObjectiveClient *objective : GetObjectiveClients())
    {
        const u32 number = objective->GetId() - GetInObjective;
        const bool isDone = objective->GetContent().mState == ObjectiveState::Completed;
        progress.mDone |= isDone && number < 32 ? 1u << number : 0;
        progress.mTimeLeft = objective->GetId() == HoldLampObjective ? objective->GetTimeLeft() : progress.mTimeLeft;
    }
    for (const ActorClient *character : GetActorClients())
    {
        progress.mEnemies += character->IsAlive() && character->GetPlayerId() == kNoEntity;
    }
    progress.mIsOver = GetLevelState() != LevelState::Play;
    if (const ActorClient *me = FindLocalPlayerActor())
    {
        progress.mPlace = me->GetPosition();
        progress.mHealth = me->GetHealth();
        progress.mIsDown = me->GetPosture() == Posture::Down;
    }
    return progress;
}
}

TEST_F(Together, DISABLED_Mission)
{
    const char *chosenSeed = std::getenv("SEED");
    const u32 seed = chosenSeed ? u32(std::atoi(chosenSeed)) : 1;
    const char *chosenPlayers = std::getenv("PLAYERS");
    const u32 players = chosenPlayers ? u32(std::atoi(chosenPlayers)) : 2;
    mParty = std::make_unique<Party>(players, kUsualLine, GameOptions{.mDrawsWorld = false, .mSeed = seed});
    mParty->SetRules(
        []
        {
            const char *difficulty = std::getenv("DIFFICULTY");
            SetDifficultyPreset(gGameSettings.mOptions, HashName(difficulty ? difficulty : "medium"));
        });
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel));
    constexpr f32 kLongest = 1800;
    f32 lastReport = 0;
    u32 lastDone = ~0u;
    for (f32 time = 0; time < kLongest; time += Fighter::kFrame)
    {
        Host().Do([seed](GameDriver &game) { Lead(game, seed); });
        for (u32 i = 1; i < players; ++i)
        {
            Get(i).Do(
                [seed, i](GameDriver &game)
                {
                    GetRival().mSeed = seed + i - 1;
                    GetRival().Step(Fighter::kFrame);
                    game.Frame(Fighter::kFrame);
                });
        }
        ASSERT_EQ(FindWhoIsGone(), "") << "after " << time << " s";
        WatchDifferences(time);
        if (time < lastReport + 5)
        {
            continue;
        }
        lastReport = time;
        const Progress host = Host().Ask(GetProgress), guest = Guest().Ask(GetProgress);
        if (host.mDone != std::exchange(lastDone, host.mDone) || i32(time) % 30 < 5)
        {
            const u32 deaths = Guest().Ask([](GameDriver &) { return GetRival().mDeaths; });
            std::printf("%5.0f s done %X, %.0f s left, %u enemies; ", time, host.mDone, host.mTimeLeft, host.mEnemies);
            Print("host", host);
            Print("guest", guest);
            std::printf("he has died %u times\n", deaths);
            std::fflush(stdout);
            char when[32];
            std::snprintf(when, sizeof(when), "mission_%.0f", time);
            TakePictures(when);
        }
        if (host.mIsOver && guest.mIsOver)
        {
            break;
        }
    }
    mParty->Wait(3);
    for (u32 i = 0; i < players; ++i)
    {
        EXPECT_TRUE(Get(i).Ask([](GameDriver &) { return IsShowingResults(); })) << i;
        EXPECT_TRUE(Get(i).Ask(GetProgress).mDone & 1u << (HoldLampObjective - GetInObjective)) << i;
    }
    TakePictures("mission_end");
    ExpectSilence();
}
}
