#include "frontend/online/quick_match.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/random.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "frontend/online/network_menus.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/server_settings.h"
#include "gui/core/message_box.h"
#include "gui/widgets/list_box.h"
#include "net/lobby/automatch.h"
#include "net/lobby/lobby.h"
#include "resources/levels/level_catalogue.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
/// Messages since the search began, latest last.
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
    /// index: 0 is the oldest.
    const char16_t *GetNotice(u32 index) const { return mTexts[(mNext - GetCount() + index) % kMost]; }

private:
    char16_t mTexts[kMost][100] = {};
    u32 mNext = 0;
};

/// The player's choice in a list of the page: 0 for any, then the entries in order.
struct Wish
{
    i32 mIndex = 0;          // console variable
    bool mHasChanged = true; // since the last update
};
Wish sMode, sMap;

/// Returns Unknown for "any" and behind the last entry.
GameMode GetModeOfList(i32 index)
{
    const i32 last = IsAdversarialMenuActive() ? i32(GameMode::TeamTagHarvest) : i32(GameMode::CoopCampaign);
    const i32 mode = i32(GetFirstMode()) + index - 1;
    return index > 0 && mode <= last ? static_cast<GameMode>(mode) : GameMode::Unknown;
}

const LevelEntry *GetWantedMap()
{
    return sMap.mIndex > 0 ? GetMapOfMode(u32(sMap.mIndex - 1), GetModeOfList(sMode.mIndex)) : nullptr;
}

/// Makes a game that fits the player's choices. Everything else is random.
HostSettings MakeWantedGame()
{
    RandomState &random = GetThreadRandom();
    GameMode mode = GetModeOfList(sMode.mIndex);
    if (mode == GameMode::Unknown)
    {
        i32 last = 1;
        while (GetModeOfList(last + 1) != GameMode::Unknown)
        {
            ++last;
        }
        mode = GetModeOfList(RandomIntInRange(random, 1, last));
    }
    i32 count = 0;
    while (GetMapOfMode(u32(count), mode))
    {
        ++count;
    }
    return GetUsualSettings(mode, u32(GetWantedMap() ? sMap.mIndex - 1 : RandomIntInRange(random, 0, count - 1)));
}

/// Hosts that the player doesn't want to play with. A new one replaces the oldest.
u64 sIgnoredHosts[16];
u32 sIgnoredCount;
bool sSearchesAfterLeaving;

/// Covers the menus from the start of the search until the player is in a lobby.
class QuickMatchBox final : public MessageBox, AutomatchObserver
{
public:
    QuickMatchBox() : MessageBox(Activity | No, kUsualPriority, 0)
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

    Automatch mAutomatch{GetLobby(), [] { HostLobby(MakeWantedGame()); }, IsPlayable};
    Notices mNotices;

private:
    static bool IsPlayable(const PlayerSlot &game)
    {
        const LobbySettingsBlock settings = GetGameSettings(game);
        const GameMode mode = static_cast<GameMode>(std::min(settings.mGameMode, u32(GameMode::Unknown)));
        const GameMode wanted = GetModeOfList(sMode.mIndex);
        const LevelEntry *map = GetWantedMap();
        const bool isIgnored =
            game.mHost != 0 && std::ranges::find(sIgnoredHosts, game.mHost) != std::end(sIgnoredHosts);
        return !isIgnored && IsAdversarialMode(mode) == IsAdversarialMenuActive() &&
               (wanted == GameMode::Unknown || mode == wanted) &&
               (map ? GetLevelEntryNameHash(*map) == settings.mLevel : FindMap(settings.mLevel, mode) != nullptr);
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
    sBox->mAutomatch.CancelAutomatch(); // also leaves the lobby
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
        sBox->mAutomatch.AnswerPrompt(true); // the player has already said that he wants to play now
        sBox->mAutomatch.UpdateAutomatch();
    }
    const bool hasLostLobby =
        sBox && sBox->mAutomatch.GetMode() == AutomatchMode::Searching && GetLobby().GetState() == LobbyState::Idle;
    if (hasLostLobby && !IsMessageBoxQueued(*sBox))
    {
        ShowMessageBox(*sBox); // so that the player can cancel
    }
}

bool IsLookingForPlayers()
{
    return sBox && sBox->mAutomatch.IsActive() && sBox->mAutomatch.GetMode() != AutomatchMode::Failed &&
           GetLobby().IsLobbyActive();
}

void DeleteQuickMatchBox()
{
    delete sBox;
    sBox = nullptr;
}

static bool FindQuickMatch()
{
    if (GetLobby().GetState() == LobbyState::Idle)
    {
        ShowMessageBox(*sBox);
    }
    return true;
}

// "Frontend.QuickMatch."

/// Any mode also means any map.
static void TakeWishes()
{
    if (sMode.mHasChanged || !GetWantedMap())
    {
        sMap.mIndex = 0;
    }
    sMode.mHasChanged = sMap.mHasChanged = false;
    for (const char *list : {"QuickMatch.Map", "QuickMission.Map"})
    {
        if (ListBox *box = AsListBox(FindGUIWidget(HashName(list))))
        {
            box->SetListBoxSelection(sMap.mIndex);
        }
    }
}

