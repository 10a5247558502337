#pragma once

// Statistics of this machine's player since the level began, for the pages at its end.
//
//     AddToStatistic(Statistic::Deaths, 1);
//     GetGameStats().mCounters[u32(Statistic::Score)]
//
// Going back to a checkpoint restores the numbers that it was saved with. Main thread.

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
    Hits = 4,     // shots that hit
    BestShot = 6, // the largest score of one
    HeadShots = 7,
    WiresLaid = 14,
    MinesLaid = 16,
    SatchelsLaid = 18,
    ExplosivesUsed = 20,
    RunningKills = 24,   // through the scope, of running enemies
    SpottedKills = 25,   // through the scope, of enemies that a partner had marked
    Blows = 28,          // in games with friends
    KillsFromPlace = 29, // through the scope, where the level counts them
    Deaths = 30,
    ScopedKills = 32,
    MarkedKills = 33, // through the scope, of marked enemies
    PlayTime = 34,    // seconds
    Waves = 36,       // that he has survived
    Score = 41,
    PartsPlaced = 43, // in the mode that is about them
    ShotgunKills = 53,
    RisingKills = 54, // of enemies who were down and would have got up again
    RiflemanKills = 55,
    GeneralKills = 56, // not in our levels
    BlastKills = 57,
    DrudgeKills = 58, // and similar simple enemies
    MarksmanKills = 59,
    CaptainKills = 60,
    MostBlastKills = 61, // by one blast
    LastKills = 62,      // by blasts, after his own death
    FireDemonKills = 63, // these three aren't in our levels, either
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
    // For kills through the scope: points that grow a little faster than the distance
    f32 mDistancePoints = 0;
    f32 mMostDistancePoints = 0; // of one kill
};

const GameStatistics &GetGameStats();
void AddToStatistic(Statistic statistic, u32 amount);

// Events of this machine's player
/// Call it for each bullet: the bullets of one shot share a serial.
/// isScoped: it counts for his accuracy.
void NoteShot(i32 serial, u32 hitCount, f32 score, bool isScoped = true);
/// Returns the points of one of his last shots, for all its bullets.
u32 GetShotPoints(i32 serial);
void NoteKill(const KillReport &report);
void NoteHeldBreath(f32 seconds);
/// Adds the points of a kill through the scope. Returns true if it was the farthest one.
bool NoteKillDistance(f32 points);
/// Each frame.
void NotePlay(const Vector3 &position, f32 seconds);

/// Call it when the level begins, from the start or from a checkpoint.
void StartGameStats();
/// Keeps the statistics with the checkpoint that is being saved.
void KeepGameStats();
/// Returns how often the player has died since the last checkpoint, or since the level began.
u32 CountDeathsSinceCheckpoint();
/// Returns the statistics in the form in which they are stored.
StatisticsTable GetGameStatsTable();
/// Keeps the statistics of a checkpoint that was read.
void KeepGameStats(const StatisticsTable &table);
}
