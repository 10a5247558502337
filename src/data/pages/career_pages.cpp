// Pages with the player's statistics and achievements.

#include "data/pages/page_builder.h"
#include "resources/data_names.h"
#include "saves/profile/lasting_statistics.h"

#include <iterator>

namespace Kovra
{
static constexpr char kAchievementsPage[] = "Achievements";
static constexpr char kBoardsPage[] = "Leaderboards";

/// The player's statistics over all games. Row numbers are those of FrontEnd.CareerStats; the last two things can only
/// be found in missions.
static void AddCareerPage(DataSet &data)
{
    constexpr u32 kRows[] = {1, 28, 2, 3, 11, 15, 26, 25, 9, 30, 13, 14, 72, 73};
    constexpr f32 kLeft = 700, kTop = 130, kHeight = 32, kName = 350, kValue = 140, kBorder = 20;
    PageBuilder page("Career");
    page.ShowBackdrop();
    page.AllowGoingBack();
    Group &body = page.GetBody();
    AddHeading(body, "Main.Career");
    AddMenu(body,
            {{.mKey = "Career.Achievements", .mPage = kAchievementsPage},
             {.mKey = "Career.Leaderboards", .mPage = kBoardsPage},
             {.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true}});
    const f32 height = kHeight * (std::size(kRows) + 1);
    AddImage(body,
             MakePlace(kLeft - kBorder, kTop - kBorder, kName + kValue + 2 * kBorder, height + 2 * kBorder),
             Look::kPanel);
    const auto add = [&](const Rect &place, const char *command, u32 number, const Vector4 &colour, u32 flags)
    {
        TextElement &text = AddText(body, place, nullptr, 0.62f, colour, flags);
        FillFrom(text, command);
        text.GetOrCreateCommands().mPopulateNumber = number;
    };
    f32 y = kTop;
    const auto addRow = [&](const char *name, const char *value, u32 number)
    {
        add(MakePlace(kLeft, y, kName, kHeight), name, number, Look::kMuted, 0);
        add(MakePlace(kLeft + kName, y, kValue, kHeight), value, number, Look::kBright, kTextRight);
        y += kHeight;
    };
    addRow("FrontEnd.CareerStats.LastingName", "FrontEnd.CareerStats.LastingValue", kGamesPlayed);
    for (const u32 row : kRows)
    {
        addRow("FrontEnd.CareerStats.PopulateStatName", "FrontEnd.CareerStats.PopulateStatValue", row);
    }
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
}

/// Lists the achievements, with a sign on those that the player has won.
static void AddAchievementsPage(DataSet &data)
{
    constexpr f32 kRowHeight = 58, kRows = 7;
    PageBuilder page(kAchievementsPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    Group &body = page.GetBody();
    AddHeading(body, "Career.Achievements", 140);
    ListBox &list = AddList(body,
                            {.mName = "List",
                             .mPlace = MakePlace(Look::kMargin, 172, 860, kRowHeight * kRows),
                             .mCapacity = 35,
                             .mRowHeight = kRowHeight},
                            {{.mCommand = "FrontEnd.Achievements.IsWon",
                              .mWidth = 44,
                              .mSign = Look::kDiamondTexture,
                              .mColour = Look::kAccent},
                             {.mCommand = "FrontEnd.Achievements.Name",
                              .mWidth = 640,
                              .mNote = "FrontEnd.Achievements.Text",
                              .mColour = Look::kBright},
                             {.mCommand = "FrontEnd.Achievements.Progress", .mTextFlags = kTextRight}});
    PreferFocus(list);
    page.AddHints(true, {}, nullptr);
    page.Write(data, Names::kFrontEndPagesFile);
}

static void AddBoardsPage(DataSet &data)
{
    constexpr f32 kTop = 214, kRowHeight = 30, kRows = 13, kWidth = 1080;
    PageBuilder page(kBoardsPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, "Network.Leaderboards.Init");
    Group &body = page.GetBody();
    AddHeading(body, "Career.Leaderboards", 116);
    FillFrom(AddText(body, MakePlace(Look::kMargin, 128, 640, 36), nullptr, Look::kBodySize, Look::kBright),
             "FrontEnd.Leaderboards.Title");
    FillFrom(AddText(body,
                     MakePlace(Look::kMargin + 640, 128, kWidth - 640, 36),
                     nullptr,
                     Look::kBodySize,
                     Look::kAccent,
                     kTextRight),
             "FrontEnd.Leaderboards.Scope");
    ListBox &list = AddList(
        body,
        {.mName = "List",
         .mPlace = MakePlace(Look::kMargin, kTop, kWidth, kRowHeight * kRows),
         .mCapacity = 25,
         .mRowHeight = kRowHeight,
         .mChoose = "Network.Leaderboards.DoPlayerListAction"},
        {{.mCommand = "Network.Leaderboards.LoggedInUserVis",
          .mWidth = 32,
          .mSign = Look::kDiamondTexture,
          .mColour = Look::kAccent},
         {.mCommand = "Network.Leaderboards.Rank", .mWidth = 66, .mTextFlags = kTextRight},
         {.mCommand = "Network.Leaderboards.Name",
          .mWidth = 300,
          .mHeading = "Boards.Player",
          .mColour = Look::kBright},
         {.mCommand = "FrontEnd.Leaderboards.IsFriend", .mWidth = 32, .mSign = Look::kTowerTexture},
         {.mCommand = "Network.Leaderboards.Col0", .mWidth = 130, .mHeading = "Stat.1011", .mTextFlags = kTextRight},
         {.mCommand = "FrontEnd.Leaderboards.Kills",
          .mWidth = 110,
          .mHeading = "Boards.Kills",
          .mTextFlags = kTextRight},
         {.mCommand = "FrontEnd.Leaderboards.BestShot",
          .mWidth = 140,
          .mHeading = "Stat.1012",
          .mTextFlags = kTextRight},
         {.mCommand = "FrontEnd.Leaderboards.FarthestKill",
          .mWidth = 140,
          .mHeading = "Boards.Farthest",
          .mTextFlags = kTextRight},
         {.mCommand = "FrontEnd.Leaderboards.Time", .mHeading = "Stat.1023", .mTextFlags = kTextRight}});
    list.mListFlags |= ListBox::RefreshesAlways;
    list.mSelectionSource.SetBindingName("FrontEnd.Leaderboards.Row");
    PreferFocus(list);
    TextElement &empty = AddText(
        body, MakePlace(Look::kMargin, kTop, kWidth, 60), "Boards.Empty", Look::kBodySize, Look::kMuted, kTextCentre);
    ShowWhenAnswered(empty, "Network.Leaderboards.NumEntries", nullptr, "0");
    page.AddHints(true,
                  {{"Hint.Friends", kInputX, "Network.Leaderboards.ToggleFriendsOnly"},
                   {"Hint.NextBoard", kInputY, "FrontEnd.Leaderboards.ToggleLeaderboards"},
                   {"Hint.TurnPage", kInputStart, "FrontEnd.Leaderboards.TurnPage"}},
                  "Hint.Friend");
    page.Write(data, Names::kFrontEndPagesFile);
}

void AddCareerPages(DataSet &data)
{
    AddCareerPage(data);
    AddAchievementsPage(data);
    AddBoardsPage(data);
}
}
