/*
 * Keeps recent chat and system lines in two ring buffers, one for the lobby and one for the game,
 * and offers them to the GUI through console commands. OnChatMessage filters a received message,
 * builds a line with colour codes and stores it, which also opens the box and restarts its time.
 * ExpireChatLines has to be called regularly to close the box and hide old system lines. Lists ask
 * for a line by its index among the visible ones, and also for the template that has room for it.
 */
#include "gui/draw2d/chat_display.h"

#include "core/text/foreign_text.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/kill_feed.h"
#include "gui/draw2d/recent_ring.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/text_element.h"
#include "gui/gui.h"
#include "gui/widgets/list_box.h"
#include "play/level_state.h"
#include "play/program_state.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct MessageLine
{
    f32 mTime = 0; // of the game clock
    bool mExpires = false;
    bool mIsVisible = true;
    char16_t mText[kMostChatLine + 1] = {};
    i32 mTemplate = -1; // of its list, once it was asked for: lists ask in each frame
};
}

// A system line is stored in both lists, with a copy for each, because each copy is measured and
// cut for its own list's template.
static RecentRing<MessageLine, 50> sLobbyLines;
static RecentRing<MessageLine, 12> sGameLines;
static bool sIsBoxShown;
static f32 sBoxTime; // when it was last asked for
static u32 sLobbyTemplate;
static u32 sGameTemplate;

static bool IsInFrontEnd()
{
    return GetApplicationState() == ApplicationState::FrontEnd;
}

void ShowChatBox(bool isShown)
{
    sIsBoxShown = isShown;
    // The time restarts with each call, so a new line keeps an open box open for longer.
    sBoxTime = gFrameTimer.mGameClock;
}

void ClearMessageLog()
{
    sLobbyLines.Clear();
    sGameLines.Clear();
}

void ClearGameLines()
{
    sGameLines.Clear();
    ShowChatBox(false);
}

// Hides the lines in place instead of removing them, as they may lie between chat lines that stay.
// The lobby's copies are not touched.
void HideSystemLines()
{
    for (u32 i = 0; i < sGameLines.GetCount(); ++i)
    {
        MessageLine &line = *sGameLines.Find(i);
        line.mIsVisible = line.mIsVisible && !line.mExpires;
    }
}

template <u32 kCapacity>
static void AddLine(RecentRing<MessageLine, kCapacity> &lines, const MessageLine &line)
{
    // Hidden lines leave the ring here, at most one for each new line and only from the old end.
    // One behind a visible line waits until it is the oldest.
    if (lines.GetCount() > 0 && !lines.FindOldest()->mIsVisible)
    {
        lines.DropOldest();
    }
    lines.AddNewest(line);
    ShowChatBox(true);
}

void AddMessageLine(const char16_t *text)
{
    if (text)
    {
        MessageLine line{.mTime = gFrameTimer.mGameClock};
        CopyWideStringBounded(line.mText, text, kMostChatLine + 1);
        IsInFrontEnd() ? AddLine(sLobbyLines, line) : AddLine(sGameLines, line);
    }
}

void AddSystemLine(const char16_t *text)
{
    // The colour must end also when the text is cut, or it would run on into the next line.
    MessageLine line{.mTime = gFrameTimer.mGameClock, .mExpires = true, .mText = {kSystemColourCode}};
    // The limit leaves room for both codes. "Hi" becomes the begin code, H, i, the end code and a
    // zero. The end code overwrites the terminator, and the zero behind it comes from the
    // initialisation of mText.
    const u32 length = CopyWideStringBounded(line.mText + 1, text, kMostChatLine - 1);
    line.mText[length + 1] = kSystemColourCode + kEndOfColour;
    AddLine(sLobbyLines, line);
    AddLine(sGameLines, line);
}

static bool IsForTeam(const ReceivedChat &message)
{
    return message.mAudience >= ChatAudience::FirstTeam && message.mAudience <= ChatAudience::LastTeam;
}

bool FilterChatMessage(const ReceivedChat &message)
{
    // Comes first, so that a message for one team stays with it even if the server sent it.
    // FirstTeam + 1 reaches viewers whose mTeam is 1.
    if (IsForTeam(message))
    {
        return static_cast<i32>(message.mAudience) - static_cast<i32>(ChatAudience::FirstTeam) == gFeedViewer.mTeam;
    }
    // Before a match rivals talk to each other as well.
    return message.mIsFromServer || IsInFrontEnd() || !gFeedViewer.mIsTeamGame || message.mIsFromLocalTeam;
}

static void ShortenName(char16_t *name)
{
    constexpr f32 kWidest = 200; // pixels, at size 1
    // The width depends on the selected font, so a font left over from other drawing would cut
    // names differently.
    ResetFont();
    FitTextToWidth(name, kWidest, 1, true);
}

