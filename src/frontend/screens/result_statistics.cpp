#include "frontend/screens/result_statistics.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/random.h"
#include "core/maths/shuffled_sequence.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/team_mates.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/missions.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "game/characters/player_results.h"
#include "game/moves/player/player_object.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>

namespace Kovra
{
static constexpr u32 kScore = 1011, kBestShot = 1012, kLongestKill = 1014, kWay = 1016, kTime = 1023, kAccuracy = 1034;
static constexpr u32 kOthers[] = {kWay, 1019, 1004, 1020, kTime, kAccuracy}; // the score has its own place above them
static constexpr u32 kShownCount = 3;                                        // shown at a time
static constexpr f32 kShownTime = 5;                                         // seconds

static u32 sOthers[std::size(kOthers)]; // in the order in which they are shown
static f32 sTimeLeft;

u32 GetStatValue(u32 id)
{
    struct Row
    {
        u32 mId;
        u32 mCounter;
    };
    constexpr Row kRows[] = {{1004, 0},  {1005, 30}, {1007, 45}, {1010, 41}, {1011, 41}, {1012, 6},  {1013, 5},
                             {1017, 28}, {1019, 7},  {1020, 32}, {1021, 33}, {1022, 25}, {1023, 34}, {1024, 35},
                             {1025, 36}, {1026, 34}, {1027, 27}, {1028, 37}, {1029, 38}, {1030, 18}, {1031, 20},
                             {1032, 43}, {1033, 1},  {1035, 30}, {1039, 46}};
    const GameStatistics &stats = GetGameStats();
    const u32 shots = stats.mCounters[u32(Statistic::Shots)];
    switch (id)
    {
    case kLongestKill:
        return static_cast<u32>(std::ceil(stats.mLongestKill));
    case 1015: // longest kill in tenths of a metre
        return static_cast<u32>(stats.mLongestKill * 10 + 0.5f);
    case kWay:
        return static_cast<u32>(std::ceil(stats.mWay));
    case kAccuracy:
        return shots > 0 ? stats.mCounters[u32(Statistic::Hits)] * 100 / shots : 0;
    case 1009: // games completed: this one
    case 1036:
    case 1038: // nobody is ahead of him
        return 1;
    default:
        break;
    }
    const Row *row =
        std::find_if(std::begin(kRows), std::end(kRows), [id](const Row &other) { return other.mId == id; });
    return row != std::end(kRows) ? stats.mCounters[row->mCounter] : GetCareerValue(id, Career::All);
}

const char16_t *GetStatName(u32 id)
{
    char key[24];
    std::snprintf(key, sizeof(key), "Stat.%u", id);
    return FindText(HashName(Names::kMenuTexts), HashName(key));
}

u32 GetResultStatId(GameMode mode, u32 column)
{
    constexpr u32 kDefault[] = {1011, 1012, kLongestKill};
    constexpr u32 kByMode[][3] = {{1011, 1012, kLongestKill}, {1004, 1025, 1027}, {1011, 1032, 1007}, {1011, 1022, 0}};
    constexpr u32 kFirstWithDefault = 14;
    const u32 row = static_cast<u32>(mode) & 15;
    if (column >= 3)
    {
        return 0;
    }
    if (row == 1 && column == 2 && gGameSettings.mIsCampaign)
    {
        return kAccuracy;
    }
    return row < std::size(kByMode) ? kByMode[row][column] : row >= kFirstWithDefault ? kDefault[column] : 0;
}

static bool PrintValue(u32 id)
{
    const u32 value = GetStatValue(id);
    switch (id)
    {
    case kWay:
        return ConsolePrint(u"%u m", value);
    case kTime:
        return ConsolePrint(u"%02u:%02u:%02u", value / 3600, value / 60 % 60, value % 60);
    case kAccuracy:
        return ConsolePrint(u"%u %%", value);
    default:
        return ConsolePrint(u"%u", value);
    }
}

static bool PrintName(u32 id)
{
    const char16_t *name = GetStatName(id);
    return ConsolePrintLine(name ? name : u"");
}

// Console commands for the page

static bool OnInit()
{
    static RandomState sChance;
    const RandomScope scope(sChance);
    ShuffledIndexSequence order;
    InitShuffledSequence(order, std::size(kOthers));
    for (u32 &id : sOthers)
    {
        id = kOthers[NextShuffledIndex(order)];
    }
    sTimeLeft = kShownTime;
    return true;
}

static bool OnUpdate()
{
    sTimeLeft -= gFrameTimer.mFrameTime;
    if (sTimeLeft <= 0)
    {
        std::rotate(sOthers, sOthers + kShownCount, std::end(sOthers));
        sTimeLeft = kShownTime;
    }
    return true;
}

static bool OnDeInit()
{
    return true;
}

static bool PrintOtherName(i32 place, bool noArgument)
{
    return noArgument || (static_cast<u32>(place) < kShownCount && PrintName(sOthers[place]));
}

/// Prints a space for one frame when new values come, so that the change is noticed.
static bool PrintOtherValue(i32 place, bool noArgument)
{
    return noArgument || (static_cast<u32>(place) < kShownCount &&
                          (sTimeLeft == kShownTime ? ConsolePrintLine(u" ") : PrintValue(sOthers[place])));
}

/// Returns the mode whose statistics are shown. Challenges are parts of missions and don't count waves.
static GameMode GetShownMode()
{
    return IsChallengeSelected() ? GameMode::Solo : gGameSettings.mMode;
}

static bool PrintHeader(i32 column, bool noArgument)
{
    return noArgument || PrintName(GetResultStatId(GetShownMode(), static_cast<u32>(column)));
}

void TellResultStatistics()
{
    PlayerResultsPayload results;
    for (u32 column = 0; column < std::size(results.mValues); ++column)
    {
        const u32 id = GetResultStatId(gGameSettings.mMode, column);
        results.mValues[column] = id != 0 ? GetStatValue(id) : 0;
    }
    TellPlayerResults(results);
}

/// Returns the player in the row, or kNoEntity.
static EntityId FindFriend(i32 row)
{
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        if (row-- == 0)
        {
            return player->GetId();
        }
    }
    return kNoEntity;
}

