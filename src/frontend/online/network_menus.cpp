#include "frontend/online/network_menus.h"

#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/text/name_hash.h"
#include "frontend/online/server_settings.h"
#include "gui/core/open_pages.h"
#include "play/game_settings.h"
#include "resources/data_names.h"

namespace Kovra
{
static bool sIsAdversarial;

bool IsAdversarialMenuActive()
{
    return !gGameSettings.mIsCampaign && sIsAdversarial;
}

void LeaveNetworkMenus()
{
    gGameSettings.mIsCampaign = true;
    sIsAdversarial = false;
}

template <bool kIsAdversarial>
static bool EnterNetworkMenu(bool showHelp)
{
    if (showHelp)
    {
        return true;
    }
    gGameSettings.mIsCampaign = false;
    sIsAdversarial = kIsAdversarial;
    return LeadToPage(HashName(kIsAdversarial ? Names::kMatchMenuPage : Names::kCoopMenuPage));
}

static bool OpenMainMenu(bool showHelp)
{
    if (showHelp)
    {
        return true;
    }
    LeaveNetworkMenus();
    return RunConsoleLine(u"Frontend.SinglePlayer.Campaign.OnInit"); // the menu offers to continue it
}

static bool OpenNetworkMenu(bool showHelp)
{
    if (showHelp)
    {
        return ConsolePrint(u"Called when entering the adversarial menus.");
    }
    EndEditingSettings();
    return true;
}

void RegisterNetworkMenuCommands()
{
    sIsAdversarial = false;
    RegisterCommand(u"FrontEnd.Main.OnInit", OpenMainMenu);
    RegisterCommand(u"FrontEnd.Multiplayer.OnInit", OpenNetworkMenu);
    RegisterCommand(u"FrontEnd.Main.OnCoopPressed", EnterNetworkMenu<false>);
    RegisterCommand(u"FrontEnd.Main.OnMultiplayerPressed", EnterNetworkMenu<true>);
}
}
