#pragma once

// The lobby's interface to the online layer: publishing, searching, joining, invitations.
//
// Two things are called lobby. The layer's has members, an owner, and texts for players who search. The game's is the
// host's link, with the list of members that the host sends to all. Players who join ask the layer's lobby for its
// owner and connect to that user, so owner and host must be the same: see GiveLobbyTo. Only members of the game's lobby
// are members of the layer's: others could fill or inherit it.
//
// Main thread.

#include "net/links/link.h"
#include "net/service/lobby_attributes.h"
#include "net/service/lobby_record.h"

namespace Kovra
{
enum class DisconnectReason : u32;

inline constexpr u32 kLobbyNameSize = 64;

/// A lobby or server that a search has found.
struct PlayerSlot
{
    u64 mLobby = 0; // 0: a server
    u64 mHost = 0;
    NetAddress mAddress; // for servers
    u16 mPort = 0;
    char16_t mName[40] = u"";
    char16_t mDescription[kLobbyNameSize] = u""; // the host's name for it; may be empty
    LobbyAdvert mAdvert;
    u16 mPing = OnlinePerson::kNoPing;
    // Set by the game's lobby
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

    /// Host: creates a lobby.
    void PublishLobbyAttributes(const LobbyAdvert &advert);
    /// Call it on all members' machines at each change: the current or next owner publishes them.
    void UpdateLobbyAttributes(const LobbyAdvert &advert);
    /// For a host, the lobby is ready once others can join.
    bool IsLobbyReady() const;
    void LeavePlatformLobby();
    /// Makes the user the owner. Any member may call it at any time: it takes effect only on the owner's machine.
    void GiveLobbyTo(u64 user);
    void SetLobbyJoinable(bool isJoinable);
    /// For a dedicated server: publishes the port to which others connect.
    void PublishServer(u16 port);
    void SetLobbyDescription(const char16_t *text);
    void GetLobbyDescription(Span<char16_t> outText) const;
    /// Searches don't find the lobby while its game can't be joined.
    void BeginGame(bool mayBeJoined);
    void EndGame();
    /// Returns 0 if there is none.
    u64 GetCurrentLobbyId() const;
    u64 GetLobbyOwner() const;

    // Searching

    /// Searches the local network for lobbies and servers, which answer the same question.
    void StartLobbySearch(Span<const SearchFilter> filters = {});
    void CancelLobbySearch();
    /// Returns true when the search is over. Results arrive one by one.
    bool PollServerList();
    Span<PlayerSlot> GetResults();

    /// Call it in each frame while it returns UnderWay. Then outAddress is the host's, or outError the error to show to
    /// the player.
    PlatformJoin JoinPlatformLobby(const PlayerSlot &slot, NetAddress &outAddress, u16 &outPort,
                                   DisconnectReason &outError);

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
