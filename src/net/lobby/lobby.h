#pragma once

// Where players gather before a multiplayer game. One of them hosts it. Players who join get the list of members from
// the host, choose their team and character, and report ready. Then all enter the game together, and return here
// afterwards (net/game/lobby_game.h).
//
//     host                                        others
//     GetLobby().CreateLobby(options)             GetLobby().BeginListRefresh()
//                                                 GetLobby().JoinSearchResult(0)
//     GetLobby().SetReady(true)                   GetLobby().SetReady(true)
//     GetLobby().LeaveLobby(ClientQuit)           GetLobby().LeaveLobby(ClientQuit)
//
// Nothing blocks: requests are carried out in later updates, and GetState tells their progress.
//
// Main thread.

#include "core/time/rate_limit.h"
#include "net/links/link.h"
#include "net/lobby/member_list.h"
#include "net/lobby/search_results.h"
#include "platform/system/password_proof.h"

namespace Kovra
{
enum class DisconnectReason : u32;
enum class LobbyMessage : u16;
struct JoinRequest;
struct MemberUpdateMessage;

/// Values are sent to other machines.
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

/// The host's options besides the rules (gGameSettings) and the level (play/selected_level.h).
struct LobbyOptions
{
    char16_t mName[kLobbyNameSize] = {}; // of the game, for players who search
    char16_t mPassword[32] = {};         // "": none
    /// Players who search can find it. Otherwise it can be joined by invitation only.
    bool mIsPublic = true;
    /// Dedicated server: nobody plays on this machine, and others connect by its address (net/links/socket_links.h).
    bool mIsServer = false;
};

/// Options for changes of the host. The current game modes use neither.
struct MigrationOptions
{
    bool mStartsByMigration = false; // the best host takes over before each game
    bool mResumesGame = false;       // a game continues under the next host instead of ending
};

/// Takes the lobby into its game (net/game/lobby_game.h).
class LobbyObserver : public LobbyMemberObserver
{
public:
    virtual void OnLobbyStateChanged(LobbyState oldState) = 0;
    /// Gets Chat, Continue, MatchStart, those of the remote console, and all from FirstFree on. `sender` is null
    /// on members' machines: the message is from the host.
    virtual void OnLobbyMessage(LobbyMessage type, Span<const u8> data, LobbyMember *sender) = 0;

protected:
    ~LobbyObserver() = default;
};

class Lobby final : LobbyMemberObserver, DatagramLinkOwner, StreamLinkOwner
{
public:
    Lobby() = default;
    ~Lobby() { ShutdownLobby(); }
    Lobby(const Lobby &) = delete;
    Lobby &operator=(const Lobby &) = delete;

    /// Call it first. Both must live until ShutdownLobby.
    void InitLobbySystem(OnlineService &service, Peers &peers);
    void ShutdownLobby();
    bool IsInitialised() const { return mService != nullptr; }
    /// Once a frame, in all states of the program.
    void UpdateLobby();
    void SetObserver(LobbyObserver *observer) { mObserver = observer; }

    LobbyState GetState() const { return mState; }
    /// In seconds.
    f32 GetTimeInState() const;
    /// Returns null outside a lobby.
    LobbyMemberList *GetMembers() { return mMembers; }
    const LobbyMemberList *GetMembers() const { return mMembers; }
    LobbyMember *FindLocalLobbyMember() { return mMembers ? mMembers->FindLocalMember() : nullptr; }
    /// True if this machine hosts the lobby.
    bool IsLobbyActive() const { return mMembers && mMembers->mIsHosting; }
    /// True if this machine is the lobby's dedicated server.
    bool IsServer() const { return IsLobbyActive() && mHasSocketLinks; }
    /// True for ranked lobbies: nobody can join their game late, and they close after it.
    bool IsRanked() const { return mMembers && mMembers->mBlock.mSettings.mIsRanked; }
    /// True if the host is a dedicated server, but not this machine.
    bool IsConnectedToServer() const { return mMembers && !mMembers->mIsHosting && mHasSocketLinks; }
    /// The address of the current or latest server.
    const NetAddress &GetServerAddress() const { return mTarget.mAddress; }
    /// Returns the verified user who hosts the lobby.
    u64 GetHostUser() const;
    /// Host: returns the verified address of a member.
    NetAddress GetMemberAddress(const LobbyMember &member) const { return mLobbyLink->GetPeerAddress(member.mLinkId); }
    /// The port of this server's lobby.
    u16 GetServerPort() const { return mLobbyLink ? mLobbyLink->GetPort() : u16(0); }
    LobbyPhase GetPhase() const { return mMembers ? mMembers->mBlock.mPhase : LobbyPhase::Lobby; }
    /// Why the last lobby was left or couldn't be entered. None without an error.
    DisconnectReason GetError() const { return mError; }
    /// Call it when the player has read the error.
    void ClearError();
    /// Returns true if the last lobby wasn't entered because it has a password, and none was given.
    bool NeedsPassword() const;
    /// Gets the lobby that this machine joined last, or tried to join.
    const PlayerSlot &GetTarget() const { return mTarget; }
    /// True if the lobby's game was already running when this machine joined.
    bool IsJoiningInProgress() const { return mIsJoiningInProgress; }
    /// True if this player came by invitation or by the command line.
    bool IsInvited() const { return mMembers && mIsInvited; }
    /// True if the game is still running, and this machine has left it before the host did.
    bool HasLeftGame() const { return mIsJoiningInProgress && mHasLeftGame; }

