#include "frontend/online/quick_match.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "frontend/online/browser_filter.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/server_settings.h"
#include "gui/core/message_box.h"
#include "online/lobby/automatch.h"
#include "online/lobby/lobby.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
/// What has happened since the search began, the latest last.
class Notices
{
public:
    static constexpr u32 kMost = 10;

    template <class... Values>
    void PushNotice(const char *key, Values... values)
    {
        const char16_t *format = GetMenuText(key);
        if (format && *format)
        {
            FormatWideString(mTexts[mNext % kMost], std::size(mTexts[0]), format, values...);
            ++mNext;
        }
    }
    void Clear() { mNext = 0; }
    u32 GetCount() const { return std::min(mNext, kMost); }
    /// From the oldest on.
    const char16_t *GetNotice(u32 index) const { return mTexts[(mNext - GetCount() + index) % kMost]; }

private:
    char16_t mTexts[kMost][100] = {};
    u32 mNext = 0;
};

/// Stands over the menus from the first search to a lobby.
/// With whom the player doesn't want to play. The oldest is forgotten.
u64 sIgnoredHosts[16];
u32 sIgnoredCount;
bool sSearchesAfterLeaving;

class QuickMatchBox final : public MessageBox, AutomatchObserver
{
public:
    QuickMatchBox() : MessageBox(Activity | No, kPriority, 0)
    {
        constexpr u32 kFewest = 2;
        mAutomatch.SetObserver(this);
        mAutomatch.SetAutomatchPlayerLimits(kFewest, kFewest);
    }

    void OnQueued() override { mAutomatch.BeginAutomatch(); }

    Result Poll() override
    {
        const bool isOver = !mAutomatch.IsActive() || mAutomatch.GetMode() == AutomatchMode::Failed;
        return GetLobby().GetState() == LobbyState::PreGame || isOver ? Result::Remove : Result::Keep;
    }

    Result OnDecline() override
    {
        mAutomatch.CancelAutomatch();
        return Result::Remove;
    }

    bool PopulateText() override
    {
        const u32 count = mNotices.GetCount();
        return count == 0 ? PrintMenuText("Quick.Searching") : ConsolePrintLine(mNotices.GetNotice(count - 1));
    }

    Automatch mAutomatch{GetLobby(), [] { HostLobby(GetDefaultHostSettings()); }, IsPlayable};
    Notices mNotices;

private:
    static constexpr i32 kPriority = 3;

    static bool IsPlayable(const PlayerSlot &game)
    {
        const bool isIgnored =
            game.mHost != 0 && std::ranges::find(sIgnoredHosts, game.mHost) != std::end(sIgnoredHosts);
        return !isIgnored && PassesBrowserFilter(game) && FindMap(GetGameSettings(game).mLevel);
    }

    void OnAutomatchBegun() override
    {
        mNotices.Clear();
        mAttempts = mFound = 0;
    }
    void OnAutomatchFound(u32 games) override { mFound = games; }
    void OnAutomatchMode(AutomatchMode oldMode, AutomatchMode mode) override
    {
        if (mode == AutomatchMode::Searching)
        {
            mNotices.PushNotice("Quick.Searching");
        }
        else if (mode == AutomatchMode::Choosing && oldMode != AutomatchMode::Joining)
        {
            mAttempts = 0;
        }
        else if (mode == AutomatchMode::Joining)
        {
            mNotices.PushNotice("Quick.Joining", ++mAttempts, mFound);
        }
        else if (mode == AutomatchMode::Creating)
        {
            mNotices.PushNotice("Quick.Opening");
        }
        else if (mode == AutomatchMode::Hosting && oldMode != AutomatchMode::AskToCreate)
        {
            mNotices.PushNotice("Quick.Waiting");
        }
    }

    u32 mAttempts = 0;
    u32 mFound = 0;
};

QuickMatchBox *sBox;
}

static void IgnoreHostAndFindAnother()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *host = members ? members->GetHostMember() : nullptr;
    if (host && !host->mIsLocal)
    {
        sIgnoredHosts[sIgnoredCount++ % std::size(sIgnoredHosts)] = host->mUser;
    }
    sSearchesAfterLeaving = members != nullptr;
    sBox->mAutomatch.CancelAutomatch(); // leaves
}

