#include "online/lobby/lobby.h"

#include "core/text/wide_text.h"
#include "play/disconnect_reason.h"

namespace Kovra
{
Lobby &GetLobby()
{
    static Lobby sLobby;
    return sLobby;
}

void Lobby::CreateLobby(const LobbyOptions &) {}

void Lobby::JoinSearchResult(u32) {}

void Lobby::LeaveLobby(DisconnectReason reason)
{
    delete mMembers;
    mMembers = nullptr;
    mState = LobbyState::Idle;
    mError = reason;
    mIsReady = false;
}

bool Lobby::SetLobbyPassword(const char16_t *password)
{
    return !mMembers && CopyWideStringBounded(mPassword, password, sizeof(mPassword) / sizeof(char16_t)) != 0;
}

void Lobby::SetReady(bool isReady)
{
    mIsReady = isReady;
    if (LobbyMember *member = FindLocalLobbyMember())
    {
        member->mIsReady = isReady;
    }
}

void Lobby::RequestTeam(u8 team)
{
    if (LobbyMember *member = FindLocalLobbyMember())
    {
        mMembers->SetMemberTeam(*member, team);
    }
}

void Lobby::SetLocalMemberData(const LobbyMemberData &data)
{
    mMemberData = data;
    if (LobbyMember *member = FindLocalLobbyMember())
    {
        member->mData = data;
    }
}

void Lobby::SendLobbySettings() {}

void Lobby::SetAllowJoinInProgress(bool) {}

bool Lobby::CanStartGame() const
{
    return mState == LobbyState::PreGame && mMembers && mMembers->GetTeamCount() != 0;
}

void Lobby::RequestStartGame() {}

void Lobby::BeginListRefresh() {}

void Lobby::CancelSearch() {}

void Lobby::OnMemberAdded(LobbyMember &) {}

void Lobby::OnMemberRemoved(LobbyMember &) {}
}