// Swaps the codes for friends and others together with their end codes, which lie four higher:
// 0xE881 with 0xE882, and 0xE885 with 0xE886. Other characters stay, including the zeros behind
// the text.
static void ExchangeColours(MessageLine &line)
{
    for (char16_t &code : line.mText)
    {
        const bool isEnd = IsTextColourCode(code) && code >= kLobbyColourCode + kEndOfColour;
        const char16_t begin = isEnd ? code - kEndOfColour : code;
        const char16_t other = begin == kFriendColourCode   ? kOthersColourCode
                               : begin == kOthersColourCode ? kFriendColourCode
                                                            : begin;
        code = isEnd ? other + kEndOfColour : other;
    }
}

void SetFeedViewer(const FeedViewer &viewer)
{
    const auto isRed = [](const FeedViewer &who) { return who.mIsTeamGame && who.mTeam == 0; };
    // Must be compared before gFeedViewer is replaced. The friends' colour depends on the viewer's
    // team, so a change to or from red would recolour old lines. Exchanging their codes keeps them
    // as they were: a friend's blue name becomes one of the others, who are now blue.
    const bool isOtherSide = isRed(viewer) != isRed(gFeedViewer);
    gFeedViewer = viewer;
    for (u32 i = 0; isOtherSide && i < sLobbyLines.GetCount(); ++i)
    {
        ExchangeColours(*sLobbyLines.Find(i));
    }
    for (u32 i = 0; isOtherSide && i < sGameLines.GetCount(); ++i)
    {
        ExchangeColours(*sGameLines.Find(i));
    }
}

void OnChatMessage(const ReceivedChat &message)
{
    if (!FilterChatMessage(message))
    {
        return;
    }
    char16_t text[kMostChatLine + 1];
    CopyForeignText(text, message.mText);
    if (message.mIsFromServer)
    {
        return AddSystemLine(text);
    }
    char16_t name[kMostPlayerName + 1];
    CopyForeignText(name, message.mSender);
    ShortenName(name);
    const bool isFriend = IsForTeam(message) || message.mIsFromLocalTeam;
    // Inside the front end there are no sides yet, so names get the neutral lobby colour.
    const char16_t colour = IsInFrontEnd() ? kLobbyColourCode : isFriend ? kFriendColourCode : kOthersColourCode;
    const char16_t endOfColour = colour + kEndOfColour;
    char16_t line[kMostChatLine + 1];
    // The colour ends before the text begins, so a long text can be cut without losing the end
    // code.
    if (IsForTeam(message) && gFeedViewer.mIsTeamGame)
    {
        FormatWideString(line, kMostChatLine + 1, u"%c%s %s:%c %s", colour, name, message.mTeamTag, endOfColour, text);
    }
    else
    {
        FormatWideString(line, kMostChatLine + 1, u"%c%s:%c %s", colour, name, endOfColour, text);
    }
    AddMessageLine(line);
}

void ExpireChatLines()
{
    constexpr f32 kLineSeconds = 8;
    constexpr f32 kBoxSeconds = 10;
    if (IsInFrontEnd())
    {
        return;
    }
    const f32 now = gFrameTimer.mGameClock;
    if (GetApplicationState() == ApplicationState::InLevel && GetLevelState() < LevelState::FadeIn)
    {
        sBoxTime = now; // nobody can read while the level loads
    }
    // Can only close the box, never open it. While the player is typing it stays open beyond its
    // time, and closes at the next call after the page is gone.
    sIsBoxShown = sIsBoxShown && (now - sBoxTime <= kBoxSeconds || IsMenuPageOpen(kChatEntryPage));
    DropKillMessagesBefore(now - kLineSeconds);
    // Nothing is hidden while the box is open. When a box opened at 100 closes after 110, a system
    // line from 100 is already over its 8 seconds and goes in the same call. Chat lines stay
    // visible here and disappear with the box.
    for (u32 i = 0; !sIsBoxShown && i < sGameLines.GetCount(); ++i)
    {
        MessageLine &line = *sGameLines.Find(i);
        const bool isOld = now - line.mTime > kLineSeconds || line.mTime > now; // the clock restarts with each game
        line.mIsVisible = line.mIsVisible && !(line.mExpires && isOld);
    }
}

/// Counts only the visible ones. Null beyond the last.
static MessageLine *FindVisibleLine(u32 index)
{
    for (u32 i = 0; MessageLine *line = IsInFrontEnd() ? sLobbyLines.Find(i) : sGameLines.Find(i); ++i)
    {
        // `index` counts down on visible lines only, so hidden ones leave no gaps in the numbers
        // that a list sees.
        if (line->mIsVisible && index-- == 0)
        {
            return line;
        }
    }
    return nullptr;
}

