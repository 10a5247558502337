#pragma once

// Where people gather before a game with others. One of them hosts it; who joins gets the list of members from him,
// chooses his team and his character, and says that he is ready. Then all go into the game together, and come back here
// (net/game/lobby_game.h).
//
//     host                                        others
//     GetLobby().CreateLobby(options)             GetLobby().BeginListRefresh()
//                                                 GetLobby().JoinSearchResult(0)
//     GetLobby().SetReady(true)                   GetLobby().SetReady(true)
//     GetLobby().LeaveLobby(ClientQuit)
//
// Nothing waits: what is asked for happens in the next updates, and GetState says how far it is.
//
// Main thread.

#include "online/lobby/member_list.h"
#include "online/lobby/search_results.h"

namespace Kovra
{
enum class DisconnectReason : u32;

/// Other machines hear these numbers.
enum class LobbyState : u32
{
    Idle,
    Creating,
    PreGame, // in the lobby
    AwaitingPassword,
    JoiningLobby,
    Connecting,
    AwaitingLobbyReady,
    MigratingAfterLoss, // to another host
    MigratingBeforeStart,
    MigratingOnRequest,
    ResumingGame,
    StartRequested,
    PreparingServer,
    PreparingGame,
    StartingGame,
    InGame,
    EndingGame,
    PostGame,
    ReturningToLobby,
    Terminating,
};

constexpr bool IsJoiningLobby(LobbyState state)
{
    return state >= LobbyState::AwaitingPassword && state <= LobbyState::AwaitingLobbyReady;
}
constexpr bool IsMigrating(LobbyState state)
{
    return state >= LobbyState::MigratingAfterLoss && state <= LobbyState::MigratingOnRequest;
}
constexpr bool IsStartingGame(LobbyState state)
{
    return state == LobbyState::MigratingBeforeStart ||
           (state >= LobbyState::StartRequested && state <= LobbyState::InGame);
}
constexpr bool IsEndingGame(LobbyState state)
{
    return state >= LobbyState::EndingGame && state <= LobbyState::ReturningToLobby;
}

enum class SearchState : u32
{
    Idle,
    Listing,
    Measuring,
    Complete,
};

/// What a host chooses beside the rules (gGameSettings) and the level (play/selected_level.h).
struct LobbyOptions
{
    char16_t mName[41] = {};     // of the game, for who searches
    char16_t mPassword[33] = {}; // "": none
    bool mIsPublic = true;       // can be found; else only by who is invited
};

class Lobby final : LobbyMemberObserver
{
public:
    LobbyState GetState() const { return mState; }
    /// Null outside a lobby.
    LobbyMemberList *GetMembers() { return mMembers; }
    LobbyMember *FindLocalLobbyMember() { return mMembers ? mMembers->FindLocalMember() : nullptr; }
    /// This machine hosts the lobby.
    bool IsLobbyActive() const { return mMembers && mMembers->mIsHosting; }
    /// Why the last lobby was left or not entered. None while all is well.
    DisconnectReason GetError() const { return mError; }
    /// The game of this lobby runs already.
    bool IsJoiningInProgress() const { return mIsJoiningInProgress; }

    // Ways in and out
    void CreateLobby(const LobbyOptions &options);
    void JoinSearchResult(u32 index);
    void LeaveLobby(DisconnectReason reason);
    /// Before a lobby is joined that wants one. False in a lobby.
    bool SetLobbyPassword(const char16_t *password);

    // What the player of this machine chooses. The others see it a moment later.
    bool IsReady() const { return mIsReady; }
    void SetReady(bool isReady);
    void RequestTeam(u8 team);
    const LobbyMemberData &GetLocalMemberData() const { return mMemberData; }
    void SetLocalMemberData(const LobbyMemberData &data);

    // Host
    /// The game settings, the level or the name have changed.
    void SendLobbySettings();
    /// Whether others may come while the game runs.
    void SetAllowJoinInProgress(bool isAllowed);
    bool CanStartGame() const;
    void RequestStartGame();

    // Search
    SearchState GetSearchState() const { return mSearchState; }
    void BeginListRefresh();
    void CancelSearch();
    /// keeps: which of the games that are found come into the list. Null: all.
    void SetSearchFilter(bool (*keeps)(const ServerListEntry &entry)) { mKeepsResult = keeps; }
    SearchResults &GetSearchResults() { return mSearchResults; }

private:
    friend class MadeUpLobby; // of tests

    void OnMemberAdded(LobbyMember &member) override;
    void OnMemberRemoved(LobbyMember &member) override;

    LobbyState mState = LobbyState::Idle;
    SearchState mSearchState = SearchState::Idle;
    DisconnectReason mError{};
    LobbyMemberList *mMembers = nullptr;
    bool mIsReady = false;
    bool mIsJoiningInProgress = false;
    LobbyMemberData mMemberData;
    char16_t mPassword[33] = {};
    bool (*mKeepsResult)(const ServerListEntry &entry) = nullptr;
    SearchResults mSearchResults;
};

/// The program's.
Lobby &GetLobby();
}
