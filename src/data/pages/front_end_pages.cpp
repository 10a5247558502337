// The title, the main menu, and the backdrop of all menus.

#include "data/pages/page_builder.h"
#include "resources/data_names.h"

namespace Kovra
{
/// Shows the level's picture where the level itself is hidden. The backdrop's painting isn't loaded in levels.
static void AddLevelPicture(Group &body)
{
    constexpr Vector2 kSize = {1920, 1080};
    constexpr Vector2 kCorner = (Look::kPageSize - kSize) * 0.5f;
    Group &group = AddObject<Group>(body, {{}, Look::kPageSize}, "Level");
    FillFrom(AddImage(group, {kCorner, kCorner + kSize}, Look::kNight), "Frontend.InGame.Pause.PopulateLevelPicture");
    AddImage(group, {kCorner, kCorner + kSize}, WithAlpha(Look::kNight, 0.72f));
    ShowWhenAnswered(group, "Frontend.InGame.Pause.IsLevelHidden", nullptr, "1");
}

static void AddBackdropPage(DataSet &data)
{
    constexpr i32 kBelowMenus = 100; // but above the HUD
    PageBuilder page(Names::kBackdropPage);
    page.GetPage().mPriority = kBelowMenus;
    Group &painting = AddObject<Group>(page.GetBody(), {{}, Look::kPageSize}, "Painting");
    AddFortPicture(painting);
    ShowWhen(painting, "FrontEnd.HasScene", "0");
    ShowWhenAnswered(painting, "Frontend.InGame.Pause.IsLevelSeen", nullptr, "0");
    ShowWhenAnswered(painting, "Frontend.InGame.Pause.IsLevelHidden", nullptr, "0");
    AddLevelPicture(page.GetBody());
    Group &dimmed = AddObject<Group>(page.GetBody(), {{}, Look::kPageSize}, "Dimmed");
    AddImage(dimmed, Look::kWholeScreen, WithAlpha(Look::kNight, 0.72f));
    ShowWhenAnswered(dimmed, "Frontend.InGame.Pause.IsLevelSeen", nullptr, "1");
    // Over the 3D scene there is only shade at the left, behind the texts.
    Group &shade = AddObject<Group>(page.GetBody(), {{}, Look::kPageSize}, "Shade");
    constexpr f32 kFull = 200, kEnd = 1000;
    const Vector4 night = WithAlpha(Look::kNight, 0.62f);
    AddImage(shade, {Look::kWholeScreen.mMin, {kFull, Look::kWholeScreen.mMax.y}}, night);
    AddShade(shade, {{kFull, Look::kWholeScreen.mMin.y}, {kEnd, Look::kWholeScreen.mMax.y}}, night);
    ShowWhen(shade, "FrontEnd.HasScene", "1");
    page.Write(data, Names::kGlobalPagesFile);
}

static void AddTitlePage(DataSet &data)
{
    constexpr f32 kMiddle = 370; // middle of the free sky beside the fort
    constexpr f32 kWidth = 620;
    PageBuilder page(Names::kTitlePage);
    page.ShowBackdrop();
    page.PlayMusic();
    Group &body = page.GetBody();
    AddText(body,
            MakePlace(kMiddle - kWidth / 2, 150, kWidth, 36),
            "Game.Series",
            Look::kBodySize,
            Look::kMuted,
            kTextCentre);
    AddText(body, MakePlace(kMiddle - kWidth / 2, 180, kWidth, 110), "Game.Name", 2.6f, Look::kBright, kTextCentre);
    AddOrnament(body, {kMiddle, 300}, 560);
    const auto addPrompt = [&](const char *key, bool isForPad) -> TextElement &
    {
        const Rect place = MakePlace(kMiddle - kWidth / 2, 322, kWidth, 44);
        TextElement &prompt = AddText(body, place, key, Look::kItemSize, Look::kBright, kTextCentre);
        ShowForPad(prompt, isForPad);
        Animate(prompt, Look::kPulse);
        return prompt;
    };
    addPrompt("Title.PressPad", true);
    // Before the first input nobody knows what the player holds.
    constexpr char kHasPad[] = "Profile.CMD.Control.IsControllerPluggedIn";
    ShowWhenAnswered(addPrompt("Title.PressKeyOrPad", false), kHasPad, nullptr, "1");
    ShowWhenAnswered(addPrompt("Title.PressKey", false), kHasPad, nullptr, "0");
    Group &warning = AddObject<Group>(body, {{}, Look::kPageSize}, "NoGraphicsCard");
    AddText(warning,
            MakePlace(kMiddle - kWidth / 2, 372, kWidth, 36),
            "Title.NoGraphicsCard",
            Look::kHintSize,
            Look::kMuted,
            kTextCentre);
    ShowWhen(warning, "FrontEnd.HasGraphicsCard", "0");

    // A click anywhere counts.
    Button &start = AddObject<Button>(body, Look::kWholeScreen, "Start");
    start.mButtonFlags = 0;
    AddImage(start, {{}, GetRectSize(Look::kWholeScreen)}, {});
    BindInput(start, kInputAccept, "FrontEnd.Start.OnPressStart");
    BindInput(start, kInputStart, "FrontEnd.Start.OnPressStart");
    PreferFocus(start);
    page.Write(data, Names::kFrontEndPagesFile);
}

static void AddMainMenuPage(DataSet &data)
{
    PageBuilder page(Names::kMainMenuPage);
    page.ShowBackdrop();
    page.PlayMusic();
    SetBindingName(page.GetPage().mInitCommand, "FrontEnd.Main.OnInit");
    GUIWidget &first = AddLineAbove(page.GetBody(),
                                    "Game.Name",
                                    {"Main.Continue", "FrontEnd.SinglePlayer.Campaign.OnContinuePressed"},
                                    "FrontEnd.SinglePlayer.Campaign.CanContinue",
                                    true);
    AddChoice(first, "FrontEnd.SinglePlayer.Campaign.PopulateContinuedMission");
    auto lines = AddMenu(page.GetBody(),
                         {{.mKey = "Main.Play", .mPage = Names::kCampaignPage},
                          {.mKey = "Main.Together", .mCommand = "FrontEnd.Main.OnCoopPressed"},
                          {.mKey = "Main.Versus", .mCommand = "FrontEnd.Main.OnMultiplayerPressed"},
                          {.mKey = "Main.Career", .mPage = "Career"},
                          {.mKey = "Main.Options", .mPage = Names::kOptionsPage},
                          {.mKey = "Main.Quit", .mCommand = "Core.OnQuitApplicationPressed", .mIsBack = true}});
    lines.insert(lines.begin(), &first);
    LinkColumn(lines);
    page.AddHints(false);
    page.Write(data, Names::kFrontEndPagesFile);
}

void AddFrontEndPages(DataSet &data)
{
    AddBackdropPage(data);
    AddTitlePage(data);
    AddMainMenuPage(data);
}
}
