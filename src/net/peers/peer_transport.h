#pragma once

// Carries the packets of a game over the online layer, between users instead of addresses.

#include "net/packets/transport.h"
#include "net/peers/peers.h"

namespace Kovra
{
class PeerTransport final : public Transport, PeerListener
{
public:
    explicit PeerTransport(Peers &peers) : mPeers(peers) {}
    ~PeerTransport() override { Close(); }
    PeerTransport(const PeerTransport &) = delete;
    PeerTransport &operator=(const PeerTransport &) = delete;

    /// Users need no ports: the port is always the same.
    bool Open(u16 &inOutPort) override;
    void Close() override;
    bool Receive(PacketListener &listener) override;
    bool Send(const NetAddress &address, u16 port, Span<const u8> packet) override;
    void SetBroadcast(bool) override {}

private:
    void OnPeerMessage(u64 sender, u16 value, Span<const u8> data) override;
    void OnPeerLost(u64 user) override;

    struct Arrival
    {
        u64 mUser;
        u32 mSize; // 0: the user has left
    };

    Peers &mPeers;
    bool mIsOpen = false;
    DynamicArray<Arrival> mArrivals;
    DynamicArray<u8> mData; // of all arrivals, concatenated
};
}
