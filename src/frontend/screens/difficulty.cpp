#include "frontend/screens/difficulty.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/online/server_settings.h"
#include "frontend/screens/missions.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "gui/widgets/list_box.h"
#include "net/lobby/lobby.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr const char *kPresets[] = {"easy", "medium", "hard"};
static constexpr char kOwnMix[] = "own";

namespace
{
/// A part of a custom mix: a list on its pages, with a text for each preset.
struct Aspect
{
    const char *mName;
    NameHash DifficultyChoice::*mValue;
};
constexpr Aspect kAspects[] = {{"Enemies", &DifficultyChoice::mAi},
                               {"Bullets", &DifficultyChoice::mWeapons},
                               {"Signs", &DifficultyChoice::mTactics}};

// Items with the focus, for conditions of pages.
i32 sButton;
i32 sList;
i32 sListIndex;

i32 sSpawnerPlayers; // as of the last choice of a difficulty

SavedDifficulty *sSavedGame; // the running game, or the one that the main menu offers to continue. Null for a new game

// Before the player's last choice
DifficultyChoice sChoiceBefore;
i32 sPlayersBefore;
}

/// Returns the last choice for the selected kind of game.
static DifficultyChoice &GetLastChoice()
{
    return !gGameSettings.mIsCampaign  ? gPlayerProfile.mDifficultyTogether
           : GetSelectedMission() >= 0 ? gPlayerProfile.mMissionDifficulty
                                       : gPlayerProfile.mDifficulty;
}

static SavedDifficulty *GetSavedGame()
{
    return gGameSettings.mIsCampaign ? sSavedGame : nullptr;
}

static const DifficultyChoice &GetActiveChoice()
{
    return GetSavedGame() ? GetSavedGame()->mChoice : GetLastChoice();
}

/// Returns 0 to 2. Unknown presets count as the first.
static i32 FindPreset(NameHash name)
{
    const auto isNamed = [name](const char *preset) { return HashName(preset) == name; };
    const i32 place = static_cast<i32>(std::ranges::find_if(kPresets, isNamed) - kPresets);
    return place < static_cast<i32>(std::size(kPresets)) ? place : 0;
}

static const char *GetPresetName(const DifficultyChoice &choice)
{
    return choice.mPreset == 0 ? kOwnMix : kPresets[FindPreset(choice.mPreset)];
}

void ApplyDifficultySettings()
{
    if (IsAdversarialGame() || !gGameSettings.mIsHosting) // guests play by the host's rules
    {
        return;
    }
    const DifficultyChoice &choice = GetActiveChoice();
    GameRuleOptions &options = gGameSettings.mOptions;
    options.mSimulatedPlayers = gGameSettings.mIsCampaign ? sSpawnerPlayers : options.mSimulatedPlayers;
    if (choice.mPreset != 0)
    {
        SetDifficultyPreset(options, choice.mPreset);
        return;
    }
    SetAIDifficulty(options, choice.mAi);
    SetWeaponDifficulty(options, choice.mWeapons);
    SetTacticalDifficulty(options, choice.mTactics);
}

void TakeDifficultyFromProfile()
{
    sSpawnerPlayers = gPlayerProfile.mSpawnerPlayers;
    ApplyDifficultySettings();
}

/// Sends the difficulty to the other players, even in the middle of a level.
static void ShareDifficulty()
{
    if (IsCoopMultiplayerGame() && GetLobby().IsLobbyActive())
    {
        ApplyLobbyGameSettings(gGameSettings, false);
        GetLobby().SendLobbySettings();
    }
}

static void Choose(const DifficultyChoice &choice)
{
    sChoiceBefore = std::exchange(GetLastChoice(), choice);
    sPlayersBefore = sSpawnerPlayers;
    if (SavedDifficulty *game = GetSavedGame())
    {
        *game = {choice, gPlayerProfile.mSpawnerPlayers};
    }
    ChangeProfile(ProfileFile::Settings);
    SaveProfile();
    TakeDifficultyFromProfile();
    ShareDifficulty();
}

void TakeBackDifficulty()
{
    gPlayerProfile.mSpawnerPlayers = sPlayersBefore;
    Choose(sChoiceBefore);
}

// Saved games

bool LeadToNewGame()
{
    sSavedGame = nullptr;
    return LeadToPage(HashName(Names::kStartDifficultyPage));
}

void SelectSavedGame(SavedDifficulty *game, bool isMission)
{
    sSavedGame = game;
    if (!game)
    {
        return;
    }
    if (game->mSpawnerPlayers == 0) // saved by an older version
    {
        *game = {isMission ? gPlayerProfile.mMissionDifficulty : gPlayerProfile.mDifficulty,
                 gPlayerProfile.mSpawnerPlayers};
    }
    gPlayerProfile.mSpawnerPlayers = sSpawnerPlayers = game->mSpawnerPlayers;
}

