#include "net/packets/transport.h"
#include "platform/network/sockets.h"

namespace Kovra
{
static constexpr u32 kLargestDatagram = 8192;
static constexpr u32 kMostPacketsInAFrame = 4096; // so that a flood can't block the frame
static constexpr u16 kFirstFurtherPort = 27015;
static constexpr u16 kLastFurtherPort = 27023;

bool SocketTransport::Open(u16 &inOutPort)
{
    Close();
    const bool mayChoose = inOutPort == 0;
    u16 port = mayChoose ? kDefaultGamePort : inOutPort;
    SocketResult result;
    mSocket = OpenDatagramSocket({.mLocal = {mLocalAddress, port}}, result);
    while (mSocket == kNoSocket && result == SocketResult::InUse && mayChoose && port != kLastFurtherPort)
    {
        port = port == kDefaultGamePort ? kFirstFurtherPort : u16(port + 1);
        mSocket = OpenDatagramSocket({.mLocal = {mLocalAddress, port}}, result);
    }
    if (mSocket == kNoSocket && result == SocketResult::InUse && mayChoose) // many copies run on this machine
    {
        SocketAddress address;
        mSocket = OpenDatagramSocket({.mLocal = {mLocalAddress, 0}}, result);
        port = GetSocketAddress(mSocket, address) ? address.mPort : u16(0);
    }
    inOutPort = mSocket == kNoSocket ? inOutPort : port;
    return mSocket != kNoSocket;
}

void SocketTransport::Close()
{
    CloseSocket(mSocket);
    mSocket = kNoSocket;
}

bool SocketTransport::Receive(PacketListener &listener)
{
    SocketAddress sender;
    while (TakeRefusedAddress(mSocket, sender))
    {
        listener.OnPeerGone({.mIPv4 = sender.mAddress}, sender.mPort);
    }
    for (u32 i = 0; i < kMostPacketsInAFrame; ++i)
    {
        u8 packet[kLargestDatagram];
        u32 size;
        switch (ReceiveDatagram(mSocket, packet, size, sender))
        {
        case SocketResult::Done:
            listener.HandleListenerPacket({.mIPv4 = sender.mAddress}, sender.mPort, {packet, size});
            break;
        case SocketResult::TooLong:
        case SocketResult::Refused:
            break;
        case SocketResult::WouldWait:
            return true;
        default:
            return false;
        }
    }
    return true;
}

bool SocketTransport::Send(const NetAddress &address, u16 port, Span<const u8> packet)
{
    switch (SendDatagram(mSocket, {address.mIPv4, port}, packet))
    {
    case SocketResult::Done:
        return true;
    case SocketResult::WouldWait:
        mLastError = TransportError::Busy;
        break;
    case SocketResult::Refused:
        mLastError = TransportError::Refused;
        break;
    case SocketResult::TooLong:
        mLastError = TransportError::TooLong;
        break;
    case SocketResult::Unreachable:
        mLastError = TransportError::Unreachable;
        break;
    default:
        mLastError = TransportError::Failed;
    }
    return false;
}

void SocketTransport::SetBroadcast(bool mayBroadcast)
{
    SetSocketBroadcast(mSocket, mayBroadcast);
}
}
