#include "frontend/online/server_settings.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "frontend/online/network_menus.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/setting_names.h"
#include "frontend/screens/missions.h"
#include "gui/core/open_pages.h"
#include "gui/widgets/list_box.h"
#include "gui/widgets/numeric.h"
#include "net/lobby/lobby.h"
#include "play/selected_level.h"
#include "play/server_mode.h"
#include "resources/data_names.h"
#include "resources/levels/level_catalogue.h"
#include "saves/profile/campaign_progress.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kovra
{
namespace
{
constexpr const char *kPresets[] = {"easy", "medium", "hard"};
constexpr i32 kOwnMix = std::size(kPresets); // follows the presets in the list
constexpr const char *kSettingsPages[] = {Names::kMatchSettingsPage, Names::kCoopSettingsPage, Names::kMatchRulesPage};

/// The player's choice in a list of the pages.
struct ListChoice
{
    i32 mIndex = 0;          // console variable
    bool mHasChanged = true; // since the last update
};

struct ServerSettingsPage
{
    HostSettings mEdited;
    HostSettings mGiven; // mEdited before the host changed it
    ListChoice mMode;
    ListChoice mMap;
    ListChoice mDifficulty;
    ListChoice mSimulatedPlayers;
    i32 mPreviousMap = 0;
    bool mIsBegun = false;    // stays true while the player moves between the pages
    DifficultyChoice mOwnMix; // offered only if its mPreset is 0
    // Which rules the pages show in addition to the general ones
    bool mShowsTagRules = false;
    bool mShowsFlagRules = false;
    bool mShowsDominationRules = false;
};
ServerSettingsPage sPage;
u32 sServersLimit; // players; 0: not limited by "Lobby.MaxPlayers"
}

const char16_t *GetGameTypeName(GameMode mode)
{
    char key[64];
    FormatString(key, sizeof key, "Mode.%s", mode < GameMode::Unknown ? GetGameModeName(mode) : "");
    return GetMenuText(key);
}

const char16_t *GetDifficultyName(NameHash preset)
{
    const auto *name = std::ranges::find(kPresets, preset, [](const char *text) { return HashName(text); });
    char key[32];
    FormatString(key, sizeof key, "Difficulty.%s", name == std::end(kPresets) ? "own" : *name);
    return GetMenuText(key);
}

const LevelEntry *FindMap(NameHash level, GameMode mode)
{
    return IsAdversarialMode(mode) ? FindMatchLevel(level) : FindLevelEntry(level);
}

const LevelEntry *GetMapOfMode(u32 index, GameMode mode)
{
    if (IsAdversarialMode(mode))
    {
        return GetMatchLevel(index);
    }
    const u32 reached = AreMissionsUnlocked() ? kLevelsInList : GetCampaignProgressIndex(false) + 1;
    const u32 farthest = mode == GameMode::CoopCampaign ? reached : 0;
    for (u32 place = 0; place < std::min(farthest, kLevelsInList); ++place)
    {
        const LevelEntry *level = GetListedLevel(place, LevelList::Campaign);
        if (level && index-- == 0)
        {
            return level;
        }
    }
    return nullptr;
}

static NameHash GetMapNameHash(i32 index, GameMode mode)
{
    const LevelEntry *level = index < 0 ? nullptr : GetMapOfMode(static_cast<u32>(index), mode);
    return level ? GetLevelEntryNameHash(*level) : 0;
}

/// Returns 0 if the map isn't in the list.
static i32 FindMapIndex(NameHash level, GameMode mode)
{
    i32 index = 0;
    while (GetMapOfMode(static_cast<u32>(index), mode) && GetMapNameHash(index, mode) != level)
    {
        ++index;
    }
    return GetMapOfMode(static_cast<u32>(index), mode) ? index : 0;
}

static void TakeUsualRules(GameRuleOptions &options, GameMode mode)
{
    options.mScoreLimit = static_cast<i32>(GetGameModeTraits(mode).mScoreLimit);
    options.mRespawnTime = static_cast<i32>(GetGameModeTraits(mode).mRespawnTime);
}

static void TakeOwnName(HostSettings &settings)
{
    char16_t name[33];
    GetUserName(name);
    CopyWideStringBounded(settings.mLobbyName, name, HostSettings::kTextSize);
}

HostSettings GetDefaultHostSettings()
{
    HostSettings settings;
    settings.mMode = GetFirstMode();
    const i32 map = FindMapIndex(gPlayerProfile.mProgress.mContinuedTogether, settings.mMode);
    settings.mLevel = GetMapNameHash(map, settings.mMode);
    settings.mMaximumPlayerCount = 4;
    TakeUsualRules(settings.mOptions, settings.mMode);
    settings.mOptions.mInfinitePistolAmmo = false;
    settings.mOptions.mSingleBulletReload = false;
    settings.mOptions.mBulletCam = !IsAdversarialMenuActive(); // in matches only if the host chooses it
    if (!IsAdversarialMenuActive())
    {
        const DifficultyChoice &difficulty = gPlayerProfile.mDifficultyTogether;
        settings.mOptions.mDifficulty = difficulty.mPreset;
        settings.mOptions.mAiDifficulty = difficulty.mAi;
        settings.mOptions.mWeaponDifficulty = difficulty.mWeapons;
        settings.mOptions.mTacticalDifficulty = difficulty.mTactics;
    }
    TakeOwnName(settings);
    return settings;
}

HostSettings GetUsualSettings(GameMode mode, u32 map)
{
    HostSettings settings = GetDefaultHostSettings();
    settings.mMode = mode;
    settings.mLevel = GetMapNameHash(static_cast<i32>(map), mode);
    TakeUsualRules(settings.mOptions, mode);
    return settings;
}

HostSettings &GetEditedSettings()
{
    return sPage.mEdited;
}

void ApplyLobbyGameSettings(const HostSettings &settings, bool isForced)
{
    sPage.mMode.mHasChanged |= isForced || settings.mMode != sPage.mEdited.mMode;
    sPage.mMap.mHasChanged |= isForced || settings.mLevel != sPage.mEdited.mLevel;
    sPage.mEdited = sPage.mGiven = settings;
    sPage.mMode.mIndex = std::max(static_cast<i32>(settings.mMode) - static_cast<i32>(GetFirstMode()), 0);
    sPage.mMap.mIndex = FindMapIndex(settings.mLevel, settings.mMode);
}

// Consequences of a choice

/// Selects the entry on each page that has the list.
static void SelectInList(const char *list, i32 index)
{
    for (const char *page : {Names::kMatchSettingsPage, Names::kCoopSettingsPage})
    {
        char name[64];
        FormatString(name, sizeof name, "%s.%s", page, list);
        if (ListBox *box = AsListBox(FindGUIWidget(HashName(name))))
        {
            box->SetListBoxSelection(index);
        }
    }
}

/// Sets a step that reaches a sensible score limit with a few presses.
static void SetScoreStep(GameMode mode)
{
    GUIWidget *line = FindGUIWidget(HashName("HostMatch.Score"));
    if (line && line->GetGUIObjectType() == GUIType::Numeric)
    {
        static_cast<Numeric *>(line)->SetNumericStep(static_cast<f32>(GetGameModeTraits(mode).mScoreStep));
    }
}

static void TakeMode()
{
    HostSettings &edited = sPage.mEdited;
    const GameMode mode = static_cast<GameMode>(sPage.mMode.mIndex + static_cast<i32>(GetFirstMode()));
    SetScoreStep(mode);
    SelectInList("Mode", sPage.mMode.mIndex);
    sPage.mShowsTagRules = GetGameModeTraits(mode).mHasTags;
    sPage.mShowsDominationRules = mode == GameMode::Domination;
    sPage.mShowsFlagRules = mode == GameMode::KeepTheFlag;
    if (edited.mMode == mode)
    {
        return; // keep the rules that the host has chosen for it
    }
    edited.mMode = std::min(mode, kLastMatchMode);
    TakeUsualRules(edited.mOptions, mode);
    if (mode == GameMode::AttackDefend)
    {
        edited.mOptions.mHasFixedFlags = false;
        edited.mMatchTimeLimit = 0;
    }
    else if (mode == GameMode::RifleVersusMachineGun)
    {
        edited.mOptions.mTagging = false;
    }
}

/// Applies the selected map, wrapping around at the ends.
static void TakeMap()
{
    const GameMode mode = sPage.mEdited.mMode;
    i32 &map = sPage.mMap.mIndex;
    i32 last = 0;
    while (GetMapOfMode(static_cast<u32>(last + 1), mode))
    {
        ++last;
    }
    if (map > last)
    {
        map = sPage.mPreviousMap == 0 ? last : 0;
    }
    sPage.mEdited.mLevel = GetMapNameHash(map, mode);
    sPage.mPreviousMap = map;
    SelectInList("Map", map);
}

static void TakeDifficulty()
{
    const i32 index = sPage.mDifficulty.mIndex;
    GameRuleOptions &options = sPage.mEdited.mOptions;
    if (index < kOwnMix)
    {
        const NameHash preset = HashName(kPresets[index]);
        gPlayerProfile.mDifficultyTogether = {preset, preset, preset, preset};
        SetDifficultyPreset(options, preset);
    }
    else if (sPage.mOwnMix.mPreset == 0)
    {
        gPlayerProfile.mDifficultyTogether = sPage.mOwnMix;
        SetAIDifficulty(options, sPage.mOwnMix.mAi);
        SetWeaponDifficulty(options, sPage.mOwnMix.mWeapons);
        SetTacticalDifficulty(options, sPage.mOwnMix.mTactics);
    }
    ChangeProfile(ProfileFile::Settings);
    SelectInList("Difficulty", index);
}

static u32 GetMostPlayers(GameMode mode)
{
    return IsAdversarialMode(mode) ? 12 : 4;
}

/// Keeps the limit at or above the number of players in the lobby, so that nobody has to leave when players join while
/// the host is editing.
static void UpdatePlayerRange()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const u32 fewest = std::max(members ? members->GetCount() : 0, 2u);
    const u32 most = std::max(GetMostPlayers(sPage.mEdited.mMode), fewest);
    if (Var *players = FindConsoleVariable(u"Frontend.ServerSettings.MaxPlayers"))
    {
        players->mMinimum.mInt = static_cast<i32>(fewest);
        players->mMaximum.mInt = static_cast<i32>(most);
    }
    sPage.mEdited.mMaximumPlayerCount = std::clamp(sPage.mEdited.mMaximumPlayerCount, fewest, most);
}

