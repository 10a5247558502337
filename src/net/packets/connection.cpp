#include "net/packets/connection.h"

namespace Kovra
{
bool SendBarePacket(Transport &transport, const NetAddress &address, u16 port, Span<const u8> payload)
{
    struct BareCarrier final : PacketCarrier
    {
        BareCarrier(Transport &transport, const NetAddress &address, u16 port)
            : mTransport(transport), mAddress(address), mPort(port)
        {
        }
        bool SendPacket(Span<const u8> packet) override { return mTransport.Send(mAddress, mPort, packet); }

        Transport &mTransport;
        const NetAddress &mAddress;
        const u16 mPort;
    } carrier(transport, address, port);
    return SendPlainPacket(carrier, payload);
}

void NetConnection::Close(CloseCode code)
{
    if (mState == ConnectionState::Closed)
    {
        return;
    }
    mCloseCode = code;
    mState = ConnectionState::Closed;
    const CloseMessage message = {{ControlMessage::Close, kPacketProtocolVersion}, code};
    for (u32 i = 0; i < 3; ++i) // nothing sends it again if it gets lost, and the other side would miss the reason
    {
        SendBareControl(mTransport, mAddress, mPort, message);
    }
}

bool NetConnection::SendPacket(Span<const u8> packet)
{
    if (mTransport.Send(mAddress, mPort, packet))
    {
        if (mSlot)
        {
            mSlot->mBytesSent += packet.mCount + kPacketOverhead;
            mSlot->mTotalSent += packet.mCount + kPacketOverhead;
            ++mSlot->mSent;
        }
        return true;
    }
    switch (mTransport.GetLastError())
    {
    case TransportError::None:
    case TransportError::Busy: // reliable packets are repeated, others may get lost
    case TransportError::Refused:
        break;
    case TransportError::TooLong:
        Close(CloseCode::TooLong);
        break;
    case TransportError::Unreachable:
        Close(CloseCode::Unreachable);
        break;
    case TransportError::Failed:
        Close(CloseCode::SendError);
        break;
    }
    return false;
}

bool NetConnection::SendConnectionPacket(Span<const u8> payload, bool isReliable, u32 now)
{
    if (mState == ConnectionState::Closed)
    {
        return false;
    }
    mLastSent = now;
    switch (mChannel.Send(payload, isReliable, now))
    {
    case PacketSend::Sent:
        return mState != ConnectionState::Closed;
    case PacketSend::StoreFull:
    case PacketSend::NoMemory:
        Close(CloseCode::OutOfRoom); // later packets would arrive without this one
        return false;
    default:
        return false;
    }
}
}