void UpdateQuickMatch()
{
    if (sBox && sSearchesAfterLeaving && GetLobby().GetState() == LobbyState::Idle)
    {
        sSearchesAfterLeaving = false;
        ShowMessageBox(*sBox);
    }
    if (sBox && sBox->mAutomatch.IsActive())
    {
        sBox->mAutomatch.AnswerPrompt(true); // nobody wants to be asked who has said "now"
        sBox->mAutomatch.UpdateAutomatch();
    }
}

bool IsLookingForPlayers()
{
    return sBox && sBox->mAutomatch.IsActive() && GetLobby().IsLobbyActive();
}

void DeleteQuickMatchBox()
{
    delete sBox;
    sBox = nullptr;
}

static bool FindQuickMatch(bool showHelp)
{
    if (!showHelp && GetLobby().GetState() == LobbyState::Idle)
    {
        ShowMessageBox(*sBox);
    }
    return true;
}

/// Any, or one of those for friends.
static bool PrintModeChoice(i32 row, bool noArgument, bool showHelp)
{
    constexpr i32 kModes = 4;
    if (noArgument || showHelp || row < 0 || row > kModes)
    {
        return showHelp;
    }
    return row == 0 ? PrintMenuText("Filter.AnyMode")
                    : ConsolePrintLine(GetGameTypeName(static_cast<GameMode>(row - 1)));
}

// "Network.Matchmaking."

template <AutomatchMode kMode>
static bool IsInMode()
{
    return sBox->mAutomatch.GetMode() == kMode;
}

/// The newest one has dots that come and go.
static bool PrintNotice(i32 index, bool noArgument, bool showHelp)
{
    const u32 count = sBox->mNotices.GetCount();
    if (noArgument || showHelp || index < 0 || u32(index) >= count)
    {
        return false;
    }
    constexpr u32 kCycle = 1024, kStep = 255, kMostDots = 3; // milliseconds
    const u32 dots = u32(index) + 1 == count ? std::min(kMostDots, gFrameTimer.mMilliseconds % kCycle / kStep) : 0;
    return ConsolePrint(u"%s%s", sBox->mNotices.GetNotice(u32(index)), &u"..."[kMostDots - dots]);
}

void RegisterQuickMatch()
{
    DeleteQuickMatchBox();
    sBox = new QuickMatchBox;
    std::ranges::fill(sIgnoredHosts, u64(0));
    sIgnoredCount = 0;
    sSearchesAfterLeaving = false;
    RegisterCommand(u"Frontend.Browse.FindQuickmatch", FindQuickMatch);
    RegisterCommand(u"Frontend.Lobby.IgnoreThisLobbyHostAndFindAnother",
                    [](bool showHelp)
                    {
                        return showHelp ? ConsolePrint(u"Add this host to an ignore list and find another lobby")
                                        : (IgnoreHostAndFindAnother(), true);
                    });
    RegisterUnsignedCommand(u"Frontend.QuickMatch.PopulateGameTypeFilterName", PrintModeChoice);
#define MATCHMAKING(name) u"Network.Matchmaking." name
    RegisterCommand(MATCHMAKING("BeginAutomatch"), FindQuickMatch);
    RegisterCommand(MATCHMAKING("CancelAutomatch"), RunAction<[] { sBox->mAutomatch.CancelAutomatch(); }>);
    RegisterCommand(MATCHMAKING("ForceAutomatchStart"), RunAction<[] { sBox->mAutomatch.ForceAutomatchStart(); }>);
    RegisterUnsignedCommand(MATCHMAKING("PrintAutomatchStatus"), PrintNotice);
    RegisterCommand(MATCHMAKING("AutomatchActive"), Answer<[] { return sBox->mAutomatch.IsActive(); }>);
    RegisterCommand(MATCHMAKING("AutomatchComplete"), Answer<IsInMode<AutomatchMode::Complete>>);
    RegisterCommand(MATCHMAKING("ErrorOccured"), Answer<IsInMode<AutomatchMode::Failed>>);
    RegisterCommand(MATCHMAKING("ShouldPromptToCreate"), Answer<IsInMode<AutomatchMode::AskToCreate>>);
    RegisterCommand(MATCHMAKING("AcceptCreateGame"),
                    [](bool showHelp) { return !showHelp && sBox->mAutomatch.AnswerPrompt(true); });
    RegisterCommand(MATCHMAKING("DeclineCreateGame"),
                    [](bool showHelp) { return !showHelp && sBox->mAutomatch.AnswerPrompt(false); });
#undef MATCHMAKING
}
}
