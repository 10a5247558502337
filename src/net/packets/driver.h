#pragma once

// All connections of this machine: a host's to those who have joined, or a joiner's to its host. It opens the
// transport, lets machines in or asks to be let in, measures the lines, and notices who is gone.
//
// Joining: the joiner says hello, the host answers with a token, the joiner sends its request with the token's hash, so
// that nobody joins under an address that isn't his; then the host accepts or says why not.
//
// A lobby's game runs over the online layer, between users, and only members are let in. Others run over sockets; they
// have passwords, and answer searches in the local network.
//
// Nothing waits; all happens in UpdateNetwork. Main thread.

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
    virtual u32 GetMachineLimit() const = 0; // this one included
    virtual u32 GetMachineCount() const = 0;
    virtual u32 GetPlayerLimit() const = 0;
    virtual Span<const EntityId> GetPlayers() const = 0;
    virtual i32 FindMachine(EntityId player) const = 0; // the slot, kNoMachine without one

    /// None, or why this machine isn't wanted: only members of a lobby join its game.
    virtual DisconnectReason CheckJoiner(const NetAddress &address, const ConnectionRequest &request) const = 0;
    /// Gives it a slot. kNoMachine when there is none left.
    virtual i32 AddJoiner(const ConnectionRequest &request) = 0;
    /// Its connection stands: from now on it hears what it's told.
    virtual void OnJoined(i32 slot) = 0;
    virtual void OnMachineLost(i32 slot) = 0;
    /// A guest's line was down for a moment. He has missed plain messages.
    virtual void OnSilenceOver(i32) {}

    /// From a machine's slot; 0, the host, for who has joined. The data hold during the call.
    virtual void ReceiveGameMessage(i32 machine, const GameMessageHeader &header, Span<const u8> data,
                                    bool isReliable) = 0;
    /// Whether it takes what one more reliable packet brings. Until then that waits here, and nothing gets lost.
    virtual bool HasRoomFor(i32 machine) const = 0;
    /// Before that, plain messages are of no use.
    virtual bool IsLevelRunning() const = 0;

    virtual void ApplyPingList(Span<const PlayerPing> pings) = 0;
    /// For who looks for games in the local network: name, lobby, players. What follows the message is given back. Null
    /// when the game doesn't want to be found.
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

    /// Takes the transport over, and opens it. Port 0: the default one or the next that is free. False, and no
    /// transport, when it can't be opened.
    bool StartConnections(Transport *transport, u16 port = 0);
    /// Tells all others.
    void StopConnections();
    u16 GetLocalPort() const { return mLocalPort; }

    bool StartHosting(bool answersSearches);
    void StopAcceptingJoiners();
    /// "": everybody may come in; on the joiner's side what he knows.
    void SetNetworkPassword(const char *password);

    void ConnectToHost(const NetAddress &address, u16 port);
    ConnectState GetConnectState() const { return mConnectState; }
    /// Why the connection to the host ended, or never came about.
    DisconnectReason GetDisconnectReason() const { return mDisconnectReason; }

    /// Receives, answers, sends again. Once a frame, also while nothing is played.
    void UpdateNetwork();

    /// Slot 0 is the host, for who has joined. False when there is no such machine, or when the message is too long.
    bool SendGameMessageToSlot(i32 slot, const EntityMessage &message);
    /// 1: a further reliable message would end the connection.
    f32 GetFillLevel(i32 slot) const;

    /// What is under way to it still arrives, but nobody hears it any more; after so many seconds it is gone. False
    /// when it is on its way out already.
    bool DropSlot(i32 slot, f32 seconds);

    Span<const ConnectionSlot> GetSlots() const { return mSlots; }
    const NetworkRates &GetRates() const { return mRates; }
    /// Seconds from here to the host and back; 0 on the host.
    f32 GetLatency() const;
    /// Seconds since the host was last heard. 0 on the host.
    f32 GetHostSilence() const;
    /// Percent
    static f32 GetLoss(const ConnectionSlot &slot);

private:
    // Datagrams (listener.cpp)
    void HandleListenerPacket(const NetAddress &address, u16 port, Span<const u8> packet) override;
    void OnPeerGone(const NetAddress &address, u16 port) override;
    void HandleStrangersPacket(const NetAddress &address, u16 port, Span<const u8> packet);
    void HandleStrangersRequest(const NetAddress &address, u16 port, Span<const u8> packet);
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
    HashKey mTokenKeys[2] = {}; // the present and the last one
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

/// "Network.DoTimeouts", "Network.TimeoutMilliseconds"
void RegisterConnectionSettings();
/// Milliseconds after which somebody who is silent counts as gone. 0: never.
u32 GetConnectionTimeout();
}