void KeepDifficulty(SavedDifficulty &game)
{
    game = {GetActiveChoice(), sSpawnerPlayers};
    sSavedGame = &game;
    ChangeProfile(ProfileFile::Settings);
}

// The presets. They take effect at once, even in a running level.

/// Opens the page with the focus on the current choice. Players who leave the custom mix without confirming it have
/// changed nothing.
static bool FocusOnChosen()
{
    gPlayerProfile.mSpawnerPlayers = sSpawnerPlayers;
    for (const char *name : {Names::kDifficultyPage, Names::kStartDifficultyPage})
    {
        char button[64];
        FormatString(button, sizeof(button), "%s.%s", name, GetPresetName(GetActiveChoice()));
        MenuPage *page = FindMenuPage(HashName(name));
        if (page)
        {
            page->mPendingFocusId = HashName(button);
        }
    }
    return true;
}

static bool SetDifficulty(const char *preset, bool noArgument)
{
    if (!noArgument && !IsAdversarialGame())
    {
        const NameHash name = HashName(preset);
        Choose({name, name, name, name});
    }
    return true;
}

static bool PrintKey(const char *group, const char *name)
{
    char key[64];
    FormatString(key, sizeof(key), "%s.%s", group, name);
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(key));
    return ConsolePrintLine(text ? text : u"Error, can't get diff from BP");
}

template <DifficultyChoice PlayerProfile::*kChoice>
static bool PrintPreset()
{
    return PrintKey(Names::kDifficultyPage, GetPresetName(gPlayerProfile.*kChoice));
}

/// Prints 1 to 3, or 0 for a custom mix.
template <DifficultyChoice PlayerProfile::*kChoice>
static bool PrintPresetNumber()
{
    const NameHash preset = (gPlayerProfile.*kChoice).mPreset;
    const i32 number = preset == 0 ? 0 : preset == HashName("easy") ? 1 : preset == HashName("medium") ? 2 : 3;
    return ConsolePrint(u"%d", number);
}

// The custom mix: three lists that show one line each

static ListBox *FindAspectList(const Aspect &aspect)
{
    for (const char *page : {Names::kDifficultyMixPage, Names::kStartMixPage})
    {
        char name[64];
        FormatString(name, sizeof(name), "%s.%s", page, aspect.mName);
        if (IsMenuPageListedOpen(HashName(page)))
        {
            return AsListBox(FindGUIWidget(HashName(name)));
        }
    }
    return nullptr;
}

static bool OpenMix()
{
    for (const Aspect &aspect : kAspects)
    {
        if (ListBox *list = FindAspectList(aspect))
        {
            list->SetListBoxSelection(FindPreset(GetActiveChoice().*aspect.mValue));
        }
    }
    return true;
}

static bool TakeMix()
{
    if (IsAdversarialGame())
    {
        return true;
    }
    DifficultyChoice mix = {.mPreset = 0};
    for (const Aspect &aspect : kAspects)
    {
        const ListBox *list = FindAspectList(aspect);
        const i32 row = list ? list->GetSelection() : 0;
        mix.*aspect.mValue = HashName(kPresets[row >= 0 && row < 3 ? row : 0]);
    }
    Choose(mix);
    return true;
}

/// Returns 0 to 2 for a preset, 3 for the custom mix, and -1 for other lines.
static i32 FindFocusedButton(const MenuPage &page)
{
    constexpr i32 kMix = std::size(kPresets);
    char name[64];
    for (i32 i = 0; i <= kMix; ++i)
    {
        FormatString(name, sizeof(name), "%s.%s", page.GetName(), i < kMix ? kPresets[i] : kOwnMix);
        if (page.GetFocusedWidgetId() == HashName(name))
        {
            return i;
        }
    }
    return -1;
}

static bool FollowFocus()
{
    const MenuPage *page = GetFocusedPage();
    const GUIWidget *focused = page ? page->GetFocusedWidget() : nullptr;
    sButton = page ? FindFocusedButton(*page) : -1;
    sList = -1;
    for (u32 i = 0; i < std::size(kAspects); ++i)
    {
        const ListBox *list = FindAspectList(kAspects[i]);
        if (list && list == focused)
        {
            sList = static_cast<i32>(i);
            sListIndex = std::clamp(list->GetSelection(), 0, 2);
        }
    }
    return true;
}

template <u32 kAspect>
static bool PrintAspect(i32 row, bool noArgument)
{
    return !noArgument && row >= 0 && row < 3 && PrintKey(kAspects[kAspect].mName, kPresets[row]);
}

