// The scoreboard, shown while the player holds the key, and the results at the end of a match.

#include "data/data_set.h"
#include "data/name_for_hash.h"
#include "data/pages/hud_look.h"
#include "data/pages/page_builder.h"
#include "frontend/match/page_names.h"
#include "game/match/match.h"
#include "gui/draw2d/chat_display.h"
#include "gui/widgets/text_box.h"
#include "net/talk/chat.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
using namespace HUDLook;

namespace
{
constexpr f32 kRowHeight = 30, kLine = 44, kFace = 28, kSign = 22;

struct Column
{
    const char *mCommand; // command for one team
    f32 mWidth;
    const char *mHeading = nullptr;
};
constexpr Column kColumns[] = {{"GetPlayerName", 236},
                               {"GetPlayerScore", 72, "Match.Score"},
                               {"GetPlayerKills", 62, "Match.Kills"},
                               {"GetPlayerDeaths", 66, "Match.Deaths"},
                               {"GetPlayerLongestShot", 82, "Match.Shot"},
                               {"GetPlayerLatency", 58, "Match.Ping"}};
constexpr f32 kBoardWidth = 236 + 72 + 62 + 66 + 82 + 58;
}

static std::string OfTeam(u32 team, const char *command)
{
    return "Dravik2.MP.Team" + std::to_string(team + 1) + "." + command;
}

static void AddCell(GUIObject &parent, const Rect &place, const std::string &command, u32 row, const Vector4 &colour,
                    u32 flags)
{
    TextElement &text = AddText(parent, place, nullptr, 0.6f, colour, flags);
    FillFrom(text, command.c_str());
    text.GetOrCreateCommands().mPopulateNumber = row;
}

/// heading: text above the board. Rows without a player stay empty.
static void AddBoard(GUIObject &parent, const Vector2 &corner, u32 team, u32 rows, const char *heading,
                     const Vector4 &colour)
{
    constexpr f32 kBorder = 12;
    const f32 height = kLine + kRowHeight * static_cast<f32>(rows + 1);
    AddImage(parent,
             MakePlace(corner.x - kBorder, corner.y - kBorder, kBoardWidth + 2 * kBorder, height + 2 * kBorder),
             WithAlpha(Look::kNight, 0.9f));
    AddText(parent, MakePlace(corner.x, corner.y, 300, kLine), heading, 0.9f, colour);
    Group &points = AddObject<Group>(parent, MakePlace(corner.x + kBoardWidth - 120, corner.y, 120, kLine));
    ShowWhenAnswered(points, "Dravik2.Multiplayer.HasTeams", nullptr, "1");
    AddCell(points, MakePlace(0, 0, 120, kLine), OfTeam(team, "GetTeamPoints"), 0, colour, kTextRight);
    AddImage(parent, MakePlace(corner.x, corner.y + kLine + kRowHeight - 2, kBoardWidth, 2), colour);
    f32 x = corner.x;
    for (const Column &column : kColumns)
    {
        const bool isName = !column.mHeading;
        if (column.mHeading)
        {
            AddText(parent,
                    MakePlace(x, corner.y + kLine, column.mWidth - 8, kRowHeight - 2),
                    column.mHeading,
                    0.46f,
                    Look::kMuted,
                    kTextRight);
        }
        for (u32 row = 0; row < rows; ++row)
        {
            const f32 y = corner.y + kLine + kRowHeight * static_cast<f32>(row + 1);
            const std::string number = std::to_string(row);
            if (isName)
            {
                ImageElement &own =
                    AddImage(parent, MakePlace(x, y + 1, kBoardWidth, kRowHeight - 2), WithAlpha(Look::kAccent, 0.22f));
                ShowWhenAnswered(own, OfTeam(team, "IsLocalPlayer").c_str(), number.c_str(), "1");
                ImageElement &face = AddImage(parent, MakePlace(x + 4, y + 1, kFace, kFace), Look::kWhite);
                FillFrom(face, OfTeam(team, "PopulatePlayerIcon").c_str());
                face.GetOrCreateCommands().mPopulateNumber = row;
                ImageElement &sign =
                    AddImage(parent, MakePlace(x + column.mWidth - kSign, y + 4, kSign, kSign), Look::kWhite);
                FillFrom(sign, OfTeam(team, "ShowSign").c_str());
                sign.GetOrCreateCommands().mPopulateNumber = row;
            }
            const f32 indent = isName ? kFace + 12 : 0;
            const f32 rest = isName ? kSign + 4 : 8;
            AddCell(parent,
                    MakePlace(x + indent, y, column.mWidth - indent - rest, kRowHeight),
                    OfTeam(team, column.mCommand),
                    row,
                    isName ? Look::kBright : Look::kMuted,
                    isName ? 0u : u32(kTextRight));
        }
        x += column.mWidth;
    }
}

