#pragma once

// Shows the score of the player's last good shot for some seconds, and his progress towards rewards. Both share their
// place: a reward waits until the shot has been read.
//
//     QueueReward({HashName("Stat.1019"), 10, 25}); // "Headshots 10 / 25"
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
    u32 mDownCount = 0; // downed: they may get up again
    f32 mDistance = 0;  // metres, to the farthest
    bool mHitsHead = false;
    bool mIsExplosion = false;
    f32 mScore = 0;
    f32 mTimeLeft = 0; // seconds
};

/// Writes "Headshot, 84.3 m". Empty for a shot that hit nobody hard enough.
void FormatShotScoreString(const ShotScoreRecord &record, char16_t (&outText)[128]);

struct Reward
{
    NameHash mName = 0; // key of a text
    f32 mValue = 0, mTarget = 0;
    bool mIsFraction = false; // shown in tenths
    bool mIsWon = false;
};
/// Returns false if too many are waiting.
bool QueueReward(const Reward &reward);

/// Call when this machine's player has killed somebody.
void ShowKill(const KillReport &report);

/// Returns true while a score or a reward is shown.
bool IsScoreShown();

void RegisterShotScores();
/// Call each frame. time: game time; realTime: of the clock. isSeen: nothing hides the HUD.
void UpdateShotScores(f32 time, f32 realTime, bool isSeen);
/// Forgets the last shot. Rewards that the player hasn't seen yet are shown later.
void ResetShotScoreState();
/// Call it when a level ends. The next one shows the visible reward again if the player has hardly seen it.
void EndShownReward();
}
