#pragma once

// Transports carry the packets of connections: over sockets, or over the online layer. Nothing here blocks.

#include "core/types.h"
#include "net/packets/address.h"

namespace Kovra
{
enum class TransportError : u8
{
    None,
    Busy, // no room to send now
    Refused,
    TooLong,
    Unreachable,
    Failed,
};

/// Gets the received packets.
class PacketListener
{
public:
    virtual void HandleListenerPacket(const NetAddress &address, u16 port, Span<const u8> packet) = 0;
    /// Called when the program at that address has ended.
    virtual void OnPeerGone(const NetAddress &address, u16 port) = 0;

protected:
    ~PacketListener() = default;
};

class Transport
{
public:
    virtual ~Transport() = default;

    /// Port 0: the default one, or the next free one, which is returned in inOutPort.
    virtual bool Open(u16 &inOutPort) = 0;
    virtual void Close() = 0;
    /// Returns false if the transport is broken and will never receive again.
    virtual bool Receive(PacketListener &listener) = 0;
    virtual bool Send(const NetAddress &address, u16 port, Span<const u8> packet) = 0;
    virtual void SetBroadcast(bool mayBroadcast) = 0;

    /// The error of the last Send that returned false.
    TransportError GetLastError() const { return mLastError; }

protected:
    TransportError mLastError = TransportError::None;
};

/// Bytes added to each packet in statistics.
inline constexpr u32 kPacketOverhead = 38;

class SocketTransport final : public Transport
{
public:
    /// Binds to this address of the machine; 0: to all.
    explicit SocketTransport(u32 localAddress = 0) : mLocalAddress(localAddress) {}
    ~SocketTransport() override { Close(); }
    SocketTransport(const SocketTransport &) = delete;
    SocketTransport &operator=(const SocketTransport &) = delete;

    bool Open(u16 &inOutPort) override;
    void Close() override;
    bool Receive(PacketListener &listener) override;
    bool Send(const NetAddress &address, u16 port, Span<const u8> packet) override;
    void SetBroadcast(bool mayBroadcast) override;

private:
    const u32 mLocalAddress;
    i32 mSocket = -1;
};
}
