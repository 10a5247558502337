// The fights of the mission in the valley, one at a time, by somebody who plays about as people do. By hand: BEAT
// (ford, sawmill, quarry, pass), SEED and DIFFICULTY choose which.
//
//     BEAT=quarry SEED=3 program_test --gtest_also_run_disabled_tests --gtest_filter=ColumnFight.*

#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/dead.h"
#include "data/column/old_tank.h"
#include "data/column/toll_bar.h"
#include "data/column/valley.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/objectives/objective.h"
#include "entity/messages/event_links.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "game/characters/item_holder.h"
#include "game/objects/trap.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/spawners/spawn_controller.h"
#include "game/weapons/item.h"
#include "play/game_settings.h"
#include "tests/program/column_places.h"
#include "tests/program/fighter.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <set>

namespace Kovra
{
namespace
{
constexpr NameHash kSatchelItem = HashName("satchel");

bool IsTask(EntityId id, ObjectiveState state)
{
    const Objective *task = GetObjectives().FindClassInstance(id);
    return task && task->mContent.mState == state;
}

/// Between the road and the lorry.
Vector3 BesideLorry(ConvoyBay bay, u32 lorry)
{
    const Bay &place = kBays[static_cast<u32>(bay)];
    return FindPlaceByRoad(place.mNorth - kLorrySpacing * static_cast<f32>(lorry), place.mSide * 2.4f);
}

Vector3 BesideCrank()
{
    const Vector3 crank = GetTollCrank();
    return OnValleyGround(crank.x - 1.2f, crank.z + 1.8f);
}

class ColumnFighter : public Fighter
{
public:
    ColumnFighter(GameDriver &game, const FighterSkill &skill)
        : Fighter(game, skill,
                  {{BesideCrank(), {FindPlaceByRoad(430, 15), FindPlaceByRoad(450), FindPlaceByRoad(452, -14)}, false},
                   {OnValleyGround(57, 866), {FindPlaceByRoad(1000), FindPlaceByRoad(960), FindPlaceByRoad(900)}}})
    {
    }

protected:
    void Plan() override
    {
        mIsAtPost = mIsAtBrake = mHasMark = false;
        if (mTime > mLastSeenTime + 3 && !IsTask(StopTankObjective, ObjectiveState::Ready) && FetchRounds())
        {
        }
        else if (IsTask(RaiseBarObjective, ObjectiveState::Ready))
        {
            mCrankTime += IsAt(BesideCrank(), 1) ? kFrame : 0;
            Stand(0, mCrankTime < 3);
            if (GetPlace().z < 398 && mCrankTime == 0)
            {
                Use(OnValleyGround(15.4f, 398.6f), 0.5f, false); // round the bar's end
            }
        }
        else if (IsTask(FindFuelObjective, ObjectiveState::Ready) && !FindLocalPlayerActor()->mFlags.mCarriesPart)
        {
            const Objective *fuel = GetObjectives().FindClassInstance(FindFuelObjective);
            Use(BesideCan(fuel->mContent.mCount), 0.7f, true);
        }
        else if (IsTask(CarryFuelObjective, ObjectiveState::Ready))
        {
            Use(BesideLorry(ConvoyBay::Sawmill, 0), 1, true);
        }
        else if (IsTask(HoldQuarryObjective, ObjectiveState::Ready))
        {
            Stand(1, false);
        }
        else if (IsTask(StopTankObjective, ObjectiveState::Ready))
        {
            StopTank();
        }
        GoAlong();
        Protect();
    }

private:
    /// He goes to meet whoever comes for the lorries, as soon as he is told.
    void Protect()
    {
        constexpr f32 kFarthest = 90, kRange = 20; // metres
        f32 health = 0;
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            health += FindVehicle(kFirstConvoyLorryId + lorry)->GetHealth();
        }
        mAlarmTime = health < mLorryHealth ? mTime : mAlarmTime;
        mLorryHealth = health;
        const Actor *nearest = nullptr;
        f32 least = mTime < mAlarmTime + 6 && mTime > 6 ? kFarthest : 0;
        for (const Actor *actor : GetActors())
        {
            const std::string name = GetEnemyName(*actor);
            const f32 distance = Length3(actor->GetPosition() - GetPlace());
            if (actor->GetHealth() > 0 && (name == "Wrecker" || name == "Fuse") && distance < least)
            {
                least = distance;
                nearest = actor;
            }
        }
        if (nearest)
        {
            mIsAtPost = false;
            Use(nearest->GetPosition(), kRange, false);
        }
    }

