#include "frontend/screens/menu_commands.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/window/main_window.h"
#include "frontend/screens/menu_camera.h"
#include "frontend/screens/player_options.h"

namespace Kovra
{
namespace
{
struct MenuSwitch
{
    const char16_t *mName;
    bool mIsOn;
};
}

// Switches for conditions of pages.
static MenuSwitch sSwitches[] = {
    {u"Frontend.Dravik2.IsDemo", false},
    {u"Frontend.Dravik2.IsPrologue", false},
    {u"Frontend.Dravik2.NewDLCMapInstalled", false},
    {u"Dravik2.Render.IsStandardDef", false},
};
static i32 sBackToMenu; // pages give the number its meaning

static bool SetBackToMenu(i32 menu, bool noArgument)
{
    if (noArgument || menu < 0)
    {
        return false;
    }
    sBackToMenu = menu;
    return true;
}

static bool LeaveOptions(const char *way, bool noArgument)
{
    SavePlayerOptions();
    ActivateCutscene(noArgument ? "" : way);
    return true;
}

void RegisterMenuCommands()
{
    constexpr i32 kMostMenus = 0x7FFFFFFF;
    sBackToMenu = 0;
    RegisterIntVariable(u"Frontend.BackToMenu", &sBackToMenu, 0, kMostMenus);
    RegisterIntCommand(u"FrontEnd.SetBackToMenu", SetBackToMenu);
    RegisterTextCommand(u"Frontend.Options.OnBack", LeaveOptions);
    RegisterUnsignedCommand(u"Frontend.Options.GetVersionString",
                            [](i32, bool noArgument) { return !noArgument && ConsolePrint(u"%s", kProductVersion); });
    for (MenuSwitch &menuSwitch : sSwitches)
    {
        menuSwitch.mIsOn = false;
        RegisterBoolVariable(menuSwitch.mName, &menuSwitch.mIsOn);
    }
}
}
