#include "tests/together/wire.h"

#include "net/game/network_game.h"
#include "net/packets/driver.h"
#include "platform/network/bad_wire.h"
#include "platform/network/sockets.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <unistd.h>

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
    // The game opens its port when it begins, many seconds later on a busy machine. Until then nothing else takes it:
    // the system gives out only higher ports, and each process has its own.
    constexpr u32 kFirst = 5000, kCount = 20000;
    SocketResult result = SocketResult::InUse;
    i32 socket = kNoSocket;
    u16 port = 0;
    for (u32 i = 0; socket == kNoSocket && i < 100; ++i)
    {
        port = u16(kFirst + (u32(getpid()) + i * (kCount / 100)) % kCount);
        socket = OpenDatagramSocket({.mLocal = {kThisMachine, port}}, result);
    }
    EXPECT_NE(socket, kNoSocket) << "there is no port";
    CloseSocket(socket);
    SetGamePort(port);
    return port;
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
