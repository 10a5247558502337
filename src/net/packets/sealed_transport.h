#pragma once

#include "net/packets/transport.h"

namespace Kovra
{
/// Sockets between a server and its players. All packets are encrypted with the session keys from the lobby
/// (net/links/session_seal.h), which also authenticate the sender. Packets from others are ignored.
class SealedTransport final : public Transport, PacketListener
{
public:
    explicit SealedTransport(u32 localAddress = 0) : mSockets(localAddress) {}

    bool Open(u16 &inOutPort) override { return mSockets.Open(inOutPort); }
    void Close() override { mSockets.Close(); }
    bool Receive(PacketListener &listener) override;
    bool Send(const NetAddress &address, u16 port, Span<const u8> packet) override;
    void SetBroadcast(bool mayBroadcast) override { mSockets.SetBroadcast(mayBroadcast); }

private:
    void HandleListenerPacket(const NetAddress &address, u16 port, Span<const u8> packet) override;
    void OnPeerGone(const NetAddress &address, u16 port) override;

    SocketTransport mSockets;
    PacketListener *mListener = nullptr; // during Receive
};
}
