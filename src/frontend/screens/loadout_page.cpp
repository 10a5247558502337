#include "frontend/screens/loadout_page.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "entity/core/entity_lists.h"
#include "game/characters/loadout.h"
#include "gui/core/menu_page.h"
#include "gui/core/open_pages.h"
#include "gui/elements/row_content.h"
#include "gui/widgets/numeric.h"
#include "net/lobby/lobby.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kovra
{
namespace
{
constexpr i32 kMostOfAThing = 20;

/// Selected indices of the page's lines. Second weapons count from 1: 0 is none.
struct Selection
{
    i32 mWeapons[Loadout::kWeaponCount] = {};
    i32 mThings[Loadout::kThingCount] = {};
};
Selection sSelection;
Loadout sBefore;                                               // the loadout when the page was opened
Loadout sShown;                                                // what the page showed of it at first
Var *sVariables[Loadout::kWeaponCount + Loadout::kThingCount]; // of the page's lines: weapons, then items
bool sIsFull;                                                  // there is no room for more items
bool sIsCancelled;                                             // the player's changes are dropped
bool sIsConfirmed;
}

static NameHash GetSelectedWeapon(u32 place)
{
    const bool mayBeNone = place == static_cast<u32>(LoadoutPlace::Second);
    const i32 index = sSelection.mWeapons[place] - mayBeNone;
    return index >= 0 ? GetLoadoutWeapon(static_cast<LoadoutPlace>(place), static_cast<u32>(index)) : 0;
}

static Loadout GetSelectedLoadout()
{
    Loadout loadout;
    for (u32 place = 0; place < Loadout::kWeaponCount; ++place)
    {
        loadout.mWeapons[place] = GetSelectedWeapon(place);
    }
    LoadoutItem *next = loadout.mThings;
    for (u32 i = 0; i < Loadout::kThingCount; ++i)
    {
        if (sSelection.mThings[i] > 0 && GetLoadoutThing(i) != 0)
        {
            *next++ = {GetLoadoutThing(i), static_cast<u8>(sSelection.mThings[i])};
        }
    }
    return loadout;
}

/// Keeps weapons and items that this game doesn't allow as the player's choice for the next one. The page shows other
/// weapons in their place and leaves out the items.
static Loadout GetChosenLoadout()
{
    Loadout chosen = GetSelectedLoadout();
    for (u32 place = 0; place < Loadout::kWeaponCount; ++place)
    {
        NameHash &weapon = chosen.mWeapons[place];
        weapon = weapon == sShown.mWeapons[place] ? sBefore.mWeapons[place] : weapon;
    }
    LoadoutItem *next = std::ranges::find(chosen.mThings, NameHash{0}, &LoadoutItem::mItem);
    for (const LoadoutItem &thing : sBefore.mThings)
    {
        if (thing.mItem != 0 && GetMostOfThing(thing.mItem) == 0 && next != std::end(chosen.mThings))
        {
            *next++ = thing;
        }
    }
    return chosen;
}

static void Select(const Loadout &loadout)
{
    sSelection = {};
    for (u32 place = 0; place < Loadout::kWeaponCount; ++place)
    {
        const bool mayBeNone = place == static_cast<u32>(LoadoutPlace::Second);
        i32 count = 0;
        for (NameHash weapon; (weapon = GetLoadoutWeapon(static_cast<LoadoutPlace>(place), u32(count))) != 0; ++count)
        {
            if (weapon == loadout.mWeapons[place])
            {
                sSelection.mWeapons[place] = count + mayBeNone;
            }
        }
        sVariables[place]->mMaximum.mInt = std::max(count - !mayBeNone, 0);
    }
    for (const LoadoutItem &thing : loadout.mThings)
    {
        for (u32 i = 0; thing.mItem != 0 && i < Loadout::kThingCount; ++i)
        {
            sSelection.mThings[i] = GetLoadoutThing(i) == thing.mItem ? thing.mCount : sSelection.mThings[i];
        }
    }
}

/// Limits each kind of item to the room that is left.
static void LimitThings()
{
    const u32 room = GetLoadoutRoom(GetSelectedLoadout());
    for (u32 i = 0; i < Loadout::kThingCount; ++i)
    {
        const u32 most = std::min(GetMostOfThing(GetLoadoutThing(i)), static_cast<u32>(sSelection.mThings[i]) + room);
        sVariables[Loadout::kWeaponCount + i]->mMaximum.mInt = static_cast<i32>(most);
    }
    sIsFull = room == 0;
}

static bool OpenSelection(i32, bool)
{
    sIsCancelled = false;
    sBefore = GetPreferredLoadout();
    Select(GetOwnLoadout());
    sShown = GetSelectedLoadout();
    LimitThings();
    return true;
}

static bool UpdateSelection(i32, bool)
{
    LimitThings();
    if (!HasLevelStarted() && !sIsCancelled)
    {
        ChooseLoadout(GetChosenLoadout());
    }
    return true;
}

static bool CloseSelection(i32, bool)
{
    sIsFull = false;
    ForgetNewWeapons();
    ChooseLoadout(std::exchange(sIsCancelled, false) ? sBefore : GetChosenLoadout());
    SaveProfile();
    return true;
}

static bool CancelSelection()
{
    sIsCancelled = true;
    return true;
}

static bool Confirm()
{
    sIsConfirmed = true;
    return true;
}

/// Prints whether the loadout can be confirmed: with friends, not before the host has loaded the level. Dedicated
/// servers have no player who could tell.
static bool PrintMayConfirm()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *host = members ? members->GetHostMember() : nullptr;
    const bool hasLoaded = host && static_cast<i8>(host->mData.mLevelState) > 0;
    return ConsolePrint(u"%d", gGameSettings.mIsCampaign || GetLobby().IsConnectedToServer() || hasLoaded);
}

