#include "frontend/online/mode_questions.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/online/network_menus.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/server_settings.h"
#include "frontend/online/setting_names.h"
#include "net/lobby/lobby.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/selected_level.h"
#include "play/server_mode.h"
#include "resources/levels/level_catalogue.h"
#include "saves/profile/player_profile.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr i32 kLastModeNumber = static_cast<i32>(kLastMatchMode);
static i32 sModeNumber; // console variable
static bool sIsModeSet; // the console has set it since the last frame

static GameMode GetMode()
{
    return gGameSettings.mMode;
}

template <GameMode... kModes>
static bool IsOneOf()
{
    return ((GetMode() == kModes) || ...);
}

static bool IsTeamGame()
{
    return IsTeamGameType(GetMode());
}

static bool IsCompetitiveCoop()
{
    return IsCoopMultiplayerGame() && gGameSettings.mIsCompetitiveCoop;
}

static bool IsCoopMenuActive()
{
    return !gGameSettings.mIsCampaign && !IsAdversarialMenuActive();
}

static bool IsCompetitiveCoopMenuActive()
{
    return IsCoopMenuActive() && gGameSettings.mIsCompetitiveCoop;
}

static bool IsGameEnding()
{
    return GetLevelState() != LevelState::None && IsLevelComplete();
}

static bool IsTimedMatch()
{
    return IsAdversarialGame() && gGameSettings.mMatchTimeLimit > 0;
}

static bool IsTimerShown()
{
    return IsTimedMatch() && GetLevelState() == LevelState::Play;
}

/// Returns whether pages can pause the game: only if nobody else would have to wait.
static bool DoesGamePause()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return !IsMultiplayerGame() || (IsCoopMultiplayerGame() && members && members->GetCount() == 1);
}

namespace
{
struct Question
{
    const char16_t *mName;
    bool (*mAsk)();
    const char *mHelp = nullptr;
};

constexpr Question kQuestions[] = {
    {u"IsTeamGame", IsTeamGame, "Return true is playing a team game mode."},
    {u"IsCampaign", IsOneOf<GameMode::CoopCampaign, GameMode::Solo>, "Returns true is playing a campaign."},
    {u"IsCoopMP", IsCoopMultiplayerGame, "Return true if playing a coop mulitplayer game mode."},
    {u"IsCompetitiveCoopMP", IsCompetitiveCoop, "Return true if playing a competitive coop mulitplayer game mode."},
    {u"IsAdversarialMP", IsAdversarialGame, "Return true if playing a adversarial mulitplayer game mode."},
    {u"IsCoopFE", IsCoopMenuActive, "Return true if in a coop mulitplayer front end."},
    {u"IsCompetitiveCoopFE",
     IsCompetitiveCoopMenuActive,
     "Return true if in a competitive coop mulitplayer front end."},
    {u"IsGameEnding", IsGameEnding},
    {u"IsSubmissionBuild", [] { return false; }},
    {u"IsAdversarialFE", IsAdversarialMenuActive, "Return true if in a adversarial mulitplayer front end."},
    {u"DisplayAMPTimer", IsTimerShown, "Return true if we should display the timer for AMP games."},
    {u"IsTimedDeathMatch", IsTimedMatch, "Return true if playing a timed adversarial game mode."},
    {u"IsDeathMatch",
     IsOneOf<GameMode::TeamDeathmatch, GameMode::Deathmatch>,
     "Return true if playing a death match game mode."},
    {u"IsDistanceKing",
     IsOneOf<GameMode::TeamDistanceKing, GameMode::DistanceKing>,
     "Return true if playing a distance king game mode."},
    {u"IsBombingRun", IsOneOf<GameMode::CoopBombingRun>},
    {u"IsKeepTheFlag", IsOneOf<GameMode::KeepTheFlag>, "Return true if playing a 'Keep The Flag' game mode."},
    {u"IsRifleVsMG", IsOneOf<GameMode::RifleVersusMachineGun>, "Return true if playing a 'Rifle Vs MG' game mode."},
    {u"IsTagHarvest",
     IsOneOf<GameMode::TagHarvest, GameMode::TeamTagHarvest>,
     "Return true if playing a 'Tag Harvest' game mode."},
    {u"IsDomination", IsOneOf<GameMode::Domination>, "Return true if playing a domination game mode."},
    {u"DoesGamePause", DoesGamePause, "Return true if playing solo, either in SP or 1 player coop."},
};
}

