#include "flow/core_commands.h"

#include "audio/space/occlusion.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/window/main_window.h"
#include "entity/core/machine_table.h"
#include "flow/app_state.h"
#include "flow/benchmark.h"
#include "flow/campaign_menu.h"
#include "flow/checkpoint.h"
#include "flow/content_box.h"
#include "flow/flow_steps.h"
#include "flow/front_end_loading.h"
#include "flow/level_commands.h"
#include "flow/match_commands.h"
#include "flow/partner_box.h"
#include "flow/restarts.h"
#include "frontend/frontend.h"
#include "frontend/screens/confirm_box.h"
#include "net/game/lobby_game.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "render/core/options.h"
#include "resources/data_names.h"

namespace Kovra
{
static bool StartGame(const char *level, bool noArgument)
{
    if (noArgument || GetApplicationState() != ApplicationState::FrontEnd)
    {
        return true;
    }
    if (IsHeldByLobby())
    {
        return false;
    }
    char path[96];
    FormatString(path, sizeof(path), "Envs/%s.pc", level);
    gGameSettings.mMode = GameMode::Solo; // the last game may have been a match
    gGameSettings.mMatchTimeLimit = 0;
    PlayAlone(path);
    return true;
}

static bool QuitToFrontEnd()
{
    QuitNetworkGame();
    return true;
}

static void LeaveLevel()
{
    if (!HastenResults())
    {
        QuitNetworkGame();
    }
}

/// Returns true if the game ends for others too when this player leaves. Not once it is decided: the others still see
/// the last scene and their results.
static bool EndsGameForOthers()
{
    return IsMultiplayerGame() && IsHost() && GetPlayers().mCount > 1 && !IsLevelComplete();
}

static bool AskToLeave()
{
    const char *question = EndsGameForOthers()                        ? "Question.EndForAll"
                           : IsMultiplayerGame() || IsLevelComplete() ? "Question.LeaveGame"
                                                                      : Names::kLeaveQuestion;
    ShowConfirmBox(question, LeaveLevel);
    return true;
}

static bool Restart()
{
    RestartFromCheckpoint(false);
    return true;
}

static bool AskToRestart()
{
    const char *question = CanGoBack() ? Names::kRestartPastCheckpointQuestion : Names::kRestartQuestion;
    ShowConfirmBox(question, [] { RestartFromCheckpoint(false); });
    return true;
}

static bool AskToQuitProgram()
{
    const char *question = GetApplicationState() != ApplicationState::InLevel ? Names::kQuitQuestion
                           : EndsGameForOthers()                              ? "Question.EndForAll"
                           : IsMultiplayerGame() || IsLevelComplete()         ? Names::kQuitQuestion
                                                                              : "Question.QuitLevel";
    ShowConfirmBox(question, [] { RequestApplicationState(ApplicationState::Quit); });
    return true;
}

/// Registers the commands that players type. The others are for the menus.
static void RegisterTypedCommands()
{
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterCommand(u"Core.Quit", QuitToFrontEnd);
    RegisterCommand(u"Core.Restart", Restart);
    RegisterTextCommand(
        u"Core.StartGame", StartGame, "Starts a single player game from the front end, using the given level name");
}

static void RegisterCoreCommands()
{
    RegisterTypedCommands();
    RegisterCommand(u"Core.OnQuitPressed", AskToLeave);
    RegisterCommand(u"Core.OnRestartPressed", AskToRestart);
    RegisterCommand(u"Core.OnQuitApplicationPressed", AskToQuitProgram);
    RegisterCommand(u"Core.DXVersionText", [] { return ConsolePrint(u"%s", IsFeatureLevel11() ? "DX11" : "DX10"); });
    RegisterGamePadFlag();
    RegisterFrontEndWorld();
}

static void PrintVersion()
{
    ConsolePrint(u"Corvane: Velmoran v%s", kProductVersion);
}

static constexpr FlowStep kSteps[] = {
    {"audio: what walls keep back", StartGameOcclusion},
    {"\"Core.\" commands", RegisterCoreCommands},
    {"checkpoints", StartCheckpoints},
    {"restarts with others", StartRestarts},
    {"who waits for others is told so", StartPartnerBox},
    {"content that is installed meanwhile", StartContentBox},
    {"names of the in-game menus", RegisterLevelCommands},
    {"matches without a lobby", RegisterMatchCommands},
    {"campaign in the menus", RegisterCampaignCommands},
    {"benchmark", RegisterBenchmarkCommands},
    {"menus, their pages and commands", StartFrontEnd},
    {"version", PrintVersion},
};

void InitGame()
{
    RunFlowSteps(kSteps);
}
}
