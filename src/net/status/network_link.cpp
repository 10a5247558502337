#include "net/status/network_link.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "net/game/lobby_game.h"
#include "net/service/online_layer.h"
#include "saves/users/local_user.h"

namespace Kovra
{
static constexpr i32 kHasFailed = 1024;
static constexpr i32 kLastType = 4;

/// The values that the console shows.
static struct
{
    i32 mStatus;
    i32 mType;
    i32 mError;
    i32 mLevel;
    i32 mProgress;
} sLink;

bool IsNetworkLinkConnected(NetworkLinkLevel level)
{
    return level == NetworkLinkLevel::Basic ? GetUserId() != 0 : IsSteamRunning() && GetOnlineNode().IsConnected();
}

void UpdateNetworkLink()
{
    const bool isFull = IsNetworkLinkConnected(NetworkLinkLevel::Full);
    sLink.mLevel = isFull;
    sLink.mStatus = i32(isFull ? NetworkLinkStatus::Connected : NetworkLinkStatus::Disconnected);
    sLink.mProgress = isFull ? 100 : 0;
}

bool StartNetworkLink(i32 type)
{
    if (type < 0 || type > kLastType)
    {
        ConsolePrint(u"invalid netlink type");
        return false;
    }
    sLink.mType = type;
    sLink.mError = InitLobbyController() ? 0 : kHasFailed;
    UpdateNetworkLink();
    return sLink.mError == 0;
}

bool DisconnectNetworkLink()
{
    if (!IsNetworkLinkConnected(NetworkLinkLevel::Full))
    {
        return false;
    }
    ShutdownLobbyController();
    UpdateNetworkLink();
    return true;
}

// Console commands

static bool Connect(i32 type, bool)
{
    StartNetworkLink(type);
    return true;
}

static bool Disconnect()
{
    DisconnectNetworkLink();
    return true;
}

static bool ResetError()
{
    sLink.mError = 0;
    return true;
}

static bool IsDisconnected()
{
    return ConsolePrint(sLink.mStatus == 0 ? u"1" : u"0");
}

// Online layer

template <auto kDo>
static bool WhileLayerRuns()
{
    return IsSteamRunning() ? kDo() : ConsolePrint(u"Steamworks client is not initialised\n");
}

static bool StartTalking()
{
    GetVoiceChat().StartVoiceChat();
    return true;
}

static bool StopTalking()
{
    GetVoiceChat().StopVoiceChat();
    return true;
}

static void RegisterSteamCommands()
{
    RegisterCommand(u"Network.Steam.Status",
                    WhileLayerRuns<[] { return ConsolePrint(u"Steamworks client is initialised\n"); }>);
    RegisterCommand(u"Network.Steam.Voice.Enable", WhileLayerRuns<StartTalking>);
    RegisterCommand(u"Network.Steam.Voice.Disable", WhileLayerRuns<StopTalking>);
    RegisterCommand(u"Network.Steam.Voice.IsEnabled",
                    WhileLayerRuns<[] { return ConsolePrint(GetVoiceChat().IsRecording() ? u"1" : u"0"); }>);
}

static void RegisterLinkVariable(const char16_t *name, i32 &value, i32 maximum, const char *help)
{
    Var *variable = SetConsoleVariableHelp(RegisterIntVariable(name, &value, 0, maximum), help);
    variable->mReadOnly = true;
}

void RegisterNetLinkCommands()
{
    RegisterSteamCommands();
    RegisterCommand(u"Network.Netlink.API", [] { return ConsolePrintLine(IsSteamRunning() ? u"" : u"None"); });
    RegisterIntCommand(
        u"Network.NetLink.Connect", Connect, "initiate network startup with type (0 = internet, 1 = LAN, 2 = Adhoc)");
    RegisterCommand(u"Network.NetLink.Disconnect", Disconnect, "initiate network shutdown");
    RegisterCommand(
        u"Network.NetLink.ResetError", ResetError, "if connection state is 'dropped' change it to 'disconnected'");
    RegisterCommand(u"Network.NetLink.IsDisconnected", IsDisconnected, "use to detect error conditions");
    RegisterLinkVariable(u"Network.NetLink.Status",
                         sLink.mStatus,
                         5,
                         "Network Link Status:\n 0=discon, 1=cncting, 2=conn, 4=dcncting, 5=onlncnf\n\n"
                         "255=chk gspy, 1277=gspy unavail, 1278=gspy temp unavail, 1279=gspy DNSfail\n\n"
                         " 512=dropped, 513=duplogon, 514=signedout\n\n 1024=failed, 1025=prntlctrl, 1026=notsignedin");
    RegisterLinkVariable(
        u"Network.NetLink.Type", sLink.mType, kLastType, "network link type:\n 0 = internet, 1 = LAN, 2 = Adhoc");
    RegisterLinkVariable(u"Network.NetLink.Error", sLink.mError, 0xFFFF, "network error");
    RegisterLinkVariable(u"Network.NetLink.Level",
                         sLink.mLevel,
                         1,
                         "network level type: 0=Basic Backend (Singleplayer), 1=Full Multiplayer");
    RegisterLinkVariable(u"Network.NetLink.Progress",
                         sLink.mProgress,
                         100,
                         "network link progress: progress of the current state, range = 0 -> 100");
}
}