template <u32 kQuestion>
static bool AnswerQuestion()
{
    return PrintAnswer(kQuestions[kQuestion].mAsk());
}

template <u32... kNumbers>
static void RegisterQuestions(std::integer_sequence<u32, kNumbers...>)
{
    char16_t name[64];
    ((FormatWideString(name, std::size(name), u"Dravik2.Settings.%s", kQuestions[kNumbers].mName),
      RegisterCommand(name, AnswerQuestion<kNumbers>, kQuestions[kNumbers].mHelp)),
     ...);
}

static bool PrintLevelName()
{
    const NameHash name = GetCurrentLevelName();
    const LevelEntry *level = IsAdversarialMode(GetMode()) ? FindMatchLevel(name) : FindLevelEntry(name);
    const char16_t *text = level ? GetLevelDisplayName(*level) : nullptr;
    return ConsolePrintLine(text ? text : u"");
}

/// Returns whether the mode can be changed to this one: only by the lobby's host or a server, whose lobby may not be
/// open yet, and never between missions and matches.
static bool MayHostMode(GameMode mode)
{
    return (GetLobby().IsLobbyActive() || IsDedicatedServer()) &&
           IsAdversarialMode(mode) == IsAdversarialMode(GetMode()) && GetMapOfMode(0, mode);
}

void FollowModeNumber()
{
    if (const auto mode = static_cast<GameMode>(sModeNumber); std::exchange(sIsModeSet, false) && MayHostMode(mode))
    {
        const GameRuleOptions usual = GetUsualSettings(mode, 0).mOptions;
        HostSettings settings = gGameSettings;
        settings.mMode = mode;
        settings.mOptions.mScoreLimit = usual.mScoreLimit; // modes score at different rates
        settings.mOptions.mRespawnTime = usual.mRespawnTime;
        ChangeHostedGame(settings);
    }
    sModeNumber = std::min(static_cast<i32>(GetMode()), kLastModeNumber);
}

void RegisterModeQuestions()
{
#define SETTINGS(name) u"Dravik2.Settings." name
    GameRuleOptions &options = gGameSettings.mOptions;
    sModeNumber = 0;
    sIsModeSet = false;
    RegisterQuestions(std::make_integer_sequence<u32, std::size(kQuestions)>());
    RegisterCommand(
        SETTINGS("NumOfTeams"),
        [] { return ConsolePrint(u"%d", static_cast<i32>(GetTeamCountForGameType(GetMode()))); },
        "Return number of teams.");
    RegisterCommand(SETTINGS("DisplayLevelName"), PrintLevelName);
    {
        const ConsolePermissionScope scope(kConsoleEveryone); // also reaches modes that no list offers
        RegisterIntVariable(SETTINGS("GameType"), &sModeNumber, 0, kLastModeNumber)->mChanged = &sIsModeSet;
    }
    RegisterBoolVariable(SETTINGS("IsServer"), &gGameSettings.mIsHosting)->mReadOnly = true;
    RegisterBoolVariable(SETTINGS("IsSinglePlayer"), &gGameSettings.mIsCampaign)->mReadOnly = true;
    RegisterStoredGameSettingsVariables(gGameSettings, SETTINGS(""));
    RegisterFloatVariable(SETTINGS("GameTypes.CTF.FlagRespawnTime"), &gGameSettings.mFlags.mRespawnTime, 1, 30);
    RegisterIntVariable(SETTINGS("GameTypes.CTF.FlagDefenceTime"), &gGameSettings.mFlags.mDefenceTime, 60, 600);
    RegisterIntVariable(SETTINGS("GameTypes.CTF.FlagCaptureTime"), &gGameSettings.mFlags.mCaptureTime, 3, 30);
    // Aliases
    RegisterBoolVariable(SETTINGS("FriendlyFireOn"), &options.mFriendlyFire);
    RegisterBoolVariable(u"Player.UseSpectatorCamera", &options.mSpectatorCam);
    RegisterBoolVariable(u"Player.UseDeathCamera", &options.mDeathCam);
    RegisterBoolVariable(u"Dravik2.ScopeGlint.Enabled", &options.mScopeGlint);
    RegisterBoolVariable(u"Profile.TutorialsEnabled", &gPlayerProfile.mOptions.mHasTutorials);
    RegisterBoolVariable(u"Profile.DisplayObjectiveMarkers", &gPlayerProfile.mOptions.mShowsObjectiveMarkers);
#undef SETTINGS
}
}
