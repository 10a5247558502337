#pragma once

// Where people gather before a game with others. One of them hosts it; who joins gets the list of members from him,
// chooses his team and his character, and says that he is ready. Then all go into the game together, and come back here
// (net/game/lobby_game.h).
//
//     host                                        others
//     GetLobby().CreateLobby(options)             GetLobby().BeginListRefresh()
//                                                 GetLobby().JoinSearchResult(0)
//     GetLobby().SetReady(true)                   GetLobby().SetReady(true)
//     GetLobby().LeaveLobby(ClientQuit)           GetLobby().LeaveLobby(ClientQuit)
//
// Nothing waits: what is asked for happens in the next updates, and GetState says how far it is.
//
// Main thread.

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
    char16_t mName[kLobbyNameSize] = {}; // of the game, for players who search
    char16_t mPassword[32] = {};         // "": none
    /// Who searches finds it. Games of friends are joined by invitation only.
    bool mIsPublic = true;
    /// This machine serves others, and nobody plays on it. They call it by its address (net/links/socket_links.h).
    bool mIsServer = false;
};

/// What else happens when the host changes. Games as they are played want neither.
struct MigrationOptions
{
    bool mStartsByMigration = false; // before each game the best host takes over
    bool mResumesGame = false;       // a game goes on under the next host, in place of ending
};

/// Who goes into a game with the lobby (net/game/lobby_game.h).
class LobbyObserver : public LobbyMemberObserver
{
public:
    virtual void OnLobbyStateChanged(LobbyState oldState) = 0;
    /// Of LobbyMessage::MatchStart, of the remote console, and from FirstFree on. The host hears `sender`, others hear
    /// the host: null.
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

    /// Before anything else. Both have to live until ShutdownLobby.
    void InitLobbySystem(OnlineService &service, Peers &peers);
    void ShutdownLobby();
    bool IsInitialised() const { return mService != nullptr; }
    /// Once a frame, in all states of the program.
    void UpdateLobby();
    void SetObserver(LobbyObserver *observer) { mObserver = observer; }

    LobbyState GetState() const { return mState; }
    /// Seconds
    f32 GetTimeInState() const;
    /// Null outside a lobby.
    LobbyMemberList *GetMembers() { return mMembers; }
    const LobbyMemberList *GetMembers() const { return mMembers; }
    LobbyMember *FindLocalLobbyMember() { return mMembers ? mMembers->FindLocalMember() : nullptr; }
    /// This machine hosts the lobby.
    bool IsLobbyActive() const { return mMembers && mMembers->mIsHosting; }
    /// This machine hosts it without a player.
    bool IsServer() const { return IsLobbyActive() && mHasSocketLinks; }
    /// Nobody comes into its game late, and all part after it.
    bool IsRanked() const { return mMembers && mMembers->mBlock.mSettings.mIsRanked; }
    /// A machine without a player hosts it.
    bool IsConnectedToServer() const { return mMembers && !mMembers->mIsHosting && mHasSocketLinks; }
    /// Of the server that this machine is connected to, or was last.
    const NetAddress &GetServerAddress() const { return mTarget.mAddress; }
    /// Host: where a member is, by his line.
    NetAddress GetMemberAddress(const LobbyMember &member) const { return mLobbyLink->GetPeerAddress(member.mLinkId); }
    /// Where others reach the lobby of this server.
    u16 GetServerPort() const { return mLobbyLink ? mLobbyLink->GetPort() : u16(0); }
    LobbyPhase GetPhase() const { return mMembers ? mMembers->mBlock.mPhase : LobbyPhase::Lobby; }
    /// Why the last lobby was left or not entered. None while all is well.
    DisconnectReason GetError() const { return mError; }
    /// The player has read it.
    void ClearError();
    /// Returns true if the last lobby wasn't entered because it has a password, and none was given.
    bool NeedsPassword() const;
    /// Gets the lobby that this machine joined last, or tried to join.
    const PlayerSlot &GetTarget() const { return mTarget; }
    /// The game of this lobby runs already.
    bool IsJoiningInProgress() const { return mIsJoiningInProgress; }
    /// Somebody has asked this player into the lobby, or the command line has.
    bool IsInvited() const { return mMembers && mIsInvited; }
    /// And this machine has come back from it before the host did.
    bool HasLeftGame() const { return mIsJoiningInProgress && mHasLeftGame; }

    // Ways in and out
    void CreateLobby(const LobbyOptions &options);
    void JoinSearchResult(u32 index);
    void JoinLobby(const PlayerSlot &slot);
    /// An invitation that was accepted, or a wish from the command line (net/service/join_request.h). A lobby that this
    /// machine is in is left first.
    void TakeJoinRequest();
    /// He is asked into this lobby, and needs no password for it.
    void InviteUser(u64 user);
    /// In a running game the level ends first.
    void LeaveLobby(DisconnectReason reason);
    /// Whether lobbies that are created and found next are ranked. False in a lobby, and during a search.
    bool SetUsesRankedMatch(bool isRanked);
    bool UsesRankedMatch() const { return mUsesRankedMatch; }
    void SetMigrationOptions(const MigrationOptions &options) { mMigration = options; }
    /// Of the lobby that is joined or created next. False in a lobby.
    bool SetLobbyPassword(const char16_t *password);
    bool HasPassword() const { return mPassword[0] != 0; }

