#include "frontend/screens/difficulty.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/screens/player_options.h"
#include "gui/core/menu_page.h"
#include "gui/core/page_registry.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
static constexpr const char *kPresets[] = {"easy", "medium", "hard"};

/// Null when each of its parts was chosen on its own.
static const char *GetChosenPreset()
{
    for (const char *preset : kPresets)
    {
        if (gGameSettings.mOptions.mDifficulty == HashName(preset))
        {
            return preset;
        }
    }
    return nullptr;
}

/// The name of the preset, or of its button.
static NameHash GetTextKey(const char *preset)
{
    char key[64];
    FormatString(key, sizeof(key), "%s.%s", Names::kDifficultyPage, preset);
    return HashName(key);
}

/// The page opens with the focus on what is chosen.
static bool FocusOnChosen(bool showHelp)
{
    MenuPage *page = showHelp ? nullptr : FindMenuPage(HashName(Names::kDifficultyPage));
    if (const char *preset = GetChosenPreset(); page && preset)
    {
        page->mPendingFocusId = GetTextKey(preset);
    }
    return true;
}

/// It counts at once, also in a level that runs.
static bool SetDifficulty(const char *preset, bool noArgument, bool showHelp)
{
    if (!showHelp && !noArgument)
    {
        SetDifficultyPreset(gGameSettings.mOptions, HashName(preset));
        SavePlayerOptions(true);
    }
    return true;
}

static bool PrintDifficulty(bool showHelp)
{
    const char *preset = GetChosenPreset();
    const char16_t *text = preset ? FindText(HashName(Names::kMenuTexts), GetTextKey(preset)) : nullptr;
    return showHelp || ConsolePrintLine(text ? text : u"");
}

void RegisterDifficultyCommands()
{
    RegisterCommand(u"Frontend.SinglePlayer.Difficulty.OnInit", FocusOnChosen);
    RegisterTextCommand(u"Frontend.SinglePlayer.Difficulty.SetDifficulty", SetDifficulty);
    RegisterCommand(u"Profile.CMD.GetCurrentDifficultyString", PrintDifficulty);
}
}
