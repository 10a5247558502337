#include "frontend/screens/menu_commands.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "core/window/main_window.h"
#include "frontend/screens/menu_camera.h"
#include "frontend/screens/player_options.h"
#include "gui/core/message_box.h"
#include "gui/core/message_box_page.h"
#include "gui/core/open_pages.h"
#include "play/selected_level.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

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

/// Prints the heading of the current page, which stays that of the page below a message box. Those of the multiplayer
/// menus may be among the texts about the network.
static bool PrintHeading(i32, bool noArgument)
{
    if (noArgument)
    {
        return false;
    }
    const u32 current = GetCurrentMenuPageName();
    const u32 page = current == kMessageBoxPage ? GetPageBelowMessageBox() : current;
    const Blueprint *headings = FindBlueprint(HashName(Names::kMenuHeadings), HashName(Names::kMenuHeadings));
    const NameHash key = GetBlueprintInt(headings, page, 0);
    const bool isOnline = page == HashName(Names::kCoopMenuPage) || page == HashName(Names::kMatchMenuPage);
    const char16_t *text = isOnline ? FindText(HashName("Network"), key) : nullptr;
    text = text ? text : FindText(HashName(Names::kMenuTexts), key);
    return !text || ConsolePrintLine(text);
}

static bool PrintPlatformText(const char *key)
{
    const char16_t *text = FindText(HashName(Names::kPlatformTexts), HashName(key));
    return !text || ConsolePrintLine(text);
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
    RegisterBoolVariable(u"Frontend.Dravik2.IsPrologue", &gIsPrologue);
    RegisterIntVariable(u"Frontend.BackToMenu", &sBackToMenu, 0, kMostMenus);
    RegisterIntCommand(u"FrontEnd.SetBackToMenu", SetBackToMenu);
    RegisterUnsignedCommand(u"FrontEnd.GetMenuHeader", PrintHeading);
    RegisterCommand(u"FrontEnd.PopulateLegalText", [] { return PrintPlatformText(Names::kLegalText); });
    RegisterCommand(u"FrontEnd.PopulateEndslateText", [] { return PrintPlatformText(Names::kEndText); });
    RegisterCommand(
        u"FrontEnd.DLC.OpenStore", [] { return true; }, "Open the page of the store, if the game comes from one.");
    RegisterTextCommand(u"Frontend.Options.OnBack", LeaveOptions);
    RegisterUnsignedCommand(u"Frontend.Options.GetVersionString",
                            [](i32, bool noArgument) { return !noArgument && ConsolePrint(u"%s", kProductVersion); });
    RegisterCommand(u"Frontend.IsCurrentMissionTutorial", [] { return ConsolePrint(u"%d", IsTutorialSelected()); });
    for (MenuSwitch &menuSwitch : sSwitches)
    {
        menuSwitch.mIsOn = false;
        RegisterBoolVariable(menuSwitch.mName, &menuSwitch.mIsOn);
    }
}
}