    /// To the lorries when they are about to leave. He rides on the second one.
    void GoAlong()
    {
        for (const ConvoyBay bay : {ConvoyBay::Start, ConvoyBay::Ford, ConvoyBay::Sawmill, ConvoyBay::Quarry})
        {
            const u32 number = static_cast<u32>(bay);
            constexpr EntityId kNext[] = {RaiseBarObjective, FindFuelObjective, HoldQuarryObjective, EscortObjective};
            const EntityId board = FirstBoardObjective + number;
            const bool isOnRoad = IsTask(board, ObjectiveState::Completed) &&
                                  !IsTask(kNext[number], ObjectiveState::Completed) &&
                                  (bay == ConvoyBay::Quarry || IsTask(kNext[number], ObjectiveState::NotReady));
            const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId + FindLorry());
            if (isOnRoad && Length3(lorry.GetPosition() - GetPlace()) > 3)
            {
                gLogicHooks.mPlaceObject(FindLocalCharacter(),
                                         lorry.GetPosition() - lorry.GetOrientation().GetForward() * 1.4f +
                                             kWorldUp * 1.3f,
                                         lorry.GetOrientation());
                mIsRiding = true;
            }
            else if (IsTask(board, ObjectiveState::Ready))
            {
                Use(BesideLorry(bay, FindLorry()), 1.5f, false);
            }
            if (isOnRoad)
            {
                mHasGoal = false;
            }
            else if (mIsRiding && lorry.mSpeed == 0 && IsTask(kNext[number], ObjectiveState::Ready))
            {
                mIsRiding = false;
                gLogicHooks.mPlaceObject(
                    FindLocalCharacter(), BesideLorry(static_cast<ConvoyBay>(number + 1), FindLorry()), {});
            }
        }
    }

    /// The first that is left.
    static u32 FindLorry()
    {
        u32 lorry = 0;
        while (lorry + 1 < kConvoyLorries && FindVehicle(kFirstConvoyLorryId + lorry)->IsDestroyed())
        {
            ++lorry;
        }
        return lorry;
    }

    void Stand(u32 post, bool isUsing)
    {
        mPost = post;
        Use(mPosts[post].mPlace, 0.7f, isUsing);
        mIsAtPost = !isUsing && IsAt(mPosts[post].mPlace, 1.2f);
    }

    /// He lays a satchel in its way, and shoots it from the woods when the tank is there.
    void StopTank()
    {
        const ActorClient &me = *FindLocalPlayerActor();
        const Vector3 tank = FindVehicle(kOldTankId)->GetPosition();
        const Trap *satchel = nullptr;
        for (const GamePhysicalObject *object : GetGamePhysicalObjects())
        {
            satchel = object->GetClassId() == Trap::kClass ? static_cast<const Trap *>(object) : satchel;
        }
        if (satchel)
        {
            const Vector3 place = satchel->GetPosition();
            Use(FindPlaceByRoad(place.z - 16, 15), 1, false);
            mMark = place;
            mHasMark = Length3(place - GetPlace()) > 12 && Length3(place - tank) < 5.5f;
        }
        else if (!me.GetItemHolder()->FindItem(kSatchelItem))
        {
            Use(OnValleyGround(43.4f, 1023), 0.8f, true);
        }
        else
        {
            constexpr f32 kBeforeItsStop = 1078.5f; // metres north
            const Vector3 place = FindPlaceByRoad(kBeforeItsStop, -2.2f);
            Use(place, 1, false);
            const Item *item = me.GetSelectedItem();
            if (IsAt(place, 1.5f) && item && item->GetId() == kSatchelItem)
            {
                Press('G');
            }
            else if (IsAt(place, 1.5f) && mTime > mHealTime + 0.6f)
            {
                mHealTime = mTime;
                Press('F');
            }
        }
    }

    f32 mCrankTime = 0;
    bool mIsRiding = false;
    f32 mLorryHealth = 0, mAlarmTime = -100;
};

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

/// What is before it is done by somebody who can't be hurt.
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
            std::printf(" %.4s(%.0f %.0f)", IsFriend(*actor) ? "FRIE" : GetEnemyName(*actor).c_str(), f64(place.x), f64(place.z));
        }
    }
    const Vector3 tank = FindVehicle(kOldTankId)->GetPosition();
    std::printf(" tank(%.0f %.0f) lorries", f64(tank.x), f64(tank.z));
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        const Vehicle &vehicle = *FindVehicle(kFirstConvoyLorryId + lorry);
        std::printf(" %.0f at %.0f", f64(vehicle.GetHealth()), f64(vehicle.GetPosition().z));
    }
    std::printf("\n");
}

/// From the first lorry to the fort, and from the last checkpoint when he dies or has lost.
TEST(ColumnFight, DISABLED_Whole)
{
    const u32 seed = u32(std::atoi(GetWish("SEED", "1")));
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false, .mSeed = seed});
    ASSERT_TRUE(game.ReachFrontEnd());
    SetDifficultyPreset(gGameSettings.mOptions, HashName(GetWish("DIFFICULTY", "medium")));
    ASSERT_TRUE(game.StartLevel("Column/Column_LVL02"));
    gGameSettings.mOptions.mBulletCam = false;
    ColumnFighter fighter(game, {.mSeed = seed});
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
