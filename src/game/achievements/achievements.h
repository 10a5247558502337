#pragma once

// What the player is honoured for. Most achievements count a statistic up to a number; others are given when something
// happens, which is told by an event (entity/messages/achievement_triggers.h). What he comes nearer to, and what he
// wins, waits as a notice for the HUD.
//
// Those that no level allows yet aren't offered: they count, but nobody is shown them. To offer one, change its row in
// achievements.cpp and give it a name and a text: "NAME.Name" and "NAME.Text" (data/texts/career_texts.inc).
//
// Main thread.

#include "saves/profile/profile_files.h"

namespace Kovra
{
struct AchievementNotice
{
    u32 mAchievement = 0;
    u32 mCurrent = 0;
    u32 mTarget = 0;
    bool mIsWon = false;
};

/// How far he has come with one that is offered.
struct AchievementState
{
    const char *mName = nullptr;
    bool mIsWon = false;
    u32 mCurrent = 0;
    u32 mTarget = 0; // 0: there is nothing to count
};

/// By its place among those that are offered. False beyond the last.
bool GetOfferedAchievement(u32 place, AchievementState &outState);
NameHash GetAchievementNameKey(u32 achievement);

bool IsAchievementUnlocked(u32 achievement);
void UnlockAchievement(u32 achievement);

/// A statistic of all his games has grown.
void CountForAchievements(u32 statistic, u32 before, u32 now);

/// The oldest notice, or null.
const AchievementNotice *GetAchievementNotice();
void RemoveAchievementNotice();
/// In place of an older one of the same achievement; when too many wait, of the oldest.
void QueueAchievementProgress(u32 achievement, u32 current, u32 target, bool isWon = false);

/// Start-up, and its end.
void StartAchievements();
void StopAchievements();
}
