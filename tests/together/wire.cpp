#include "tests/together/wire.h"

#include "net/game/network_game.h"
#include "net/packets/driver.h"
#include "platform/network/bad_wire.h"
#include "platform/network/sockets.h"

#include <cstdio>
#include <gtest/gtest.h>

namespace Kovra
{
void SetWire(const WireOptions &options, u32 seed)
{
    const WireFaults faults = {
        .mLost = options.mLoss, .mShortestDelay = options.mDelay * 1000, .mLongestDelay = options.mDelay * 1000};
    SetSocketFaults(options.mLoss > 0 || options.mDelay > 0 ? &faults : nullptr, seed);
}

u16 OpenWire(const WireOptions &options, u32 seed)
{
    SetWire(options, seed);
    // A port that is free now; the game opens it when it begins.
    SocketResult result;
    SocketAddress address;
    const i32 socket = OpenDatagramSocket({.mLocal = {kThisMachine, 0}}, result);
    EXPECT_TRUE(GetSocketAddress(socket, address)) << "there is no port";
    CloseSocket(socket);
    SetGamePort(address.mPort);
    return address.mPort;
}

void SetWireHost(u16 port)
{
    char address[32];
    std::snprintf(address, sizeof(address), "127.0.0.1:%u", port);
    SetGameHost(address);
}

u64 GetSentBytes()
{
    u64 sum = 0;
    for (const ConnectionSlot &slot : GetNetworkDriver()->GetSlots())
    {
        sum += slot.mTotalSent - u64(slot.mSent) * kPacketOverhead;
    }
    return sum;
}
}
