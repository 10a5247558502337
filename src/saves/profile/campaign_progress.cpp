#include "saves/profile/campaign_progress.h"

#include "play/game_settings.h"
#include "resources/levels/level_catalogue.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"

#include <algorithm>

namespace Kovra
{
/// Like FindLevelIndex. A level that isn't there belongs to a content pack that is gone. It came after all others,
/// which the player has reached too.
static i32 FindFarthestIndex(NameHash level, LevelList list)
{
    i32 place = FindLevelIndex(level, list);
    for (i32 last = kLevelsInList - 1; place < 0 && level != 0 && last >= 0; --last)
    {
        place = GetListedLevel(static_cast<u32>(last), list) ? last : place;
    }
    return place;
}

static void NoteLevelAlone(CampaignProgress &progress, NameHash level)
{
    progress.mLastAlone = level;
    if (FindLevelIndex(level, LevelList::Solo) > FindFarthestIndex(progress.mFarthestAlone, LevelList::Solo))
    {
        progress.mFarthestAlone = level;
    }
}

/// Players who join friends far ahead only make progress if the level is the next one for them.
static void NoteLevelTogether(CampaignProgress &progress, NameHash level)
{
    progress.mLastTogether = level;
    const i32 place = FindLevelIndex(level, LevelList::Campaign);
    const i32 farthest = std::max(FindFarthestIndex(progress.mFarthestTogether, LevelList::Campaign), 0);
    const i32 farthestAlone = std::max(FindFarthestIndex(progress.mFarthestAlone, LevelList::Solo), 0);
    const bool isFirst = progress.mFarthestTogether == 0 && place == 0;
    const bool isNext = FindLevelIndex(level, LevelList::Solo) ==
                            static_cast<i32>(FindNextLevelIndex(farthestAlone, LevelList::Solo)) ||
                        place == static_cast<i32>(FindNextLevelIndex(farthest, LevelList::Campaign));
    if (isFirst || (place > farthest && isNext))
    {
        progress.mFarthestTogether = level;
    }
}

void NoteCampaignLevel(NameHash level)
{
    const CampaignProgress before = gPlayerProfile.mProgress;
    gGameSettings.mIsCampaign ? NoteLevelAlone(gPlayerProfile.mProgress, level)
                              : NoteLevelTogether(gPlayerProfile.mProgress, level);
    if (gPlayerProfile.mProgress != before)
    {
        ChangeProfile(ProfileFile::Settings);
    }
}

void NoteNextLevel(NameHash level, u32 mission)
{
    CampaignProgress &progress = gPlayerProfile.mProgress;
    if (gGameSettings.mIsCampaign)
    {
        progress.mContinuedAlone = level;
        progress.mContinuedMission = mission;
    }
    else
    {
        progress.mContinuedTogether = level;
    }
    ChangeProfile(ProfileFile::Settings);
    if (level != 0)
    {
        NoteCampaignLevel(level);
    }
}

void NoteMissionWon(NameHash level, u32 playerCount)
{
    constexpr u32 kAllFriends = 4;
    constexpr NameHash kHardest = HashName("hard");
    const i32 mission = FindLevelIndex(level, LevelList::Campaign);
    if (playerCount < kAllFriends || mission < 0 || mission >= static_cast<i32>(PlayerProfile::kMissionCount))
    {
        return;
    }
    const GameRuleOptions &options = gGameSettings.mOptions;
    gPlayerProfile.mChaptersTogether[mission] = true;
    gPlayerProfile.mChaptersTogetherElite[mission] |= options.mAiDifficulty == kHardest &&
                                                      options.mWeaponDifficulty == kHardest &&
                                                      options.mTacticalDifficulty == kHardest;
    ChangeProfile(ProfileFile::Settings);
}

u32 GetCampaignProgressIndex(bool isAlone)
{
    const CampaignProgress &progress = gPlayerProfile.mProgress;
    const i32 alone = FindFarthestIndex(progress.mFarthestAlone, LevelList::Solo);
    const i32 together = isAlone ? 0 : FindFarthestIndex(progress.mFarthestTogether, LevelList::Campaign);
    return static_cast<u32>(std::max({alone, together, 0}));
}
}
