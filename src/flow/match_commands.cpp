#include "flow/match_commands.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "net/game/network_game.h"
#include "net/lobby/lobby.h"
#include "play/game_settings.h"
#include "play/program_state.h"
#include "play/selected_level.h"
#include "play/server_mode.h"
#include "resources/data_names.h"
#include "resources/files/data_file.h"
#include "resources/levels/game_modes.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static constexpr char16_t kScoreLimit[] = u"Match.ScoreLimit", kWarmupTime[] = u"Match.WarmupTime";

bool ChooseMatch(const char *text)
{
    constexpr u32 kMostPlayers = 12, kUsualTime = 10; // minutes
    const GameMode mode = ParseGameTypeName(text);
    if (!IsAdversarialMode(mode))
    {
        return !ConsolePrint(u"Unknown mode \"%S\"", text);
    }
    const char *space = std::strchr(text, ' ');
    char path[96];
    FormatString(path, sizeof(path), "Envs/%s.pc", space ? space + 1 : Names::kFortLevel);
    if (!FileExists(path))
    {
        return !ConsolePrint(u"Unknown map \"%S\"", space ? space + 1 : path);
    }
    gGameSettings.mIsCampaign = false;
    gGameSettings.mMode = mode;
    ApplyGameModeFlags();
    gGameSettings.mMaximumPlayerCount = kMostPlayers;
    gGameSettings.mOptions.mBulletCam = false; // unless the host allows it later
    if (gGameSettings.mMatchTimeLimit == 0)
    {
        gGameSettings.mMatchTimeLimit = kUsualTime;
    }
    SelectLevel(path);
    return true;
}

bool IsHeldByLobby()
{
    return IsDedicatedServer() ? ConsolePrint(u"A server hosts the match of -server= or of its map rotation")
                               : GetLobby().GetMembers() && ConsolePrint(u"Not from a lobby: its members can't follow");
}

static bool EnterMatch(const char *text, bool isHosting)
{
    if (IsHeldByLobby() || !ChooseMatch(text))
    {
        return false;
    }
    gGameSettings.mIsNetworked = true;
    gGameSettings.mIsHosting = isHosting;
    RequestApplicationState(ApplicationState::InLevel);
    return true;
}

static bool HostMatch(const char *text, bool)
{
    return GetApplicationState() != ApplicationState::FrontEnd || EnterMatch(text, true);
}

static bool JoinMatch(const char *text, bool)
{
    if (GetApplicationState() != ApplicationState::FrontEnd)
    {
        return false;
    }
    const u32 length = static_cast<u32>(std::strcspn(text, " "));
    char address[64];
    FormatString(address, std::min<u32>(sizeof(address), length + 1), "%s", text);
    SetGameHost(address);
    return EnterMatch(text + length + (text[length] != 0), false);
}

void RegisterMatchCommands()
{
    const ConsolePermissionScope scope(kConsoleEveryone);
    constexpr i32 kLongest = 60, kMostPoints = 9999;
    RegisterTextCommand(
        u"Core.HostMatch",
        HostMatch,
        "Hosts a match: give the mode (TDM, DM, TDK, DK, CTF, TH, TTH), then the level (default: the fort)")
        ->mNeedsArgument = true;
    RegisterTextCommand(u"Core.JoinMatch",
                        JoinMatch,
                        "Joins a match: give the host's address, then mode and level as for Core.HostMatch")
        ->mNeedsArgument = true;
    RegisterIntVariable(kScoreLimit, &gGameSettings.mOptions.mScoreLimit, 0, kMostPoints);
    RegisterIntVariable(kWarmupTime, &gGameSettings.mOptions.mWarmupTime, 0, kLongest);
}

static void SetNumbersLocked(bool isLocked)
{
    for (const char16_t *name : {kScoreLimit, kWarmupTime})
    {
        if (Var *number = FindConsoleVariable(name))
        {
            number->mReadOnly = isLocked;
        }
    }
}

void LockMatchNumbers()
{
    SetNumbersLocked(IsAdversarialGame() && !GetLobby().IsServer());
}

void UnlockMatchNumbers()
{
    SetNumbersLocked(false);
}
}