    // Ways in and out
    void CreateLobby(const LobbyOptions &options);
    void JoinSearchResult(u32 index);
    void JoinLobby(const PlayerSlot &slot);
    /// Joins by an accepted invitation, or as asked by the command line (net/service/join_request.h). Leaves the
    /// current lobby first.
    void TakeJoinRequest();
    /// Invites a user, who then needs no password.
    void InviteUser(u64 user);
    /// If a game is running, its level ends first.
    void LeaveLobby(DisconnectReason reason);
    /// Sets whether the next lobbies to create or search are ranked. Returns false in a lobby, and during a search.
    bool SetUsesRankedMatch(bool isRanked);
    bool UsesRankedMatch() const { return mUsesRankedMatch; }
    void SetMigrationOptions(const MigrationOptions &options) { mMigration = options; }
    /// Sets the password for the next lobby to join or create. Returns false in a lobby.
    bool SetLobbyPassword(const char16_t *password);
    bool HasPassword() const { return mPassword[0] != 0; }

    // The choices of this machine's player. Others see them a moment later.
    bool IsReady() const { return mIsReady; }
    void SetReady(bool isReady);
    void RequestTeam(u8 team);
    const LobbyMemberData &GetLocalMemberData() const { return mMemberData; }
    void SetLocalMemberData(const LobbyMemberData &data);
    void SetHasMicrophone(bool hasMicrophone);

    /// Gets the name that the host has given the lobby. Empty if it is only the host's own name.
    void GetLobbyName(Span<char16_t> outName) const;

    // Host
    /// Call it when the game settings or the level have changed.
    void SendLobbySettings();
    void SetLobbyName(const char16_t *name);
    /// Sets the maximum number of players: 2 to 12, and never fewer than are in the lobby.
    void SetCapacity(u32 players);
    /// Sets whether players may join while the game is running.
    void SetAllowJoinInProgress(bool isAllowed);
    bool IsJoinInProgressAllowed() const { return mAllowsJoining; }
    /// Blocks joining until RestoreJoinInProgress, even if it is allowed.
    void CloseJoinInProgress();
    void RestoreJoinInProgress();
    void KickMember(LobbyMember &member);
    /// Kicks the member, and bans the user from all lobbies that this machine hosts (net/server/ban_list.h).
    void BanMember(LobbyMember &member);
    bool CanStartGame() const;
    /// Returns true if there are enough players for the lobby's game mode. Matches need two.
    bool HasEnoughMembers() const;
    void RequestStartGame();
    /// Hands the lobby over to the best host. Does nothing if that is this machine.
    void HandOverLobby();

    /// Sends a message to all (host) or to the host (others). Not for the lobby's own message types.
    bool SendLobbyMessage(LobbyMessage type, Span<const u8> data);
    /// Host: sends a message to one member.
    bool SendToMember(const LobbyMember &member, LobbyMessage type, Span<const u8> data);

    // The game that the lobby plays
    bool IsGameLaunching() const;
    /// Server: sets the port of the running game; 0: none.
    void SetGamePort(u16 port);
    /// Host: records that the user's machine has connected to the game.
    void MarkMemberLoaded(u64 user, EntityId player);
    /// Call it when the game is over, or this machine has left it.
    void EndNetworkGame();
    void FinishGame() { mIsGameFinished = true; }

    // Search
    SearchState GetSearchState() const { return mSearchState; }
    void BeginListRefresh(Span<const SearchFilter> filters = {});
    void CancelSearch();
    /// keeps: returns true for games that belong in the list. Null lists all.
    void SetSearchFilter(bool (*keeps)(const PlayerSlot &slot)) { mKeepsResult = keeps; }
    SearchResults &GetSearchResults() { return mSearchResults; }

private:
    friend class MadeUpLobby; // for tests

    // lobby.cpp
    void CreateMemberList(const LobbyBlock &block, bool isHosting);
    void DestroyMemberList();
    void OnMemberAdded(LobbyMember &member) override;
    void OnMemberRemoved(LobbyMember &member) override;
    void UpdateSearch();
    LobbyAdvert BuildAdvert() const;
    void PublishLobby();
    void RemoveStrangers();
    Span<const u8> GetPasswordBytes() const { return {reinterpret_cast<const u8 *>(mPassword), sizeof mPassword}; }

    // lobby_states.cpp
    void NoteFailure();
    void SetJoiningClosed(bool isClosed);
    void SetLobbyState(LobbyState state);
    void EnterLobbyState(LobbyState state);
    void UpdateLobbyState();
    void UpdateCreating();
    void UpdatePreGame();
    void UpdateAwaitingPassword();
    void UpdateJoining();
    void UpdateConnecting();
    void UpdateStartRequested();
    void UpdatePreparingServer();
    void UpdatePreparingGame();
    void UpdateInGame();
    void UpdatePostGame();
    void UpdateReturning();
    void UpdateTerminating();
    void SetPhase(LobbyPhase phase);
    void SetTimer(f32 seconds);
    bool IsTimeUp() const;
    void LeaveWhenTimeIsUp();
    bool IsAnyMemberInGame() const;