/// Prints whether nobody can change his loadout any more: this player has confirmed it, and all others are playing.
static bool PrintHaveAllConfirmed()
{
    const LobbyMemberList *members = gGameSettings.mIsCampaign ? nullptr : GetLobby().GetMembers();
    const auto isDone = [](const LobbyMember *member)
    { return member->mIsLocal || !member->mIsInGame || member->mData.mLevelState == u8(LevelState::Play); };
    return ConsolePrint(u"%d", sIsConfirmed && (!members || std::ranges::all_of(members->GetMembers(), isDone)));
}

/// Opens on top of the page that is visible while the level loads.
static bool OpenPage()
{
    return OpenMenuPage(HashName(Names::kLoadoutPage));
}

void ResetLoadoutPage()
{
    sIsConfirmed = sIsCancelled = false;
}

// Contents of the lines

static bool PrintName(NameHash thing)
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), thing != 0 ? thing : HashName("Loadout.None"));
    return ConsolePrintLine(text ? text : u"");
}

template <u32 kPlace>
static bool PrintWeapon(i32, bool)
{
    return PrintName(GetSelectedWeapon(kPlace));
}

template <u32 kPlace>
static bool PrintIsNew(i32, bool)
{
    return ConsolePrint(u"%d", IsNewWeapon(GetSelectedWeapon(kPlace)));
}

/// index: among the new weapons.
static bool PrintNewWeapon(i32 index, bool noArgument)
{
    const bool isThere = !noArgument && index >= 0 && index < static_cast<i32>(std::size(gPlayerProfile.mNewWeapons)) &&
                         gPlayerProfile.mNewWeapons[index] != 0;
    const char16_t *name = isThere ? FindText(HashName(Names::kMenuTexts), gPlayerProfile.mNewWeapons[index]) : nullptr;
    return isThere && ConsolePrintLine(name ? name : u"???");
}

/// Prints whether the rules allow any weapon in this place.
template <u32 kPlace>
static bool PrintHasWeapons(i32, bool)
{
    return ConsolePrint(u"%d", GetLoadoutWeapon(static_cast<LoadoutPlace>(kPlace), 0) != 0);
}

/// Prints whether there is more than one weapon to choose from.
static bool PrintHasChoice(i32 place, bool noArgument)
{
    const bool isThere = !noArgument && place >= 0 && place < static_cast<i32>(Loadout::kWeaponCount);
    return isThere && ConsolePrint(u"%d", sVariables[place]->mMaximum.mInt > 0);
}

