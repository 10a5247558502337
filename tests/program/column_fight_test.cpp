// The fights of the mission in the valley, one at a time, played about as people play. Started by hand: BEAT (ford,
// sawmill, quarry, pass), SEED and DIFFICULTY choose which.
//
//     BEAT=quarry SEED=3 program_test --gtest_also_run_disabled_tests --gtest_filter=ColumnFight.*
//
// PICTURES=20 takes one every so many seconds, all the way: build/pictures/column_SECONDS.png.

#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/dead.h"
#include "entity/messages/event_links.h"
#include "game/spawners/spawn_controller.h"
#include "play/game_settings.h"
#include "tests/program/column_fighter.h"
#include "tests/program/look.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <set>

namespace Kovra
{
namespace
{
struct Beat
{
    const char *mName;
    EntityId mBegin, mEnd; // objectives: ready, completed
};
constexpr Beat kBeats[] = {{"ford", RaiseBarObjective, FirstBoardObjective + u32(ConvoyBay::Ford)},
                           {"sawmill", FindFuelObjective, FirstBoardObjective + u32(ConvoyBay::Sawmill)},
                           {"quarry", HoldQuarryObjective, HoldQuarryObjective},
                           {"pass", StopTankObjective, StopTankObjective}};

const char *GetWish(const char *name, const char *otherwise)
{
    const char *value = std::getenv(name);
    return value ? value : otherwise;
}

/// Nobody looks at the woods, and looking through them costs a fifth of the time.
void HideWoods(GameDriver &game)
{
    game.Run("Render.Enable.Instances 0");
}

/// Plays the part before the fight with a player who can't be hurt.
void Skip(GameDriver &game, const Beat &beat)
{
    constexpr f32 kStep = 1.0f / 20;
    const auto until = [&](EntityId id, ObjectiveState state)
    {
        for (f32 time = 0; time < 130 && !IsTask(id, state); time += kStep)
        {
            game.Frame(kStep);
        }
        ASSERT_TRUE(IsTask(id, state)) << id;
    };
    const auto use = [&](const Vector3 &place, f32 seconds)
    {
        gLogicHooks.mPlaceObject(FindLocalCharacter(), place, {});
        game.Wait(0.4f);
        FeedKey('E', true);
        game.Wait(seconds);
        FeedKey('E', false);
    };
    until(RaiseBarObjective, ObjectiveState::Ready);
    if (beat.mBegin >= FindFuelObjective)
    {
        game.Wait(3, kStep);
        use(GetTollCrank() + Vector3{-1.2f, 1.2f, 1.8f}, 0.2f);
        until(RaiseBarObjective, ObjectiveState::Completed);
        use(BesideLorry(ConvoyBay::Ford, 1), 0);
        until(FindFuelObjective, ObjectiveState::Ready);
    }
    if (beat.mBegin >= HoldQuarryObjective)
    {
        for (u32 can = 0; can < kFuelCans; ++can)
        {
            use(BesideCan(can), 2);
            use(FindConvoyPlace(ConvoyBay::Sawmill, 1) + Vector3{3, -0.3f, 0}, 3.5f);
        }
        until(HoldQuarryObjective, ObjectiveState::Ready);
    }
    if (beat.mBegin >= StopTankObjective)
    {
        game.Wait(14, kStep); // the comrades get off
        SendEntityMessage(*GetObjectives().FindClassInstance(HoldQuarryObjective),
                          CreateEntityMessage(MessageId::CompleteObjective));
        until(StopTankObjective, ObjectiveState::Ready);
        EventLinkSet gone;
        AddEndOfDead(gone, ConvoyBay::Quarry);
        FireLinkSet(gone, kNoEntity);
    }
}

u32 CountLorries()
{
    u32 count = 0;
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        const Vehicle *vehicle = FindVehicle(kFirstConvoyLorryId + lorry);
        count += vehicle && !vehicle->IsDestroyed();
    }
    return count;
}
}

static void ListEnemies()
{
    std::printf("           there:");
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0 && actor->mVehicle == kNoEntity)
        {
            const Vector3 &place = actor->GetPosition();
            std::printf(" %.4s(%.0f %.0f)",
                        IsFriend(*actor) ? "FRIE" : GetEnemyName(*actor).c_str(),
                        f64(place.x),
                        f64(place.z));
        }
    }
    const Vector3 tank = FindVehicle(kOldTankId)->GetPosition();
    const Vehicle &vehicle = *FindVehicle(kOldTankId);
    std::printf(" tank(%.0f %.0f) %.0f, %.1f m/s, tracks %d %d; lorries",
                f64(tank.x),
                f64(tank.z),
                f64(vehicle.GetHealth()),
                f64(vehicle.mSpeed),
                vehicle.IsWheelBroken(0),
                vehicle.IsWheelBroken(1));
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        const Vehicle &vehicle = *FindVehicle(kFirstConvoyLorryId + lorry);
        u32 riders = 0;
        for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
        {
            const Actor *rider = FindActor(vehicle.GetOccupant(seat));
            riders += rider && rider->GetHealth() > 0;
        }
        std::printf(" %.0f at %.0f with %u", f64(vehicle.GetHealth()), f64(vehicle.GetPosition().z), riders);
    }
    std::printf("\n");
}

