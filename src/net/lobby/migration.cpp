// Host migration: the host has left, and the lobby continues under another one. All members choose him by the same
// rule. He opens his link, the others connect to it, and he sends the member list again. Members who don't connect are
// gone.

#include "core/time/frame_timer.h"
#include "net/lobby/lobby.h"
#include "net/lobby/lobby_messages.h"
#include "play/disconnect_reason.h"

namespace Kovra
{
static constexpr f32 kTimeToReturn = 20; // seconds for members to reconnect to a new host

/// Cooperative games don't migrate: everybody returns to the menus.
bool Lobby::IsMigrationAllowed() const
{
    if (IsConnectedToServer())
    {
        return false;
    }
    const bool isMatch = IsAdversarialMode(GameMode(mMembers->mBlock.mSettings.mGameMode));
    if (mState == LobbyState::PreGame) // the host may leave just after a match, when some members are back before him
    {
        return !mIsJoiningInProgress || (isMatch && !IsRanked());
    }
    return isMatch && (mState == LobbyState::InGame || (mState == LobbyState::PostGame && !IsRanked()));
}

void Lobby::BeginMigration(LobbyState interrupted)
{
    constexpr f32 kLongestMigration = 30; // seconds
    constexpr u32 kHandOverTime = 5000;   // milliseconds until the others know of it
    mInterruptedState = interrupted;
    mMembers->ListHostCandidates(mNextHosts);
    mNextHost = 0;
    const bool isNext = mNextHosts[0] == mPeers->GetNode().GetUser();
    SetTimer(isNext ? kTimeToReturn : kLongestMigration);
    if (!mMembers->mIsHosting)
    {
        mHostLink->Close(false, LinkCode::HostClosed);
        mMembers->ClearMemberLinkIds();
        if (isNext)
        {
            BecomeHost();
        }
    }
    else if (!isNext)
    {
        mIsHandingOver = true;
        mHandOverEnd = gFrameTimer.mMilliseconds + kHandOverTime;
        SetPhase(mState == LobbyState::MigratingOnRequest ? LobbyPhase::HandingOver : LobbyPhase::HandingOverToStart);
        SendLobbyBlock();
    }
}

void Lobby::BecomeHost()
{
    if (OpenLobbyLink())
    {
        mMembers->mIsHosting = true;
        mMembers->SetMemberLinkId(*mMembers->FindLocalMember(), kHostLinkId);
        mMembers->mBlock.mHostLinkId = kHostLinkId;
        mMembers->mBlock.mAllowsJoining = mAllowsJoining && !mIsJoiningClosed;
        mMembers->mIsBlockChanged = true;
        // The next game keeps the rules and the name that the last host chose.
        (void)ApplyLobbySettingsBlock(mMembers->mBlock.mSettings);
        GetLobbyName(gGameSettings.mLobbyName);
    }
}

/// The next hosts in line may have left together with the old one, or just after him.
void Lobby::SkipLostHosts()
{
    const u64 own = mPeers->GetNode().GetUser();
    const OnlineLobbies &lobbies = mPeers->GetNode().Lobbies();
    const u32 first = mNextHost;
    const auto isLost = [&](u64 user)
    { return user != 0 && user != own && !lobbies.IsMember(mService->GetCurrentLobbyId(), user); };
    for (; mNextHost + 1 < kLobbyCapacity && isLost(mNextHosts[mNextHost]); ++mNextHost)
    {
        if (LobbyMember *lost = mMembers->FindLobbyMemberByUser(mNextHosts[mNextHost]))
        {
            mMembers->RemoveLobbyMember(*lost);
        }
    }
    if (mNextHost != first)
    {
        mHostLink->Close(true, LinkCode::HostClosed);
        mHasLobbyBlock = false;
        if (mNextHosts[mNextHost] == own)
        {
            SetTimer(kTimeToReturn);
            BecomeHost();
        }
    }
}

/// Once the others have disconnected, the old host becomes an ordinary member.
void Lobby::UpdateHostHandover()
{
    if (mLobbyLink->GetPeerCount() == 0 || i32(gFrameTimer.mMilliseconds - mHandOverEnd) >= 0)
    {
        mLobbyLink->CloseAll();
        mIsHandingOver = false;
        mHasLobbyBlock = false;
        mMembers->mIsHosting = false;
        mMembers->mBlock.mHostLinkId = 0;
        mMembers->ClearMemberLinkIds();
    }
}

LinkCode Lobby::TakeBack(u32 peer, u64 user)
{
    LobbyMember *member = mMembers->FindLobbyMemberByUser(user);
    if (!member || !IsMigrating(mState))
    {
        return LinkCode::Failed;
    }
    mMembers->SetMemberLinkId(*member, peer);
    mPeers->GetNode().Lobbies().Admit(mService->GetCurrentLobbyId(), user); // in case he had lost his place
    return LinkCode::Accepted;
}

/// Doesn't wait for members who have also left the online layer's lobby.
bool Lobby::HaveAllReturned() const
{
    const OnlineLobbies &lobbies = mPeers->GetNode().Lobbies();
    for (const LobbyMember *member : mMembers->GetMembers())
    {
        if (member->mLinkId == 0 && lobbies.IsMember(mService->GetCurrentLobbyId(), member->mUser))
        {
            return false;
        }
    }
    return true;
}

void Lobby::UpdateMigration()
{
    if (mIsHandingOver)
    {
        UpdateHostHandover();
        return;
    }
    if (!mMembers->mIsHosting && mService->IsLobbyReady())
    {
        SkipLostHosts();
    }
    if (mMembers->mIsHosting)
    {
        if (!HaveAllReturned() && !IsTimeUp())
        {
            return;
        }
    }
    else if (!mHasLobbyBlock || mHostLink->GetState() != LinkState::Connected)
    {
        if (mNextHosts[mNextHost] == 0 || IsTimeUp())
        {
            const bool isLoss = mState == LobbyState::MigratingAfterLoss;
            LeaveLobby(isLoss ? DisconnectReason::ServerQuit : DisconnectReason::Timeout);
        }
        else if (mHostLink->GetState() == LinkState::Idle)
        {
            ReconnectRequest request;
            request.mUser = mPeers->GetNode().GetUser();
            request.mIsInGame = mIsInGame;
            NetAddress address;
            address.mUser = mNextHosts[mNextHost];
            mHostLink->Connect(address, kLobbyLinkPort, GetMessageBytes(request));
        }
        return;
    }
    mMembers->RemoveUnlinkedMembers();
    mIsDataChanged = true;
    FinishMigration();
}

void Lobby::FinishMigration()
{
    if (mState == LobbyState::MigratingBeforeStart)
    {
        const LobbyPhase phase = GetPhase();
        if (mMembers->mIsHosting)
        {
            SetLobbyState(IsRanked() ? LobbyState::PreparingServer : LobbyState::PreparingGame);
        }
        else if (phase >= LobbyPhase::PreparingServer && phase <= LobbyPhase::InGame) // else he is about to announce it
        {
            SetLobbyState(phase == LobbyPhase::PreparingServer ? LobbyState::PreparingServer
                                                               : LobbyState::PreparingGame);
        }
        else if (phase == LobbyPhase::Lobby) // the new host has cancelled the start
        {
            SetLobbyState(LobbyState::PreGame);
        }
    }
    else if (mInterruptedState == LobbyState::InGame)
    {
        SetLobbyState(mMigration.mResumesGame ? LobbyState::ResumingGame : LobbyState::EndingGame);
    }
    else
    {
        SetLobbyState(mInterruptedState);
    }
}
}