/// For commands that take the index of an item's line.
template <bool (*Print)(u32)>
static bool ForThing(i32 line, bool noArgument)
{
    const bool isThere = !noArgument && line >= 0 && line < static_cast<i32>(Loadout::kThingCount) &&
                         GetLoadoutThing(static_cast<u32>(line)) != 0;
    return isThere && Print(static_cast<u32>(line));
}

static bool PrintThingName(u32 line)
{
    return PrintName(GetLoadoutThing(line));
}

static bool PrintThingCount(u32 line)
{
    return ConsolePrint(u"%d", sSelection.mThings[line]);
}

static bool PrintIsThingAllowed(u32 line)
{
    return ConsolePrint(u"%d", GetMostOfThing(GetLoadoutThing(line)) != 0);
}

static bool PrintIsThingNew(u32 line)
{
    return ConsolePrint(u"%d", IsNewWeapon(GetLoadoutThing(line)));
}

/// Returns the number of the line that has the focus, or -1. The lines after the weapons are items.
static i32 FindFocusedLine()
{
    const MenuPage *page = GetFocusedPage();
    const GUIWidget *widget = page ? page->GetFocusedWidget() : nullptr;
    const bool isLine = widget && widget->GetGUIObjectType() == GUIType::Numeric;
    const Var *variable = isLine ? static_cast<const Numeric *>(widget)->mVariable.ResolveVariable() : nullptr;
    Var *const *line = std::ranges::find(sVariables, variable);
    return line != std::end(sVariables) ? static_cast<i32>(line - sVariables) : -1;
}

/// Returns 0 for an empty line, and for -1.
static NameHash GetThingOfLine(i32 line)
{
    const u32 place = static_cast<u32>(line);
    return line < 0                        ? 0
           : place < Loadout::kWeaponCount ? GetSelectedWeapon(place)
                                           : GetLoadoutThing(place - Loadout::kWeaponCount);
}

/// Prints what the weapon or item is for that has the focus.
static bool PrintDescription()
{
    constexpr const char *kWeapons[Loadout::kWeaponCount] = {"Loadout.Rifle", "Loadout.Pistol", "Loadout.Second"};
    const i32 line = FindFocusedLine();
    const bool isWeapon = line >= 0 && line < static_cast<i32>(Loadout::kWeaponCount);
    const NameHash name = isWeapon ? HashName(kWeapons[line]) : GetThingOfLine(line);
    const char16_t *text = name ? FindText(HashName(Names::kMenuTexts), HashNameContinue(name, ".Note")) : nullptr;
    return ConsolePrintLine(text ? text : u"");
}

/// Shows the picture of the weapon or item in the line, or in the one that has the focus.
static bool ShowPicture(i32 line, bool noArgument)
{
    ImageSource source;
    source.mTile = GetThingOfLine(noArgument ? FindFocusedLine() : line);
    source.mColour = {1, 1, 1, source.mTile != 0 ? 1.0f : 0.0f};
    source.mHasColour = true;
    source.mHasTextureRect = false;
    return ApplyImageSourceToTarget(source);
}

/// Players can change the loadout until the level starts. In multiplayer they can do so at any time, for their next
/// life.
static bool PrintIsOffered()
{
    return ConsolePrint(u"%d", !HasLevelStarted() || IsMultiplayerGame());
}

