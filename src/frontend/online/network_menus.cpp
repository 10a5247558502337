#include "frontend/online/network_menus.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/text/name_hash.h"
#include "frontend/online/lobby_boxes.h"
#include "frontend/online/server_settings.h"
#include "frontend/screens/missions.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby.h"
#include "net/service/join_request.h"
#include "net/status/network_link.h"
#include "play/disconnect_reason.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "saves/users/local_user.h"

namespace Kovra
{
namespace
{
enum class Menus : u8
{
    Alone,
    Together,
    Versus,
};
Menus sMenus;
}

bool IsAdversarialMenuActive()
{
    return sMenus == Menus::Versus;
}

GameMode GetFirstMode()
{
    return IsAdversarialMenuActive() ? kFirstMatchMode : GameMode::CoopCampaign;
}

const char *GetMenuToReturnTo()
{
    return sMenus == Menus::Alone      ? Names::kMainMenuPage
           : sMenus == Menus::Together ? Names::kCoopMenuPage
                                       : Names::kMatchMenuPage;
}

void TakeMenusOfLobby(GameMode mode)
{
    sMenus = IsAdversarialMode(mode) ? Menus::Versus : Menus::Together;
    gGameSettings.mIsCampaign = false;
    SelectMission(kNoMission); // he may have selected one to play alone
}

/// Opens the multiplayer menus. From now on others can see this machine.
template <Menus kMenus>
static bool EnterNetworkMenu()
{
    if (GetUserId() == 0) // the player's key can't be stored, so he can't prove his identity
    {
        ShowMessageBox(
            *new MessageBox(MessageBox::Confirm, MessageBox::kUsualPriority, HashName("Notice.NoUserFolder")), true);
        return false;
    }
    if (!InitLobbyController())
    {
        ShowLobbyFailure(DisconnectReason::NetworkingError);
        return false;
    }
    sMenus = kMenus;
    return LeadToPage(HashName(GetMenuToReturnTo()));
}

/// Returns to the menu for playing alone.
static bool OpenMainMenu()
{
    if (sMenus != Menus::Alone && !GetLobby().GetMembers())
    {
        ShutdownLobbyController();
    }
    sMenus = Menus::Alone;
    gGameSettings.mIsCampaign = true;
    return RunConsoleLine(u"Frontend.SinglePlayer.Campaign.OnInit"); // the menu offers to continue the campaign
}

static bool OpenNetworkMenu()
{
    gGameSettings.mIsCampaign = false;
    DropEditedSettings();
    return true;
}

/// type: see StartNetworkLink.
static bool ConnectLink(i32 type, bool noArgument)
{
    constexpr i32 kLastType = 4;
    if (!noArgument && (type < 0 || type > kLastType))
    {
        ConsolePrint(u"Invalid NetLink type");
        return false;
    }
    return noArgument || IsNetworkLinkConnected(NetworkLinkLevel::Full) || StartNetworkLink(type);
}

template <NetworkLinkLevel kLevel>
static bool PrintIsConnected()
{
    return ConsolePrint(u"%d", IsNetworkLinkConnected(kLevel));
}

void RegisterNetworkMenuCommands()
{
    RegisterUnsignedCommand(u"Dravik2.NetLink.Connect", ConnectLink);
    RegisterCommand(u"Dravik2.NetLink.IsConnected", PrintIsConnected<NetworkLinkLevel::Basic>);
    RegisterCommand(u"Dravik2.NetLink.IsConnectedFull", PrintIsConnected<NetworkLinkLevel::Full>);
    RegisterCommand(u"Frontend.IsInvitationPending", [] { return ConsolePrint(u"%d", GetJoinRequest().mIsPending); });
    sMenus = Menus::Alone;
    RegisterCommand(u"FrontEnd.Main.OnInit", OpenMainMenu);
    RegisterCommand(u"FrontEnd.Multiplayer.OnInit", OpenNetworkMenu, "Called when entering the adversarial menus.");
    RegisterCommand(u"FrontEnd.Main.OnCoopPressed", EnterNetworkMenu<Menus::Together>);
    RegisterCommand(u"FrontEnd.Main.OnMultiplayerPressed", EnterNetworkMenu<Menus::Versus>);
    RegisterCommand(u"FrontEnd.NetworkError.OnContinuePressed",
                    [] { return LeadToPage(HashName(GetMenuToReturnTo())); });
}
}