static void UpdateSettings()
{
    const bool isModeChanged = sPage.mMode.mHasChanged;
    if (isModeChanged)
    {
        TakeMode();
    }
    if (isModeChanged || sPage.mMap.mHasChanged)
    {
        if (isModeChanged && !IsAdversarialMenuActive() && !GetMapNameHash(sPage.mMap.mIndex, sPage.mEdited.mMode))
        {
            sPage.mMap.mIndex = 0;
        }
        TakeMap();
    }
    if (sPage.mDifficulty.mHasChanged)
    {
        TakeDifficulty();
    }
    if (sPage.mSimulatedPlayers.mHasChanged)
    {
        sPage.mEdited.mOptions.mSimulatedPlayers = sPage.mSimulatedPlayers.mIndex;
    }
    for (ListChoice *choice : {&sPage.mMode, &sPage.mMap, &sPage.mDifficulty, &sPage.mSimulatedPlayers})
    {
        choice->mHasChanged = false;
    }
    UpdatePlayerRange();
}

void DropEditedSettings()
{
    sPage.mIsBegun = false;
    ApplyLobbyGameSettings(gGameSettings, false);
}

void EndEditingSettings()
{
    if (!std::exchange(sPage.mIsBegun, false) || !GetLobby().IsLobbyActive())
    {
        DropEditedSettings();
    }
}

