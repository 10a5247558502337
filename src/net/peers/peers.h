#pragma once

// The users that this machine talks to over the online layer. Routes received messages to the parts of the program:
// packets of the game, the two sides of links, voices and chat.
//
//     u32 magic
//     u16 type      PeerMessage
//     u16 value     port of the target link, else 0
//     data
//
// Main thread.

#include "net/node/online_node.h"

namespace Kovra
{
enum class PeerMessage : u16
{
    Voice = 0,
    Chat = 1,
    GamePacket = 3,
    ToHostLink = 4,
    ToClientLink = 10,
};

inline constexpr u32 kPeerHeaderSize = 8;
inline constexpr u32 kLargestPeerData = kLargestOnlinePacket - kPeerHeaderSize;

struct P2PPeer
{
    u64 mUser = 0;
    u32 mReferences = 0;
    u32 mLobbyReferences = 0; // of these, references for a lobby
    bool mHearsUs = false;    // gets this player's voice
};

/// Receives all messages of one type. Remove it before destroying it. It must not add or remove peers.
class PeerListener
{
public:
    virtual void OnPeerMessage(u64 sender, u16 value, Span<const u8> data) = 0;
    /// Called when the user has left the lobby, or the user's program has ended.
    virtual void OnPeerLost(u64 /*user*/) {}

protected:
    ~PeerListener() = default;
};

class Peers
{
public:
    explicit Peers(OnlineNode &node);
    Peers(const Peers &) = delete;
    Peers &operator=(const Peers &) = delete;

    OnlineNode &GetNode() { return mNode; }

    /// Messages are exchanged only with peers. Calls are counted: remove a peer as often as it was added. A host is
    /// also its own peer.
    void AddP2PPeer(u64 user, bool isForLobby);
    void RemoveP2PPeer(u64 user, bool isForLobby);
    /// The pointer is valid until a peer is added or removed.
    P2PPeer *FindP2PPeer(u64 user);
    Span<P2PPeer> GetPeers() { return mPeers; }

    bool SendP2PMessage(u64 user, PeerMessage type, u16 value, Span<const u8> data, bool isReliable);

    void AddListener(PeerMessage type, PeerListener &listener);
    void RemoveListener(PeerListener &listener);

    /// Once a frame, after the node's events.
    void PumpP2PPackets();

private:
    struct Listener
    {
        PeerMessage mType;
        PeerListener *mListener;
    };

    void OnSessionWanted(const SessionWantedEvent &event);
    void OnSessionLost(const SessionLostEvent &event);
    void TellLost(u64 user);

    OnlineNode &mNode;
    DynamicArray<P2PPeer> mPeers;
    DynamicArray<Listener> mListeners;
    SteamCallbackObject mSessionWanted = SteamCallbackObject::To<&Peers::OnSessionWanted>(this);
    SteamCallbackObject mSessionLost = SteamCallbackObject::To<&Peers::OnSessionLost>(this);
};
}
