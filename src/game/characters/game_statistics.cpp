#include "game/characters/game_statistics.h"

#include "entity/messages/achievement_triggers.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/kill_report.h"
#include "game/weapons/item_types.h"
#include "play/level_state.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>

namespace Kovra
{
static GameStatistics sStats;
static GameStatistics sKept; // of the last checkpoint
static Vector3 sLastPlace;
static f32 sPlayTime; // seconds that aren't counted yet

namespace
{
/// A shot counts as one hit, however many of its bullets hit.
struct RecentShot
{
    i32 mSerial = 0;
    bool mHasHit = false;
    u32 mPoints = 0;
    u32 mKillPoints = 0; // for weapons that score each kill, such as those with pellets
};
}
static RecentShot sShots[16]; // by serial: some are still in flight when the next one is fired

namespace
{
struct Blast
{
    i32 mSerial = 0; // of the shot
    u32 mKills = 0;
};
}
static Blast sLastBlast;

static RecentShot &GetRecentShot(i32 serial)
{
    return sShots[static_cast<u32>(serial) % std::size(sShots)];
}

static u32 &GetCounter(Statistic statistic)
{
    return sStats.mCounters[static_cast<u32>(statistic)];
}

const GameStatistics &GetGameStats()
{
    return sStats;
}

void AddToStatistic(Statistic statistic, u32 amount)
{
    GetCounter(statistic) += amount;
}

static void RaiseBestShot(const RecentShot &shot)
{
    GetCounter(Statistic::BestShot) = std::max(GetCounter(Statistic::BestShot), shot.mPoints + shot.mKillPoints);
}

/// Returns 0 if the score is not a number.
static u32 RoundPoints(f32 score)
{
    return score > 0 ? static_cast<u32>(score + 0.5f) : 0;
}

void NoteShot(i32 serial, u32 hitCount, f32 score, bool isScoped)
{
    const u32 points = RoundPoints(score);
    RecentShot &shot = GetRecentShot(serial);
    if (serial != shot.mSerial)
    {
        shot = {.mSerial = serial};
        AddToStatistic(Statistic::Shots, isScoped);
    }
    if (hitCount > 0 && isScoped && !shot.mHasHit)
    {
        shot.mHasHit = true;
        AddToStatistic(Statistic::Hits, 1);
    }
    shot.mPoints += points;
    AddToStatistic(Statistic::Score, points);
    RaiseBestShot(shot);
}

u32 GetShotPoints(i32 serial)
{
    const RecentShot &shot = GetRecentShot(serial);
    return shot.mSerial == serial ? shot.mPoints : 0;
}

/// Counts how the victim died, and what kind of enemy it was.
static void CountKind(const KillReport &report)
{
    AddToStatistic(Statistic::ShotgunKills, report.mItemType == ItemType::kShotgun);
    AddToStatistic(Statistic::RisingKills, (report.mFlags & KillReport::LiesForGood) != 0);
    AddToStatistic(Statistic::HeadKills, (report.mFlags & KillReport::HitHead) != 0);
    if (report.mFlags & KillReport::WasExplosion)
    {
        sLastBlast = {report.mShot, report.mShot == sLastBlast.mSerial ? sLastBlast.mKills + 1 : 1};
        AddToStatistic(Statistic::BlastKills, 1);
        const ActorClient *player = FindLocalPlayerActor();
        AddToStatistic(Statistic::LastKills, player && !player->IsAlive());
        GetCounter(Statistic::MostBlastKills) = std::max(GetCounter(Statistic::MostBlastKills), sLastBlast.mKills);
    }
    const ActorClient *victim = FindActorClient(report.mVictim);
    const i32 statistic = victim ? GetBlueprintInteger(FindObjectBlueprint(*victim), kKillStatistic, 0) : 0;
    if (statistic > 0 && statistic < static_cast<i32>(GameStatistics::kCounterCount))
    {
        AddToStatistic(static_cast<Statistic>(statistic), 1);
    }
}

void NoteKill(const KillReport &report)
{
    const u32 points = RoundPoints(report.GetScore());
    AddToStatistic(Statistic::Score, points);
    if (RecentShot &shot = GetRecentShot(report.mShot); report.mShot != 0 && shot.mSerial == report.mShot)
    {
        shot.mKillPoints += points;
        RaiseBestShot(shot);
    }
    if (!report.IsKill() || !report.mIsCharacterOrVehicle)
    {
        return; // objects only score
    }
    AddToStatistic(Statistic::Kills, 1);
    AddToStatistic(Statistic::VehiclesDestroyed, !report.mIsCharacter);
    AddToStatistic(Statistic::HeadShots, (report.mFlags & KillReport::HitHead) != 0);
    AddToStatistic(Statistic::ScopedKills, (report.mFlags & KillReport::Scoped) != 0);
    sStats.mLongestKill = std::max(sStats.mLongestKill, report.mDistance);
    CountKind(report);
}

void NoteHeldBreath(f32 seconds)
{
    sStats.mHeldBreath += seconds / 60;
}

bool NoteKillDistance(f32 points)
{
    sStats.mDistancePoints += points;
    const bool isBest = points > sStats.mMostDistancePoints;
    sStats.mMostDistancePoints = std::max(sStats.mMostDistancePoints, points);
    return isBest;
}

void NotePlay(const Vector3 &position, f32 seconds)
{
    constexpr f32 kFastest = 12; // metres a second; faster ones were teleported
    const f32 way = Length3(position - sLastPlace);
    sStats.mWay += way <= kFastest * seconds ? way : 0;
    sLastPlace = position;
    sPlayTime += seconds;
    const u32 whole = static_cast<u32>(sPlayTime);
    sPlayTime -= static_cast<f32>(whole);
    AddToStatistic(Statistic::PlayTime, whole);
}

void StartGameStats()
{
    const GameStatistics before = sStats;
    const bool isGoingOn = IsLevelFromCheckpoint();
    sStats = isGoingOn ? sKept : GameStatistics();
    std::fill(std::begin(sShots), std::end(sShots), RecentShot()); // their serials restart, too
    sLastBlast = {};
    if (!isGoingOn)
    {
        RaiseAchievementEvent(AchievementEvent::kLevelBegins, 0);
    }
    else // a checkpoint doesn't undo these
    {
        for (const Statistic lasting : {Statistic::Deaths, Statistic::PlayTime, Statistic::BestShot})
        {
            const u32 counter = before.mCounters[static_cast<u32>(lasting)];
            GetCounter(lasting) = std::max(GetCounter(lasting), counter);
        }
        sStats.mLongestKill = std::max(sStats.mLongestKill, before.mLongestKill);
    }
}

void KeepGameStats()
{
    sKept = sStats;
}

u32 CountDeathsSinceCheckpoint()
{
    constexpr u32 kDeaths = static_cast<u32>(Statistic::Deaths);
    return sStats.mCounters[kDeaths] - sKept.mCounters[kDeaths];
}

static StatisticsTable MakeTable(const GameStatistics &stats)
{
    StatisticsTable table;
    std::copy(std::begin(stats.mCounters), std::end(stats.mCounters), table.mCounters);
    table.mFloats[StatisticsTable::Way] = stats.mWay;
    table.mFloats[StatisticsTable::FarthestKill] = stats.mLongestKill;
    table.mFloats[StatisticsTable::HeldBreath] = stats.mHeldBreath;
    return table;
}

StatisticsTable GetGameStatsTable()
{
    return MakeTable(sStats);
}

void KeepGameStats(const StatisticsTable &table)
{
    if (table == MakeTable(sKept)) // sKept has more than the table
    {
        return;
    }
    sKept = {};
    std::copy(std::begin(table.mCounters), std::end(table.mCounters), sKept.mCounters);
    sKept.mWay = table.mFloats[StatisticsTable::Way];
    sKept.mLongestKill = table.mFloats[StatisticsTable::FarthestKill];
    sKept.mHeldBreath = table.mFloats[StatisticsTable::HeldBreath];
}
}
