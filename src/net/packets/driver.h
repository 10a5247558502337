#pragma once

// Manages all connections of this machine: a host's to the machines that have joined, or a joiner's to its host. It
// opens the transport, accepts joiners or joins a host, measures the connections, and detects lost machines.
//
// Joining: the joiner says hello, the host answers with a token, and the joiner sends its request with the token's
// hash, so that nobody can join under a forged address. Then the host accepts or refuses with the reason.
//
// A lobby's game runs over the online layer, between users, and only members may join. Others run over sockets, have
// passwords, and answer searches on the local network.
//
// Nothing blocks; all work is done in UpdateNetwork. Main thread.

#include "core/containers/dynamic_array.h"
#include "net/packets/connection.h"
#include "platform/system/secure_random.h"

namespace Kovra
{
struct EntityMessage;
struct GameMessageHeader;
enum class DisconnectReason : u32;

/// The game that the connections serve.
class ConnectedGame
{
public:
    virtual u32 GetMachineLimit() const = 0; // including this one
    virtual u32 GetMachineCount() const = 0;
    virtual u32 GetPlayerLimit() const = 0;
    virtual Span<const EntityId> GetPlayers() const = 0;
    virtual i32 FindMachine(EntityId player) const = 0; // returns the slot, or kNoMachine

    /// Returns None, or why the machine may not join: only members of a lobby may join its game.
    virtual DisconnectReason CheckJoiner(const NetAddress &address, const ConnectionRequest &request) const = 0;
    /// Assigns a slot to the machine. Returns kNoMachine if none is left.
    virtual i32 AddJoiner(const ConnectionRequest &request) = 0;
    /// Called once the connection is established and messages can be sent.
    virtual void OnJoined(i32 slot) = 0;
    virtual void OnMachineLost(i32 slot) = 0;
    /// Called after a guest's connection was interrupted. The guest has missed unreliable messages.
    virtual void OnSilenceOver(i32) {}

    /// `machine`: the sender's slot; for a joiner always 0, the host. The data is valid only during the call.
    virtual void ReceiveGameMessage(i32 machine, const GameMessageHeader &header, Span<const u8> data,
                                    bool isReliable) = 0;
    /// Returns false if the game can't take another reliable packet. The driver then holds it back, so nothing is lost.
    virtual bool HasRoomFor(i32 machine) const = 0;
    /// While false, unreliable messages are dropped.
    virtual bool IsLevelRunning() const = 0;

    virtual void ApplyPingList(Span<const PlayerPing> pings) = 0;
    /// Describes the game (name, lobby, players) for searches on the local network. Returns the data to append to the
    /// message; null if the game must not be found.
    virtual Span<const u8> DescribeHost(const FindHostsMessage &question, HostInformationMessage &outAnswer) = 0;

protected:
    ~ConnectedGame() = default;
};

enum class ConnectState : u32
{
    None,
    AddressChosen = 2,
    HelloSent,
    Connected,
};

struct NetworkRates
{
    // Bytes a second
    u32 mSent = 0;
    u32 mReceived = 0;
    u32 mPeakSent = 0;
    u32 mPeakReceived = 0;
};

class NetworkDriver final : PacketListener
{
public:
    explicit NetworkDriver(ConnectedGame &game) : mGame(game) {}
    ~NetworkDriver() { StopConnections(); }
    NetworkDriver(const NetworkDriver &) = delete;
    NetworkDriver &operator=(const NetworkDriver &) = delete;

    /// Takes ownership of the transport and opens it. Port 0: the default one, or the next free one. If that fails,
    /// deletes the transport and returns false.
    bool StartConnections(Transport *transport, u16 port = 0);
    /// Notifies all other machines.
    void StopConnections();
    u16 GetLocalPort() const { return mLocalPort; }

    bool StartHosting(bool answersSearches);
    void StopAcceptingJoiners();
    /// Host: the password that joiners need; "": none. Joiner: the password to send.
    void SetNetworkPassword(const char *password);

    void ConnectToHost(const NetAddress &address, u16 port);
    ConnectState GetConnectState() const { return mConnectState; }
    /// Why the connection to the host ended or failed.
    DisconnectReason GetDisconnectReason() const { return mDisconnectReason; }

