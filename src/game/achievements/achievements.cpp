#include "game/achievements/achievements.h"

#include "core/streams/record_fields.h"
#include "entity/messages/achievement_triggers.h"
#include "game/characters/game_statistics.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/pickup.h"
#include "play/game_settings.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"
#include "resources/levels/level_catalogue.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
struct AchievementRow
{
    const char *mName;
    bool mIsOffered = false;
    Statistic mStatistic = {};
    u32 mTarget = 0; // of the statistic; 0: it doesn't count one
    // The player is told his progress every mStep, from mFirst on. mStep 0: never.
    u32 mStep = 0;
    u32 mFirst = 0;
};

/// Progress within a level, kept with its checkpoints.
struct AchievementTracking
{
    bool mFlags[5] = {false, true, true, true, true};
    u32 mMisses = 0;
};

constexpr u32 kMostNotices = 8;
constexpr u32 kFirstChapter = 10;
constexpr u32 kAllChapters = 15;
constexpr u32 kAllGold = 23;
constexpr u32 kAllBottles = 24;

struct Notices
{
    AchievementNotice mNotices[kMostNotices];
    u32 mCount = 0;
};
Notices sNotices;
AchievementTracking sTracking;
}

// The profile stores them by index: add new ones at the end.
using enum Statistic;
static constexpr AchievementRow kAchievements[] = {
    {"ACHIEVEMENT_KILL_50_GRUNTS", true, RiflemanKills, 500, 50},
    {"ACHIEVEMENT_200_KILLS", true, Kills, 1000, 100},
    {"ACHIEVEMENT_500_KILLS", true, Kills, 5000, 100, 1001},
    {"ACHIEVEMENT_100_SHOTGUN_KILLS", true, ShotgunKills, 100, 10},
    {"ACHIEVEMENT_20_MID_RESURRECT_KILLS", true, RisingKills, 20, 1},
    {"ACHIEVEMENT_SUICIDE_GRENADE_KILL", true, LastKills, 1},
    {"ACHIEVEMENT_100_SKELETON_EXPLOSIVE_KILLS", true, BlastKills, 100, 10},
    {"ACHIEVEMENT_KILL_OCCULT_GENERAL", false, GeneralKills, 1},
    {"ACHIEVEMENT_PICKUP_SHOTGUN"},
    {"ACHIEVEMENT_PICKUP_PREACHER"},
    {"ACHIEVEMENT_CH1_4_PLAYERS", true},
    {"ACHIEVEMENT_CH2_4_PLAYERS", true},
    {"ACHIEVEMENT_CH3_4_PLAYERS"},
    {"ACHIEVEMENT_CH4_4_PLAYERS"},
    {"ACHIEVEMENT_CH5_4_PLAYERS"},
    {"ACHIEVEMENT_ALL_CHAPTERS_ELITE_4_PLAYERS"},
    {"ACHIEVEMENT_10X_EXPLOSIVE_KILL", false, MostBlastKills, 10},
    {"ACHIEVEMENT_15X_EXPLOSIVE_KILL", false, MostBlastKills, 15},
    {"ACHIEVEMENT_20X_EXPLOSIVE_KILL", false, MostBlastKills, 20},
    {"ACHIEVEMENT_50_KICK_DOWNS", true, Blows, 50, 5},
    {"ACHIEVEMENT_KILL_20_SNIPERS", true, MarksmanKills, 20, 1},
    {"ACHIEVEMENT_KILL_100_GRUNTS", true, DrudgeKills, 2000, 100},
    {"ACHIEVEMENT_KILL_20_ELITES", true, CaptainKills, 20, 1},
    {"ACHIEVEMENT_ALL_GOLD_BARS"},
    {"ACHIEVEMENT_ALL_BOTTLES"},
    {"ACHIEVEMENT_KILL_FIRE_DEMON", false, FireDemonKills, 1},
    {"ACHIEVEMENT_KILL_FIRE_ZOMBIES", false, BurningKills, 100, 25},
    {"ACHIEVEMENT_KILL_SUMMONERS", false, SummonerKills, 20, 10},
    {"ACHIEVEMENT_KILL_FIRE_DEMONS", false, FireDemonKills, 10, 5},
    {"ACHIEVEMENT_SEARCH_ELITE", true},
    {"ACHIEVEMENT_POSSESSED"},
    {"ACHIEVEMENT_PHONE"},
    {"ACHIEVEMENT_KILL_TRAPPED_ELITE"},
    {"ACHIEVEMENT_HEADSHOTS", true, HeadKills, 500, 100},
    {"ACHIEVEMENT_MULTI_SNIPE"},
};
static_assert(std::size(kAchievements) == kAchievementCount);

