#pragma once

// The game's connections over a simulated network. The test provides Net, with Send(sender, receiver, datagram), and
// TakeArrived(port), which returns the datagrams for that port, each with mSender and mData. All come from the user
// mUser, if Net has one.

#include "net/packets/transport.h"

namespace Kovra
{
template <class Net>
class WireTransport final : public Transport
{
public:
    WireTransport(Net &net, u16 port) : mNet(net), mPort(port) {}
    bool Open(u16 &port) override
    {
        port = mPort;
        return true;
    }
    void Close() override {}
    void SetBroadcast(bool) override {}
    bool Receive(PacketListener &listener) override
    {
        if constexpr (requires { mNet.mReportedGone; }) // a port, as anybody could claim
        {
            if (mNet.mReportedGone != 0)
            {
                listener.OnPeerGone({.mIPv4 = 1}, mNet.mReportedGone);
            }
        }
        NetAddress address = {.mIPv4 = 1};
        if constexpr (requires { mNet.mUser; })
        {
            address.mUser = mNet.mUser;
        }
        for (const auto &datagram : mNet.TakeArrived(mPort))
        {
            listener.HandleListenerPacket(address, datagram.mSender, datagram.mData);
        }
        return true;
    }
    bool Send(const NetAddress &, u16 port, Span<const u8> packet) override
    {
        mNet.Send(mPort, port, packet);
        return true;
    }

private:
    Net &mNet;
    const u16 mPort;
};
}
