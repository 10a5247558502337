#include "net/lobby/lobby.h"

#include "core/text/utf8.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "net/lobby/lobby_messages.h"
#include "net/server/ban_list.h"
#include "net/service/join_request.h"
#include "platform/network/packet_channel.h"
#include "play/disconnect_reason.h"

#include <algorithm>
#include <bit>
#include <iterator>

namespace Kovra
{
Lobby &GetLobby()
{
    static Lobby sLobby;
    return sLobby;
}

void Lobby::InitLobbySystem(OnlineService &service, Peers &peers)
{
    if (IsInitialised())
    {
        ShutdownLobby(); // forgets the password, which may have been set for the first lobby
    }
    mPeers = &peers;
    if (!ChooseLinks(false))
    {
        ShutdownLobby();
        return;
    }
    mService = &service;
    mLastUpdate = gFrameTimer.mMilliseconds;
}

void Lobby::ShutdownLobby()
{
    if (mLobbyLink && mHostLink) // tell the others first: messages only reach members of the same lobby
    {
        mLobbyLink->CloseAll();
        mHostLink->Close(true, LinkCode::HostClosed);
    }
    if (mService)
    {
        CancelSearch();
        mService->LeavePlatformLobby();
    }
    DestroyMemberList();
    delete mLobbyLink;
    delete mHostLink;
    mLobbyLink = nullptr;
    mHostLink = nullptr;
    mService = nullptr;
    mPeers = nullptr;
    mState = LobbyState::Idle;
    mError = DisconnectReason::None;
    mPassword[0] = 0;
    mIsLocked = false;
    mSearchResults.Clear();
}

void Lobby::UpdateLobby()
{
    constexpr u32 kLongestStandstill = 13000; // milliseconds; the others drop a machine after 15 s of silence
    if (!mService)
    {
        return;
    }
    const u32 now = gFrameTimer.mMilliseconds;
    const bool hasStoodStill = now - mLastUpdate > kLongestStandstill;
    mLastUpdate = now;
    mService->UpdateFrame();
    if (hasStoodStill && mMembers)
    {
        LeaveLobby(DisconnectReason::Timeout);
    }
    if (mState != LobbyState::Idle)
    {
        HostBroadcastStep();
        mLobbyLink->Update();
        mHostLink->Poll();
        UpdateLobbyState();
    }
    UpdateSearch();
    PublishLobby();
}

void Lobby::ClearError()
{
    mError = mState == LobbyState::Idle ? DisconnectReason::None : mError;
}

bool Lobby::NeedsPassword() const
{
    return mError == DisconnectReason::Password && mLacksPassword;
}

// Member list

void Lobby::CreateMemberList(const LobbyBlock &block, bool isHosting)
{
    DestroyMemberList();
    std::fill(std::begin(mInvited), std::end(mInvited), 0);
    mMembers = new LobbyMemberList(block, mPeers->GetNode().GetUser(), isHosting, this);
    mIsReady = false;
    mIsInGame = false;
    mIsGameFinished = false;
    mIsJoiningInProgress = false;
    mIsInvited = false;
    mHasLobbyBlock = false;
    mSavedGameCounter = 0;
    mIsJoiningClosed = false;
    mHasLeftGame = false;
    mWantedTeam = kNoLobbyTeam;
    mMemberData = {};
    mIsDataChanged = false;
}

void Lobby::DestroyMemberList()
{
    LobbyMemberList *members = mMembers;
    while (members && members->GetCount() != 0)
    {
        members->RemoveLobbyMember(*members->GetLobbyMember(members->GetCount() - 1));
    }
    mMembers = nullptr;
    delete members;
}

void Lobby::OnMemberAdded(LobbyMember &member)
{
    constexpr u32 kLoadingTime = 90000; // milliseconds, for players who join a running game
    member.mJoined = gFrameTimer.mMilliseconds;
    member.mLoadDeadline = mState == LobbyState::StartingGame || mState == LobbyState::InGame
                               ? gFrameTimer.mMilliseconds + kLoadingTime
                               : 0;
    if (member.mIsLocal)
    {
        LobbyMemberData data = member.mData;
        data.mCharacter = mMembers->PickFreeCharacter();
        SetLocalMemberData(data);
    }
    if (mObserver)
    {
        mObserver->OnMemberAdded(member);
    }
}

void Lobby::OnMemberRemoved(LobbyMember &member)
{
    if (mObserver)
    {
        mObserver->OnMemberRemoved(member);
    }
}

// Joining and leaving

bool Lobby::SetLobbyPassword(const char16_t *password)
{
    if (mMembers)
    {
        return false;
    }
    std::fill(std::begin(mPassword), std::end(mPassword), u'\0'); // all of it, as passwords are compared as a whole
    CopyWideStringBounded(mPassword, password, std::size(mPassword));
    mIsLocked = HasPassword();
    mPasswordLock = mIsLocked ? MakePasswordLock(GetPasswordBytes()) : PasswordLock();
    return true;
}

bool Lobby::SetUsesRankedMatch(bool isRanked)
{
    if (mState != LobbyState::Idle || mSearchState == SearchState::Listing)
    {
        return false;
    }
    mUsesRankedMatch = isRanked;
    return true;
}

void Lobby::CreateLobby(const LobbyOptions &options)
{
    if (!mService || mState != LobbyState::Idle)
    {
        return;
    }
    mError = DisconnectReason::None;
    if (!options.mIsServer) // servers keep the password from their console
    {
        SetLobbyPassword(options.mPassword);
    }
    mAllowsJoining = true;
    if (!ChooseLinks(options.mIsServer) || !OpenLobbyLink())
    {
        mError = DisconnectReason::LinkFailed;
        return;
    }
    LobbyBlock block;
    block.mCapacity = u8(std::clamp(gGameSettings.mMaximumPlayerCount, 2u, kLobbyCapacity));
    block.mPrivateSlots = options.mIsPublic ? 0 : block.mCapacity;
    block.mTeamCount = u8(GetTeamCountForGameType(gGameSettings.mMode));
    block.mAllowsJoining = mAllowsJoining;
    block.mSettings = BuildLobbySettingsBlock(mAllowsJoining);
    block.mSettings.mPlayerLimit = block.mCapacity;
    block.mSettings.mIsRanked = mUsesRankedMatch;
    block.mSettings.mSwitches |= options.mIsServer ? u32(LobbySettingsBlock::IsDedicated) : 0;
    CreateMemberList(block, true);
    CopyWideStringBounded(mTarget.mDescription, options.mName, std::size(mTarget.mDescription));
    mService->PublishLobbyAttributes(BuildAdvert());
    SetLobbyState(LobbyState::Creating);
}

void Lobby::JoinSearchResult(u32 index)
{
    if (const PlayerSlot *slot = mSearchResults.GetPlayerSlot(index))
    {
        CancelSearch();
        JoinLobby(*slot);
    }
}

void Lobby::JoinLobby(const PlayerSlot &slot)
{
    if (!mService || (mState != LobbyState::Idle && mState != LobbyState::AwaitingPassword))
    {
        return;
    }
    mError = DisconnectReason::None;
    mTarget = slot;
    mAttempts = 0;
    if (slot.mAdvert.mHasPassword && !HasPassword())
    {
        SetLobbyState(LobbyState::AwaitingPassword);
        return;
    }
    if (!ChooseLinks(slot.mLobby == 0))
    {
        mError = DisconnectReason::LinkFailed;
        return;
    }
    LobbyBlock block;
    block.mCapacity = u8(std::min(slot.mAdvert.mCapacity, kLobbyCapacity));
    block.mSettings = GetGameSettings(slot);
    CreateMemberList(block, false);
    mIsLocked = false; // until the host says so
    SetLobbyState(LobbyState::JoiningLobby);
}

void Lobby::TakeJoinRequest()
{
    const PendingJoinRequest &request = GetJoinRequest();
    if (!mService || !request.mIsPending || mState == LobbyState::Terminating)
    {
        return;
    }
    if (mState != LobbyState::Idle)
    {
        LeaveLobby(DisconnectReason::ClientQuit);
        return;
    }
    if (request.mPassword[0]) // else the password from the console applies
    {
        char16_t password[sizeof(mPassword) / sizeof(char16_t)];
        WidenUtf8(password, request.mPassword, std::size(password));
        SetLobbyPassword(password);
    }
    PlayerSlot slot;
    slot.mLobby = request.mLobby;
    slot.mAddress = request.mAddress;
    slot.mPort = request.mPort;
    ClearJoinRequest();
    CancelSearch();
    JoinLobby(slot);
    mIsInvited = true;
}

void Lobby::InviteUser(u64 user)
{
    if (!mMembers)
    {
        return;
    }
    mMembers->mIsHosting ? NoteInvited(user) : (void)mHostLink->Send(u16(LobbyMessage::Invited), GetMessageBytes(user));
    IsConnectedToServer() ? mService->InviteToServer(mTarget.mAddress, mTarget.mPort, user) : mService->Invite(user);
}

static LinkCode GetCloseCode(DisconnectReason reason)
{
    switch (reason)
    {
    case DisconnectReason::None:
    case DisconnectReason::ServerQuit:
    case DisconnectReason::ClientQuit:
        return LinkCode::HostClosed;
    case DisconnectReason::Timeout:
        return LinkCode::TimedOut;
    case DisconnectReason::LinkFailed:
        return LinkCode::SendFailed;
    default:
        return LinkCode::Failed;
    }
}

void Lobby::LeaveLobby(DisconnectReason reason)
{
    if (!mService || mState == LobbyState::Idle || (mState == LobbyState::Terminating && mError == reason))
    {
        return;
    }
    mError = reason;
    if (IsJoiningLobby(mState))
    {
        NoteFailure();
    }
    if (mState == LobbyState::InGame)
    {
        return; // this ends the level, which then calls this again
    }
    if (!mMembers)
    {
        SetLobbyState(LobbyState::Terminating);
        return;
    }
    const LinkCode code = GetCloseCode(reason);
    for (const LobbyMember *member : mMembers->GetMembers())
    {
        if (mMembers->mIsHosting && !member->mIsLocal)
        {
            mLobbyLink->ClosePeer(member->mLinkId, code);
        }
    }
    if (mHostLink->GetState() != LinkState::Idle)
    {
        mHostLink->Close(false, code);
    }
    const bool wasServer = IsServer();
    mLacksPassword = !HasPassword();
    DestroyMemberList();
    if (!wasServer) // servers keep theirs for the next lobby
    {
        SetLobbyPassword(u""); // passwords differ, and a wrong one isn't tried again
    }
    mIsJoiningInProgress = false;
    mIsInGame = false;
    SetLobbyState(LobbyState::Terminating);
}

/// Remembers lobbies with a failed host, so that new searches mark them.
void Lobby::NoteFailure()
{
    const bool isHostsFault = mError == DisconnectReason::Unknown || mError == DisconnectReason::Timeout ||
                              mError == DisconnectReason::LobbyGone;
    if (isHostsFault && mTarget.mLobby != 0)
    {
        mFailures[mNextFailure++ % kMostFailures] = mTarget.mLobby;
    }
}

void Lobby::KickMember(LobbyMember &member)
{
    if (IsLobbyActive() && !member.mIsLocal)
    {
        std::replace(std::begin(mInvited), std::end(mInvited), member.mUser, u64{0});
        mIsInvitedChanged = true;
        PutOut(member, LinkCode::Kicked);
    }
}

void Lobby::BanMember(LobbyMember &member)
{
    if (IsLobbyActive() && !member.mIsLocal)
    {
        AddBan(member.mUser, member.mName);
        KickMember(member);
    }
}

// Choices of this machine's player

void Lobby::SetReady(bool isReady)
{
    mIsReady = isReady;
    mIsDataChanged = true;
    if (LobbyMember *member = FindLocalLobbyMember())
    {
        member->mIsReady = isReady;
        member->mIsChanged = true;
    }
}

void Lobby::RequestTeam(u8 team)
{
    LobbyMember *member = FindLocalLobbyMember();
    if (member && team < mMembers->GetTeamCount())
    {
        mWantedTeam = team;
        mIsDataChanged = true;
        if (mMembers->mIsHosting)
        {
            mMembers->LetIntoTeam(*member, team);
        }
    }
}

void Lobby::SetLocalMemberData(const LobbyMemberData &data)
{
    if (memcmp(&mMemberData, &data, sizeof data) == 0)
    {
        return;
    }
    mMemberData = data;
    mIsDataChanged = true;
    if (LobbyMember *member = FindLocalLobbyMember())
    {
        member->mData = data;
        member->mIsChanged = true;
    }
}

void Lobby::SetHasMicrophone(bool hasMicrophone)
{
    mHasMicrophone = hasMicrophone;
    LobbyMember *member = FindLocalLobbyMember();
    if (member && (member->mHasMicrophone != 0) != hasMicrophone)
    {
        member->mHasMicrophone = hasMicrophone;
        member->mIsChanged = true;
        mIsDataChanged = true;
    }
}

// Decisions of the host

void Lobby::SendLobbySettings()
{
    if (!IsLobbyActive())
    {
        return;
    }
    LobbySettingsBlock settings = BuildLobbySettingsBlock(mAllowsJoining);
    settings.mPlayerLimit = mMembers->mBlock.mCapacity;
    settings.mIsRanked = IsRanked();
    settings.mSwitches |= IsServer() ? u32(LobbySettingsBlock::IsDedicated) : 0;
    settings.mSwitches |= IsStartingGame(mState) ? u32(LobbySettingsBlock::IsInProgress) : 0;
    if (memcmp(&settings, &mMembers->mBlock.mSettings, sizeof settings) != 0)
    {
        mMembers->mBlock.mSettings = settings;
        mMembers->mIsBlockChanged = true;
        mMembers->SetLobbyTeamCount(GetTeamCountForGameType(gGameSettings.mMode));
    }
}

void Lobby::SetCapacity(u32 players)
{
    if (IsLobbyActive())
    {
        LobbyBlock &block = mMembers->mBlock;
        block.mCapacity = u8(std::clamp(players, std::max(mMembers->GetCount(), 2u), kLobbyCapacity));
        block.mPrivateSlots = block.mPrivateSlots == 0 ? u8(0) : block.mCapacity;
        SendLobbySettings();
    }
}

/// The host's own name isn't kept as the lobby's name, which then changes when another player takes over.
void Lobby::SetLobbyName(const char16_t *name)
{
    char16_t own[kLobbyNameSize];
    if (mService && IsLobbyActive())
    {
        mService->GetLocalPlayerName(own, std::size(own));
        mService->SetLobbyDescription(CompareWideNoCase(name, own) == 0 ? u"" : name);
        SendServerName(0);
    }
}

void Lobby::GetLobbyName(Span<char16_t> outName) const
{
    outName[0] = 0;
    if (IsConnectedToServer()) // members of a server aren't in a lobby of the online layer
    {
        CopyWideStringBounded(outName.mData, mTarget.mDescription, outName.mCount);
    }
    else if (mService)
    {
        mService->GetLobbyDescription(outName);
    }
}

void Lobby::SetAllowJoinInProgress(bool isAllowed)
{
    if (mAllowsJoining != isAllowed)
    {
        mAllowsJoining = isAllowed;
        if (IsLobbyActive())
        {
            mMembers->mBlock.mAllowsJoining = isAllowed && !mIsJoiningClosed;
            SendLobbySettings();
        }
    }
}

void Lobby::SetJoiningClosed(bool isClosed)
{
    if (mIsJoiningClosed != isClosed)
    {
        mIsJoiningClosed = isClosed;
        if (IsLobbyActive())
        {
            mMembers->mBlock.mAllowsJoining = mAllowsJoining && !isClosed;
            mMembers->mIsBlockChanged = true;
        }
    }
}

void Lobby::CloseJoinInProgress()
{
    SetJoiningClosed(true);
}

void Lobby::RestoreJoinInProgress()
{
    SetJoiningClosed(false);
}

bool Lobby::HasEnoughMembers() const
{
    const GameMode mode = mMembers ? GameMode(mMembers->mBlock.mSettings.mGameMode) : GameMode();
    return mMembers &&
           mMembers->GetCount() >= std::max(GetMinPlayersForGameType(mode), IsAdversarialMode(mode) ? 2u : 1u);
}

bool Lobby::CanStartGame() const
{
    if (!mMembers || mMembers->GetTeamCount() == 0 || mState != LobbyState::PreGame)
    {
        return false;
    }
    if (!mMembers->mIsHosting)
    {
        return mIsJoiningInProgress;
    }
    for (u32 team = 0; team < mMembers->GetTeamCount() && !mAllowsJoining; ++team)
    {
        if (mMembers->GetTeam(team).IsEmpty())
        {
            return false;
        }
    }
    return true;
}

void Lobby::HandOverLobby()
{
    if (IsLobbyActive() && mState == LobbyState::PreGame && !IsServer())
    {
        SetLobbyState(LobbyState::MigratingOnRequest);
    }
}

void Lobby::RequestStartGame()
{
    if (CanStartGame())
    {
        SetLobbyState(LobbyState::StartRequested);
    }
}

bool Lobby::IsGameLaunching() const
{
    return mState == LobbyState::PreparingGame || mState == LobbyState::StartingGame || mState == LobbyState::InGame;
}

void Lobby::SetGamePort(u16 port)
{
    if (IsServer() && mMembers->mBlock.mGamePort != port)
    {
        mMembers->mBlock.mGamePort = port;
        mMembers->mIsBlockChanged = true;
    }
}

void Lobby::MarkMemberLoaded(u64 user, EntityId player)
{
    LobbyMember *member = IsLobbyActive() ? mMembers->FindLobbyMemberByUser(user) : nullptr;
    if (member)
    {
        member->mId = player;
        member->mIsLoaded = 1;
        member->mLoadDeadline = 0;
        member->mIsChanged = true;
    }
}

void Lobby::EndNetworkGame()
{
    if (mMembers && mState == LobbyState::InGame)
    {
        SetLobbyState(LobbyState::EndingGame);
    }
}

// Publishing and searching

LobbyAdvert Lobby::BuildAdvert() const
{
    const LobbyBlock &block = mMembers->mBlock;
    LobbyAdvert advert;
    advert.mAttributes = std::bit_cast<LobbyAttributes>(block.mSettings);
    advert.mCapacity = block.mCapacity;
    advert.mPrivateSlots = block.mPrivateSlots;
    advert.mMembers = mMembers->GetCount();
    advert.mFreePublicSlots = mMembers->GetFreePublicSlots();
    advert.mHasPassword = mIsLocked;
    return advert;
}

/// Removes players from the online layer's lobby who aren't members here, or no longer are.
void Lobby::RemoveStrangers()
{
    OnlineLobbies &lobbies = mPeers->GetNode().Lobbies();
    const u64 lobby = mService->GetCurrentLobbyId();
    for (u32 i = mMembers->mIsHosting ? lobbies.CountMembers(lobby) : 0; i-- > 0;)
    {
        const u64 user = lobbies.GetMember(lobby, i);
        if (!mMembers->FindLobbyMemberByUser(user))
        {
            lobbies.Remove(lobby, user);
        }
    }
}

/// Called on all members' machines, as each may come to own the online layer's lobby at any moment.
void Lobby::PublishLobby()
{
    if (!mMembers || mState == LobbyState::Creating || IsJoiningLobby(mState) || IsMigrating(mState))
    {
        return;
    }
    if (const LobbyMember *host = mMembers->GetHostMember())
    {
        mService->GiveLobbyTo(host->mUser);
    }
    RemoveStrangers();
    mService->SetLobbyJoinable(GetPhase() == LobbyPhase::Lobby || mAllowsJoining);
    if (mMembers->mAreAttributesChanged)
    {
        mMembers->mAreAttributesChanged = false;
        mService->UpdateLobbyAttributes(BuildAdvert());
    }
}

void Lobby::BeginListRefresh(Span<const SearchFilter> filters)
{
    if (!mService || mSearchState == SearchState::Listing)
    {
        return;
    }
    ClearError();
    mSearchResults.Clear();
    mSeenResults = 0;
    constexpr i32 kRanked = 1 << 16; // LobbySettingsBlock::mIsRanked
    const i32 kind = kPacketProtocolVersion | (mUsesRankedMatch ? kRanked : 0);
    SearchFilter all[kMostSearchFilters] = {{0, SearchFilter::Comparison::Equal, kind}};
    u32 count = 1;
    for (u32 i = 0; i < filters.mCount && count < kMostSearchFilters; ++i)
    {
        all[count++] = filters[i];
    }
    mService->StartLobbySearch({all, count});
    mSearchState = SearchState::Listing;
}

void Lobby::CancelSearch()
{
    if (mSearchState == SearchState::Listing)
    {
        mService->CancelLobbySearch();
        mSearchState = SearchState::Idle;
    }
}

void Lobby::UpdateSearch()
{
    if (mSearchState != SearchState::Listing)
    {
        return;
    }
    const bool isOver = mService->PollServerList();
    const Span<PlayerSlot> results = mService->GetResults();
    for (; mSeenResults < results.mCount; ++mSeenResults)
    {
        PlayerSlot &slot = results[mSeenResults];
        slot.mIsRanked = mUsesRankedMatch;
        slot.mHasFailedRecently = std::find(mFailures, std::end(mFailures), slot.mLobby) != std::end(mFailures);
        if (!mKeepsResult || mKeepsResult(slot))
        {
            mSearchResults.Add(slot);
        }
    }
    if (isOver)
    {
        mSearchState = SearchState::Complete;
    }
}
}
