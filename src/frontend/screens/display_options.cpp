#include "frontend/screens/display_options.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "core/window/main_window.h"
#include "frontend/online/page_commands.h"
#include "frontend/screens/confirm_box.h"
#include "gui/widgets/list_box.h"
#include "render/core/display.h"
#include "render/core/display_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/cloud_file.h"

namespace Kovra
{
static bool sIsUnsaved;                 // the settings differ from those in the file
static DisplaySettings sSettingsBefore; // when the page was opened
static i32 sWidthBefore, sHeightBefore; // the resolution to return to if the player doesn't confirm the new one

/// Returns whether the picture has this size. The settings can differ, because players can resize the window.
static bool IsSeen(const DisplayMode &mode)
{
    i32 width, height;
    GetRenderSize(width, height);
    return static_cast<i32>(mode.mWidth) == width && static_cast<i32>(mode.mHeight) == height;
}

static void ChooseCurrentResolution()
{
    const Span<const DisplayMode> modes = GetMenuModes();
    for (u32 index = 0; index < modes.mCount; ++index)
    {
        if (IsSeen(modes[index]))
        {
            gSelectedResolution = static_cast<i32>(index);
        }
    }
}

static void StartEditing()
{
    sSettingsBefore = gDisplaySettings;
    gEditedDisplaySettings = gDisplaySettings;
    UpdateMenuModes();
    // Pages can step through all available resolutions.
    Var *selected = FindConsoleVariable(u"Frontend.Options.Display.SelectedResolution");
    if (selected && GetMenuModes().mCount != 0)
    {
        selected->mMaximum.mInt = static_cast<i32>(GetMenuModes().mCount) - 1;
    }
    ChooseCurrentResolution();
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

/// Resets everything except the resolution, which has its own list.
static void SetToDefaults()
{
    gEditedDisplaySettings.ResetDefaults();
    gEditedDisplaySettings.mWidth = gDisplaySettings.mWidth;
    gEditedDisplaySettings.mHeight = gDisplaySettings.mHeight;
    ApplyEditedSettings();
}

static void SaveSettings()
{
    sIsUnsaved = !WriteDisplaySettingsFile(gDisplaySettings);
    if (sIsUnsaved)
    {
        ConsolePrint(u"The display settings can't be saved");
        NoteSavingFailure();
    }
}

// The resolution

static bool SetResolution(i32 width, i32 height)
{
    if (!ResizeRenderTarget(width, height))
    {
        ConsolePrint(u"Unsupported resolution: %d x %d", width, height);
        return false;
    }
    gDisplaySettings.mWidth = width;
    gDisplaySettings.mHeight = height;
    gEditedDisplaySettings = gDisplaySettings;
    sIsUnsaved = true;
    ChooseCurrentResolution();
    return true;
}

static void RevertResolution()
{
    SetResolution(sWidthBefore, sHeightBefore);
    SaveSettings(); // the player may have left the page meanwhile
}

/// Changes the resolution and asks whether to keep it. If the screen stays black, waiting brings the old one back.
static void ChangeResolution(u32 index)
{
    const Span<const DisplayMode> modes = GetMenuModes();
    if (index < modes.mCount && !IsSeen(modes[index]))
    {
        GetRenderSize(sWidthBefore, sHeightBefore);
        if (SetResolution(static_cast<i32>(modes[index].mWidth), static_cast<i32>(modes[index].mHeight)))
        {
            ShowTrialBox(Names::kKeepResolutionQuestion, RevertResolution, gDisplaySettings.mConfirmSeconds);
        }
    }
}

static bool ChangeResolutionTo(i32 index, bool noArgument)
{
    if (!noArgument)
    {
        ChangeResolution(static_cast<u32>(index));
    }
    return true;
}

static void ApplySelectedResolution()
{
    ChangeResolution(static_cast<u32>(gSelectedResolution));
}

static bool PrintResolution(i32 index, bool)
{
    const Span<const DisplayMode> modes = GetMenuModes();
    return static_cast<u32>(index) < modes.mCount &&
           ConsolePrint(u"%u x %u", modes[static_cast<u32>(index)].mWidth, modes[static_cast<u32>(index)].mHeight);
}

static bool PrintCurrentResolution(i32, bool)
{
    i32 width, height;
    GetRenderSize(width, height);
    return ConsolePrint(u"%d x %d", width, height);
}

static bool PrintIsCurrentResolution(i32 index, bool)
{
    const Span<const DisplayMode> modes = GetMenuModes();
    const u32 place = static_cast<u32>(index);
    const bool isThere = place < modes.mCount;
    return isThere ? ConsolePrintLine(IsSeen(modes[place]) ? u"1" : u"0") : false;
}

/// Gives the page's list one row for each resolution.
static void UpdateResolutionList()
{
    if (ListBox *list = AsListBox(FindGUIWidget(HashName("DisplayOptions.Resolutions"))))
    {
        list->SetListBoxEntryCount(GetMenuModes().mCount);
    }
}

// The texts of the options' values

static constexpr const char *kLevels[] = {"Level.Low", "Level.Medium", "Level.High", "Level.Ultra", "Level.Custom"};
static constexpr const char *kQualities[] = {"Level.Off", "Level.Low", "Level.Medium", "Level.High"};
static constexpr const char *kSupersampling[] = {"Level.Off", "Level.Supersampling1", "Level.Supersampling2"};

static bool PrintLevel(Span<const char *const> texts, u32 level)
{
    const char16_t *text =
        level < texts.mCount ? FindText(HashName(Names::kMenuTexts), HashName(texts[level])) : nullptr;
    return text && ConsolePrintLine(text);
}

template <auto Option, const auto &Texts>
static bool PrintOption(i32, bool)
{
    return PrintLevel(Texts, gDisplaySettings.*Option);
}

static bool PrintAnisotropy(i32, bool)
{
    const u32 samples = gDisplaySettings.mAnisotropicFiltering;
    return samples == 1 ? PrintLevel(kQualities, 0) : ConsolePrint(u"%d", samples);
}

// Leaving the page

/// Returns the settings from before the page was opened, but keeps the resolution, which the player has confirmed.
static DisplaySettings GetSettingsBefore()
{
    DisplaySettings settings = sSettingsBefore;
    settings.mWidth = gDisplaySettings.mWidth;
    settings.mHeight = gDisplaySettings.mHeight;
    return settings;
}

static void TakeSettingsBack()
{
    gEditedDisplaySettings.ResetDefaults(); // marks all options as changed
    gEditedDisplaySettings = GetSettingsBefore();
    ApplyEditedSettings();
    SaveSettings();
}

/// Saves changes even if the player doesn't leave by going back: the level or the program may end.
static void SaveUnsavedSettings()
{
    if (sIsUnsaved)
    {
        SaveSettings();
    }
}

static void AskToKeepSettings()
{
    if (gDisplaySettings != GetSettingsBefore())
    {
        ShowKeepBox(Names::kKeepSettingsQuestion, SaveUnsavedSettings, TakeSettingsBack);
    }
}

void RegisterDisplayOptionCommands()
{
    sIsUnsaved = false;
    RegisterCommand(u"Frontend.Options.Display.OnInit", RunAction<StartEditing>);
    RegisterCommand(u"Frontend.Options.Display.OnUpdate", RunAction<FollowEditing>);
    RegisterCommand(u"Frontend.Options.Display.SetToDefaults", RunAction<SetToDefaults>);
    RegisterCommand(u"Frontend.Options.Display.OnDeInit", RunAction<SaveUnsavedSettings>);
    for (const char16_t *name : {u"Frontend.Options.Display.OnBack", u"Frontend.Options.Display.OnBack2D"})
    {
        RegisterCommand(name, RunAction<AskToKeepSettings>); // the camera follows the pages by itself
    }

    RegisterUnsignedCommand(u"Frontend.Options.Display.ResolutionsList", PrintResolution);
    RegisterUnsignedCommand(u"Frontend.Options.Display.IsCurrentResolution", PrintIsCurrentResolution);
    RegisterCommand(u"Frontend.Options.Display.UpdateResolutionList", RunAction<UpdateResolutionList>);
    RegisterUnsignedCommand(u"Frontend.Options.Display.ChangeResolution", ChangeResolutionTo);
    RegisterCommand(u"Frontend.Options.Display.ApplySelectedResolution", RunAction<ApplySelectedResolution>);
    RegisterUnsignedCommand(u"Frontend.Options.Display.CurrentRes", PrintCurrentResolution);

    using Settings = DisplaySettings;
    static constexpr struct
    {
        const char16_t *mName;
        bool (*mPrint)(i32, bool);
    } kTexts[] = {
        {u"Frontend.Options.Display.CMD.TextureDetail", PrintOption<&Settings::mTextureDetail, kLevels>},
        {u"Frontend.Options.Display.CMD.ShadowDetail", PrintOption<&Settings::mShadowDetail, kQualities>},
        {u"Frontend.Options.Display.CMD.DrawDistance", PrintOption<&Settings::mDrawDistance, kLevels>},
        {u"Frontend.Options.Display.CMD.GraphicDetail", PrintOption<&Settings::mPreset, kLevels>},
        {u"Frontend.Options.Display.CMD.Anti-Aliasing", PrintOption<&Settings::mAntiAliasing, kQualities>},
        {u"Frontend.Options.Display.CMD.AdvancedShadows", PrintOption<&Settings::mAdvancedShadows, kQualities>},
        {u"Frontend.Options.Display.CMD.Supersampling", PrintOption<&Settings::mSupersampling, kSupersampling>},
        {u"Frontend.Options.Display.CMD.AnisotropicFiltering", PrintAnisotropy},
    };
    for (const auto &text : kTexts)
    {
        RegisterUnsignedCommand(text.mName, text.mPrint);
    }
}
}
