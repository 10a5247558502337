#pragma once

// This machine's hold on a lobby of the online layer: it creates or joins it, keeps up with who comes and goes, so that
// Peers knows whom to talk to, and leaves it when it is destroyed.

#include "net/peers/peers.h"

namespace Kovra
{
class LobbyRecord
{
public:
    enum class State : u8
    {
        New,
        Creating,
        Joining,
        Failed,
        Inside,
    };

    explicit LobbyRecord(Peers &peers);
    ~LobbyRecord();
    LobbyRecord(const LobbyRecord &) = delete;
    LobbyRecord &operator=(const LobbyRecord &) = delete;

    void Create(bool isPublic, u32 limit);
    void Join(u64 lobby);

    State GetState() const { return mState; }
    /// 0 outside.
    u64 GetLobbyRecordLobbyId() const { return mState == State::Inside ? mLobby : 0; }
    /// Why joining has failed.
    LobbyEntry GetResponse() const { return mResponse; }
    u64 GetLobbyOwner() const;
    bool IsLocalLobbyOwner() const;
    /// For the owner: who hosts it, for those who search.
    bool SetLobbyHostData(const char *name, u64 user);

private:
    void OnCreated(const LobbyCreatedEvent &event);
    void OnEntered(const LobbyEnteredEvent &event);
    void OnMemberChanged(const LobbyMemberChangedEvent &event);
    void Enter(u64 lobby);
    void AddMember(u64 user);

    Peers &mPeers;
    State mState = State::New;
    u64 mLobby = 0;
    DynamicArray<u64> mMembers; // who are peers because of it
    LobbyEntry mResponse = LobbyEntry::Entered;
    SteamCallbackObject mCreated = SteamCallbackObject::To<&LobbyRecord::OnCreated>(this);
    SteamCallbackObject mEntered = SteamCallbackObject::To<&LobbyRecord::OnEntered>(this);
    SteamCallbackObject mMemberChanged = SteamCallbackObject::To<&LobbyRecord::OnMemberChanged>(this);
};
}