static bool OpenQuickMatch()
{
    sMode = {IsAdversarialMenuActive() ? 0 : 1}; // in co-op, missions are the default
    sMap = {};
    TakeWishes();
    return true;
}

static bool UpdateWishes()
{
    if ((sMode.mHasChanged || sMap.mHasChanged))
    {
        TakeWishes();
    }
    return true;
}

static bool PrintModeWish(i32 index, bool noArgument)
{
    if (noArgument || index <= 0)
    {
        return !noArgument && index == 0 && PrintMenuText("Filter.AnyMode");
    }
    const GameMode mode = GetModeOfList(index);
    return ConsolePrintLine(GetGameTypeName(mode)) && mode != GameMode::Unknown;
}

static bool PrintMapWish(i32 index, bool noArgument)
{
    if (noArgument || index <= 0)
    {
        return !noArgument && index == 0 && PrintMenuText("Quick.AnyMap");
    }
    const GameMode mode = GetModeOfList(sMode.mIndex);
    const LevelEntry *level = GetMapOfMode(u32(index - 1), mode == GameMode::Unknown ? GetFirstMode() : mode);
    const char16_t *name = level ? GetLevelDisplayName(*level) : nullptr;
    return ConsolePrintLine(name ? name : u"") && level;
}

// "Network.Matchmaking."

template <AutomatchMode kMode>
static bool IsInMode()
{
    return sBox->mAutomatch.GetMode() == kMode;
}

/// The latest message ends in blinking dots.
static bool PrintNotice(i32 index, bool noArgument)
{
    const u32 count = sBox->mNotices.GetCount();
    if (noArgument || index < 0 || u32(index) >= count)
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
    RegisterCommand(u"FrontEnd.SearchingGame.OnInit",
                    FindQuickMatch,
                    "On entering the quick match menus initialise the sniper lobby and set the match making filters.");
    RegisterCommand(u"FrontEnd.SearchingGame.OnBack",
                    RunAction<[] { sBox->mAutomatch.CancelAutomatch(); }>,
                    "Clean up relevant systems when backing out from a quick match search.");
    constexpr i32 kMost = 100;
    sMode = sMap = {};
#define QUICK(name) u"Frontend.QuickMatch." name
    RegisterCommand(QUICK("OnInit"), OpenQuickMatch, "Initialise the quick match filters.");
    RegisterCommand(QUICK("OnUpdate"), UpdateWishes);
    RegisterCommand(
        QUICK("OnDeInit"), [] { return true; }, "On exiting the quick match menus forward or backwards.");
    RegisterUnsignedCommand(QUICK("PopulateGameTypeFilterName"), PrintModeWish);
    RegisterUnsignedCommand(QUICK("PopulateMapFilterName"), PrintMapWish);
    RegisterIntVariable(QUICK("GameTypeIndex"), &sMode.mIndex, 0, kMost)->mChanged = &sMode.mHasChanged;
    RegisterIntVariable(QUICK("MapIndex"), &sMap.mIndex, 0, kMost)->mChanged = &sMap.mHasChanged;
    RegisterCommand(QUICK("HasMode"), Answer<[] { return sMode.mIndex != 0; }>);
#undef QUICK
    RegisterCommand(u"Frontend.Lobby.IgnoreThisLobbyHostAndFindAnother",
                    RunAction<IgnoreHostAndFindAnother>,
                    "Add this host to an ignore list and find another lobby");
#define MATCHMAKING(name) u"Network.Matchmaking." name
    RegisterCommand(MATCHMAKING("BeginAutomatch"), FindQuickMatch);
    RegisterCommand(MATCHMAKING("CancelAutomatch"), RunAction<[] { sBox->mAutomatch.CancelAutomatch(); }>);
    RegisterCommand(MATCHMAKING("ForceAutomatchStart"), RunAction<[] { sBox->mAutomatch.ForceAutomatchStart(); }>);
    RegisterUnsignedCommand(MATCHMAKING("PrintAutomatchStatus"), PrintNotice);
    RegisterCommand(MATCHMAKING("AutomatchActive"), Answer<[] { return sBox->mAutomatch.IsActive(); }>);
    RegisterCommand(MATCHMAKING("AutomatchComplete"), Answer<IsInMode<AutomatchMode::Complete>>);
    RegisterCommand(MATCHMAKING("ErrorOccured"), Answer<IsInMode<AutomatchMode::Failed>>);
    RegisterCommand(MATCHMAKING("ShouldPromptToCreate"), Answer<IsInMode<AutomatchMode::AskToCreate>>);
    RegisterCommand(MATCHMAKING("AcceptCreateGame"), [] { return sBox->mAutomatch.AnswerPrompt(true); });
    RegisterCommand(MATCHMAKING("DeclineCreateGame"), [] { return sBox->mAutomatch.AnswerPrompt(false); });
#undef MATCHMAKING
}
}
