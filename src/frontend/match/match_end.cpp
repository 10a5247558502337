#include "frontend/match/match_end.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/team_mates.h"
#include "frontend/match/kill_notes.h"
#include "frontend/match/mode_notices.h"
#include "frontend/match/page_names.h"
#include "frontend/match/scoreboard.h"
#include "frontend/online/page_commands.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "game/match/match.h"
#include "game/moves/player/player_object.h"
#include "gui/gui.h"
#include "net/lobby/lobby.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr NameHash kEndPage = HashName(MatchNames::kEndPage);
static constexpr f32 kReadingTime = 15; // seconds

namespace
{
struct MatchView
{
    // The running match. Index 0: own team or player, 1: the opponents.
    i32 mScores[2] = {};
    f32 mProgress[2] = {};    // 0 to 1: share of the score limit
    bool mIsRecorded = false; // the match is over and the scores are final
    f32 mEndTime = -1;        // real seconds when the page of results opened; below 0: not yet
};
MatchView sView;
}

static bool HasTeams()
{
    return IsAdversarialGame() && HasTeamScores();
}

static i32 GetOwnTeam()
{
    return GetPlayerTeam(GetLocalPlayerEntityId());
}

static i32 GetOwnScore()
{
    const PlayerInfoRecord *record = FindPlayerRecord(GetLocalPlayerEntityId());
    return record ? record->mScore.mScore : 0;
}

/// Returns the best score of all other players.
static i32 GetBestScore()
{
    i32 best = 0;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const PlayerInfoRecord *record = FindPlayerRecord(player->GetId());
        best = record && player->GetId() != GetLocalPlayerEntityId() ? std::max(best, record->mScore.mScore) : best;
    }
    return best;
}

static void UpdateScores()
{
    const i32 own = GetOwnTeam();
    const bool isIn = own == 0 || own == 1;
    sView.mScores[0] = HasTeams() ? GetTeamScore(isIn ? static_cast<u32>(own) : 0) : GetOwnScore();
    sView.mScores[1] = HasTeams() ? GetTeamScore(isIn ? static_cast<u32>(1 - own) : 1) : GetBestScore();
    const i32 limit = gGameSettings.mOptions.mScoreLimit;
    for (u32 side = 0; side < 2; ++side)
    {
        sView.mProgress[side] =
            limit > 0 ? ClampToUnit(static_cast<f32>(sView.mScores[side]) / static_cast<f32>(limit)) : 0;
    }
}

static f32 GetReadingTime()
{
    return sView.mEndTime < 0 ? kReadingTime : kReadingTime - (gFrameTimer.mUnscaledTime - sView.mEndTime);
}

void UpdateMatchPages()
{
    if (!IsAdversarialGame())
    {
        return;
    }
    if (GetLevelState() == LevelState::Play)
    {
        sView.mEndTime = -1;
        sView.mIsRecorded = false;
        UpdateTeamLists();
        UpdateScores();
        UpdateKillNotes(gFrameTimer.mScaledFrameTime);
        UpdateModeNotices();
    }
    else if (IsMatchEndShown() && GetReadingTime() <= 0)
    {
        CloseMenuPage(kEndPage, false);
    }
}

void OpenMatchEnd()
{
    sView.mEndTime = gFrameTimer.mUnscaledTime;
    UpdateTeamLists(); // include the shot that ended the match
    UpdateScores();
    sView.mIsRecorded = true;
    CloseAllMenuPages(true);
    OpenMenuPage(kEndPage);
}

bool IsMatchEndShown()
{
    return IsMenuPageListedOpen(kEndPage);
}

// Console commands for the pages

template <i32 Side>
static bool PrintSideScore()
{
    return ConsolePrint(u"%d", sView.mScores[Side]);
}

/// Prints the score limit, or nothing if only time ends the match.
static bool PrintScoreLimit()
{
    const i32 limit = IsAdversarialGame() ? gGameSettings.mOptions.mScoreLimit : 0;
    return limit > 0 && ConsolePrint(GetMenuText("Match.ScoreLimit"), limit);
}

/// Returns whether both teams, or the two best players, have the same score.
static bool IsUndecided()
{
    const TeamList &all = GetTeamList(0);
    return HasTeams() ? GetBoardWinner() == kNoTeam
                      : all.mCount > 1 && all.mRows[0].mScore.mScore == all.mRows[1].mScore.mScore;
}

static bool IsWinning()
{
    return IsLocalNotBehind() && !IsUndecided();
}

static bool IsDrawing()
{
    return IsUndecided() && (HasTeams() || IsLocalNotBehind());
}

static bool IsLosing()
{
    return !IsLocalNotBehind();
}