bool IsAchievementUnlocked(u32 achievement)
{
    return achievement < kAchievementCount && gWonAchievements[achievement];
}

void UnlockAchievement(u32 achievement)
{
    if (achievement < kAchievementCount && !gWonAchievements[achievement])
    {
        gWonAchievements[achievement] = true;
        ChangeProfile(ProfileFile::Achievements);
        const u32 target = std::max(kAchievements[achievement].mTarget, 1u);
        QueueAchievementProgress(achievement, target, target, true);
        SaveProfile();
    }
}

static void RemoveNotice(u32 place)
{
    std::copy(sNotices.mNotices + place + 1, sNotices.mNotices + sNotices.mCount, sNotices.mNotices + place);
    --sNotices.mCount;
}

void QueueAchievementProgress(u32 achievement, u32 current, u32 target, bool isWon)
{
    for (u32 place = sNotices.mCount; place-- > 0;)
    {
        if (sNotices.mNotices[place].mAchievement == achievement)
        {
            RemoveNotice(place);
        }
    }
    if (sNotices.mCount == kMostNotices)
    {
        RemoveNotice(0);
    }
    sNotices.mNotices[sNotices.mCount++] = {achievement, current, target, isWon};
}

/// Returns true if the player is notified. He always hears of finds: each mission has some.
static bool IsTold(const AchievementNotice &notice)
{
    const bool isFind = notice.mAchievement == kAllGold || notice.mAchievement == kAllBottles;
    return isFind || kAchievements[notice.mAchievement].mIsOffered;
}

const AchievementNotice *GetAchievementNotice()
{
    while (sNotices.mCount > 0 && !IsTold(sNotices.mNotices[0]))
    {
        RemoveNotice(0);
    }
    return sNotices.mCount > 0 ? &sNotices.mNotices[0] : nullptr;
}

void RemoveAchievementNotice()
{
    if (sNotices.mCount > 0)
    {
        RemoveNotice(0);
    }
}

void CountForAchievements(u32 statistic, u32 before, u32 now)
{
    for (u32 achievement = 0; achievement < kAchievementCount; ++achievement)
    {
        const AchievementRow &row = kAchievements[achievement];
        if (row.mTarget == 0 || static_cast<u32>(row.mStatistic) != statistic || IsAchievementUnlocked(achievement))
        {
            continue;
        }
        const u32 step = row.mStep ? now / row.mStep * row.mStep : 0;
        if (now >= row.mTarget)
        {
            UnlockAchievement(achievement);
        }
        else if (now >= row.mFirst && step > before)
        {
            QueueAchievementProgress(achievement, step, row.mTarget);
        }
    }
}

// Queries of the menus

static NameHash HashEntry(u32 achievement, const char *ending)
{
    return HashNameContinue(HashName(kAchievements[achievement].mName), ending);
}

NameHash GetAchievementNameKey(u32 achievement)
{
    return achievement < kAchievementCount ? HashEntry(achievement, ".Name") : 0;
}

bool GetOfferedAchievement(u32 place, AchievementState &outState)
{
    u32 achievement = 0;
    for (; achievement < kAchievementCount; ++achievement)
    {
        if (kAchievements[achievement].mIsOffered && place-- == 0)
        {
            break;
        }
    }
    if (achievement == kAchievementCount)
    {
        return false;
    }
    const AchievementRow &row = kAchievements[achievement];
    StatisticsTable all = gCareer[0];
    all.Merge(gCareer[1]);
    const bool isWon = gWonAchievements[achievement];
    outState = {
        row.mName, isWon, isWon ? row.mTarget : std::min(all.mCounters[u32(row.mStatistic)], row.mTarget), row.mTarget};
    return true;
}

// Events

/// Checks the chapters won by four players, at the end of a level.
static void CheckChapters(i32)
{
    if (gGameSettings.mMode != GameMode::CoopCampaign)
    {
        return;
    }
    for (u32 chapter = 0; chapter < PlayerProfile::kMissionCount; ++chapter)
    {
        if (gPlayerProfile.mChaptersTogether[chapter])
        {
            UnlockAchievement(kFirstChapter + chapter);
        }
    }
    if (std::ranges::all_of(gPlayerProfile.mChaptersTogetherElite, [](bool isDone) { return isDone; }))
    {
        UnlockAchievement(kAllChapters);
    }
}

static u32 CountMissions()
{
    u32 count = 0;
    for (u32 place = 0; place < PlayerProfile::kMissionCount; ++place)
    {
        count += GetListedLevel(place, LevelList::Solo) != nullptr;
    }
    return count;
}