void SetChatTemplates(u32 lobbyId, u32 gameId)
{
    sLobbyTemplate = lobbyId;
    sGameTemplate = gameId;
}

// Searches the holder itself, then the first template if it is a list, then its children in depth.
// The first match wins.
static const TextElement *FindChatText(GUIObject &holder)
{
    constexpr NameHash kChatText = HashName("Text_1");
    if (holder.GetNameHash() == kChatText)
    {
        return AsText(&holder);
    }
    const ListBox *list = AsListBox(&holder);
    const TextElement *found = list ? FindChatText(list->GetTemplate(0)) : nullptr;
    for (GUIObject *child : holder.GetOwnChildren())
    {
        found = found ? found : FindChatText(*child);
    }
    return found;
}

static f32 MeasureLine(const TextElement &text, const char16_t *line)
{
    // Measures with the element's own font, width and spacing, so that lines wrap as they will in
    // the list. The selected font is changed by this.
    SelectFont(FindFontByHash(text.mFontName));
    return MeasureTextHeight(line, text.mDesignRect, text.mLineSpacing, text.mSize, kTextInRect | kTextWrap);
}

u32 ChooseChatTemplate(GUIObject &holder, const char16_t *line)
{
    const TextElement *text = FindChatText(holder);
    const f32 height = text ? MeasureLine(*text, line) : 0;
    // One line of text gives template 0, two give 1, and three or more give 2. The heights are
    // compared with sample texts, so fonts of different heights work alike.
    return !text ? 0 : height > MeasureLine(*text, u"A\nA") ? 2 : height > MeasureLine(*text, u"A") ? 1 : 0;
}

/// Cuts lines that the largest template has no room for. They would cover the next line.
static void CutToLargestTemplate(GUIObject &holder, char16_t *line)
{
    const TextElement *text = FindChatText(holder);
    const f32 room = text ? MeasureLine(*text, u"A\nA\nA") : 0;
    u32 length = GetWideTextLength(line);
    const char16_t last = length > 0 ? line[length - 1] : u'\0';
    const u32 ending = IsTextColourCode(last) ? 1 : 0; // it stays, or the colour would go on in the next line
    // Takes one character away per pass and writes the dots again: "abcdefgh" becomes "abcd...",
    // then "abc...". With a colour code at the end, the code moves along behind the dots. The
    // length never falls below 4, which just holds three dots and the code.
    while (text && length > 4 && MeasureLine(*text, line) > room)
    {
        --length;
        std::fill_n(line + length - 3 - ending, 3, u'.');
        std::fill_n(line + length - ending, ending, last);
        line[length] = 0;
    }
}

static bool PrintLineCommand(i32 index, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    // A negative index becomes a huge one and finds no line. An empty text is printed then, so
    // that the reader doesn't keep an older answer.
    const MessageLine *line = FindVisibleLine(static_cast<u32>(index));
    ConsolePrint(u"%s", line ? line->mText : u"");
    return line != nullptr;
}

static bool EntryTemplateCommand(i32 index, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    MessageLine *line = FindVisibleLine(static_cast<u32>(index));
    const u32 id = IsInFrontEnd()                                       ? sLobbyTemplate
                   : GetApplicationState() == ApplicationState::InLevel ? sGameTemplate
                                                                        : 0;
    // The template is chosen once per line, and the text is cut at the same time, so
    // PrintLineCommand prints the cut text from then on. If the list isn't found, mTemplate stays
    // -1 and the next request tries again; 0 is printed meanwhile.
    GUIObject *holder = line && line->mTemplate < 0 && id != 0 ? FindGUIObject(id) : nullptr;
    if (holder)
    {
        line->mTemplate = static_cast<i32>(ChooseChatTemplate(*holder, line->mText));
        CutToLargestTemplate(*holder, line->mText);
    }
    ConsolePrint(u"%d", line ? std::max(line->mTemplate, 0) : 0);
    return line != nullptr;
}

void InitChatDisplay()
{
    // The commands are registered once, but the reset below runs at each call.
    if (!ConsoleCommandExists(u"Multiplayer.GetSpamMessageByIndex"))
    {
        RegisterUnsignedCommand(u"Multiplayer.GetSpamMessageByIndex", PrintLineCommand);
        RegisterUnsignedCommand(u"Frontend.Lobby.Chat.EntryTemplate", EntryTemplateCommand);
        RegisterBoolVariable(u"Dravik2.Chat.DisplaySpamMessageBox", &sIsBoxShown);
        RegisterKillFeedCommands();
    }
    ClearMessageLog();
    ClearKillFeed();
    ShowChatBox(false);
    // Set directly and not through SetFeedViewer, as the lines are gone and there are no colours
    // to exchange.
    gFeedViewer = {};
}
}