/// Starts with the default settings, or with those of the current lobby.
static void OpenSettings()
{
    if (std::exchange(sPage.mIsBegun, true))
    {
        return;
    }
    if (!GetLobby().GetMembers())
    {
        static_cast<HostSettings &>(gGameSettings) = GetDefaultHostSettings();
        ApplyLobbyGameSettings(gGameSettings, true);
    }
    else
    {
        ApplyLobbyGameSettings(gGameSettings, false);
        if (!sPage.mEdited.mLobbyName[0]) // without a name, others see the game under its host's
        {
            TakeOwnName(sPage.mEdited);
        }
    }
    const GameRuleOptions &options = sPage.mEdited.mOptions;
    const auto *place =
        std::ranges::find(kPresets, options.mDifficulty, [](const char *name) { return HashName(name); });
    sPage.mDifficulty = {static_cast<i32>(place - kPresets), false};
    if (sPage.mDifficulty.mIndex == kOwnMix)
    {
        sPage.mOwnMix = {0, options.mAiDifficulty, options.mWeaponDifficulty, options.mTacticalDifficulty};
    }
    sPage.mSimulatedPlayers = {sPage.mEdited.mOptions.mSimulatedPlayers, false};
    UpdateSettings();
}

/// Applies the settings to the game on this machine.
static void TakeSettings(const HostSettings &settings)
{
    static_cast<HostSettings &>(gGameSettings) = settings;
    char path[96];
    if (GetLevelPath(settings.mLevel, path, sizeof path))
    {
        SelectLevel(path);
    }
    ApplyGameModeFlags();
}