/// Returns false until the player's machine has sent the value.
static bool FindFriendsValue(EntityId player, u32 column, u32 &outValue)
{
    const bool isLocal = player == GetLocalPlayerEntityId();
    const PlayerResultsPayload *results = isLocal ? nullptr : FindPlayerResults(player);
    outValue = isLocal ? GetStatValue(GetResultStatId(GetShownMode(), column)) : results ? results->mValues[column] : 0;
    return isLocal || results;
}

/// Prints a value of the player in the row. Alone, it is always the player's own.
template <u32 kColumn>
static bool PrintColumn(i32 row, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const EntityId player = IsCoopMultiplayerGame() ? FindFriend(row) : GetLocalPlayerEntityId();
    u32 value;
    const bool isKnown = GetResultStatId(GetShownMode(), kColumn) != 0 && player != kNoEntity &&
                         FindFriendsValue(player, kColumn, value);
    return isKnown ? ConsolePrint(u"%u", value) : ConsolePrintLine(u"");
}

// Totals of all players. Personal records have none.

static bool HasSum(u32 id)
{
    return id != 0 && id != kBestShot && id != kLongestKill;
}

static bool PrintCombinedHeader(i32 column, bool noArgument)
{
    constexpr u32 kTeamScore = 1072;
    const u32 id = GetResultStatId(gGameSettings.mMode, static_cast<u32>(column));
    return noArgument || (HasSum(id) ? PrintName(id == kScore ? kTeamScore : id) : ConsolePrintLine(u""));
}

template <u32 kColumn>
static bool PrintCombined()
{
    const u32 id = GetResultStatId(gGameSettings.mMode, kColumn);
    if (!HasSum(id))
    {
        return ConsolePrintLine(u"");
    }
    constexpr u32 kMostAtOnce = 1025;
    u32 all = 0;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        u32 value;
        FindFriendsValue(player->GetId(), kColumn, value);
        all = id == kMostAtOnce ? std::max(all, value) : all + value;
    }
    return ConsolePrint(u"%u", all);
}

/// Prints a name only in co-op.
static bool PrintPlayerName(i32 place, bool noArgument)
{
    constexpr i32 kMostPlayers = 4;
    if (noArgument || place < 0 || place >= kMostPlayers)
    {
        return noArgument;
    }
    const EntityId player = IsCoopMultiplayerGame() ? FindFriend(place) : kNoEntity;
    return ConsolePrintLine(player != kNoEntity ? GetPlayerName(player) : u"");
}

void RegisterResultStatistics()
{
    std::copy(std::begin(kOthers), std::end(kOthers), sOthers);
    RegisterCommand(u"Frontend.InGame.MissionComplete.OnInit", OnInit);
    RegisterCommand(u"Frontend.InGame.MissionComplete.OnUpdate", OnUpdate);
    RegisterCommand(u"Frontend.InGame.MissionComplete.OnDeInit", OnDeInit);
    RegisterCommand(u"FrontEnd.InGame.MissionComplete.MissionCleared",
                    [] { return ConsolePrint(u"%d", IsLevelComplete()); });
    RegisterUnsignedCommand(u"FrontEnd.InGame.MissionComplete.PopulateRandomStatName", PrintOtherName);
    RegisterUnsignedCommand(u"FrontEnd.InGame.MissionComplete.PopulateRandomStatValue", PrintOtherValue);
    RegisterUnsignedCommand(u"FrontEnd.InGame.MissionComplete.PopulateStatHeaders", PrintHeader);
    RegisterUnsignedCommand(u"FrontEnd.InGame.MissionComplete.PopulateCombinedStatHeaders", PrintCombinedHeader);
    RegisterUnsignedCommand(u"Frontend.InGame.MissionComplete.PopulatePlayerName", PrintPlayerName);
    RegisterCommand(u"Frontend.InGame.MissionComplete.PopulateCombinedStat1", PrintCombined<0>);
    RegisterCommand(u"Frontend.InGame.MissionComplete.PopulateCombinedStat2", PrintCombined<1>);
    RegisterCommand(u"Frontend.InGame.MissionComplete.PopulateCombinedStat3", PrintCombined<2>);
    RegisterUnsignedCommand(u"Frontend.InGame.MissionComplete.PopulateStat1", PrintColumn<0>);
    RegisterUnsignedCommand(u"Frontend.InGame.MissionComplete.PopulateStat2", PrintColumn<1>);
    RegisterUnsignedCommand(u"Frontend.InGame.MissionComplete.PopulateStat3", PrintColumn<2>);
    RegisterCommand(u"Frontend.InGame.Pause.LocalPlayerScore",
                    [] { return ConsolePrint(u"%u", GetStatValue(kScore)); });
}
}
