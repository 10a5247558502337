#include "frontend/screens/missions.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/difficulty.h"
#include "game/characters/game_statistics.h"
#include "gui/core/open_pages.h"
#include "gui/elements/row_content.h"
#include "play/flow_hooks.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "resources/data_names.h"
#include "resources/files/data_file.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/level_catalogue.h"
#include "resources/text/text_tables.h"
#include "resources/textures/texture_names.h"
#include "saves/profile/campaign_progress.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "scenes/films/fullscreen_movie.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace Kovra
{
namespace
{
/// Results in the selected mission, for pages.
struct MissionRecord
{
    i32 mBottles = 0, mFoundBottles = 0;
    i32 mGold = 0, mFoundGold = 0;
    i32 mBestScore = 0;
    bool mIsCompletedOnHard = false;
};

constexpr i32 kAllMissions = 100;
#define CHALLENGE(name) u"Frontend.SinglePlayer.Challenge." name

MissionRecord sRecord;
i32 sSelected = kNoMission;
i32 sShown;       // row of the page that has the focus
i32 sLatest;      // last mission that the player has reached
bool sIsUnlocked; // by a cheat

bool sIsChallenge; // console variable
// Selected lines on the page of challenges, console variables
i32 sChallengeMission;
i32 sChallengeKind;

enum ChallengeKind : i32
{
    kPartOfMission,
    kPackLevel, // a whole level of a content pack
};
NameHash sPackLevel; // the selected one, by the key of its header; 0: none
}

template <u32 kSize>
static i32 CountFound(const bool (&found)[kSize], u32 first, u32 count)
{
    return static_cast<i32>(std::count(found + first, found + first + count, true));
}

static MissionRecord GetRecord(u32 mission)
{
    using Profile = PlayerProfile;
    const Profile &profile = gPlayerProfile;
    MissionRecord record;
    record.mBottles = Profile::kBottlesInMission;
    record.mGold = Profile::kGoldInMission;
    record.mFoundBottles = CountFound(profile.mFoundBottles,
                                      Profile::kFirstBottle + mission * Profile::kBottlesInMission,
                                      Profile::kBottlesInMission);
    record.mFoundGold = CountFound(
        profile.mFoundGold, Profile::kFirstGold + mission * Profile::kGoldInMission, Profile::kGoldInMission);
    record.mBestScore = static_cast<i32>(std::min(profile.mBestScores[mission], 0x7FFFFFFFu));
    return record;
}

void SelectMission(i32 mission)
{
    sSelected = mission;
    sIsChallenge = false;
    sPackLevel = 0;
    if (mission < 0)
    {
        return;
    }
    const u32 place = static_cast<u32>(mission);
    char path[96];
    if (GetLevelPath(GetLevelNameHash(place, LevelList::Solo), path, sizeof path))
    {
        SetCurrentLevelPath(path);
    }
    if (place < kLevelsInList)
    {
        sRecord = GetRecord(place);
    }
}

void SelectChallenge(i32 mission)
{
    SelectMission(mission);
    sIsChallenge = mission >= 0;
}

bool IsChallengeSelected()
{
    return sIsChallenge;
}

i32 GetSelectedMission()
{
    return sSelected;
}

bool GetSelectedLevelPath(char *path, u32 size)
{
    const u32 mission = static_cast<u32>(std::max(sSelected, 0));
    return sPackLevel != 0 ? GetHeaderLevelPath(sPackLevel, path, size)
                           : GetLevelPath(GetLevelNameHash(mission, LevelList::Solo), path, size);
}

bool AreMissionsUnlocked()
{
    return sIsUnlocked;
}

void KeepMissionScore()
{
    const i32 mission = FindLevelIndex(GetCurrentLevelName(), LevelList::Solo);
    const u32 score = GetGameStats().mCounters[static_cast<u32>(Statistic::Score)];
    if (mission >= 0 && score > gPlayerProfile.mBestScores[mission])
    {
        gPlayerProfile.mBestScores[mission] = score;
        ChangeProfile(ProfileFile::Settings);
    }
}

// The page shows a card for each available mission.

/// Returns null behind the last card.
static const LevelEntry *FindMissionOfRow(i32 row, u32 &outPlace, bool withChallenge = false)
{
    for (outPlace = 0; outPlace < kLevelsInList; ++outPlace)
    {
        const LevelEntry *level = GetListedLevel(outPlace, LevelList::Solo);
        const bool counts = level && (!withChallenge || GetLevelChallenge(*level));
        if (counts && row-- == 0)
        {
            return level;
        }
    }
    return nullptr;
}

static bool PrintText(const char16_t *text)
{
    return ConsolePrintLine(text ? text : u"");
}

static bool PrintNumbers(i32 first, i32 second)
{
    char16_t text[32];
    FormatWideString(text, std::size(text), u"%d / %d", first, second);
    return ConsolePrintLine(text);
}

static bool PrintName(const LevelEntry &level, u32)
{
    return PrintText(GetLevelDisplayName(level));
}

static bool ShowPicture(const LevelEntry &level, u32)
{
    const char *path = GetLevelImagePath(level, false);
    ImageSource source;
    source.mTexture = path ? AcquireTextureIndex(path) : kNoTexture;
    source.mHasTextureRect = false;
    return ApplyImageSourceToTarget(source);
}

static bool IsReached(u32 place)
{
    return sIsUnlocked || place <= GetCampaignProgressIndex(true);
}

static bool PrintIsLocked(const LevelEntry &, u32 place)
{
    return ConsolePrintLine(IsReached(place) ? u"0" : u"1");
}

/// For commands that take the index of a card.
template <bool (*Function)(const LevelEntry &, u32)>
static bool ForCard(i32 row, bool noArgument)
{
    u32 place = 0;
    const LevelEntry *level = noArgument ? nullptr : FindMissionOfRow(row, place);
    return level && Function(*level, place);
}

/// Prints a line of details about the card that has the focus.
static bool PrintDetail(i32 line, bool)
{
    u32 place = 0;
    const LevelEntry *level = FindMissionOfRow(std::max(sShown, 0), place);
    if (!level)
    {
        return false;
    }
    const MissionRecord record = GetRecord(place);
    char16_t score[16];
    switch (line)
    {
    case 0:
        return PrintText(GetLevelDisplayName(*level));
    case 1:
        return PrintText(GetLevelDescription(*level));
    case 2:
        return PrintNumbers(record.mFoundBottles, record.mBottles);
    case 3:
        return PrintNumbers(record.mFoundGold, record.mGold);
    case 4:
        FormatWideString(score, std::size(score), record.mBestScore > 0 ? u"%d" : u"–", record.mBestScore);
        return ConsolePrintLine(score);
    default:
        return false;
    }
}

static bool OpenMissions()
{
    sLatest = sIsUnlocked ? kAllMissions : static_cast<i32>(GetCampaignProgressIndex(true));
    return true;
}

/// Selects the mission. The choice of difficulty comes next.
static bool ChooseCard(i32 row, bool noArgument)
{
    u32 place = 0;
    if (noArgument || !FindMissionOfRow(row, place) || !IsReached(place))
    {
        return false;
    }
    SelectMission(static_cast<i32>(place));
    return LeadToNewGame();
}

/// Finds the film of the card that has the focus. Not every mission has one.
static bool FindFilm(char (&film)[96])
{
    u32 place = 0;
    char level[96];
    if (!FindMissionOfRow(std::max(sShown, 0), place) ||
        !GetLevelPath(GetLevelNameHash(place, LevelList::Solo), level, sizeof(level)))
    {
        return false;
    }
    const std::string_view path = level;
    level[std::min(path.find_last_of('.'), path.size())] = 0;
    FormatString(film, sizeof(film), "Films\\%s.ogv", level + path.find_last_of("\\/") + 1);
    return FileExists(film);
}

static bool PrintHasFilm()
{
    char film[96];
    return ConsolePrintLine(FindFilm(film) ? u"1" : u"0");
}

static bool WatchFilm()
{
    char film[96];
    return FindFilm(film) && PlayFullscreenMovie({.mName = film, .mSkipTime = 0, .mScale = MovieScale::Letterbox});
}

static bool SetMissionIndex(i32 mission, bool noArgument)
{
    if (noArgument)
    {
        return false;
    }
    SelectMission(mission);
    return true;
}

// The page of challenges: what to do, and where. Not every mission has a challenge, and packs may bring whole levels.

/// Returns null behind the last.
static const LevelEntry *FindChallenge(i32 row, u32 &outPlace)
{
    return FindMissionOfRow(row, outPlace, true);
}

static i32 CountChallengeLevels()
{
    u32 place = 0;
    i32 count = 0;
    while (FindChallenge(count, place))
    {
        ++count;
    }
    return sChallengeKind == kPackLevel ? static_cast<i32>(GetHeaderLevelCount()) : count;
}

/// Each kind has its own list of levels.
static bool UpdateChallenges()
{
    const i32 last = std::max(CountChallengeLevels() - 1, 0);
    FindConsoleVariable(CHALLENGE("MapIndex"))->mMaximum.mInt = last;
    sChallengeMission = std::min(sChallengeMission, last);
    return true;
}

static bool OpenChallenges()
{
    SelectMission(kNoMission);
    FindConsoleVariable(CHALLENGE("GameTypeIndex"))->mMaximum.mInt =
        GetHeaderLevelCount() ? kPackLevel : kPartOfMission;
    sChallengeMission = sChallengeKind = 0;
    return UpdateChallenges();
}

/// Prints the selected level.
static bool PrintChallengeMission(i32, bool)
{
    if (sChallengeKind == kPackLevel)
    {
        const HeaderLevel *header = GetHeaderLevel(static_cast<u32>(sChallengeMission));
        return header && PrintText(header->GetTitle());
    }
    u32 place = 0;
    const LevelEntry *level = FindChallenge(sChallengeMission, place);
    return level && PrintName(*level, place);
}

static bool PrintChallengeKind(i32, bool)
{
    if (sChallengeKind == kPackLevel)
    {
        return PrintText(GetMenuText("Challenge.Pack"));
    }
    u32 place = 0;
    const LevelEntry *level = FindChallenge(sChallengeMission, place);
    return level && PrintText(GetLevelChallenge(*level));
}

/// line: 0 for the level, 1 for the kind of challenge.
static bool PrintHasChoice(i32 line, bool)
{
    const Var *variable = FindConsoleVariable(line == 0 ? CHALLENGE("MapIndex") : CHALLENGE("GameTypeIndex"));
    return ConsolePrintLine(variable->mMaximum.mInt > 0 ? u"1" : u"0");
}

/// Selects the challenge. The choice of difficulty comes next.
static bool ChooseChallenge()
{
    const bool isOfPack = sChallengeKind == kPackLevel;
    const HeaderLevel *header = isOfPack ? GetHeaderLevel(static_cast<u32>(sChallengeMission)) : nullptr;
    u32 place = 0;
    if (isOfPack ? !header : !FindChallenge(sChallengeMission, place))
    {
        return true;
    }
    SelectChallenge(header ? kNoMission : static_cast<i32>(place));
    sPackLevel = header ? header->mKey : 0;
    return LeadToNewGame();
}

static void RegisterChallenges()
{
    sIsChallenge = false;
    sChallengeMission = sChallengeKind = 0;
    sPackLevel = 0;
    RegisterBoolVariable(CHALLENGE("IsChosen"), &sIsChallenge)->mReadOnly = true;
    RegisterIntVariable(CHALLENGE("MapIndex"), &sChallengeMission, 0, kAllMissions);
    RegisterIntVariable(CHALLENGE("GameTypeIndex"), &sChallengeKind, 0, kAllMissions);
    RegisterCommand(CHALLENGE("OnInit"), OpenChallenges);
    RegisterCommand(CHALLENGE("OnUpdate"), UpdateChallenges);
    RegisterCommand(CHALLENGE("OnDeInit"), [] { return true; });
    RegisterUnsignedCommand(CHALLENGE("PopulateMapList"), PrintChallengeMission);
    RegisterUnsignedCommand(CHALLENGE("PopulateGameTypeList"), PrintChallengeKind);
    RegisterUnsignedCommand(CHALLENGE("HasChoice"), PrintHasChoice);
    RegisterCommand(CHALLENGE("OnStartPressed"), ChooseChallenge);
}
#undef CHALLENGE

// The campaign page: what the player has found in all missions

static bool PrintFound(i32 MissionRecord::*found, i32 MissionRecord::*all)
{
    MissionRecord sum;
    for (u32 place = 0; place < kLevelsInList; ++place)
    {
        if (GetListedLevel(place, LevelList::Solo))
        {
            const MissionRecord record = GetRecord(place);
            sum.*found += record.*found;
            sum.*all += record.*all;
        }
    }
    return PrintNumbers(sum.*found, sum.*all);
}

static bool PrintPlayedTime()
{
    constexpr u32 kPlayTimeId = 1075;
    const u32 seconds = GetCareerValue(kPlayTimeId, Career::Campaign);
    char16_t text[32];
    FormatWideString(text, std::size(text), u"%02d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
    return ConsolePrintLine(text);
}

static void RegisterRecord()
{
#define SELECT(name) u"Frontend.SinglePlayer.MissionSelect." name
    constexpr i32 kMostBottles = 40, kMostGold = 50, kMostPoints = 0x7FFFFFFF;
    RegisterIntVariable(SELECT("LatestMissionIndex"), &sLatest, 0, kAllMissions);
    RegisterIntVariable(SELECT("NumBottlesInLevel"), &sRecord.mBottles, 0, kMostBottles);
    RegisterIntVariable(SELECT("CollectedBottlesInLevel"), &sRecord.mFoundBottles, 0, kMostBottles);
    RegisterIntVariable(SELECT("NumGoldInLevel"), &sRecord.mGold, 0, kMostGold);
    RegisterIntVariable(SELECT("CollectedGoldInLevel"), &sRecord.mFoundGold, 0, kMostGold);
    RegisterIntVariable(SELECT("HighestScoreLevel"), &sRecord.mBestScore, 0, kMostPoints);
    RegisterBoolVariable(SELECT("CompletedOnHard"), &sRecord.mIsCompletedOnHard);
    RegisterIntVariable(SELECT("Row"), &sShown, kNoMission, kLevelsInList - 1);
}

void RegisterMissionCommands()
{
    sRecord = {};
    sSelected = kNoMission;
    sShown = sLatest = 0;
    sIsUnlocked = false;
    gFlowHooks.mEnterSoloLevel = [](NameHash level)
    {
        if (!sIsChallenge) // the player may not have reached the challenge's mission yet
        {
            NoteCampaignLevel(level);
        }
    };
    RegisterRecord();
    RegisterChallenges();
    RegisterBoolVariable(u"Frontend.Cheat.UnlockLevels", &sIsUnlocked);
    RegisterCommand(SELECT("OnInit"), OpenMissions);
    RegisterCommand(SELECT("OnUpdate"), [] { return true; });
    RegisterCommand(SELECT("OnDeInit"), [] { return true; });
    RegisterIntCommand(SELECT("SetMissionIndex"), SetMissionIndex);
    RegisterUnsignedCommand(SELECT("PopulateName"), ForCard<PrintName>);
    RegisterUnsignedCommand(SELECT("PopulatePicture"), ForCard<ShowPicture>);
    RegisterUnsignedCommand(SELECT("IsLocked"), ForCard<PrintIsLocked>);
    RegisterUnsignedCommand(SELECT("PopulateDetail"), PrintDetail);
    RegisterIntCommand(SELECT("Choose"), ChooseCard);
    RegisterCommand(SELECT("Watch"), WatchFilm);
    RegisterCommand(SELECT("HasFilm"), PrintHasFilm);
#undef SELECT
    RegisterUnsignedCommand(u"Frontend.SinglePlayer.Campaign.PopulateBottlesFound",
                            [](i32, bool)
                            { return PrintFound(&MissionRecord::mFoundBottles, &MissionRecord::mBottles); });
    RegisterUnsignedCommand(u"Frontend.SinglePlayer.Campaign.PopulateGoldFound",
                            [](i32, bool) { return PrintFound(&MissionRecord::mFoundGold, &MissionRecord::mGold); });
    RegisterUnsignedCommand(u"Frontend.SinglePlayer.Campaign.PopulatePlayedTime",
                            [](i32, bool) { return PrintPlayedTime(); });
    RegisterCommand(u"Frontend.SinglePlayer.Campaign.AllowMissionSelect", [] { return ConsolePrintLine(u"1"); });
}
}
