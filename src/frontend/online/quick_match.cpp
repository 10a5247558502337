#include "frontend/online/quick_match.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/time/frame_timer.h"
#include "frontend/online/browser_filter.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/server_settings.h"
#include "gui/core/message_box.h"
#include "online/lobby/lobby.h"
#include "play/disconnect_reason.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Stands over the menus from the first search to a lobby.
class QuickMatchBox final : public MessageBox
{
public:
    QuickMatchBox() : MessageBox(Activity | No, kPriority, 0) {}

    void OnQueued() override
    {
        mTried.ClearBuffer();
        mIsJoining = false;
        Search();
    }

    Result Poll() override
    {
        const LobbyState state = GetLobby().GetState();
        if (state == LobbyState::PreGame)
        {
            return Result::Remove;
        }
        if (state != LobbyState::Idle)
        {
            return Result::Keep;
        }
        if (mIsJoining) // in vain
        {
            mIsJoining = false;
            GetLobby().ClearError();
        }
        return IsSearching() || TryNextGame() ? Result::Keep : OpenOwnGame();
    }

    Result OnDecline() override
    {
        GetLobby().CancelSearch();
        if (GetLobby().GetState() != LobbyState::Idle)
        {
            GetLobby().LeaveLobby(DisconnectReason::ClientQuit);
        }
        return Result::Remove;
    }

    bool PopulateText() override { return PrintMenuText(mIsJoining ? "Lobby.Joining" : "Quick.Searching"); }

private:
    static constexpr i32 kPriority = 3;

    void Search()
    {
        mSearchStart = gFrameTimer.mMilliseconds;
        GetLobby().SetSearchFilter(PassesBrowserFilter);
        GetLobby().BeginListRefresh();
    }

    /// Distances are measured for a moment; who isn't measured by then is far.
    bool IsSearching() const
    {
        constexpr u32 kLongest = 2000; // milliseconds
        return GetLobby().GetSearchState() != SearchState::Complete &&
               gFrameTimer.mMilliseconds - mSearchStart < kLongest;
    }

    bool IsOpen(const PlayerSlot &game) const
    {
        return game.mAdvert.mMembers < game.mAdvert.mCapacity && !game.mAdvert.mHasPassword &&
               FindMap(GetGameSettings(game).mLevel) && std::ranges::find(mTried, game.mHost) == mTried.end();
    }

    /// Near ones first, and of those the one with most players.
    static bool IsBetter(const PlayerSlot &game, const PlayerSlot &other)
    {
        constexpr u32 kFeltStep = 60; // milliseconds
        const u32 distance = game.mPing / kFeltStep, otherDistance = other.mPing / kFeltStep;
        return distance != otherDistance ? distance < otherDistance : game.mAdvert.mMembers > other.mAdvert.mMembers;
    }

    bool TryNextGame()
    {
        const SearchResults &results = GetLobby().GetSearchResults();
        u32 best = results.GetCount();
        for (u32 i = 0; i < results.GetCount(); ++i)
        {
            const PlayerSlot &game = *results.GetPlayerSlot(i);
            if (IsOpen(game) && (best == results.GetCount() || IsBetter(game, *results.GetPlayerSlot(best))))
            {
                best = i;
            }
        }
        if (best == results.GetCount())
        {
            return false;
        }
        mIsJoining = mTried.GrowAndAppend(results.GetPlayerSlot(best)->mHost);
        if (mIsJoining)
        {
            GetLobby().SetLobbyPassword(u"");
            GetLobby().JoinSearchResult(best);
        }
        return mIsJoining;
    }

    static Result OpenOwnGame()
    {
        HostLobby(GetDefaultHostSettings());
        return Result::Remove;
    }

    DynamicArray<u64> mTried; // hosts whose lobbies couldn't be joined
    bool mIsJoining = false;
    u32 mSearchStart = 0; // milliseconds
};

QuickMatchBox *sBox;
}

void DeleteQuickMatchBox()
{
    delete sBox;
    sBox = nullptr;
}

void RegisterQuickMatch()
{
    DeleteQuickMatchBox();
    sBox = new QuickMatchBox;
    RegisterCommand(u"Frontend.Browse.FindQuickmatch",
                    [](bool showHelp)
                    {
                        if (!showHelp && GetLobby().GetState() == LobbyState::Idle)
                        {
                            ShowMessageBox(*sBox);
                        }
                        return true;
                    });
}
}
