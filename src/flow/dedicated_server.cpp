#include "flow/dedicated_server.h"

#include "core/console/print.h"
#include "core/console/run.h"
#include "core/startup/command_line.h"
#include "core/text/wide_text.h"
#include "flow/match_commands.h"
#include "frontend/frontend.h"
#include "frontend/online/map_rotation.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby.h"
#include "platform/system/standard_input.h"
#include "play/disconnect_reason.h"
#include "play/game_settings.h"
#include "play/program_state.h"
#include "play/server_mode.h"

#include <iterator>

namespace Kovra
{
/// Whoever has started it reads why there is no server.
static void GiveUp(const char *reason)
{
    ConsolePrint(u"%S", reason);
    RequestApplicationState(ApplicationState::Quit);
}

static void OpenServerLobby()
{
    char match[96];
    GetCommandLineString("-server", match, sizeof(match));
    if (!ChooseMatch(match))
    {
        return GiveUp(
            "-server= needs a match mode, such as CTF, and perhaps a map, such as \"CTF Sluice/Sluice_LVL01\"");
    }
    BeginMapRotation();
    LobbyOptions options = {.mIsServer = true};
    CopyWideStringBounded(options.mName, gGameSettings.mLobbyName, std::size(options.mName)); // "Lobby.Name"
    GetLobby().CreateLobby(options);
    if (GetLobby().GetError() != DisconnectReason::None)
    {
        return GiveUp("No free port for the server");
    }
    ConsolePrint(u"Server listening on port %u", GetLobby().GetServerPort());
}

void RunServerInput()
{
    char text[128];
    while (IsDedicatedServer() && GetLobby().IsInitialised() && ReadInputLine(text, sizeof(text)))
    {
        char16_t line[std::size(text)];
        WidenText(line, text, std::size(line));
        ExecuteConsoleLine(line, ConsoleLineSource::Program);
    }
}

void UpdateDedicatedServer()
{
    if (!IsDedicatedServer() || GetRequestedApplicationState() != ApplicationState::FrontEnd)
    {
        return;
    }
    if (GetFeSubState() == FeTitle)
    {
        RequestFeSubState(FeMainMenu);
    }
    else if (GetFeSubState() == FeMainMenu && !GetLobby().IsInitialised())
    {
        // The lobby opens in the next frame: what is typed by then, such as its password, counts for it.
        SetConsoleStandardOutput(true); // nobody looks at its window
        InitLobbyController() ? void() : GiveUp("The network can't be used");
    }
    else if (GetFeSubState() == FeMainMenu && GetLobby().GetState() == LobbyState::Idle)
    {
        OpenServerLobby();
    }
}
}