    // What the player of this machine chooses. The others see it a moment later.
    bool IsReady() const { return mIsReady; }
    void SetReady(bool isReady);
    void RequestTeam(u8 team);
    const LobbyMemberData &GetLocalMemberData() const { return mMemberData; }
    void SetLocalMemberData(const LobbyMemberData &data);
    void SetHasMicrophone(bool hasMicrophone);

    /// Gets the name that the host has given it. Empty if that is only his own.
    void GetLobbyName(Span<char16_t> outName) const;

    // Host
    /// The game settings or the level have changed.
    void SendLobbySettings();
    void SetLobbyName(const char16_t *name);
    /// For how many players it has room: 2 to 12, and never fewer than are in it.
    void SetCapacity(u32 players);
    /// Whether others may come while the game runs.
    void SetAllowJoinInProgress(bool isAllowed);
    bool IsJoinInProgressAllowed() const { return mAllowsJoining; }
    /// Nobody may join for a moment, whatever is allowed.
    void CloseJoinInProgress();
    void RestoreJoinInProgress();
    void KickMember(LobbyMember &member);
    /// He can't come back to lobbies that this machine hosts (net/server/ban_list.h).
    void BanMember(LobbyMember &member);
    bool CanStartGame() const;
    /// For the rules of the lobby. Matches take two.
    bool HasEnoughMembers() const;
    void RequestStartGame();
    /// To whoever makes the best host. Nothing when that is this machine.
    void HandOverLobby();

    /// Host: to all; others: to the host. No types of the lobby itself.
    bool SendLobbyMessage(LobbyMessage type, Span<const u8> data);
    /// Host: to one of the others
    bool SendToMember(const LobbyMember &member, LobbyMessage type, Span<const u8> data);

    // The game that the lobby plays
    bool IsGameLaunching() const;
    /// Server: the game has begun at that port. 0: it hasn't.
    void SetGamePort(u16 port);
    /// Host: his machine is connected to the game.
    void MarkMemberLoaded(u64 user, EntityId player);
    /// The game is over, or this machine has left it.
    void EndNetworkGame();
    void FinishGame() { mIsGameFinished = true; }

    // Search
    SearchState GetSearchState() const { return mSearchState; }
    void BeginListRefresh(Span<const SearchFilter> filters = {});
    void CancelSearch();
    /// keeps: which of the games that are found come into the list. Null: all.
    void SetSearchFilter(bool (*keeps)(const PlayerSlot &slot)) { mKeepsResult = keeps; }
    SearchResults &GetSearchResults() { return mSearchResults; }

private:
    friend class MadeUpLobby; // of tests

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
    bool MayEnter(u64 user, const PasswordProof &proof) const;
    void NoteInvited(u64 user);
    void SendInvited();
    void OnPeerConnected(u32 peer) override;
    void OnPeerClosed(u32 peer, LinkCode code) override;
    void OnPeerMessage(u32 peer, u16 type, Span<const u8> data) override;
    void HostBroadcastStep();
    void SendClock();
    void SendLobbyBlock();
    void PutOut(LobbyMember &member, LinkCode code);
    template <class Message>
    void SendToMembers(LobbyMessage type, const Message &message);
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
    bool mHasSocketLinks = false;       // a server's; else both go over the online layer

    LobbyState mState = LobbyState::Idle;
    u32 mStateStart = 0; // milliseconds, as all times here
    u32 mDeadline = 0;
    u32 mLastUpdate = 0;
    DisconnectReason mError{};
    bool mLacksPassword = false;
    LobbyMemberList *mMembers = nullptr;
    bool mHasLobbyBlock = false; // the host has told about his lobby
    u8 mSavedGameCounter = 0;    // of the game that this machine has begun
    bool mIsJoiningInProgress = false;
    bool mIsInvited = false;
    bool mIsInGame = false;
    bool mIsGameFinished = false;
    bool mAllowsJoining = true;
    bool mUsesRankedMatch = false;
    bool mIsJoiningClosed = false;
    bool mHasLeftGame = false;
    PlayerSlot mTarget; // that is joined
    u32 mAttempts = 0;
    char16_t mPassword[32] = {};
    // All members have them, for each may be the next host, whether he has typed the password or was invited.
    bool mIsLocked = false; // who joins has to know it
    PasswordLock mPasswordLock;
    u64 mInvited[32] = {}; // needn't know it; the newest first

    bool mIsReady = false;
    u8 mWantedTeam = kNoLobbyTeam;
    LobbyMemberData mMemberData;
    bool mHasMicrophone = false;
    bool mIsDataChanged = false;
    u32 mLastDataTime = 0;
    u32 mLastClockTime = 0;

    // While another machine becomes the host
    LobbyState mInterruptedState = LobbyState::Idle;
    u64 mNextHosts[kLobbyCapacity] = {}; // one after the other, as long as the first one has gone, too
    u32 mNextHost = 0;                   // of those
    bool mIsHandingOver = false;
    u32 mHandOverEnd = 0; // milliseconds
    bool mIsResuming = false;
    MigrationOptions mMigration;

    SearchState mSearchState = SearchState::Idle;
    u32 mSeenResults = 0;
    bool (*mKeepsResult)(const PlayerSlot &slot) = nullptr;
    SearchResults mSearchResults;
    static constexpr u32 kMostFailures = 32;
    u64 mFailures[kMostFailures] = {}; // lobbies that couldn't be joined, the newest over the oldest
    u32 mNextFailure = 0;
};

/// The program's.
Lobby &GetLobby();
}
