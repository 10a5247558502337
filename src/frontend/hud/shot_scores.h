#pragma once

// What the player's last good shot was worth, for some seconds after it, and rewards that he comes nearer to. Both
// share their place: a reward waits until the shot has been read.
//
//     QueueReward({HashName("Reward.HeadShots"), 10, 25}); // "Head shots 10 / 25"
//
// Main thread.

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
struct KillReport;

struct ShotScoreRecord
{
    i32 mShot = -1; // its serial
    u32 mKillCount = 0;
    u32 mDownCount = 0; // who lie there, and may rise again
    f32 mDistance = 0;  // metres, of the farthest
    bool mHitsHead = false;
    bool mIsExplosion = false;
    f32 mScore = 0;
    f32 mTimeLeft = 0; // seconds
};

/// "Head shot, 84.3 m". Empty for a shot that hit nobody hard enough.
void FormatShotScoreString(const ShotScoreRecord &record, char16_t (&outText)[128]);

struct Reward
{
    NameHash mName = 0; // key of a text
    f32 mValue = 0, mTarget = 0;
    bool mIsFraction = false; // it counts in tenths
    bool mIsWon = false;
};
/// False when too many wait.
bool QueueReward(const Reward &reward);

/// This machine's player has killed somebody.
void ShowKill(const KillReport &report);

/// Either of them.
bool IsScoreShown();

void RegisterShotScores();
/// Each frame. time: of the game; realTime: of the clock. isSeen: nothing hides the HUD.
void UpdateShotScores(f32 time, f32 realTime, bool isSeen);
void ResetShotScoreState();
}
