// The host has gone, and the lobby goes on under another one. Each member knows by the same rule who that is: whoever
// it is opens his end, all others call him, and the list of members is told anew. Who doesn't call has gone as well.

#include "core/time/frame_timer.h"
#include "online/lobby/lobby.h"
#include "online/lobby/lobby_messages.h"
#include "play/disconnect_reason.h"

namespace Kovra
{
/// From a game of friends everybody goes back to the menus.
bool Lobby::IsMigrationAllowed() const
{
    if (IsConnectedToServer())
    {
        return false;
    }
    if (mState == LobbyState::PreGame)
    {
        return !mIsJoiningInProgress;
    }
    return (mState == LobbyState::InGame || mState == LobbyState::PostGame) &&
           IsAdversarialMode(GameMode(mMembers->mBlock.mSettings.mGameMode));
}

void Lobby::BeginMigration(LobbyState interrupted)
{
    constexpr f32 kLongestMigration = 30; // seconds
    constexpr f32 kTimeToReturn = 20;
    mInterruptedState = interrupted;
    const LobbyMember *next = mMembers->GetBestHostCandidate();
    mNextHost = next ? next->mUser : 0;
    const bool isNext = next && next->mIsLocal;
    SetTimer(isNext ? kTimeToReturn : kLongestMigration);
    mMembers->ClearMemberLinkIds();
    if (isNext && OpenLobbyLink())
    {
        mMembers->mIsHosting = true;
        mMembers->SetMemberLinkId(*mMembers->FindLocalMember(), kHostLinkId);
        mMembers->mBlock.mHostLinkId = kHostLinkId;
        mMembers->mIsBlockChanged = true;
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
    return LinkCode::Accepted;
}

/// Who has left the layer's lobby as well won't come.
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
    if (mMembers->mIsHosting)
    {
        if (!HaveAllReturned() && !IsTimeUp())
        {
            return;
        }
    }
    else if (!mHasLobbyBlock || mHostLink->GetState() != LinkState::Connected)
    {
        if (mNextHost == 0 || IsTimeUp())
        {
            LeaveLobby(DisconnectReason::ServerQuit);
        }
        else if (mHostLink->GetState() == LinkState::Idle)
        {
            ReconnectRequest request;
            request.mUser = mPeers->GetNode().GetUser();
            request.mIsInGame = mIsInGame;
            NetAddress address;
            address.mUser = mNextHost;
            mHostLink->Connect(address, kLobbyLinkPort, GetMessageBytes(request));
        }
        return;
    }
    mMembers->RemoveUnlinkedMembers();
    mIsDataChanged = true;
    // A game that ran is over.
    SetLobbyState(mInterruptedState == LobbyState::InGame ? LobbyState::EndingGame : mInterruptedState);
}
}