/// One board for each team, or a single one without teams.
static void AddBoards(GUIObject &parent, f32 y)
{
    constexpr f32 kMiddle = Look::kPageSize.x / 2, kGap = 20;
    constexpr u32 kRows = 10, kAll = 12; // without team balance, one team can be larger
    Group &teams = AddObject<Group>(parent, {{}, Look::kPageSize}, "Teams");
    ShowWhenAnswered(teams, "Dravik2.Multiplayer.HasTeams", nullptr, "1");
    AddBoard(teams, {kMiddle - kGap - kBoardWidth, y}, 0, kRows, "Match.Red", kRedTeam);
    AddBoard(teams, {kMiddle + kGap, y}, 1, kRows, "Match.Blue", kBlueTeam);
    Group &all = AddObject<Group>(parent, {{}, Look::kPageSize}, "All");
    ShowWhenAnswered(all, "Dravik2.Multiplayer.HasTeams", nullptr, "0");
    AddBoard(all, {kMiddle - kBoardWidth / 2, y}, 0, kAll, "Match.All", Look::kAccent);
}

/// The keys for text and voice chat. Pads have no buttons for them.
static void AddChatKeys(GUIObject &parent, const Rect &place)
{
    Group &keys = AddObject<Group>(parent, place);
    ShowForPad(keys, false);
    const Rect whole = {{}, place.mMax - place.mMin};
    AddImage(keys, whole, WithAlpha(Look::kNight, 0.9f));
    AddText(keys, whole, "Chat.Keys", 0.5f, Look::kMuted, kTextCentre);
}

static void AddScoreboardPage(DataSet &data)
{
    PageBuilder page(NameForHash("", kScoreboardPage).mText);
    page.GetPage().mPageFlags = kFillScreen;
    page.GetPage().mPriority = 60;
    AddBoards(page.GetBody(), 130);
    AddChatKeys(page.GetBody(), MakeCentredPlace(582, 620, 28));
    page.Write(data, Names::kLevelPagesFile);
}

static void AddMatchEndPage(DataSet &data)
{
    PageBuilder page(MatchNames::kEndPage);
    page.ShowBackdrop();
    Group &body = page.GetBody();
    FillFrom(AddText(body, MakePlace(Look::kMargin, 30, 500, 76), nullptr, Look::kHeadingSize, Look::kBright),
             "Dravik2.Multiplayer.Pop.LocalWinLoseState");
    const auto addLine = [&](f32 y, const char *command, const Vector4 &colour)
    { FillFrom(AddText(body, MakePlace(660, y, 524, 34), nullptr, 0.72f, colour, kTextRight), command); };
    addLine(38, "Dravik2.Multiplayer.Pop.CurrentLeaderName", Look::kBright);
    addLine(70, "Dravik2.Multiplayer.MatchEndResultsMessage", Look::kMuted);
    AddBoards(body, 132);
    Group &best = AddObject<Group>(body, MakePlace(Look::kMargin, 540, 700, 34), "Best");
    ShowWhenAnswered(best, "Dravik2.Multiplayer.HasMVP", nullptr, "1");
    AddText(best, MakePlace(0, 0, 240, 34), "Match.Best", 0.6f, Look::kMuted);
    FillFrom(AddText(best, MakePlace(250, 0, 400, 34), nullptr, 0.8f, Look::kAccent), "Dravik2.Multiplayer.MVPName");
    AddMenu(body, {{"Match.Continue", "Dravik2.Multiplayer.MatchEndTimeOutSkip"}}, 590);
    AddText(body, MakePlace(780, 596, 340, 34), "Match.Closes", 0.6f, Look::kMuted, kTextRight);
    FillFrom(AddText(body, MakePlace(1124, 596, 60, 34), nullptr, 0.8f, Look::kAccent, kTextRight),
             "Frontend.MP.PopulateMatchEndTimer");
    page.AddHints(false);
    page.Write(data, Names::kLevelPagesFile);
}

