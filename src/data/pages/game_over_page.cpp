#include "data/pages/page_builder.h"
#include "resources/data_names.h"

namespace Kovra
{
static constexpr char kWithFriends[] = "Dravik2.Settings.IsCoopMP";

/// The page after the player's death, when the picture has gone black.
void AddGameOverPage(DataSet &data)
{
    PageBuilder page(Names::kGameOverPage);
    page.GetPage().mPageFlags |= kPauseGame;
    Group &body = page.GetBody();
    AddImage(body, Look::kWholeScreen, {0, 0, 0, 1});
    FillFrom(AddHeading(body, "GameOver.Heading"), "FrontEnd.InGame.GameOver.PopulateTitleText");
    std::vector<GUIWidget *> menu = AddMenu(body,
                                            {{"GameOver.TryAgain", "Dravik2.Checkpoint.Load"},
                                             {"Pause.Leave", "Core.Quit"},
                                             {"GameOver.Restart", "Core.OnRestartPressed"}});
    // Without a checkpoint this button would do the same as the first. It is last, so that hiding it leaves no gap.
    ShowWhen(*menu[2], "FrontEnd.InGame.Pause.DoesCheckpointSaveExist", "1");
    GUIWidget &lobby =
        *AddMenu(body, {{"MissionComplete.Lobby", "Core.Quit"}}, Look::kMenuTop + Look::kRowHeight).front();
    ShowWhenAnswered(*menu[1], kWithFriends, nullptr, "0");
    ShowWhenAnswered(lobby, kWithFriends, nullptr, "1"); // replaces menu[1]
    menu.insert(menu.begin() + 2, &lobby);
    LinkColumn(menu);
    // The reason, if it wasn't the player's death, or advice. Both may have two lines.
    FillFrom(AddText(body, MakePlace(Look::kMargin, Look::kMenuTop + 200, 640, 80), nullptr, 0.8f),
             "FrontEnd.InGame.GameOver.PopulateSubtitleText");
    page.AddHints(false);
    page.Write(data, Names::kLevelPagesFile);
}

/// The player's results, to the right of the menu. The lower half changes from time to time.
static void AddStatistics(GUIObject &parent)
{
    constexpr f32 kLeft = 776, kTop = 230, kRow = 44, kName = 270, kValue = 140, kBorder = 20;
    constexpr const char *kColumns[] = {"Frontend.InGame.MissionComplete.PopulateStat1",
                                        "Frontend.InGame.MissionComplete.PopulateStat2",
                                        "Frontend.InGame.MissionComplete.PopulateStat3"};
    AddImage(parent,
             MakePlace(kLeft - kBorder, kTop - kBorder, kName + kValue + 2 * kBorder, 6 * kRow + 2 * kBorder),
             Look::kPanel);
    const auto add = [&](const Rect &place, const char *command, u32 number, const Vector4 &colour, u32 flags)
    {
        TextElement &text = AddText(parent, place, nullptr, 0.66f, colour, flags);
        FillFrom(text, command);
        text.GetOrCreateCommands().mPopulateNumber = number;
    };
    for (u32 row = 0; row < 6; ++row)
    {
        const bool isFixed = row < 3;
        const f32 y = kTop + static_cast<f32>(row) * kRow;
        add(MakePlace(kLeft, y, kName, kRow),
            isFixed ? "FrontEnd.InGame.MissionComplete.PopulateStatHeaders"
                    : "FrontEnd.InGame.MissionComplete.PopulateRandomStatName",
            row % 3,
            Look::kMuted,
            0);
        add(MakePlace(kLeft + kName, y, kValue, kRow),
            isFixed ? kColumns[row] : "FrontEnd.InGame.MissionComplete.PopulateRandomStatValue",
            isFixed ? 0 : row - 3,
            Look::kBright,
            kTextRight);
    }
}

/// Each friend's results. Rows without a player stay empty.
static void AddFriendsStatistics(GUIObject &parent)
{
    constexpr f32 kLeft = 634, kTop = 262, kRow = 44, kName = 200, kValue = 122, kBorder = 20;
    constexpr u32 kPlayers = 4, kColumns = 3;
    constexpr const char *kOfPlayer[] = {"Frontend.InGame.MissionComplete.PopulateStat1",
                                         "Frontend.InGame.MissionComplete.PopulateStat2",
                                         "Frontend.InGame.MissionComplete.PopulateStat3"};
    AddImage(parent,
             MakePlace(kLeft - kBorder,
                       kTop - kBorder,
                       kName + kColumns * kValue + 2 * kBorder,
                       (kPlayers + 2) * kRow + 2 * kBorder),
             Look::kPanel);
    const auto add = [&](u32 row, u32 column, const char *command, u32 number, f32 size, const Vector4 &colour)
    {
        const f32 x = column == 0 ? kLeft : kLeft + kName + static_cast<f32>(column - 1) * kValue;
        const f32 gap = column == 0 ? 0 : 16; // between headings
        const Rect place =
            MakePlace(x + gap, kTop + static_cast<f32>(row) * kRow, column == 0 ? kName : kValue - gap, kRow);
        TextElement &text = AddText(parent, place, nullptr, size, colour, column == 0 ? 0 : u32(kTextRight));
        FillFrom(text, command);
        text.GetOrCreateCommands().mPopulateNumber = number;
    };
    for (u32 column = 0; column < kColumns; ++column)
    {
        add(0, column + 1, "FrontEnd.InGame.MissionComplete.PopulateStatHeaders", column, 0.5f, Look::kMuted);
    }
    for (u32 player = 0; player < kPlayers; ++player)
    {
        add(player + 1, 0, "Frontend.InGame.MissionComplete.PopulatePlayerName", player, 0.66f, Look::kMuted);
        for (u32 column = 0; column < kColumns; ++column)
        {
            add(player + 1, column + 1, kOfPlayer[column], player, 0.66f, Look::kBright);
        }
    }
    // Only the score has a total.
    constexpr u32 kLast = kPlayers + 1;
    add(kLast, 0, "FrontEnd.InGame.MissionComplete.PopulateCombinedStatHeaders", 0, 0.66f, Look::kMuted);
    add(kLast, 1, "Frontend.InGame.MissionComplete.PopulateCombinedStat1", 0, 0.66f, Look::kAccent);
}

void AddMissionCompletePage(DataSet &data)
{
    PageBuilder page(Names::kMissionCompletePage);
    page.ShowBackdrop();
    page.GetPage().mPageFlags |= kPauseGame;
    SetBindingName(page.GetPage().mInitCommand, "Frontend.InGame.MissionComplete.OnInit");
    SetBindingName(page.GetPage().mUpdateCommand, "Frontend.InGame.MissionComplete.OnUpdate");
    GUIWidget &next = AddLineAbove(page.GetBody(),
                                   "MissionComplete.Heading",
                                   {"MissionComplete.Continue", "FrontEnd.InGame.MissionComplete.ContinueToNextLevel"},
                                   "Frontend.InGame.IsLastMission",
                                   false,
                                   "FrontEnd.InGame.MissionComplete.PopulateTitleText");
    Group &alone = AddObject<Group>(page.GetBody(), {{}, Look::kPageSize});
    ShowWhenAnswered(alone, kWithFriends, nullptr, "0");
    AddStatistics(alone);
    Group &together = AddObject<Group>(page.GetBody(), {{}, Look::kPageSize});
    ShowWhenAnswered(together, kWithFriends, nullptr, "1");
    AddFriendsStatistics(together);
    std::vector<GUIWidget *> menu =
        AddMenu(page.GetBody(), {{"Pause.Leave", "Core.Quit"}, {"MissionComplete.Again", "Core.Restart"}});
    GUIWidget &lobby = *AddMenu(page.GetBody(), {{"MissionComplete.Lobby", "Core.Quit"}}).front();
    ShowWhenAnswered(*menu[0], kWithFriends, nullptr, "0");
    ShowWhenAnswered(lobby, kWithFriends, nullptr, "1"); // replaces menu[0]
    menu.insert(menu.begin(), {&next, &lobby});
    LinkColumn(menu);
    FillFrom(
        AddText(page.GetBody(), MakePlace(Look::kMargin, Look::kMenuTop + 220, 640, 80), "MissionComplete.Text", 0.8f),
        "FrontEnd.InGame.MissionComplete.PopulateSubtitleText");
    page.AddHints(false);
    page.Write(data, Names::kLevelPagesFile);
}
}
