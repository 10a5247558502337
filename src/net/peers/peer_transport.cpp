#include "net/peers/peer_transport.h"

#include <utility>

namespace Kovra
{
bool PeerTransport::Open(u16 &inOutPort)
{
    inOutPort = kDefaultGamePort;
    if (!mIsOpen)
    {
        mPeers.AddListener(PeerMessage::GamePacket, *this);
        mIsOpen = true;
    }
    return true;
}

void PeerTransport::Close()
{
    if (mIsOpen)
    {
        mPeers.RemoveListener(*this);
        mIsOpen = false;
    }
    mArrivals.ClearBuffer();
    mData.ClearBuffer();
}

void PeerTransport::OnPeerMessage(u64 sender, u16, Span<const u8> data)
{
    constexpr u32 kMostWaiting = 1 << 20; // bytes; data beyond that are dropped
    const u32 end = mData.GetCount() + data.mCount;
    if (data.mCount == 0 || end > kMostWaiting)
    {
        return;
    }
    while (mData.GetCapacity() < end)
    {
        if (!mData.ReserveArray(end < 4096 ? 8192 : end * 2))
        {
            return;
        }
    }
    for (const u8 byte : data)
    {
        mData.AppendToArray(byte);
    }
    mArrivals.GrowAndAppend({sender, data.mCount});
}

void PeerTransport::OnPeerLost(u64 user)
{
    mArrivals.GrowAndAppend({user, 0});
}

bool PeerTransport::Receive(PacketListener &listener)
{
    // Packets that arrive while these are handled wait for the next call.
    const DynamicArray<Arrival> arrivals = std::exchange(mArrivals, DynamicArray<Arrival>());
    const DynamicArray<u8> data = std::exchange(mData, DynamicArray<u8>());
    const u8 *packet = data.GetData();
    for (const Arrival &arrival : arrivals)
    {
        NetAddress address;
        address.mUser = arrival.mUser;
        if (arrival.mSize == 0)
        {
            listener.OnPeerGone(address, kDefaultGamePort);
            continue;
        }
        listener.HandleListenerPacket(address, kDefaultGamePort, {packet, arrival.mSize});
        packet += arrival.mSize;
    }
    return true;
}

bool PeerTransport::Send(const NetAddress &address, u16, Span<const u8> packet)
{
    if (packet.mCount > kLargestPeerData)
    {
        mLastError = TransportError::TooLong;
        return false;
    }
    if (!mPeers.SendP2PMessage(address.mUser, PeerMessage::GamePacket, 0, packet, false))
    {
        mLastError = TransportError::Busy; // he may still connect; the online layer reports peers who are gone
        return false;
    }
    return true;
}
}
