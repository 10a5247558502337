#include "frontend/screens/display_options.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "frontend/screens/confirm_box.h"
#include "render/core/display.h"
#include "render/core/display_settings.h"
#include "resources/data_names.h"

namespace Kovra
{
static bool sIsUnsaved; // the settings are not those of the file

static void StartEditing()
{
    gEditedDisplaySettings = gDisplaySettings;
    const Span<const DisplayMode> modes = GetMenuModes();
    for (u32 index = 0; index < modes.mCount; ++index)
    {
        if (static_cast<i32>(modes[index].mWidth) == gDisplaySettings.mWidth &&
            static_cast<i32>(modes[index].mHeight) == gDisplaySettings.mHeight)
        {
            gSelectedResolution = static_cast<i32>(index);
        }
    }
}

static void ApplyEditedSettings()
{
    sIsUnsaved |= gDisplaySettings != gEditedDisplaySettings;
    gDisplaySettings = gEditedDisplaySettings;
    gDisplaySettings.Apply();
}

static void FollowEditing()
{
    if (gDisplaySettings != gEditedDisplaySettings)
    {
        ApplyEditedSettings();
    }
}

static void SetToDefaults()
{
    gEditedDisplaySettings.ResetDefaults();
    ApplyEditedSettings();
}

static void SaveSettings()
{
    sIsUnsaved = !WriteDisplaySettingsFile(gDisplaySettings);
    if (sIsUnsaved)
    {
        ConsolePrint(u"The display settings can't be saved");
    }
}

static void AskToKeepSettings()
{
    if (sIsUnsaved)
    {
        ShowConfirmBox(Names::kKeepSettingsQuestion, SaveSettings);
    }
}

template <void (*Action)()>
static bool RunAction(bool showHelp)
{
    if (!showHelp)
    {
        Action();
    }
    return true;
}

void RegisterDisplayOptionCommands()
{
    sIsUnsaved = false;
    RegisterCommand(u"Frontend.Options.Display.OnInit", RunAction<StartEditing>);
    RegisterCommand(u"Frontend.Options.Display.OnUpdate", RunAction<FollowEditing>);
    RegisterCommand(u"Frontend.Options.Display.SetToDefaults", RunAction<SetToDefaults>);
    RegisterCommand(u"Frontend.Options.Display.OnBack2D", RunAction<AskToKeepSettings>);
}
}