/// From the first lorry to the fort. Continues at the last checkpoint when the player dies or loses.
TEST(ColumnFight, DISABLED_Whole)
{
    const u32 seed = u32(std::atoi(GetWish("SEED", "1")));
    const f32 betweenPictures = f32(std::atof(GetWish("PICTURES", "0")));
    const i32 size = betweenPictures > 0 ? 6 : 1;
    GameDriver game({.mWidth = 160 * size, .mHeight = 90 * size, .mDrawsWorld = false, .mSeed = seed});
    ASSERT_TRUE(game.ReachFrontEnd());
    SetDifficultyPreset(gGameSettings.mOptions, HashName(GetWish("DIFFICULTY", "medium")));
    ASSERT_TRUE(game.StartLevel("Column/Column_LVL02"));
    gGameSettings.mOptions.mBulletCam = false;
    ColumnFighter fighter(game, {.mSeed = seed});
    if (betweenPictures == 0)
    {
        HideWoods(game);
    }
    f32 pictured = 0;
    const u32 mostDeaths = u32(std::atoi(GetWish("DEATHS", "6")));
    u32 deaths = 0, lost = 0;
    f32 listed = 0;
    std::string times;
    std::set<EntityId> begun;
    while (fighter.mTime < 1800 && !IsTask(EscortObjective, ObjectiveState::Completed))
    {
        const bool isOn = fighter.Step();
        for (EntityId id = RaiseBarObjective; isOn && id < ProtectObjective; ++id)
        {
            if (IsTask(id, ObjectiveState::Ready) && begun.insert(id).second)
            {
                times += " " + std::to_string(id - kFirstObjectiveId) + ":" + std::to_string(i32(fighter.mTime));
                std::printf("%5.0f s ---- objective %u\n", f64(fighter.mTime), id - kFirstObjectiveId);
            }
        }
        if (fighter.mTime > listed + 10)
        {
            listed = fighter.mTime;
            ListEnemies();
        }
        if (betweenPictures > 0 && fighter.mTime > pictured + betweenPictures)
        {
            pictured = fighter.mTime;
            Look(game, "column_" + std::to_string(i32(pictured)));
        }
        if (!isOn)
        {
            const bool isDead = !FindLocalPlayerActor() || !FindLocalPlayerActor()->IsAlive();
            ++(isDead ? deaths : lost);
            times += isDead ? " died" : " LOST";
            std::printf("%5.0f s %s\n", f64(fighter.mTime), isDead ? "DIED" : "LOST");
            if (deaths + lost > mostDeaths)
            {
                break;
            }
            fighter.BeginAgain();
            game.Wait(5);
            game.Run("Dravik2.Checkpoint.Load");
            game.Wait(1);
            if (!game.ReachPlay())
            {
                times += " NO WAY BACK";
                break;
            }
            game.Wait(1);
        }
    }
    std::printf("RESULT whole seed %u: %s after %.0f s, deaths %u, lost %u, lorries %u, kills %u, shots %u;%s\n%s\n",
                seed,
                IsTask(EscortObjective, ObjectiveState::Completed) ? "won" : "NOT WON",
                f64(fighter.mTime),
                deaths,
                lost,
                CountLorries(),
                fighter.mKills,
                fighter.mShots,
                times.c_str(),
                game.TakeOutput().c_str());
}

TEST(ColumnFight, DISABLED_Beat)
{
    const char *name = GetWish("BEAT", "ford");
    const Beat *beat = kBeats;
    for (const Beat &other : kBeats)
    {
        beat = std::strcmp(other.mName, name) == 0 ? &other : beat;
    }
    const u32 seed = u32(std::atoi(GetWish("SEED", "1")));
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false, .mSeed = seed});
    ASSERT_TRUE(game.ReachFrontEnd());
    SetDifficultyPreset(gGameSettings.mOptions, HashName(GetWish("DIFFICULTY", "medium")));
    ASSERT_TRUE(game.StartLevel("Column/Column_LVL02"));
    gGameSettings.mOptions.mBulletCam = false;
    HideWoods(game);
    Actor *me = FindActor(FindLocalCharacter());
    const f32 health = me->GetHealth();
    me->SetHealth(1e6f);
    ASSERT_NO_FATAL_FAILURE(Skip(game, *beat));
    const ConvoyBay bay = beat->mBegin == RaiseBarObjective   ? ConvoyBay::Ford
                          : beat->mBegin == FindFuelObjective ? ConvoyBay::Sawmill
                                                              : ConvoyBay::Quarry;
    gLogicHooks.mPlaceObject(FindLocalCharacter(), BesideLorry(bay, 0) + kWorldUp * 0.1f, {});
    FindActor(FindLocalCharacter())->SetHealth(health);

    ColumnFighter fighter(game, {.mSeed = seed});
    const u32 lorries = CountLorries();
    const f32 limit = f32(std::atof(GetWish("LIMIT", "300")));
    f32 listed = 0;
    u32 most = 0;
    bool isAlive = true;
    while (fighter.mTime < limit && isAlive && !IsTask(beat->mEnd, ObjectiveState::Completed))
    {
        isAlive = fighter.Step();
        most = std::max(most, CountLivingEnemies());
        if (fighter.mTime > listed + 10)
        {
            listed = fighter.mTime;
            ListEnemies();
        }
    }
    f32 hurt = 0;
    for (const auto &[who, amount] : fighter.mHurtBy)
    {
        hurt += amount;
    }
    std::printf("RESULT %s seed %u: %s after %.0f s, health lost %.0f, lorries lost %u, kills %u, shots %u, most %u;",
                beat->mName,
                seed,
                IsTask(beat->mEnd, ObjectiveState::Completed) ? "won"
                : isAlive                                     ? "TIME IS UP"
                                                              : "DIED",
                f64(fighter.mTime),
                f64(hurt),
                lorries - CountLorries(),
                fighter.mKills,
                fighter.mShots,
                most);
    for (const auto &[who, amount] : fighter.mHurtBy)
    {
        std::printf(" %s %.0f", who.c_str(), f64(amount));
    }
    std::printf("\n%s\n", game.TakeOutput().c_str());
}
}
