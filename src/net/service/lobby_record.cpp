#include "net/service/lobby_record.h"

#include "core/text/format.h"

namespace Kovra
{
LobbyRecord::LobbyRecord(Peers &peers) : mPeers(peers)
{
    mMemberChanged.Register(peers.GetNode());
}

LobbyRecord::~LobbyRecord()
{
    OnlineLobbies &lobbies = mPeers.GetNode().Lobbies();
    for (u32 i = 0; mState == State::Inside && i < mMembers.GetCount(); ++i)
    {
        mPeers.RemoveP2PPeer(mMembers[i], true);
    }
    lobbies.Leave(mLobby);
}

void LobbyRecord::Create(bool isPublic, u32 limit)
{
    mState = State::Creating;
    mCreated.SetCallResult(mPeers.GetNode(), mPeers.GetNode().Lobbies().Create(isPublic, limit));
}

void LobbyRecord::Join(u64 lobby, u64 owner)
{
    mState = State::Joining;
    mLobby = lobby;
    mEntered.SetCallResult(mPeers.GetNode(), mPeers.GetNode().Lobbies().Join(lobby, owner));
}

void LobbyRecord::AddMember(u64 user)
{
    for (const u64 member : mMembers)
    {
        if (member == user)
        {
            return;
        }
    }
    if (mMembers.GrowAndAppend(user))
    {
        mPeers.AddP2PPeer(user, true);
    }
}

void LobbyRecord::Enter(u64 lobby)
{
    const OnlineLobbies &lobbies = mPeers.GetNode().Lobbies();
    mState = State::Inside;
    mLobby = lobby;
    for (u32 i = 0; i < lobbies.CountMembers(lobby); ++i)
    {
        AddMember(lobbies.GetMember(lobby, i));
    }
}

void LobbyRecord::OnCreated(const LobbyCreatedEvent &event)
{
    if (event.mLobby == 0)
    {
        mState = State::Failed;
        return;
    }
    Enter(event.mLobby);
}

void LobbyRecord::OnEntered(const LobbyEnteredEvent &event)
{
    mResponse = event.mResponse;
    if (event.mResponse != LobbyEntry::Entered)
    {
        mState = State::Failed;
        return;
    }
    Enter(event.mLobby);
}

void LobbyRecord::OnMemberChanged(const LobbyMemberChangedEvent &event)
{
    if (mState != State::Inside || event.mLobby != mLobby)
    {
        return;
    }
    if (event.mHasEntered)
    {
        AddMember(event.mUser);
        return;
    }
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        const u64 member = mMembers[i];
        if (member == event.mUser || event.mUser == mPeers.GetNode().GetUser())
        {
            mMembers.RemoveArrayElements(i--);
            mPeers.RemoveP2PPeer(member, true);
        }
    }
    if (event.mUser == mPeers.GetNode().GetUser())
    {
        mState = State::Failed; // the others have dropped this machine
        mResponse = LobbyEntry::Gone;
    }
}

u64 LobbyRecord::GetLobbyOwner() const
{
    return mPeers.GetNode().Lobbies().GetOwner(GetLobbyRecordLobbyId());
}

bool LobbyRecord::IsLocalLobbyOwner() const
{
    return mState == State::Inside && GetLobbyOwner() == mPeers.GetNode().GetUser();
}

bool LobbyRecord::SetLobbyHostData(const char *name, u64 user)
{
    char number[17];
    FormatString(number, sizeof number, "%08x%08x", u32(user >> 32), u32(user));
    OnlineLobbies &lobbies = mPeers.GetNode().Lobbies();
    return IsLocalLobbyOwner() && lobbies.SetText(mLobby, "HostName", name) &&
           lobbies.SetText(mLobby, "HostID", number);
}
}