void HostLobby(const HostSettings &settings)
{
    TakeSettings(settings);
    LobbyOptions options;
    CopyWideStringBounded(options.mName, settings.mLobbyName, std::size(options.mName));
    CopyWideStringBounded(options.mPassword, settings.mPassword, std::size(options.mPassword));
    GetLobby().CreateLobby(options);
}

static bool IsSettingsPageOpen()
{
    return std::ranges::any_of(kSettingsPages, [](const char *page) { return IsMenuPageListedOpen(HashName(page)); });
}

void ChangeHostedGame(const HostSettings &settings)
{
    if (GetLobby().GetMembers() && !GetLobby().IsLobbyActive())
    {
        return; // the host chooses the rules
    }
    TakeSettings(settings);
    if (GetLobby().IsLobbyActive())
    {
        LobbyMemberList &members = *GetLobby().GetMembers();
        members.SetLobbyTeamCount(GetTeamCountForGameType(settings.mMode));
        GetLobby().SetLobbyName(settings.mLobbyName);
        GetLobby().SetCapacity(settings.mMaximumPlayerCount);
        gGameSettings.mMaximumPlayerCount = members.mBlock.mCapacity;
    }
    ApplyLobbyGameSettings(gGameSettings, false);
}

void CommitEditedSettings()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    if (members && !members->mIsHosting) // he needs the settings if he becomes host
    {
        (void)ApplyLobbySettingsBlock(members->mBlock.mSettings);
        GetLobby().GetLobbyName(gGameSettings.mLobbyName);
        if (sPage.mEdited != static_cast<const HostSettings &>(gGameSettings))
        {
            ApplyLobbyGameSettings(gGameSettings, false);
        }
        return;
    }
    if (GetLobby().IsLobbyActive() && !IsSettingsPageOpen() &&
        sPage.mEdited != static_cast<const HostSettings &>(gGameSettings))
    {
        const bool isTyped = sPage.mEdited == sPage.mGiven; // "Match.ScoreLimit" changes the game itself
        ChangeHostedGame(isTyped ? HostSettings(gGameSettings) : sPage.mEdited);
    }
}

static bool CreateGame()
{
    if (GetLobby().GetState() != LobbyState::Idle)
    {
        return true;
    }
    HostLobby(sPage.mEdited);
    return true;
}

// Contents of the lists

template <bool (*kPrint)(i32 row)>
static bool ForRow(i32 row, bool noArgument)
{
    return !noArgument && row >= 0 && kPrint(row);
}

/// Lists the modes that can only be typed while the host has one of them: without its line, the list would choose
/// another.
static bool PrintModeOfList(i32 row)
{
    const GameMode end = !IsAdversarialMenuActive()                    ? kFirstMatchMode
                         : sPage.mEdited.mMode >= GameMode::Domination ? GameMode::Solo
                                                                       : GameMode::Domination;
    const i32 mode = row + static_cast<i32>(GetFirstMode());
    return mode < static_cast<i32>(end) && ConsolePrintLine(GetGameTypeName(static_cast<GameMode>(mode)));
}

static bool PrintMap(const LevelEntry *level)
{
    const char16_t *name = level ? GetLevelDisplayName(*level) : nullptr;
    return level && ConsolePrintLine(name ? name : u"");
}

static bool PrintMapOfList(i32 row)
{
    return PrintMap(GetMapOfMode(static_cast<u32>(row), sPage.mEdited.mMode));
}

