// The pages for choosing weapons and items. There are two: one on top of the loading screen, and one in a match's pause
// menu.

#include "data/characters/character_names.h"
#include "data/pages/option_list.h"
#include "game/characters/loadout.h"
#include "gui/widgets/numeric.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
#define LOADOUT(name) "Frontend.LoadingScreen.Loadout." name
#define MATCH(name) "Frontend.AMP.Loadout." name

/// Shows a picture below the line's description while the line has the focus. number: index of the weapon's place;
/// items follow the weapons.
static void AddPicture(Numeric &line, u32 number, const Vector2 &size)
{
    constexpr Vector2 kMiddle = {986, 420};
    const Vector2 corner = kMiddle - size * 0.5f - line.mDesignRect.mMin;
    ImageElement &picture = AddImage(line, {corner, corner + size}, Look::kWhite);
    FillFrom(picture, LOADOUT("PopulateDisplayImage"));
    picture.GetOrCreateCommands().mPopulateNumber = number;
    picture.mFlags = (picture.mFlags & ~u32(kAllWidgetStates)) | kStateRollOn | kStateHighlighted | kStateEditing;
}

/// Marks a weapon that the player has found since he last opened the page.
static void AddNewSign(Numeric &line)
{
    TextElement &text =
        AddText(line, MakePlace(230, 0, 130, 44), "Loadout.New", Look::kHintSize, Look::kAccent, kTextRight);
    Animate(text, Look::kPulse);
    ShowWhenAnswered(text, LOADOUT("PopulateSecondaryIsNew"), "0", "1");
}

static void AddLines(GUIObject &parent, OptionList &list)
{
    constexpr const char *kWeapons[][4] = {
        {"Loadout.Rifle", LOADOUT("CurrentRifle"), LOADOUT("PopulateRifle"), LOADOUT("DisplayRifleBox")},
        {"Loadout.Pistol", LOADOUT("CurrentPistol"), LOADOUT("PopulatePistol"), LOADOUT("DisplayPistolBox")},
        {"Loadout.Second", LOADOUT("CurrentSecondaryWeapon"), LOADOUT("PopulateScondary"), LOADOUT("DisplaySMGBox")}};
    u32 number = 0;
    for (const auto &[key, variable, command, condition] : kWeapons)
    {
        Numeric &line = list.AddLevel(key, variable, command);
        ShowWhenAnswered(line, condition, "0", "1");
        for (const u32 arrow : {line.mDecreaseChildId, line.mIncreaseChildId})
        {
            ShowWhenAnswered(*line.FindChildById(arrow), LOADOUT("HasChoice"), std::to_string(number).c_str(), "1");
        }
        AddPicture(line, number++, {384, 120});
        if (number == 3)
        {
            AddNewSign(line);
        }
    }
    u32 thing = 0;
    for (const char *key : kThingsToTake)
    {
        const std::string variable = LOADOUT("ItemCount_") + std::to_string(thing + 1);
        Numeric &line = list.AddLevel(key, variable.c_str(), LOADOUT("PopulateItemCount"), thing);
        line.mNumericFlags |= Numeric::StopsAtEnds;
        ShowWhenAnswered(line, LOADOUT("DisplayItemNumeric"), std::to_string(thing).c_str(), "1");
        AddPicture(line, number++, {96, 96});
        ++thing;
    }
    ShowWhen(AddText(parent, MakePlace(776, 520, 420, 60), "Loadout.Full", Look::kHintSize, Look::kAccent),
             LOADOUT("DisplayCappedItemString"),
             "1");
}

static void AddPage(DataSet &data, const char *name, const char *file, bool isInMatch)
{
    constexpr f32 kTop = 170;
    PageBuilder page(name);
    page.AllowGoingBack();
    if (isInMatch)
    {
        page.ShowBackdrop();
    }
    else
    {
        AddImage(page.GetBody(), Look::kWholeScreen, Look::kNight);
    }
    SetBindingName(page.GetPage().mInitCommand, MATCH("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, MATCH("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, MATCH("OnDeInit"));
    AddHeading(page.GetBody(), "Pause.Weapons", kTop - 20);
    OptionList list(page.GetBody(), kTop);
    AddLines(page.GetBody(), list);
    list.AddAction({.mKey = "Loadout.Take", .mCommand = MATCH("ConfirmLoadout"), .mIsBack = true, .mGoesBack = true});
    list.Link();
    page.AddHints(true);
    page.Write(data, file);
}

void AddLoadoutPages(DataSet &data)
{
    AddPage(data, Names::kLoadoutPage, Names::kLevelLoadingPagesFile, false);
    AddPage(data, Names::kMatchLoadoutPage, Names::kLevelPagesFile, true);
}
#undef LOADOUT
#undef MATCH
}