// Enemies can be scaled for more players, even if one plays alone

/// Applies the number from the options page without a choice of preset.
static bool KeepSpawnerPlayers()
{
    if (gPlayerProfile.mSpawnerPlayers != sSpawnerPlayers)
    {
        Choose(DifficultyChoice(GetActiveChoice()));
    }
    return true;
}

static bool PrintSpawnerPlayers(i32, bool)
{
    char name[8];
    FormatString(name, sizeof(name), "%d", gPlayerProfile.mSpawnerPlayers);
    return PrintKey("SpawnerPlayers", name);
}

static bool SetSpawnerPlayers(i32 step, bool noArgument)
{
    if (!noArgument)
    {
        const i64 players = static_cast<i64>(gPlayerProfile.mSpawnerPlayers) + step;
        gPlayerProfile.mSpawnerPlayers = static_cast<i32>(std::clamp<i64>(players, 1, 4));
        ChangeProfile(ProfileFile::Settings);
    }
    return true;
}

/// Prints 0 in matches, which have no difficulty, and for guests, who play by the host's.
static bool PrintCanChoose()
{
    const bool isGuest = !gGameSettings.mIsCampaign && !gGameSettings.mIsHosting;
    return ConsolePrintLine(IsAdversarialGame() || isGuest ? u"0" : u"1");
}

void RegisterDifficultyCommands()
{
#define DIFFICULTY(name) u"Frontend.SinglePlayer.Difficulty." name
    sButton = sList = sListIndex = 0;
    sSpawnerPlayers = sPlayersBefore = 1;
    sSavedGame = nullptr;
    RegisterCommand(DIFFICULTY("OnInit"), FocusOnChosen);
    RegisterCommand(DIFFICULTY("OnCustomDiffInit"), OpenMix);
    RegisterCommand(DIFFICULTY("OnUpdate"), FollowFocus);
    RegisterCommand(DIFFICULTY("OnDeInit"), [] { return true; });
    RegisterTextCommand(DIFFICULTY("SetDifficulty"), SetDifficulty);
    RegisterUnsignedCommand(DIFFICULTY("PopulateAIDiffList"), PrintAspect<0>);
    RegisterUnsignedCommand(DIFFICULTY("PopulateWeaponDiffList"), PrintAspect<1>);
    RegisterUnsignedCommand(DIFFICULTY("PopulateTacticalDiffList"), PrintAspect<2>);
    RegisterCommand(DIFFICULTY("OnCustomDiffPressed"), TakeMix);
    RegisterUnsignedCommand(DIFFICULTY("PopulateNumPlayerOverrideList"), PrintSpawnerPlayers);
    RegisterIntCommand(DIFFICULTY("SetNumPlayerOverride"),
                       SetSpawnerPlayers,
                       "sets the Number of players the spawners think are in the game");
    RegisterCommand(DIFFICULTY("KeepNumPlayerOverride"), KeepSpawnerPlayers);
    RegisterCommand(DIFFICULTY("CanChoose"), PrintCanChoose);
#undef DIFFICULTY
#define CAMPAIGN(name) u"FrontEnd.SinglePlayer.Campaign." name
    RegisterIntVariable(CAMPAIGN("SelectedDifficultyButton"), &sButton, -1, 4);
    RegisterIntVariable(CAMPAIGN("SelectedDifficultyListbox"), &sList, -1, 2);
    RegisterIntVariable(CAMPAIGN("SelectedDifficultyListboxIndex"), &sListIndex, 0, 2);
#undef CAMPAIGN
    RegisterIntVariable(u"Profile.SP.NumPlayerOverride", &gPlayerProfile.mSpawnerPlayers, 1, 4);
    RegisterIntVariable(u"Profile.SP.NumActualPlayerOverride", &sSpawnerPlayers, 1, 4);
    RegisterCommand(u"Profile.CMD.GetCurrentDifficulty", PrintPresetNumber<&PlayerProfile::mMissionDifficulty>);
    RegisterCommand(u"Profile.CMD.GetCurrentCoopDifficulty", PrintPresetNumber<&PlayerProfile::mDifficultyTogether>);
    RegisterCommand(u"Profile.CMD.GetCurrentDifficultyString", PrintPreset<&PlayerProfile::mMissionDifficulty>);
    RegisterCommand(u"Profile.CMD.GetCurrentCoopDifficultyString", PrintPreset<&PlayerProfile::mDifficultyTogether>);
    RegisterCommand(u"Profile.CMD.GetActiveDifficultyString",
                    [] { return PrintKey(Names::kDifficultyPage, GetPresetName(GetActiveChoice())); });
}
}
