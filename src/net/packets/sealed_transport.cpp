#include "net/packets/sealed_transport.h"

#include "net/links/session_seal.h"
#include "platform/network/packet_channel.h"

#include <cstring>

namespace Kovra
{
static constexpr u32 kLargestPacket = kLargestPacketPayload + kPacketHeaderSize;

bool SealedTransport::Receive(PacketListener &listener)
{
    mListener = &listener;
    const bool isWhole = mSockets.Receive(*this);
    mListener = nullptr;
    return isWhole;
}

void SealedTransport::HandleListenerPacket(const NetAddress &address, u16 port, Span<const u8> packet)
{
    u32 token = 0;
    u8 opened[kLargestPacket];
    if (packet.mCount < DatagramSeal::kAddedSize || packet.mCount > sizeof opened + DatagramSeal::kAddedSize)
    {
        return;
    }
    memcpy(&token, packet.mData, sizeof token);
    SessionSeal *seal = SessionSeal::FindByToken(token);
    if (seal && seal->mSeal.Open(packet, opened))
    {
        seal->mAddress = {address.mIPv4, port};
        mListener->HandleListenerPacket(
            {.mIPv4 = address.mIPv4, .mUser = seal->mUser}, port, {opened, packet.mCount - DatagramSeal::kAddedSize});
    }
}

void SealedTransport::OnPeerGone(const NetAddress &address, u16 port)
{
    if (const SessionSeal *seal = SessionSeal::FindByAddress({address.mIPv4, port}))
    {
        mListener->OnPeerGone({.mIPv4 = address.mIPv4, .mUser = seal->mUser}, port);
    }
}

bool SealedTransport::Send(const NetAddress &address, u16 port, Span<const u8> packet)
{
    u8 datagram[kLargestPacket + DatagramSeal::kAddedSize];
    SessionSeal *seal = SessionSeal::FindByUser(address.mUser);
    if (packet.mCount > kLargestPacket || !seal)
    {
        mLastError = seal ? TransportError::TooLong : TransportError::Busy; // no seal: he has left the lobby
        return false;
    }
    const bool isSent = mSockets.Send(address, port, {datagram, seal->mSeal.Seal(packet, datagram)});
    mLastError = mSockets.GetLastError();
    return isSent;
}
}
