#include "frontend/screens/career_statistics.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "frontend/screens/result_statistics.h"
#include "game/achievements/achievements.h"
#include "game/characters/game_statistics.h"
#include "game/characters/match_score.h"
#include "game/characters/player_info.h"
#include "game/moves/player/player_object.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
static StatisticsTable sSeen; // the running game's statistics when they were last added

/// Adds what is new since the last call. After a restart or a checkpoint the game may count from a lower value. Returns
/// whether anything was added.
template <class T>
static bool AddNew(T &total, T before, T now, bool isRecord)
{
    if (now <= before)
    {
        return false;
    }
    total = isRecord ? std::max(total, now) : total + (now - before);
    ChangeProfile(ProfileFile::Statistics);
    return true;
}

static StatisticsTable GetTable(Career career)
{
    if (career != Career::All)
    {
        return gCareer[static_cast<u32>(career)];
    }
    StatisticsTable all = gCareer[0];
    all.Merge(gCareer[1]);
    return all;
}

void UpdateCareer()
{
    StatisticsTable &total = gCareer[IsAdversarialGame()];
    const StatisticsTable now = GetGameStatsTable();
    if (now == sSeen)
    {
        return;
    }
    const StatisticsTable before = GetTable(Career::All);
    for (u32 i = 0; i < std::size(now.mCounters); ++i)
    {
        if (AddNew(total.mCounters[i], sSeen.mCounters[i], now.mCounters[i], IsRecordCounter(i)))
        {
            CountForAchievements(i, before.mCounters[i], GetTable(Career::All).mCounters[i]);
        }
    }
    for (u32 i = 0; i < StatisticsTable::kFloatCount; ++i)
    {
        AddNew(total.mFloats[i], sSeen.mFloats[i], now.mFloats[i], i == StatisticsTable::FarthestKill);
    }
    sSeen = now;
}

void BeginCareerLevel()
{
    sSeen = GetGameStatsTable(); // what a checkpoint contains was added when it happened
}

void CountCareerGame()
{
    constexpr u32 kSeconds = 1023;
    AddLastingStatistic(kPlayedTime, GetStatValue(kSeconds));
    for (const u32 id : {kLastingKills, kLastingDeaths, kTimeLeftBonus, kGamesPlayed})
    {
        AddLastingStatistic(id, GetStatValue(id));
    }
    const PlayerInfoRecord *player = IsAdversarialGame() ? FindPlayerRecord(GetLocalPlayerEntityId()) : nullptr;
    if (player)
    {
        AddLastingStatistic(kKilledPlayers, GetStatValue(kLastingKills));
        AddLastingStatistic(kDogTags, player->mScore.mOfModes[static_cast<u32>(ModeCounter::TagsCollected)]);
    }
}

template <u32 N>
static u32 CountFound(const bool (&found)[N], u32 first)
{
    return static_cast<u32>(std::count(found + first, found + N, true));
}

u32 GetCareerValue(u32 id, Career career)
{
    struct Range
    {
        u32 mFirst, mLast, mCounter;
    };
    constexpr Range kRanges[] = {{1040, 1041, 0},
                                 {1042, 1042, 52},
                                 {1043, 1075, 2},
                                 {1077, 1084, 36},
                                 {1088, 1092, 47},
                                 {1093, 1100, 53},
                                 {1101, 1102, 61}};
    constexpr u32 kFarthest = 1086, kWay = 1087, kBottles = 1076, kGold = 1085;
    if (id == kBottles || id == kGold)
    {
        return career == Career::Adversarial ? 0
               : id == kBottles              ? CountFound(gPlayerProfile.mFoundBottles, PlayerProfile::kFirstBottle)
                                             : CountFound(gPlayerProfile.mFoundGold, PlayerProfile::kFirstGold);
    }
    const StatisticsTable table = GetTable(career);
    if (id == kFarthest || id == kWay)
    {
        return static_cast<u32>(
            std::ceil(table.mFloats[id == kFarthest ? StatisticsTable::FarthestKill : StatisticsTable::Way]));
    }
    for (const Range &range : kRanges)
    {
        if (id >= range.mFirst && id <= range.mLast)
        {
            return table.mCounters[range.mCounter + id - range.mFirst];
        }
    }
    return 0;
}

// Console commands for the page, which has a heading above each section