    /// Receives, answers and resends. Call it once a frame, even outside a level.
    void UpdateNetwork();

    /// For a joiner, slot 0 is the host. Returns false if there is no such machine, or the message is too long.
    bool SendGameMessageToSlot(i32 slot, const EntityMessage &message);
    /// How full the send buffer is. At 1, another reliable message would end the connection.
    f32 GetFillLevel(i32 slot) const;

    /// Disconnects a machine after so many seconds. Until then, sent messages still arrive, but its own are ignored.
    /// Returns false if it is already being disconnected.
    bool DropSlot(i32 slot, f32 seconds);

    Span<const ConnectionSlot> GetSlots() const { return mSlots; }
    const NetworkRates &GetRates() const { return mRates; }
    /// Round-trip time to the host in seconds; 0 on the host.
    f32 GetLatency() const;
    /// Seconds since the last packet from the host; 0 on the host.
    f32 GetHostSilence() const;
    /// In percent.
    static f32 GetLoss(const ConnectionSlot &slot);

private:
    // Datagrams (listener.cpp)
    void HandleListenerPacket(const NetAddress &address, u16 port, Span<const u8> packet) override;
    void OnPeerGone(const NetAddress &address, u16 port) override;
    void HandleStrangersPacket(const NetAddress &address, u16 port, Span<const u8> packet);
    void HandleStrangersRequest(const NetAddress &address, u16 port, Span<const u8> packet);
    bool CloseFormerConnections(u64 user);
    void AnswerHello(const NetAddress &address, u16 port, Span<const u8> payload);
    void AnswerHostQuery(const NetAddress &address, u16 port, Span<const u8> payload);
    void ReceivePacket(NetConnection &connection, Span<const u8> packet);
    void NoteHeard(NetConnection &connection);
    void HandOnReliablePackets(NetConnection &connection);
    void DispatchConnectionPacket(NetConnection &connection, Span<const u8> payload, bool isReliable);

    // Control messages (joining.cpp)
    void HandleRequest(NetConnection &connection, Span<const u8> payload);
    DisconnectReason CheckRequest(const NetConnection &connection, Span<const u8> payload) const;
    void SendRefusal(NetConnection &connection, DisconnectReason reason);
    void HandleChallenge(NetConnection &connection, Span<const u8> payload);
    void HandleAccepted(NetConnection &connection);
    void HandleRefusal(NetConnection &connection, Span<const u8> payload);
    static u32 MakeToken(const HashKey &key, const NetAddress &address, u16 port);
    bool IsTokenKnown(const NetAddress &address, u16 port, u32 response) const;
    void RotateTokens();

    // The frame (driver.cpp)
    NetConnection *FindConnection(const NetAddress &address, u16 port);
    NetConnection *OpenConnection(const NetAddress &address, u16 port, bool isOutgoing);
    void UpdateConnection(NetConnection &connection);
    void RemoveClosedConnections();
    void EndConnection(NetConnection &connection);
    void BreakDown();
    void SayHello();
    void SendPing(ConnectionSlot &slot);
    void SendPingList();
    void UpdateStatistics();

    ConnectedGame &mGame;
    Transport *mTransport = nullptr;
    u16 mLocalPort = 0;
    DynamicArray<NetConnection *> mConnections;
    DynamicArray<ConnectionSlot> mSlots; // never grows while connections point into it

    // Host
    bool mAcceptsJoiners = false;
    bool mAnswersSearches = false;
    u32 mSessionId = 0;
    HashKey mTokenKeys[2] = {}; // current and previous
    u32 mLastRotation = 0;
    u32 mLastPingList = 0;
    u32 mPingListSlot = 0;

    // Joiner
    ConnectState mConnectState = ConnectState::None;
    NetAddress mHostAddress;
    u16 mHostPort = 0;
    DisconnectReason mDisconnectReason{};

    u32 mPasswordHash = 0;
    NetworkRates mRates;
    u32 mStrangersBytes = 0; // received since the last statistics pass
    f32 mLastStatistics = 0;
};

/// Registers "Network.DoTimeouts" and "Network.TimeoutMilliseconds".
void RegisterConnectionSettings();
/// Milliseconds after which a silent machine counts as lost. 0: never.
u32 GetConnectionTimeout();
}
