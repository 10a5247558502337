#include "flow/dedicated_server.h"

#include "core/console/lines.h"
#include "core/console/print.h"
#include "core/console/run.h"
#include "core/startup/command_line.h"
#include "core/text/utf8.h"
#include "core/text/wide_text.h"
#include "flow/match_commands.h"
#include "frontend/frontend.h"
#include "frontend/match/match_end.h"
#include "frontend/online/map_rotation.h"
#include "frontend/online/mode_questions.h"
#include "frontend/online/server_settings.h"
#include "game/match/match.h"
#include "net/game/lobby_game.h"
#include "net/links/socket_links.h"
#include "net/lobby/lobby.h"
#include "net/service/online_layer.h"
#include "platform/system/standard_input.h"
#include "play/disconnect_reason.h"
#include "play/game_settings.h"
#include "play/program_state.h"
#include "play/selected_level.h"
#include "play/server_mode.h"
#include "resources/levels/game_modes.h"
#include "resources/levels/level_catalogue.h"
#include "saves/users/local_user.h"

#include <cstring>
#include <iterator>

namespace Kovra
{
/// Tells the admin why there is no server.
static void GiveUp(const char *reason)
{
    ConsolePrint(u"%S", reason);
    EndWithFailure();
}

/// Returns true if "-ip=" has a value that is no address. The server would listen on all addresses.
static bool IsAddressMistyped()
{
    const char *address = FindCommandLineValue("ip");
    return address && std::strcmp(address, "0.0.0.0") != 0 && GetListeningAddress(false) == 0;
}

/// Starts with the default rules of the first match's mode. The console and the map rotation can change them.
static void StartServer()
{
    char match[96] = "";
    GetCommandLineString("-server", match, sizeof(match));
    if (!ChooseMatch(match))
    {
        return GiveUp(
            "-server= needs a match mode, such as CTF, and perhaps a map, such as \"CTF Sluice/Sluice_LVL01\"");
    }
    if (IsAddressMistyped())
    {
        return GiveUp("-ip= needs an address of this computer, such as 10.0.0.7");
    }
    const GameModeTraits &mode = GetGameModeTraits(gGameSettings.mMode);
    gGameSettings.mOptions.mScoreLimit = static_cast<i32>(mode.mScoreLimit);
    gGameSettings.mOptions.mRespawnTime = static_cast<i32>(mode.mRespawnTime);
    if (!InitLobbyController())
    {
        GiveUp(GetUserId() == 0
                   ? "The server can't save its key: the disk is full, or ~/.local/share is write-protected"
                   : "The network can't be used");
    }
}

static void OpenServerLobby()
{
    BeginMapRotation();
    LobbyOptions options = {.mIsServer = true};
    CopyWideStringBounded(options.mName, gGameSettings.mLobbyName, std::size(options.mName)); // "Lobby.Name"
    GetLobby().CreateLobby(options);
    if (GetLobby().GetError() != DisconnectReason::None)
    {
        return GiveUp("The server has no free port, or -ip= isn't an address of this computer");
    }
    const bool isLocal = GetOnlineNode().GetSettings().mThisMachineOnly;
    ConsolePrint(u"Server listening on port %u%S",
                 GetLobby().GetServerPort(),
                 isLocal ? ", for this machine only: GRAVECALL_ROOM is set" : "");
}

/// Tells the admin when a match starts and ends.
static void ReportMatch()
{
    static bool sIsRunning = false;
    if (IsMatchRunning() == sIsRunning)
    {
        return;
    }
    sIsRunning = !sIsRunning;
    if (!sIsRunning)
    {
        PrintMatchResult();
        return;
    }
    const LevelEntry *map = FindMatchLevel(GetCurrentLevelName());
    const char16_t *name = map ? GetLevelDisplayName(*map) : nullptr;
    ConsolePrint(u"Match started: %s (%S), time limit %u min, score limit %d, %u players",
                 name ? name : u"",
                 GetGameTypeShortName(gGameSettings.mMode),
                 gGameSettings.mMatchTimeLimit,
                 gGameSettings.mOptions.mScoreLimit,
                 GetLobby().GetMembers() ? GetLobby().GetMembers()->GetCount() : 0);
}

void RunServerConsole()
{
    if (!IsDedicatedServer())
    {
        return;
    }
    ReportMatch();
    char text[512];
    while (GetLobby().IsInitialised() && ReadInputLine(text, sizeof(text)))
    {
        char16_t line[kConsoleLineSize];
        WidenUtf8(line, text, std::size(line));
        ExecuteConsoleLine(line, ConsoleLineSource::Program);
        if (GetFeSubState() == FeMainMenu)
        {
            FollowModeNumber(); // before the next line, which may change the mode's usual rules
        }
    }
    if (GetLobby().GetState() == LobbyState::PreGame)
    {
        ApplyServersLimit();
        GetLobby().SendLobbySettings(); // a line may have changed them, also one by Rcon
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
        // The lobby opens in the next frame, so that commands typed by then, such as its password, still count.
        SetConsoleStandardOutput(true); // nobody looks at its window
        StartServer();
    }
    else if (GetFeSubState() == FeMainMenu && GetLobby().GetState() == LobbyState::Idle)
    {
        OpenServerLobby();
    }
}
}