static bool PrintChosenMode(i32 row)
{
    return row == 0 && ConsolePrintLine(GetGameTypeName(sPage.mEdited.mMode));
}

static bool PrintChosenMap(i32 row)
{
    const GameMode mode = sPage.mEdited.mMode;
    return row == 0 && PrintMap(GetMapOfMode(static_cast<u32>(FindMapIndex(sPage.mEdited.mLevel, mode)), mode));
}

static bool PrintDifficulty(i32 row)
{
    const bool isOffered = row < kOwnMix || (row == kOwnMix && sPage.mOwnMix.mPreset == 0);
    return isOffered && ConsolePrintLine(GetDifficultyName(row < kOwnMix ? HashName(kPresets[row]) : 0));
}

static bool PrintSimulatedPlayers(i32 count)
{
    constexpr i32 kMost = 4;
    return count <= kMost && (count == 0 ? PrintMenuText("Level.Off") : ConsolePrint(u"x%d", count));
}

static bool PrintIsNoCrossAllowed()
{
    const GameMode mode = sPage.mEdited.mMode;
    return PrintAnswer(mode == GameMode::TeamDeathmatch || mode == GameMode::TeamDistanceKing);
}

/// zero: text key for an amount of 0.
template <auto kGet>
static bool PrintAmount(const char16_t *format, const char *zero)
{
    const i32 amount = static_cast<i32>(kGet());
    return amount == 0 && zero ? PrintMenuText(zero) : ConsolePrint(format, amount);
}

static u32 GetPlayers()
{
    return sPage.mEdited.mMaximumPlayerCount;
}
static u32 GetTimeLimit()
{
    return sPage.mEdited.mMatchTimeLimit;
}
static i32 GetScoreLimit()
{
    return sPage.mEdited.mOptions.mScoreLimit;
}
static i32 GetRespawnTime()
{
    return sPage.mEdited.mOptions.mRespawnTime;
}

static bool PrintModeNote()
{
    char key[64];
    FormatString(key, sizeof key, "Mode.%s.Note", GetGameModeName(sPage.mEdited.mMode));
    return PrintMenuText(key);
}

static void RegisterAmounts()
{
#define AMOUNT(name) u"Frontend.ServerSettings.Pop." name
    RegisterCommand(AMOUNT("ModeNote"), PrintModeNote);
    RegisterCommand(AMOUNT("Players"), [] { return PrintAmount<GetPlayers>(u"%d", nullptr); });
    RegisterCommand(AMOUNT("TimeLimit"), [] { return PrintAmount<GetTimeLimit>(u"%d min", "Host.NoLimit"); });
    RegisterCommand(AMOUNT("ScoreLimit"), [] { return PrintAmount<GetScoreLimit>(u"%d", "Host.NoLimit"); });
    RegisterCommand(AMOUNT("RespawnTime"), [] { return PrintAmount<GetRespawnTime>(u"%d s", nullptr); });
#undef AMOUNT
}

static void CancelEditing()
{
    ApplyLobbyGameSettings(gGameSettings, false);
    UpdateSettings();
}

/// Stores the text of a text box.
template <char16_t (HostSettings::*kText)[HostSettings::kTextSize]>
static bool AcceptText(const char16_t *text, bool noArgument)
{
    if (!noArgument)
    {
        CopyWideStringBounded(sPage.mEdited.*kText, text, HostSettings::kTextSize);
    }
    return true;
}

/// Sets the game's name from the console: dedicated servers have no page for it.
static bool SetName(const char16_t *text, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrintLine(gGameSettings.mLobbyName);
    }
    HostSettings settings = gGameSettings;
    CopyWideStringBounded(settings.mLobbyName, text, HostSettings::kTextSize);
    ChangeHostedGame(settings);
    return true;
}

/// Limits the number of players from the console. Nobody has to leave: a server applies the limit as players quit, and
/// after the match.
static bool SetMaxPlayers(i32 players, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"%u", sServersLimit != 0 ? sServersLimit : gGameSettings.mMaximumPlayerCount);
    }
    const u32 limit = std::clamp(static_cast<u32>(players), 2u, GetMostPlayers(gGameSettings.mMode));
    if (IsDedicatedServer())
    {
        sServersLimit = limit;
        return true;
    }
    if (GetLobby().GetPhase() != LobbyPhase::Lobby)
    {
        ConsolePrint(u"The number of players can't be changed during a match");
        return false;
    }
    HostSettings settings = gGameSettings;
    settings.mMaximumPlayerCount = limit;
    ChangeHostedGame(settings);
    return true;
}

