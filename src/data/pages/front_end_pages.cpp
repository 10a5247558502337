// The title, the main menu, and the picture behind all menus.

#include "data/pages/page_builder.h"
#include "resources/data_names.h"

#include <iterator>

namespace Kovra
{
static void AddBackdropPage(DataSet &data)
{
    constexpr i32 kBelowMenus = 100; // and above the HUD
    PageBuilder page(kBackdropPage);
    page.GetPage().mPriority = kBelowMenus;
    AddFortPicture(page.GetBody());
    page.Write(data, Names::kGlobalPagesFile);
}

static void AddTitlePage(DataSet &data)
{
    constexpr f32 kMiddle = 370; // of the free sky beside the fort
    constexpr f32 kWidth = 620;
    PageBuilder page(Names::kTitlePage);
    page.ShowBackdrop();
    Group &body = page.GetBody();
    AddText(body, MakePlace(kMiddle - kWidth / 2, 180, kWidth, 110), "Game.Name", 2.6f, Look::kBright, kTextCentre);
    AddOrnament(body, {kMiddle, 300}, 560);
    for (const bool isForPad : {false, true})
    {
        const char *key = isForPad ? "Title.PressPad" : "Title.PressKey";
        const Rect place = MakePlace(kMiddle - kWidth / 2, 322, kWidth, 44);
        TextElement &prompt = AddText(body, place, key, Look::kItemSize, Look::kBright, kTextCentre);
        ShowForPad(prompt, isForPad);
        Animate(prompt, Look::kPulse);
    }

    // A click anywhere counts.
    Button &start = AddObject<Button>(body, Look::kWholeScreen, "Start");
    start.mButtonFlags = 0;
    AddImage(start, {{}, GetRectSize(Look::kWholeScreen)}, {});
    BindInput(start, kInputAccept, "FrontEnd.Start.OnPressStart");
    BindInput(start, kInputStart, "FrontEnd.Start.OnPressStart");
    PreferFocus(start);
    page.Write(data, Names::kFrontEndPagesFile);
}

/// A line above all others, and chosen first, while there is a game to continue. The heading makes room for it.
static GUIWidget &AddContinue(Group &body)
{
    constexpr char kVariable[] = "FrontEnd.SinglePlayer.Campaign.CanContinue";
    constexpr f32 kTop = Look::kMenuTop - Look::kRowHeight;
    for (const bool canContinue : {false, true})
    {
        Group &heading = AddObject<Group>(body, {{}, Look::kPageSize});
        AddHeading(heading, "Game.Name", (canContinue ? kTop : Look::kMenuTop) - 30);
        ShowWhen(heading, kVariable, canContinue ? "1" : "0");
    }
    GUIWidget &line =
        *AddMenu(body, {{"Main.Continue", "FrontEnd.SinglePlayer.Campaign.OnContinuePressed"}}, kTop).front();
    ShowWhen(line, kVariable, "1");
    return line;
}

static void AddMainMenuPage(DataSet &data)
{
    PageBuilder page(Names::kMainMenuPage);
    page.ShowBackdrop();
    SetBindingName(page.GetPage().mInitCommand, "Frontend.SinglePlayer.Campaign.OnInit");
    GUIWidget &first = AddContinue(page.GetBody());
    auto lines = AddMenu(page.GetBody(),
                         {{"Main.Play", "Core.StartGame", Names::kFortLevel},
                          {.mKey = "Main.Difficulty", .mPage = Names::kDifficultyPage},
                          {.mKey = "Main.Career", .mPage = "Career"},
                          {.mKey = "Main.Options", .mPage = Names::kOptionsPage},
                          {.mKey = "Main.Quit", .mCommand = "Core.OnQuitApplicationPressed", .mIsBack = true}});
    AddChoice(*lines[1], kPrintDifficulty);
    lines.insert(lines.begin(), &first);
    LinkColumn(lines);
    page.AddHints(false);
    page.Write(data, Names::kFrontEndPagesFile);
}

/// What the player has achieved in all his games. Rows as FrontEnd.CareerStats counts them.
static void AddCareerPage(DataSet &data)
{
    constexpr u32 kRows[] = {32, 64, 33, 34, 42, 47, 62, 61, 40, 66, 45, 46};
    constexpr f32 kLeft = 700, kTop = 130, kHeight = 38, kName = 350, kValue = 140, kBorder = 20;
    PageBuilder page("Career");
    page.ShowBackdrop();
    page.AllowGoingBack();
    Group &body = page.GetBody();
    AddHeading(body, "Main.Career");
    AddMenu(body, {{.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true}});
    const f32 height = kHeight * std::size(kRows);
    AddImage(body,
             MakePlace(kLeft - kBorder, kTop - kBorder, kName + kValue + 2 * kBorder, height + 2 * kBorder),
             MakePaint(0x0A0B1A, 0.62f));
    const auto add = [&](const Rect &place, const char *command, u32 number, const Vector4 &colour, u32 flags)
    {
        TextElement &text = AddText(body, place, nullptr, 0.62f, colour, flags);
        FillFrom(text, command);
        text.GetOrCreateCommands().mPopulateNumber = number;
    };
    for (u32 i = 0; i < std::size(kRows); ++i)
    {
        const f32 y = kTop + kHeight * static_cast<f32>(i);
        add(MakePlace(kLeft, y, kName, kHeight), "FrontEnd.CareerStats.PopulateStatName", kRows[i], Look::kMuted, 0);
        add(MakePlace(kLeft + kName, y, kValue, kHeight),
            "FrontEnd.CareerStats.PopulateStatValue",
            kRows[i],
            Look::kBright,
            kTextRight);
    }
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
}

void AddFrontEndPages(DataSet &data)
{
    AddBackdropPage(data);
    AddTitlePage(data);
    AddMainMenuPage(data);
    AddCareerPage(data);
}
}