/// Prints victory, defeat or draw for this machine's player.
static bool PrintResult()
{
    return PrintMenuText(IsDrawing() ? "Match.Draw" : IsWinning() ? "Match.Won" : "Match.Lost");
}

/// Prints the winner.
static bool PrintWinner()
{
    if (HasTeams())
    {
        const i32 winner = GetBoardWinner();
        return PrintMenuText(winner == kNoTeam ? "Match.NobodyWins" : winner == 0 ? "Match.RedWins" : "Match.BlueWins");
    }
    const TeamList &all = GetTeamList(0);
    return IsUndecided() ? PrintMenuText("Match.NobodyWins")
                         : ConsolePrintLine(all.mCount > 0 ? all.mRows[0].mName : u"");
}

/// Returns the text that says why the match is over.
static const char16_t *GetReason()
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), GetLevelResult().mWord);
    if (text && IsLevelComplete())
    {
        return text;
    }
    const auto outcome = static_cast<GameOutcome>(GetLevelResult().mOutcome);
    return GetMenuText(outcome == GameOutcome::TimeIsUp        ? "Match.TimeIsUp"
                       : outcome == GameOutcome::ScoreReached  ? "Match.ScoreReached"
                       : outcome == GameOutcome::TooFewPlayers ? "Match.TooFewPlayers"
                                                               : "Match.IsOver");
}

static bool PrintBestPlayer()
{
    const ScoreRow *best = FindBestPlayer();
    return ConsolePrintLine(best ? best->mName : u"");
}

static bool PrintBestScore()
{
    const ScoreRow *best = FindBestPlayer();
    return ConsolePrint(u"%.2f", best ? static_cast<f32>(best->mScore.mScore) : 0.0f);
}

static void PrintScores(const TeamList &team)
{
    for (u32 i = 0; i < team.mCount; ++i)
    {
        const ScoreRow &row = team.mRows[i];
        ConsolePrint(u"  %s: %d points, %u kills, %u deaths",
                     row.mName,
                     row.mScore.mScore,
                     u32(row.mScore.mKills),
                     u32(row.mScore.mDeaths));
    }
}

void PrintMatchResult()
{
    if (!IsLevelComplete() || GetLevelResult().mOutcome == static_cast<u32>(GameOutcome::HostLeaves))
    {
        ConsolePrint(u"Match ended without a result");
        return;
    }
    UpdateTeamLists(); // include the shot that ended the match
    ConsolePrint(u"Match ended. %s", GetReason());
    for (u32 team = 0; team < kMatchTeams; ++team)
    {
        if (HasTeams())
        {
            ConsolePrint(u"%S team: %d", team == 0 ? "Red" : "Blue", GetTeamList(team).mPoints);
        }
        PrintScores(GetTeamList(team));
    }
}

/// Prints the name that the host gave the game, or else the host's own.
static bool PrintHostName()
{
    char16_t name[kLobbyNameSize];
    GetLobby().GetLobbyName(name);
    return ConsolePrintLine(name[0] ? name : GetPlayerName(kHostId));
}

static bool PrintKillsOf(i32 index, bool noArgument)
{
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const PlayerInfoRecord *record = index-- == 0 ? FindPlayerRecord(player->GetId()) : nullptr;
        if (record)
        {
            return noArgument || ConsolePrint(u"%d", i32(record->mScore.mKills));
        }
    }
    return noArgument;
}

/// Prints the kills of the first player who isn't this machine's.
static bool PrintKillsOfOther()
{
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const PlayerInfoRecord *record =
            player->GetId() != GetLocalPlayerEntityId() ? FindPlayerRecord(player->GetId()) : nullptr;
        if (record)
        {
            return ConsolePrint(u"%d", i32(record->mScore.mKills));
        }
    }
    return false;
}

/// Allows a vote to restart whenever a level is running.
static bool MayRestart()
{
    return GetLevelState() == LevelState::Play || GetLevelState() == LevelState::Results;
}

static bool PrintReadingTime()
{
    return ConsolePrint(u"%d", static_cast<i32>(std::ceil(std::max(GetReadingTime(), 0.0f))));
}

static bool IsReadingTimeUp()
{
    return GetReadingTime() <= 0;
}

static bool SkipEnd()
{
    if (IsMatchEndShown())
    {
        CloseMenuPage(kEndPage, false);
    }
    return true;
}

static bool MayChangeTeam()
{
    return CanChangeTeam(GetLocalPlayerEntityId());
}

static bool ChangeTeam()
{
    if (MayChangeTeam())
    {
        ShowConfirmBox(MatchNames::kTeamQuestion,
                       []
                       {
                           AskForOtherTeam();
                           SetLocalPauseRequest(false); // return to the match
                       });
    }
    return true;
}

/// Prints the seconds until players can move.
static bool PrintWarmupTime()
{
    return ConsolePrint(u"%d", static_cast<i32>(std::ceil(GetMatchTimeLeft())));
}