/// A box to write in, while the game goes on behind it.
static void AddChatPage(DataSet &data)
{
    constexpr f32 kWidth = 620, kHeight = 36;
    PageBuilder page(NameForHash("", kChatEntryPage).mText);
    page.GetPage().mPageFlags = kFillScreen;
    page.GetPage().mPriority = 62;
    Group &body = page.GetBody();
    TextBox &box = AddObject<TextBox>(body, MakePlace(60, 548, kWidth, kHeight), "Line");
    const Rect whole = {{}, {kWidth, kHeight}};
    AddImage(box, whole, WithAlpha(Look::kNight, 0.75f));
    const Rect below = MakePlace(60, 586, kWidth, 26);
    // With teams, messages go only to the own team, whichever key was pressed.
    const auto addHint = [&](const char *key, const Vector4 &colour, const char *hasTeams)
    { ShowWhenAnswered(AddText(body, below, key, 0.5f, colour), "Dravik2.Multiplayer.HasTeams", nullptr, hasTeams); };
    addHint("Chat.ForTeam", Look::kAccent, "1");
    addHint("Chat.Write", Look::kMuted, "0");
    TextElement &text = AddText(box, {{10, 0}, whole.mMax - Vector2{10, 0}}, nullptr, 0.62f, Look::kBright);
    text.mTextFlags &= ~u32(kTextWrap);
    box.ResizeTextBuffer(kMostChatText - 1);
    box.SetDisplay(text.GetId());
    box.mVariable.SetBindingName("Network.Chat.OutgoingMessage");
    box.mOptions.mShowEmpty = box.mOptions.mShowCaret = box.mOptions.mClosePageOnEnd = true;
    box.mOptions.mClearOnCancel = box.mOptions.mClearOnAccept = true;
    box.mOptions.mNoEditOnFocus = false;
    box.mOptions.mReplaceOnFirstKey = false; // a line that a question has interrupted can be finished
    SetBindingName(box.mAcceptCommand, "Dravik2.Chat.SubmitChatText");
    SetBindingName(box.mCancelCommand, "Dravik2.Chat.ClearChatText");
    PreferFocus(box);
    page.Write(data, Names::kLevelPagesFile);
}

/// The list of possible votes, or yes and no while a vote runs.
static void AddVotePage(DataSet &data)
{
    constexpr f32 kRow = 36, kRows = 11, kWidth = 620;
    PageBuilder page(MatchNames::kVotePage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    Group &body = page.GetBody();
    AddHeading(body, "Pause.Vote", 140);
    FillFrom(AddText(body, MakePlace(Look::kMargin, 146, 900, 40), nullptr, Look::kBodySize, Look::kAccent),
             "Vote.Pop.State");
    ListBox &list = AddList(body,
                            {.mName = "List",
                             .mPlace = MakePlace(Look::kMargin, 196, kWidth, kRow * kRows),
                             .mCapacity = 16,
                             .mRowHeight = kRow,
                             .mChoose = "Vote.Choose"},
                            {{.mCommand = "Vote.Pop.Choice", .mColour = Look::kBright}});
    list.mListFlags |= ListBox::RefreshesAlways;
    PreferFocus(list);
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
}

/// The players in the game. Selecting one mutes or unmutes him.
static void AddPlayersPage(DataSet &data)
{
    constexpr f32 kRow = 36, kRows = 12, kWidth = 720, kNameWidth = 420;
    PageBuilder page(MatchNames::kPlayersPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    Group &body = page.GetBody();
    AddHeading(body, "Lobby.Players", 140);
    ListBox &list =
        AddList(body,
                {.mName = "List",
                 .mPlace = MakePlace(Look::kMargin, 180, kWidth, kRow * kRows),
                 .mCapacity = 12,
                 .mRowHeight = kRow,
                 .mChoose = "Network.Lobby.TogglePlayerMuted"},
                {{.mCommand = "Network.Lobby.GetPlayerName", .mWidth = kNameWidth, .mColour = Look::kBright},
                 {.mCommand = "Frontend.Players.Pop.Team", .mTextFlags = kTextRight}});
    AddPlayerSigns(list, kNameWidth + 12, "Frontend.Players.ShowSign");
    AddChatKeys(body, MakePlace(Look::kMargin + kWidth + 44, 180, 324, 76));
    list.mListFlags |= ListBox::RefreshesAlways;
    PreferFocus(list);
    page.AddHints(true, {}, "Hint.Mute");
    page.Write(data, Names::kOptionsPagesFile);
}

void AddMatchPages(DataSet &data)
{
    AddVotePage(data);
    AddPlayersPage(data);
    AddChatPage(data);
    AddScoreboardPage(data);
    AddMatchEndPage(data);
}
}