static constexpr u16 kAllGames[] = {1075, 1040, 1071, 1064, 1049, 1050, 1051, 1052, 1044, 1045,
                                    1048, 1065, 1086, 1087, 1073, 1053, 1054, 1055, 1056, 1057,
                                    1058, 1059, 1060, 1061, 1041, 1074, 1042, 1082, 1046, 1047};
static constexpr u16 kCampaign[] = {1075, 1040, 1071, 1064, 1049, 1050, 1051, 1052, 1044, 1045, 1048, 1065, 1070, 1086,
                                    1087, 1073, 1053, 1054, 1055, 1056, 1057, 1058, 1059, 1060, 1061, 1069, 1062, 1063,
                                    1043, 1041, 1074, 1042, 1082, 1046, 1047, 1077, 1084, 1067, 1068, 1066, 1076, 1085};
static constexpr u16 kAdversarial[] = {1075, 1040, 1071, 1064, 1049, 1050, 1044, 1045, 1048, 1065, 1086,
                                       1087, 1073, 1053, 1054, 1055, 1056, 1057, 1058, 1059, 1060, 1061,
                                       1041, 1074, 1042, 1082, 1046, 1047, 1088, 1089, 1090, 1091, 1092};

namespace
{
struct Section
{
    Career mCareer;
    const char *mHeading;
    Span<const u16> mIds;
};

struct CareerRow
{
    const Section *mSection = nullptr; // null behind the end of the list
    u32 mId = 0;                       // 0: the heading
};
}

static constexpr Section kSections[] = {{Career::All, "Career.All", kAllGames},
                                        {Career::Campaign, "Career.Campaign", kCampaign},
                                        {Career::Adversarial, "Career.Adversarial", kAdversarial}};

static CareerRow FindRow(i32 row)
{
    u32 left = static_cast<u32>(row);
    for (const Section &section : kSections)
    {
        if (left <= section.mIds.mCount)
        {
            return {&section, left == 0 ? 0u : section.mIds[left - 1]};
        }
        left -= section.mIds.mCount + 1;
    }
    return {};
}

static bool PrintRowName(i32 place, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const CareerRow row = FindRow(place);
    const char16_t *name = !row.mSection  ? nullptr
                           : row.mId == 0 ? FindText(HashName(Names::kMenuTexts), HashName(row.mSection->mHeading))
                                          : GetStatName(row.mId);
    return row.mSection && (name ? ConsolePrintLine(name) : ConsolePrint(u"Stat %d (ID: %d)", place, i32(row.mId)));
}

static bool PrintRowValue(i32 place, bool noArgument)
{
    constexpr u32 kTime = 1075;
    if (noArgument)
    {
        return true;
    }
    const CareerRow row = FindRow(place);
    if (!row.mSection || row.mId == 0)
    {
        return row.mSection && ConsolePrintLine(u"");
    }
    const u32 value = GetCareerValue(row.mId, row.mSection->mCareer);
    return row.mId == kTime ? ConsolePrint(u"%02u:%02u:%02u", value / 3600, value / 60 % 60, value % 60)
                            : ConsolePrint(u"%u", value);
}

static bool PrintIsHeading(i32 place, bool noArgument)
{
    const CareerRow row = FindRow(place);
    return noArgument || ConsolePrint(u"%d", row.mSection && row.mId == 0);
}

// Statistics that carry on from game to game, by id

static bool PrintLastingName(i32 id, bool noArgument)
{
    const char16_t *name = GetStatName(static_cast<u32>(id));
    return noArgument || (name && ConsolePrintLine(name));
}

static bool PrintLastingValue(i32 id, bool noArgument)
{
    return noArgument || ConsolePrint(u"%d", GetLastingStatistic(static_cast<u32>(id)));
}

void RegisterCareerStatistics()
{
    sSeen = {};
    RegisterUnsignedCommand(u"FrontEnd.CareerStats.PopulateStatName", PrintRowName);
    RegisterUnsignedCommand(u"FrontEnd.CareerStats.PopulateStatValue", PrintRowValue);
    RegisterUnsignedCommand(u"FrontEnd.CareerStats.IsHeading", PrintIsHeading);
    RegisterUnsignedCommand(u"FrontEnd.CareerStats.LastingName", PrintLastingName);
    RegisterUnsignedCommand(u"FrontEnd.CareerStats.LastingValue", PrintLastingValue);
}
}