    // lobby_links.cpp: both
    bool ChooseLinks(bool areSockets);

    // lobby_links.cpp: host
    bool OpenLobbyLink();
    Span<const u8> GetGreeting() override;
    LinkCode CheckJoin(u32 peer, Span<const u8> data) override;
    LinkCode AdmitMember(u32 peer, u64 user, const JoinRequest &request);
    LinkCode CheckPasswordOf(u32 peer, u64 user, const PasswordProof &proof);
    void NoteInvited(u64 user);
    void OnPeerConnected(u32 peer) override;
    void OnPeerClosed(u32 peer, LinkCode code) override;
    void OnPeerMessage(u32 peer, u16 type, Span<const u8> data) override;
    void HostBroadcastStep();
    void SendClock();
    void SendLobbyBlock();
    void PutOut(LobbyMember &member, LinkCode code);
    template <class Message>
    void SendToMembers(LobbyMessage type, const Message &message);
    void SendServerName(u32 peer);
    void WelcomeNewMembers();
    void BalanceTeams();

    // lobby_links.cpp: others
    void ConnectToHost(const NetAddress &address, u16 port);
    void OnGreeted(u64 host, Span<const u8> greeting, Span<u8> wish) override;
    void SendLocalMemberData();
    void OnLinkClosed(LinkCode code) override;
    void OnLinkMessage(u16 type, Span<const u8> data) override;
    void ApplyLobbyBlock(const LobbyBlock &block);
    void ApplyMemberRecord(const LobbyMemberRecord &record);
    void ApplyMemberUpdate(const MemberUpdateMessage &update);

    // migration.cpp
    bool IsMigrationAllowed() const;
    void BeginMigration(LobbyState interrupted);
    void BecomeHost();
    void SkipLostHosts();
    void UpdateMigration();
    void UpdateHostHandover();
    void FinishMigration();
    bool HaveAllReturned() const;
    LinkCode TakeBack(u32 peer, u64 user);

    OnlineService *mService = nullptr;
    Peers *mPeers = nullptr;
    LobbyObserver *mObserver = nullptr;
    DatagramLink *mLobbyLink = nullptr; // open on the host
    StreamLink *mHostLink = nullptr;    // to the host, from all others
    bool mHasSocketLinks = false;       // links to or of a dedicated server; else they use the online layer

    LobbyState mState = LobbyState::Idle;
    u32 mStateStart = 0; // milliseconds, like all times here
    u32 mDeadline = 0;
    u32 mLastUpdate = 0;
    DisconnectReason mError{};
    bool mLacksPassword = false;
    LobbyMemberList *mMembers = nullptr;
    bool mHasLobbyBlock = false; // received from the host
    u8 mSavedGameCounter = 0;    // of the game that this machine has started
    bool mIsJoiningInProgress = false;
    bool mIsInvited = false;
    bool mIsInGame = false;
    bool mIsGameFinished = false;
    bool mAllowsJoining = true;
    bool mUsesRankedMatch = false;
    bool mIsJoiningClosed = false;
    bool mHasLeftGame = false;
    PlayerSlot mTarget; // being joined
    u32 mAttempts = 0;
    char16_t mPassword[32] = {};
    // All members know these, since each may be the next host, even if invited without knowing the password.
    bool mIsLocked = false; // joining requires the password
    PasswordLock mPasswordLock;
    u64 mInvited[32] = {};          // need no password; newest first
    bool mIsInvitedChanged = false; // host: must be sent to the others
    // Both by address, as one person can have any number of keys.
    RateLimit mWrongPasswords{250}; // less than anybody needs to type another one
    RateLimit mJoins{2000, 60};     // friends behind one router may gather several times; the others read of each

    bool mIsReady = false;
    u8 mWantedTeam = kNoLobbyTeam;
    LobbyMemberData mMemberData;
    bool mHasMicrophone = false;
    bool mIsDataChanged = false;
    u32 mLastDataTime = 0;
    u32 mLastClockTime = 0;

    // While the host changes
    LobbyState mInterruptedState = LobbyState::Idle;
    u64 mNextHosts[kLobbyCapacity] = {}; // candidates, tried in this order
    u32 mNextHost = 0;                   // index in mNextHosts
    bool mIsHandingOver = false;
    u32 mHandOverEnd = 0; // milliseconds
    bool mIsResuming = false;
    MigrationOptions mMigration;

    SearchState mSearchState = SearchState::Idle;
    u32 mSeenResults = 0;
    bool (*mKeepsResult)(const PlayerSlot &slot) = nullptr;
    SearchResults mSearchResults;
    static constexpr u32 kMostFailures = 32;
    u64 mFailures[kMostFailures] = {}; // lobbies that couldn't be joined; a ring
    u32 mNextFailure = 0;
};

/// The program's only lobby.
Lobby &GetLobby();
}
