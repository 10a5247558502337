// What the player has achieved.

#include "data/pages/page_builder.h"
#include "resources/data_names.h"

#include <iterator>

namespace Kovra
{
static constexpr char kAchievementsPage[] = "Achievements";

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
    AddMenu(body,
            {{.mKey = "Career.Achievements", .mPage = kAchievementsPage},
             {.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true}});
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

/// Those that can be won, with a sign for each that he has.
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
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
}

void AddCareerPages(DataSet &data)
{
    AddCareerPage(data);
    AddAchievementsPage(data);
}
}
