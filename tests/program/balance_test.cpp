// The whole mission, played about as people play. Started by hand: SEED, DIFFICULTY and POST choose how. With STAYS the
// player never leaves his post to close a way in; with LAMP he begins beside the lamp, six minutes before the end. AIM
// multiplies his aiming error: 2.5 for poor players.
//
//     SEED=3 DIFFICULTY=easy POST=yard program_test --gtest_also_run_disabled_tests --gtest_filter=Balance.*

#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/core/class_instance_table.h"
#include "frontend/screens/missions.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/spawners/spawn_controller.h"
#include "play/game_settings.h"
#include "tests/program/fighter.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace Kovra
{
static const char *GetChoice(const char *name, const char *otherwise)
{
    const char *value = std::getenv(name);
    return value ? value : otherwise;
}

static std::vector<FighterPost> MakePosts(const std::string &name)
{
    if (name == "yard")
    {
        return {{At(-9, -2, 0), {At(0, -14, 1), At(-5, 6, 1), At(-15, -3, 4)}}};
    }
    if (name == "gate")
    {
        return {{At(9, -14.8f, 5), {At(0, -38, 0), At(0, -60, 0), At(0, 0, 0)}}};
    }
    return {{At(14.2f, 14.2f, 17), {At(0, -45, 0), At(0, -80, -4), At(17, 17, 16)}}};
}

static void ListEnemies()
{
    std::printf("           there:");
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0)
        {
            const Vector3 &place = actor->GetPosition();
            std::printf(" %.4s(%.0f %.0f %.0f)",
                        GetEnemyName(*actor).c_str(),
                        double(place.x),
                        double(place.z),
                        double(-place.y));
        }
    }
    std::printf("\n");
}

TEST(Balance, DISABLED_WholeMission)
{
    const u32 seed = u32(std::atoi(GetChoice("SEED", "1")));
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false, .mSeed = seed});
    ASSERT_TRUE(game.ReachFrontEnd());
    SetDifficultyPreset(gGameSettings.mOptions, HashName(GetChoice("DIFFICULTY", "medium")));
    gGameSettings.mOptions.mBulletCam = false;
    if (std::getenv("LAMP"))
    {
        SelectChallenge(0);
    }
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    gGameSettings.mOptions.mBulletCam = false;
    FighterSkill skill = {.mSeed = seed, .mShutsWays = !std::getenv("STAYS")};
    const f32 aim = f32(std::atof(GetChoice("AIM", "1")));
    skill.mError *= aim;
    skill.mScopedError *= aim;
    Fighter fighter(game, skill, MakePosts(GetChoice("POST", "tower")));
    const auto isReady = [](u32 id)
    {
        const Objective *objective = GetObjectives().FindClassInstance(id);
        return objective && objective->mContent.mState == ObjectiveState::Ready;
    };
    std::map<u32, bool> begun;
    f32 listed = 0;
    u32 deaths = 0, most = 0;
    u32 tries = 0, mostTries = 0; // in a row, from the same checkpoint
    f32 checkpoint = 0;           // seconds before the end
    const u32 mostDeaths = u32(std::atoi(GetChoice("DEATHS", "8")));
    const f32 limit = f32(std::atof(GetChoice("LIMIT", "1500")));
    while (fighter.mTime < limit)
    {
        const bool isOn = fighter.Step();
        for (u32 id = GetInObjective; id < FirstRelightObjective + 8; ++id)
        {
            if (isReady(id) && !std::exchange(begun[id], isReady(id)))
            {
                std::printf("%5.0f s ---- objective %u\n", double(fighter.mTime), id - GetInObjective + 1);
            }
        }
        most = std::max(most, CountLivingEnemies());
        if (fighter.mTime > listed + f32(std::atof(GetChoice("LIST", "20"))))
        {
            listed = fighter.mTime;
            ListEnemies();
        }
        const Objective *hold = GetObjectives().FindClassInstance(HoldLampObjective);
        if (hold && hold->mContent.mState == ObjectiveState::Completed)
        {
            std::printf("%5.0f s WON\n", double(fighter.mTime));
            break;
        }
        if (!isOn)
        {
            std::printf("%5.0f s DIED by %s\n", double(fighter.mTime), fighter.mLastHit.c_str());
            if (++deaths > mostDeaths)
            {
                break;
            }
            fighter.BeginAgain();
            game.Wait(5);
            game.Run("Dravik2.Checkpoint.Load");
            game.Wait(1);
            if (!game.ReachPlay())
            {
                std::printf("no way back\n");
                break;
            }
            const Objective *lamp = GetObjectives().FindClassInstance(HoldLampObjective);
            const f32 left = lamp && lamp->IsTimerRunning() ? lamp->GetTimeLeft() : 0;
            tries = std::fabs(left - std::exchange(checkpoint, left)) < 1 ? tries + 1 : 1;
            mostTries = std::max(mostTries, tries);
            std::printf("           try %u with %.0f s left, %u enemies\n", tries, double(left), CountLivingEnemies());
            game.Wait(1);
        }
    }
    std::printf(
        "seed %u: %u deaths, at most %u tries from one checkpoint, %.0f s, %u shots, %u kills, most enemies %u;",
        seed,
        deaths,
        mostTries,
        double(fighter.mTime),
        fighter.mShots,
        fighter.mKills,
        most);
    for (const auto &[name, amount] : fighter.mHurtBy)
    {
        std::printf(" %s %.0f", name.c_str(), double(amount));
    }
    const GameStatistics &stats = GetGameStats();
    std::printf(
        "\nresult page: score %u, best shot %u, %u kills, %u by the head, %u shots, %u missed, %.0f m, %u deaths\n",
        stats.mCounters[u32(Statistic::Score)],
        stats.mCounters[u32(Statistic::BestShot)],
        stats.mCounters[u32(Statistic::Kills)],
        stats.mCounters[u32(Statistic::HeadShots)],
        stats.mCounters[u32(Statistic::Shots)],
        stats.mCounters[u32(Statistic::Shots)] - stats.mCounters[u32(Statistic::Hits)],
        double(stats.mWay),
        stats.mCounters[u32(Statistic::Deaths)]);
    std::printf("%s\n", game.TakeOutput().c_str());
}
}