/// Records a find, and tells the player how many he has of those in all missions.
template <u32 N>
static void Find(bool (&found)[N], u32 first, i32 index, u32 achievement)
{
    const u32 place = static_cast<u32>(index);
    if (index < 0 || place < first || place >= N)
    {
        return;
    }
    if (!found[place])
    {
        found[place] = true;
        ChangeProfile(ProfileFile::Settings);
        SaveProfile();
    }
    const u32 count = static_cast<u32>(std::count(found + first, found + N, true)), all = N - first;
    if (count == all)
    {
        UnlockAchievement(achievement);
    }
    else if (!IsAchievementUnlocked(achievement))
    {
        QueueAchievementProgress(achievement, count, all / PlayerProfile::kMissionCount * CountMissions());
    }
}

static void FindBottle(i32 index)
{
    Find(gPlayerProfile.mFoundBottles, PlayerProfile::kFirstBottle, index, kAllBottles);
}

static void FindGold(i32 index)
{
    Find(gPlayerProfile.mFoundGold, PlayerProfile::kFirstGold, index, kAllGold);
}

template <u32 N>
static bool IsFound(const bool (&found)[N], u32 first, i32 index)
{
    return index >= static_cast<i32>(first) && index < static_cast<i32>(N) && found[index];
}

template <u32 kAchievement>
static void Win(i32)
{
    UnlockAchievement(kAchievement);
}

template <u32 kFlag>
static void ClearFlag(i32)
{
    sTracking.mFlags[kFlag] = false;
}

static void UseItem(i32 kind)
{
    constexpr i32 kRifle = 1, kAllowed = 10;
    sTracking.mFlags[0] |= kind == kRifle;
    sTracking.mFlags[1] &= kind == kAllowed;
}

static void MissShot(i32 isScoped)
{
    sTracking.mFlags[1] = false;
    sTracking.mMisses += isScoped != 0;
}

static constexpr struct
{
    NameHash mEvent;
    AchievementTrigger mTrigger;
} kTriggers[] = {
    {AchievementEvent::kKillsOfShot,
     [](i32 kills)
     {
         if (kills > 4)
         {
             UnlockAchievement(34);
         }
     }},
    {AchievementEvent::kExplosiveUsed, [](i32) { AddToStatistic(Statistic::ExplosivesUsed, 1); }},
    {AchievementEvent::kScopedFromPlace, [](i32) { AddToStatistic(Statistic::KillsFromPlace, 1); }},
    {AchievementEvent::kBlow, [](i32) { AddToStatistic(Statistic::Blows, 1); }},
    {AchievementEvent::kLevelBegins, [](i32) { sTracking = {}; }},
    {AchievementEvent::kItemUsed, UseItem},
    {AchievementEvent::kMissed, MissShot},
    {0x906B0112, ClearFlag<2>},
    {AchievementEvent::kNoticed, ClearFlag<3>},
    {0x022C9730, ClearFlag<4>},
    {AchievementEvent::kLevelEnded, CheckChapters},
    {AchievementEvent::kBottleFound, FindBottle},
    {AchievementEvent::kGoldFound, FindGold},
    {AchievementEvent::kCaptainSearched, Win<29>},
    {0x76023BA5, Win<30>},
    {0x065B3D6E, Win<31>},
    {0x18E663B5, Win<32>},
};

// Checkpoints

static constexpr u32 kTrackingType = ChunkCode("rwrd");
static constexpr u32 kTrackingVersion = 2;

static void TransferFields(RecordFields &fields, const AchievementTracking &tracking)
{
    if (fields.Value(kTrackingVersion) == kTrackingVersion)
    {
        fields(tracking.mFlags, tracking.mMisses);
    }
}

static void WriteTracking(Stream &stream)
{
    BeginChunk(stream, kTrackingType, 0, 0);
    WriteRecord(stream, sTracking);
    EndChunk(stream);
}

static bool ReadTracking(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != 0)
    {
        return false;
    }
    ReadRecord(stream, sTracking);
    SkipStreamBytes(stream, stream.GetReadableBytes());
    return !stream.HasFailed();
}

void StartAchievements()
{
    sNotices = {};
    sTracking = {};
    for (const auto &trigger : kTriggers)
    {
        SetAchievementTrigger(trigger.mEvent, trigger.mTrigger);
    }
    gIsCollectibleFound = [](i32 index)
    { return IsFound(gPlayerProfile.mFoundGold, PlayerProfile::kFirstGold, index); };
    gIsHiddenItemFound = [](i32 index)
    { return IsFound(gPlayerProfile.mFoundBottles, PlayerProfile::kFirstBottle, index); };
    SetStateChunkWriter(kTrackingType, WriteTracking);
    SetStateChunkReader(kTrackingType, ReadTracking);
}

void StopAchievements()
{
    ClearAchievementTriggers();
    gIsCollectibleFound = nullptr;
    gIsHiddenItemFound = nullptr;
}
}