void RegisterMatchNames()
{
    sView = {};
    RegisterScoreboards();
    RegisterKillNotes();
    RegisterModeNotices();
    constexpr i32 kMostPoints = 9999;
    RegisterIntVariable(u"Dravik2.Multiplayer.TDM.VAR.LocalScore", &sView.mScores[0], 0, kMostPoints);
    RegisterIntVariable(u"Dravik2.Multiplayer.TDM.VAR.OpposingScore", &sView.mScores[1], 0, kMostPoints);
    RegisterFloatVariable(u"Dravik2.Multiplayer.TDM.VAR.LocalScoreProgress", &sView.mProgress[0], 0, 1);
    RegisterFloatVariable(u"Dravik2.Multiplayer.TDM.VAR.OpposingScoreProgress", &sView.mProgress[1], 0, 1);
    RegisterBoolVariable(u"Dravik2.Multiplayer.EndGameStatsCalculated", &sView.mIsRecorded);
    RegisterCommand(u"Dravik2.Multiplayer.TDM.CMD.LocalScore", PrintSideScore<0>);
    RegisterCommand(u"Dravik2.Multiplayer.TDM.CMD.OpposingScore", PrintSideScore<1>);
    RegisterCommand(u"Dravik2.Multiplayer.Vis.IsLocalWinning", Answer<IsWinning>);
    RegisterCommand(u"Dravik2.Multiplayer.Vis.IsLocalDrawing", Answer<IsDrawing>);
    RegisterCommand(u"Dravik2.Multiplayer.Vis.IsLocalLosing", Answer<IsLosing>);
    RegisterCommand(u"Dravik2.Multiplayer.Pop.LocalWinLoseState", PrintResult);
    RegisterCommand(u"Dravik2.Multiplayer.Pop.CurrentLeaderName", PrintWinner);
    RegisterCommand(u"Dravik2.Multiplayer.MatchEndResultsMessage", [] { return ConsolePrintLine(GetReason()); });
    RegisterCommand(u"Dravik2.Multiplayer.MatchEndTimeOutRemaining", PrintReadingTime);
    RegisterCommand(u"Dravik2.Multiplayer.MatchEndTimeOutSkip", SkipEnd);
    RegisterCommand(u"Dravik2.Multiplayer.MVPName", PrintBestPlayer);
    RegisterCommand(u"Dravik2.Multiplayer.MVPScore", PrintBestScore);
    RegisterCommand(u"Dravik2.Multiplayer.HasMVP", [] { return ConsolePrint(u"%d", HasTeams() && FindBestPlayer()); });
    RegisterCommand(u"Dravik2.Multiplayer.Pop.HostName", PrintHostName);
    RegisterUnsignedCommand(u"Frontend.MP.PlayerKills", PrintKillsOf);
    RegisterCommand(u"Frontend.MP.RemotePlayerKills", PrintKillsOfOther);
    RegisterCommand(u"Frontend.MP.Command.RestartOptionValid", Answer<MayRestart>);
    RegisterCommand(u"Dravik2.Multiplayer.CanChangeTeam", Answer<MayChangeTeam>);
    RegisterCommand(u"Dravik2.Multiplayer.ChangeTeam", ChangeTeam);
    RegisterCommand(u"Dravik2.Multiplayer.ScoreLimit", PrintScoreLimit);
    RegisterCommand(u"Dravik2.Multiplayer.HasTeams", Answer<HasTeams>);
    RegisterCommand(u"Dravik2.Multiplayer.IsMatch", Answer<IsAdversarialGame>);
    RegisterCommand(u"DV2.HUD.RenderRespawnTimer", [] { return ConsolePrint(u"%d", gRespawnDisplay.mSeconds); });
    RegisterCommand(u"DV2.HUD.RenderWarmupTimer", PrintWarmupTime);
    RegisterCommand(u"Frontend.MP.LocalPlayerKills",
                    [] { return ConsolePrint(u"%d", GetGameStats().mCounters[u32(Statistic::Kills)]); });
    RegisterCommand(u"Frontend.MP.EndMatchCountdownZero", Answer<IsReadingTimeUp>);
    RegisterCommand(u"Frontend.MP.PopulateMatchEndTimer", PrintReadingTime);
    RegisterCommand(u"Frontend.MP.IsTeamVictorious", Answer<IsWinning>);
    RegisterCommand(u"Frontend.MP.IsTeamMatchADraw", Answer<IsDrawing>);
    RegisterCommand(u"Frontend.MP.MatchEndPosition",
                    [] { return !HasTeams() && ConsolePrint(u"%u", GetMatchPlace(GetLocalPlayerEntityId()) + 1); });
}
}
