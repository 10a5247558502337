#pragma once

// What the lobby asks of the online layer: a place in it that others find, searching, joining, invitations.
//
// Two things are called lobby. The layer's has members, an owner, and texts for those who search. The game's is the
// host's link with the list of members that he sends to all. Who joins asks the layer's lobby for its owner and calls
// him, so owner and host must be the same: see GiveLobbyTo. Only members of the game's lobby are members of the layer's:
// others could fill it, or inherit it.
//
// Main thread.

#include "net/links/link.h"
#include "net/service/lobby_attributes.h"
#include "net/service/lobby_record.h"

namespace Kovra
{
inline constexpr u32 kLobbyNameSize = 64;

/// A lobby or server that a search has found.
struct PlayerSlot
{
    u64 mLobby = 0; // 0: a server
    u64 mHost = 0;
    NetAddress mAddress; // of a server
    u16 mPort = 0;
    char16_t mName[40] = u"";
    char16_t mDescription[kLobbyNameSize] = u""; // what its host has called it; empty: nothing
    LobbyAdvert mAdvert;
    u16 mPing = OnlinePerson::kNoPing;
    // The lobby's own marks
    bool mIsRanked = false;
    bool mHasFailedRecently = false;
};

enum class PlatformJoin : u8
{
    UnderWay,
    Ready, // the address is known
    Failed,
};

class OnlineService
{
public:
    static constexpr u32 kMostResults = 512;

    explicit OnlineService(Peers &peers);
    ~OnlineService();
    OnlineService(const OnlineService &) = delete;
    OnlineService &operator=(const OnlineService &) = delete;

    /// Once a frame.
    void UpdateFrame();

    // The lobby that this machine is in

    /// The host begins one.
    void PublishLobbyAttributes(const LobbyAdvert &advert);
    /// At each change, by all members: whoever is the owner, or becomes it, publishes them.
    void UpdateLobbyAttributes(const LobbyAdvert &advert);
    /// A host's is ready when others can join.
    bool IsLobbyReady() const;
    void LeavePlatformLobby();
    /// By all members, whenever they like: it acts on the owner's machine, until that user owns it.
    void GiveLobbyTo(u64 user);
    void SetLobbyJoinable(bool isJoinable);
    /// This machine serves without a player: others call that port.
    void PublishServer(u16 port);
    void SetLobbyDescription(const char16_t *text);
    void GetLobbyDescription(Span<char16_t> outText) const;
    /// Nobody finds a lobby whose game may not be joined.
    void BeginGame(bool mayBeJoined);
    void EndGame();
    /// 0: none.
    u64 GetCurrentLobbyId() const;
    u64 GetLobbyOwner() const;

    // Searching

    /// Lobbies and servers of the local network: all of them answer the same question.
    void StartLobbySearch(Span<const SearchFilter> filters = {});
    void CancelLobbySearch();
    /// True when the search is over. Results come one after the other.
    bool PollServerList();
    Span<PlayerSlot> GetResults();

    /// Again in each frame until it isn't under way any more. Then outAddress is the host's, or outError says what to
    /// tell the player.
    PlatformJoin JoinPlatformLobby(const PlayerSlot &slot, NetAddress &outAddress, u16 &outPort, u32 &outError);

    // People

    void GetLocalPlayerName(char16_t *outName, u32 size) const;
    void Invite(u64 user);
    void InviteToServer(const NetAddress &address, u16 port, u64 user);

private:
    void Publish();
    void OnFound(const LobbiesFoundEvent &event);

    Peers &mPeers;
    LobbyRecord *mRecord = nullptr;
    LobbyAdvert mAdvert;
    bool mOwnsLobby = false; // as of the last frame
    bool mIsServer = false;
    bool mIsSearching = false;
    DynamicArray<PlayerSlot> mResults;
    SteamCallbackObject mFound = SteamCallbackObject::To<&OnlineService::OnFound>(this);
};
}
