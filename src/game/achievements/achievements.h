#pragma once

// The player's achievements. Most count a statistic up to a target; others are unlocked by an event
// (entity/messages/achievement_triggers.h). Progress and unlocked achievements are queued as notices for the HUD.
//
// Achievements that no level allows yet aren't offered: they count, but aren't shown. To offer one, change its row in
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

/// Progress of an offered achievement.
struct AchievementState
{
    const char *mName = nullptr;
    bool mIsWon = false;
    u32 mCurrent = 0;
    u32 mTarget = 0; // 0: nothing to count
};

/// Gets an offered achievement by its index among them. Returns false if there is none.
bool GetOfferedAchievement(u32 place, AchievementState &outState);
NameHash GetAchievementNameKey(u32 achievement);

bool IsAchievementUnlocked(u32 achievement);
void UnlockAchievement(u32 achievement);

/// Call it when a statistic of the player's whole career has grown.
void CountForAchievements(u32 statistic, u32 before, u32 now);

/// Returns the oldest notice, or null.
const AchievementNotice *GetAchievementNotice();
void RemoveAchievementNotice();
/// Replaces an older notice of the same achievement. If the queue is full, replaces the oldest one.
void QueueAchievementProgress(u32 achievement, u32 current, u32 target, bool isWon = false);

/// Call them at start-up and shutdown.
void StartAchievements();
void StopAchievements();
}
