#pragma once

#include "net/packets/transport.h"

namespace Kovra
{
/// Between a server and its players: sockets, with all packets sealed by what the two have agreed on in the lobby
/// (net/links/session_seal.h). Nobody else is heard, and who has sent something is known.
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
    PacketListener *mListener = nullptr; // while it receives
};
}
