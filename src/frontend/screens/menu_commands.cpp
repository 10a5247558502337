#include "frontend/screens/menu_commands.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "frontend/screens/menu_camera.h"
#include "frontend/screens/player_options.h"

namespace Kovra
{
namespace
{
struct MenuCommand
{
    const char16_t *mName;
    const char *mWaitsFor;
};

struct MenuSwitch
{
    const char16_t *mName;
    bool mIsOn;
};
}

// Names that pages may use once what stands beside them is built. Whoever builds it registers the name and takes its
// line out.
static constexpr MenuCommand kUnbuilt[] = {
    {u"FrontEnd.Main.OnUpdate", "multiplayer menus"},
    {u"FrontEnd.Main.OnDeInit", "multiplayer menus"},
    {u"FrontEnd.Main.OnLeaderboardsPressed", "leaderboards"},
    {u"FrontEnd.Multiplayer.OnUpdate", "multiplayer menus"},
    {u"FrontEnd.Multiplayer.OnDeInit", "multiplayer menus"},
    {u"FrontEnd.NetworkError.OnContinuePressed", "multiplayer menus"},
    {u"FrontEnd.Leaderboards.OnBack", "leaderboards"},
    {u"FrontEnd.Leaderboards.OnUpdate", "leaderboards"},
    {u"FrontEnd.GetMenuHeader", "headers of the network menus"},
    {u"FrontEnd.PopulateEndslateText", "end slate"},
    {u"Frontend.Options.Display.OnBack", "a display page of its own for depth"},
};

// For the conditions of pages.
static MenuSwitch sSwitches[] = {
    {u"Frontend.Dravik2.IsDemo", false},
    {u"Frontend.Dravik2.IsPrologue", false},
    {u"Frontend.Dravik2.NewDLCMapInstalled", false},
    {u"Dravik2.Render.IsStandardDef", false},
};
static i32 sBackToMenu; // whatever pages mean by the number

static bool SetBackToMenu(i32 menu, bool noArgument, bool showHelp)
{
    if (showHelp || noArgument || menu < 0)
    {
        return false;
    }
    sBackToMenu = menu;
    return true;
}

static bool PrintVersion(i32, bool noArgument, bool showHelp)
{
    return !noArgument && !showHelp && ConsolePrintLine(u"1.00");
}

static bool LeaveOptions(const char *way, bool noArgument, bool showHelp)
{
    if (!showHelp)
    {
        SavePlayerOptions();
        ActivateCutscene(noArgument ? "" : way);
    }
    return true;
}

void RegisterMenuCommands()
{
    constexpr i32 kMostMenus = 0x7FFFFFFF;
    sBackToMenu = 0;
    RegisterIntVariable(u"Frontend.BackToMenu", &sBackToMenu, 0, kMostMenus);
    RegisterIntCommand(u"FrontEnd.SetBackToMenu", SetBackToMenu);
    RegisterTextCommand(u"Frontend.Options.OnBack", LeaveOptions);
    RegisterUnsignedCommand(u"Frontend.Options.GetVersionString", PrintVersion);
    for (MenuSwitch &menuSwitch : sSwitches)
    {
        menuSwitch.mIsOn = false;
        RegisterBoolVariable(menuSwitch.mName, &menuSwitch.mIsOn);
    }
}

void ListUnbuiltMenuCommands()
{
    for (const MenuCommand &command : kUnbuilt)
    {
        ConsolePrint(u"Menus: %s waits for %s", command.mName, command.mWaitsFor);
    }
}
}
