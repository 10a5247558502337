#pragma once

// This machine's membership in a lobby of the online layer. It creates or joins the lobby, makes its members peers
// (Peers), and leaves the lobby when destroyed.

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
    void Join(u64 lobby, u64 owner);

    State GetState() const { return mState; }
    /// Returns 0 outside a lobby.
    u64 GetLobbyRecordLobbyId() const { return mState == State::Inside ? mLobby : 0; }
    /// Why joining failed.
    LobbyEntry GetResponse() const { return mResponse; }
    u64 GetLobbyOwner() const;
    bool IsLocalLobbyOwner() const;
    /// For the owner: publishes the host for players who search.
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
    DynamicArray<u64> mMembers; // peers added by this object
    LobbyEntry mResponse = LobbyEntry::Entered;
    SteamCallbackObject mCreated = SteamCallbackObject::To<&LobbyRecord::OnCreated>(this);
    SteamCallbackObject mEntered = SteamCallbackObject::To<&LobbyRecord::OnEntered>(this);
    SteamCallbackObject mMemberChanged = SteamCallbackObject::To<&LobbyRecord::OnMemberChanged>(this);
};
}
