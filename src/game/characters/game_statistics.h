#pragma once

// What this machine's player has done since the level began, for the pages at its end.
//
//     AddToStatistic(Statistic::Deaths, 1);
//     GetGameStats().mCounters[u32(Statistic::Score)]
//
// Who goes back to a checkpoint has done what he had done then. Main thread.

#include "core/maths/vector.h"
#include "core/text/name_hash.h"
#include "saves/profile/statistics_table.h"

namespace Kovra
{
struct KillReport;

/// Stored numbers.
enum class Statistic : u32
{
    Kills = 0,
    Tags = 1,
    VehiclesDestroyed = 2,
    Shots = 3,
    Hits = 4,     // of those
    BestShot = 6, // the largest score of one
    HeadShots = 7,
    WiresLaid = 14,
    MinesLaid = 16,
    SatchelsLaid = 18,
    ExplosivesUsed = 20,
    RunningKills = 24,   // through the scope, of whoever was on the run
    SpottedKills = 25,   // through the scope, of whom a partner had marked
    Blows = 28,          // in games with friends
    KillsFromPlace = 29, // through the scope, where the level counts them
    Deaths = 30,
    ScopedKills = 32,
    MarkedKills = 33, // of those, who had a sign over them
    PlayTime = 34,    // seconds
    Waves = 36,       // that he has outlived
    Score = 41,
    PartsPlaced = 43, // in the mode that is about them
    ShotgunKills = 53,
    RisingKills = 54, // of those who lay there and would have risen again
    RiflemanKills = 55,
    GeneralKills = 56, // nobody in our levels
    BlastKills = 57,
    DrudgeKills = 58, // and of those who are as simple
    MarksmanKills = 59,
    CaptainKills = 60,
    MostBlastKills = 61, // by one
    LastKills = 62,      // by blasts, after his own death
    FireDemonKills = 63, // these three are nobody in our levels, too
    BurningKills = 64,
    SummonerKills = 65,
    HeadKills = 66,
};

/// Attribute of characters, an integer: which statistic counts their deaths.
inline constexpr NameHash kKillStatistic = HashName("KillStatistic");

struct GameStatistics
{
    static constexpr u32 kCounterCount = StatisticsTable::kCounterCount;

    u32 mCounters[kCounterCount] = {};
    // Metres
    f32 mWay = 0;
    f32 mLongestKill = 0;
    f32 mHeldBreath = 0; // minutes
    // Of kills through the scope: points that grow a little faster than the distance
    f32 mDistancePoints = 0;
    f32 mMostDistancePoints = 0; // for one
};

const GameStatistics &GetGameStats();
void AddToStatistic(Statistic statistic, u32 amount);

// What happens to him
/// Once for each bullet: those of one shot have one serial.
/// isScoped: it counts for how well he aims.
void NoteShot(i32 serial, u32 hitCount, f32 score, bool isScoped = true);
/// Of the bullets of one of his last shots.
u32 GetShotPoints(i32 serial);
void NoteKill(const KillReport &report);
void NoteHeldBreath(f32 seconds);
/// Through the scope. True when it was the farthest one.
bool NoteKillDistance(f32 points);
/// Each frame.
void NotePlay(const Vector3 &position, f32 seconds);

/// The level begins, from the start or from a checkpoint.
void StartGameStats();
/// With the checkpoint that is saved.
void KeepGameStats();
/// As all statistics are stored.
StatisticsTable GetGameStatsTable();
/// Those of a checkpoint that was read.
void KeepGameStats(const StatisticsTable &table);
}
