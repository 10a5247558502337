// Pages that take no input: the two at the program's start, and the loading screens.

#include "data/pages/level_map.h"
#include "data/pages/page_builder.h"
#include "gui/widgets/progress_bar.h"
#include "resources/data_names.h"

namespace Kovra
{
static void AddNight(GUIObject &parent)
{
    AddImage(parent, Look::kWholeScreen, Look::kNight);
}

static void AddLogoPage(DataSet &data)
{
    PageBuilder page(Names::kLogoPage);
    Group &body = page.GetBody();
    AddNight(body);
    AddImage(body, MakeCentredPlace(60, 480, 480), MakePaint(0x2A3763, 0.5f), Look::kGlowTexture);
    AddImage(body, MakeCentredPlace(215, 160, 160), Look::kAccent, Look::kTowerTexture);
    AddText(body, MakeCentredPlace(395, 600, 64), "Engine.Name", 1.5f, Look::kBright, kTextCentre);
    AddText(body, MakeCentredPlace(455, 600, 30), "Engine.Line", Look::kHintSize, Look::kMuted, kTextCentre);
    page.Write(data, Names::kStartupPagesFile);
}

static void AddLegalPage(DataSet &data)
{
    PageBuilder page(Names::kLegalPage);
    Group &body = page.GetBody();
    AddNight(body);
    AddText(body, MakeCentredPlace(190, 600, 60), "Game.Name", 1.3f, Look::kBright, kTextCentre);
    AddOrnament(body, {Look::kPageSize.x / 2, 268}, 420);
    FillFrom(AddText(body, MakeCentredPlace(290, 780, 220), nullptr, Look::kBodySize, Look::kMuted, kTextCentre),
             "FrontEnd.PopulateLegalText");
    page.Write(data, Names::kStartupPagesFile);
}

void AddStartupPages(DataSet &data)
{
    AddLogoPage(data);
    AddLegalPage(data);
}

static void AddProgressBar(GUIObject &parent, const Rect &place)
{
    ProgressBar &bar = AddObject<ProgressBar>(parent, place, "Progress");
    bar.mVariable.SetBindingName("Load.Progress");
    bar.mFocusable = false;
    const Rect whole = {{}, GetRectSize(place)};
    AddImage(bar, whole, MakePaint(0xFFFFFF, 0.14f));
    bar.mParts[0] = {AddImage(bar, whole, Look::kAccent).GetId(), ProgressBar::Fill::FromLeft};
}

static void AddLoadingPage(DataSet &data, const char *name)
{
    PageBuilder page(name);
    Group &body = page.GetBody();
    AddNight(body);
    Animate(AddImage(body, MakeCentredPlace(262, 88, 88), Look::kAccent, Look::kTowerTexture), Look::kPulse);
    AddText(body, MakeCentredPlace(362, 400, 44), "Loading", Look::kItemSize, Look::kBright, kTextCentre);
    AddProgressBar(body, MakeCentredPlace(418, 280, 2));
    page.Write(data, Names::kLoadingPagesFile);
}

#define SCREEN(name) "Frontend.LoadingScreen." name

/// The most important keys, for new players.
static void AddKeys(GUIObject &parent)
{
    const auto add = [&parent](f32 y, const char *key) -> TextElement &
    { return AddText(parent, MakeCentredPlace(y, 1088, 30), key, Look::kHintSize, Look::kMuted, kTextCentre); };
    ShowForPad(add(630, "Loading.Pad"), true);
    TextElement &keys = add(630, nullptr);
    ShowForPad(keys, false);
    FillFrom(keys, "Profile.CMD.Control.Configuration.FirstKeys"); // with the player's own keys
    add(662, "Loading.More");
}

/// Starts the level once the player has read the briefing, also with a click.
static void AddBegin(GUIObject &parent)
{
    constexpr Rect kPlace = MakePlace(Look::kMargin, 548, 500, 40);
    Group &loading = AddObject<Group>(parent, kPlace);
    ShowWhen(loading, SCREEN("IsWaiting"), "0");
    AddText(loading, MakePlace(0, 0, 240, 40), "Loading", Look::kBodySize, Look::kBright);
    AddProgressBar(loading, MakePlace(0, 42, 500, 2));
    Button &begin = AddObject<Button>(parent, Look::kWholeScreen, "Begin");
    begin.mButtonFlags = 0;
    ShowWhen(begin, SCREEN("IsWaiting"), "1");
    AddImage(begin, {{}, GetRectSize(Look::kWholeScreen)}, {});
    for (const bool isForPad : {false, true})
    {
        const Rect place = GetMovedRect(kPlace, Look::kWholeScreen.mMin * -1);
        TextElement &prompt =
            AddText(begin, place, isForPad ? "Loading.BeginPad" : "Loading.Begin", Look::kItemSize, Look::kAccent);
        ShowForPad(prompt, isForPad);
        Animate(prompt, Look::kPulse);
        const char *back = isForPad ? "Loading.BackPad" : "Loading.Back";
        ShowForPad(AddText(begin, GetMovedRect(place, {0, 40}), back, Look::kHintSize), isForPad);
    }
    BindInput(begin, kInputAccept, SCREEN("Begin"));
    BindInput(begin, kInputStart, SCREEN("Begin"));
    PreferFocus(begin);
    AddHotKey(parent, kInputAccept, SCREEN("Begin"));    // works even in the frame in which the button appears
    Button &leave = AddObject<Button>(parent, {{}, {}}); // only by key, because a click anywhere starts the level
    leave.mButtonFlags = Button::BackSound;
    BindInput(leave, kInputAccept, SCREEN("Leave"));
}

/// Opens the loadout while the level loads, and afterwards.
static void AddWeapons(GUIObject &parent)
{
    Button &button = AddObject<Button>(parent, MakePlace(Look::kMargin, 498, 500, 40), "Weapons");
    button.mButtonFlags = 0;
    BindInput(button, kInputAccept, SCREEN("Loadout.Open"));
    for (const bool isForPad : {false, true})
    {
        const char *key = isForPad ? "Loading.WeaponsPad" : "Loading.Weapons";
        TextElement &text = AddText(button, MakePlace(0, 0, 500, 40), key, Look::kBodySize);
        Animate(text, Look::kFocusColour);
        ShowForPad(text, isForPad);
    }
    AddHotKey(parent, kInputX, SCREEN("Loadout.Open"));
}

/// Replaces the mission's picture with the map as soon as the level is loaded.
static void AddMap(GUIObject &parent, const Rect &place)
{
    const Vector2 size = GetRectSize(place);
    const f32 width = size.y * 1.2f;
    Group &group = AddObject<Group>(parent, place);
    ShowWhenAnswered(group, SCREEN("Map.IsThere"), nullptr, "1");
    AddImage(group, {{}, size}, Look::kNight);
    AddLevelMap(group, MakePlace((size.x - width) / 2, 0, width, size.y), SCREEN("Map.Render"));
}

static void AddBriefingPage(DataSet &data)
{
    constexpr f32 kPicture = 560, kTop = 104;
    PageBuilder page(Names::kLevelLoadingPage);
    page.GetPage().mInitCommand.mDefaultArgument.AssignText("0");
    SetBindingName(page.GetPage().mInitCommand, SCREEN("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, SCREEN("OnUpdate"));
    Group &body = page.GetBody();
    AddNight(body);
    // A long title grows upwards.
    TextElement &title =
        AddText(body, MakePlace(Look::kMargin - 3, kTop - 90, 500, 144), nullptr, Look::kHeadingSize, Look::kBright);
    title.SetName("Loadout.Mission");
    title.mTextFlags = (title.mTextFlags & ~u32(kTextMiddle)) | kTextBottom;
    AddOrnament(body, {Look::kMargin + 160, kTop + 74}, 320);
    TextElement &briefing =
        AddText(body, MakePlace(Look::kMargin, kTop + 98, 500, 250), nullptr, Look::kBodySize, Look::kBright);
    briefing.SetName("Loadout.Briefing");
    briefing.mTextFlags &= ~u32(kTextMiddle);
    const Rect place = MakePlace(Look::kPageSize.x - Look::kMargin - kPicture, kTop, kPicture, kPicture * 9 / 16);
    AddImage(body, place, WithAlpha(Look::kWhite, 0)).SetName("Loadout.Picture");
    AddMap(body, place);
    FillFrom(
        AddText(body, MakePlace(place.mMin.x, place.mMax.y + 20, kPicture, 76), nullptr, Look::kHintSize, Look::kMuted),
        SCREEN("PopulateHintText"));
    AddBegin(body);
    AddWeapons(body);
    AddKeys(page.GetFooter());
    page.Write(data, Names::kLevelLoadingPagesFile);
}
#undef SCREEN

void AddLoadingPages(DataSet &data)
{
    for (const char *name : {Names::kFrontEndLoadingPage, Names::kBenchmarkLoadingPage, Names::kLevelChangePage})
    {
        AddLoadingPage(data, name);
    }
    AddBriefingPage(data);
}
}