void RegisterLoadoutPage()
{
#define LOADOUT(name) u"Frontend.LoadingScreen.Loadout." name
#define MATCH(name) u"Frontend.AMP.Loadout." name
    constexpr i32 kAny = 0x7FFFFFFF;
    sSelection = {};
    sIsFull = false;
    ResetLoadoutPage();
    constexpr const char16_t *kWeapons[] = {
        LOADOUT("CurrentRifle"), LOADOUT("CurrentPistol"), LOADOUT("CurrentSecondaryWeapon")};
    for (u32 place = 0; place < Loadout::kWeaponCount; ++place)
    {
        sVariables[place] = RegisterIntVariable(kWeapons[place], &sSelection.mWeapons[place], 0, kAny);
    }
    for (u32 i = 0; i < Loadout::kThingCount; ++i)
    {
        char16_t name[64];
        FormatWideString(name, std::size(name), u"%S%u", "Frontend.LoadingScreen.Loadout.ItemCount_", i + 1);
        sVariables[Loadout::kWeaponCount + i] = RegisterIntVariable(name, &sSelection.mThings[i], 0, kMostOfAThing);
    }
    RegisterBoolVariable(LOADOUT("DisplayCappedItemString"), &sIsFull);
    RegisterIntCommand(MATCH("OnInit"), OpenSelection);
    RegisterIntCommand(MATCH("OnUpdate"), UpdateSelection);
    RegisterIntCommand(MATCH("OnDeInit"),
                       CloseSelection,
                       "If the user accepted there changes, copy selector parameters to users game settings.");
    RegisterCommand(MATCH("ConfirmLoadout"), Confirm);
    RegisterCommand(MATCH("CancelLoadout"),
                    CancelSelection,
                    "Cancel load out changes on in game load out selection menu, adversarial only.");
    RegisterCommand(MATCH("IsOffered"), PrintIsOffered);
    RegisterCommand(LOADOUT("Open"), OpenPage);
    RegisterCommand(LOADOUT("ValidToConfirm"), PrintMayConfirm);
    RegisterCommand(LOADOUT("ConfirmLoadout"), Confirm);
    RegisterCommand(LOADOUT("ConfirmedLoadout"), [] { return ConsolePrint(u"%d", sIsConfirmed); });
    RegisterCommand(LOADOUT("AllConfirmedLoadout"), PrintHaveAllConfirmed);
    RegisterCommand(LOADOUT("DummyCommand"), [] { return true; });
    RegisterIntCommand(LOADOUT("PopulateRifle"), PrintWeapon<0>);
    RegisterIntCommand(LOADOUT("PopulatePistol"), PrintWeapon<1>);
    RegisterIntCommand(LOADOUT("PopulateScondary"), PrintWeapon<2>);
    RegisterIntCommand(LOADOUT("PopulateRifleIsNew"), PrintIsNew<0>);
    RegisterIntCommand(LOADOUT("PopulatePistolIsNew"), PrintIsNew<1>);
    RegisterIntCommand(LOADOUT("PopulateSecondaryIsNew"), PrintIsNew<2>);
    RegisterCommand(u"Profile.CMD.NewWeaponUnlocked",
                    [] { return ConsolePrint(u"%d", gPlayerProfile.mNewWeapons[0] != 0); });
    RegisterUnsignedCommand(u"Profile.CMD.NewWeaponPop", PrintNewWeapon);
    RegisterCommand(u"Profile.Cheat.UnlockAll",
                    []
                    {
                        FindAllWeapons();
                        return true;
                    });
    RegisterIntCommand(LOADOUT("DisplayRifleBox"), PrintHasWeapons<0>);
    RegisterIntCommand(LOADOUT("DisplayPistolBox"), PrintHasWeapons<1>);
    RegisterIntCommand(LOADOUT("DisplaySMGBox"), PrintHasWeapons<2>);
    RegisterIntCommand(LOADOUT("HasChoice"), PrintHasChoice);
    RegisterIntCommand(LOADOUT("PopulateItemName"), ForThing<PrintThingName>);
    RegisterIntCommand(LOADOUT("PopulateItemCount"), ForThing<PrintThingCount>);
    RegisterIntCommand(LOADOUT("DisplayItemNumeric"), ForThing<PrintIsThingAllowed>);
    RegisterIntCommand(LOADOUT("PopulateRemaingItemCount"),
                       [](i32, bool) { return ConsolePrint(u"%u", GetLoadoutRoom(GetSelectedLoadout())); });
    RegisterIntCommand(LOADOUT("PopulateItemIsNew"), ForThing<PrintIsThingNew>);
    RegisterIntCommand(LOADOUT("PopulateDisplayImage"), ShowPicture);
    RegisterCommand(LOADOUT("PopulateDescription"), PrintDescription);
    RegisterCommand(LOADOUT("VisSelectionNew"),
                    [] { return ConsolePrint(u"%d", IsNewWeapon(GetThingOfLine(FindFocusedLine()))); });
#undef LOADOUT
#undef MATCH
}
}