void ApplyServersLimit()
{
    if (sServersLimit != 0)
    {
        GetLobby().SetCapacity(sServersLimit);
    }
}

static void RegisterChoice(const char16_t *name, ListChoice &choice, i32 maximum)
{
    RegisterIntVariable(name, &choice.mIndex, 0, maximum)->mChanged = &choice.mHasChanged;
}

void RegisterServerSettings()
{
#define SERVER(name) u"Frontend.ServerSettings." name
    constexpr i32 kMostLines = 100;
    sPage = {};
    sServersLimit = 0;
    RegisterGameSettingsVariables(sPage.mEdited, SERVER(""));
    RegisterChoice(SERVER("GameTypeIndex"), sPage.mMode, kMostLines);
    RegisterChoice(SERVER("MapIndex"), sPage.mMap, kMostLines);
    RegisterChoice(SERVER("CurrentDifficultyIndex"), sPage.mDifficulty, kOwnMix);
    RegisterChoice(SERVER("CurrentSimulatePlayerIndex"), sPage.mSimulatedPlayers, 4);
    RegisterBoolVariable(SERVER("IsTagHarvestSelected"), &sPage.mShowsTagRules);
    RegisterBoolVariable(SERVER("IsKTFSelected"), &sPage.mShowsFlagRules);
    RegisterBoolVariable(SERVER("IsDominationSelected"), &sPage.mShowsDominationRules);
    RegisterCommand(SERVER("Init"),
                    RunAction<OpenSettings>,
                    "Initialise settings for lobby creation and altering existing lobby settings.");
    RegisterCommand(SERVER("Update"), RunAction<UpdateSettings>);
    RegisterCommand(SERVER("DeInit"), [] { return true; });
    RegisterCommand(SERVER("Accept"), [] { return true; });
    RegisterCommand(SERVER("Create"), CreateGame, "Initialise lobby, assign game settings and trigger lobby creation.");
    RegisterCommand(SERVER("Cancel"), RunAction<CancelEditing>);
    RegisterRawTextCommand(SERVER("AcceptLobbyName"), AcceptText<&HostSettings::mLobbyName>);
    RegisterRawTextCommand(SERVER("AcceptLobbyPassword"), AcceptText<&HostSettings::mPassword>)->mSecret = true;
    RegisterUnsignedCommand(SERVER("PopulateGameTypeList"), ForRow<PrintModeOfList>);
    RegisterUnsignedCommand(SERVER("PopulateMapList"), ForRow<PrintMapOfList>);
    RegisterUnsignedCommand(SERVER("PopulateMapGametype"), ForRow<PrintChosenMode>);
    RegisterUnsignedCommand(SERVER("PopulateMapName"), ForRow<PrintChosenMap>);
    RegisterCommand(
        SERVER("IsTeamGame"),
        [] { return PrintAnswer(IsTeamGameType(sPage.mEdited.mMode)); },
        "Return true is playing a team game mode.");
    RegisterCommand(
        SERVER("IsNoCrossAllowed"), PrintIsNoCrossAllowed, "Return true is selected game mode is valid for no cross.");
    RegisterUnsignedCommand(SERVER("PopulateDifficultyList"), ForRow<PrintDifficulty>);
    RegisterUnsignedCommand(SERVER("PopulateSimulatePlayerList"), ForRow<PrintSimulatedPlayers>);
    RegisterCommand(SERVER("GetSimulatePlayerString"),
                    [] { return PrintSimulatedPlayers(gGameSettings.mOptions.mSimulatedPlayers); });
    RegisterCommand(SERVER("IsInLobby"), [] { return PrintAnswer(GetLobby().GetMembers() != nullptr); });
    RegisterAmounts();
    const ConsolePermissionScope scope(kConsoleInputLine);
    RegisterRawTextCommand(u"Lobby.Name", SetName, "Sets the name that others see in their list of games");
    RegisterUnsignedCommand(
        u"Lobby.MaxPlayers", SetMaxPlayers, "Sets the maximum number of players. Changes nothing in a running match");
#undef SERVER
}
}
