#include "platform/network/sockets.h"

#include "platform/network/bad_wire.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

#include <poll.h>

namespace Kovra
{
namespace
{
struct TestSocket
{
    TestSocket()
    {
        SocketResult result;
        mHandle = OpenDatagramSocket({.mLocal = {kThisMachine, 0}}, result);
        EXPECT_EQ(result, SocketResult::Done);
        EXPECT_TRUE(GetSocketAddress(mHandle, mAddress));
    }
    ~TestSocket() { CloseSocket(mHandle); }

    /// The system delivers datagrams at once, but not always within the call.
    void Wait() const
    {
        pollfd wanted = {mHandle, POLLIN, 0};
        poll(&wanted, 1, 300);
    }

    i32 mHandle;
    SocketAddress mAddress;
};
}

TEST(Sockets, DatagramsTellWhoSentThem)
{
    const TestSocket first, second;
    const u8 message[3] = {4, 5, 6};
    u8 buffer[8];
    u32 size;
    SocketAddress sender;
    EXPECT_EQ(ReceiveDatagram(second.mHandle, buffer, size, sender), SocketResult::WouldWait);
    ASSERT_EQ(SendDatagram(first.mHandle, second.mAddress, message), SocketResult::Done);
    second.Wait();
    ASSERT_EQ(ReceiveDatagram(second.mHandle, buffer, size, sender), SocketResult::Done);
    EXPECT_EQ(size, 3u);
    EXPECT_EQ(buffer[2], 6);
    EXPECT_EQ(sender, first.mAddress);

    const u8 longer[9] = {};
    SendDatagram(first.mHandle, second.mAddress, longer);
    second.Wait();
    EXPECT_EQ(ReceiveDatagram(second.mHandle, buffer, size, sender), SocketResult::TooLong);
    static const u8 kTooLong[70000] = {};
    EXPECT_EQ(SendDatagram(first.mHandle, second.mAddress, kTooLong), SocketResult::TooLong);
}

TEST(Sockets, APortIsTakenOnce)
{
    const TestSocket first;
    SocketResult result;
    EXPECT_EQ(OpenDatagramSocket({.mLocal = first.mAddress}, result), kNoSocket);
    EXPECT_EQ(result, SocketResult::InUse);
}

/// The machine that has gone is named, and the others aren't affected.
TEST(Sockets, WhoHasGoneIsNoticed)
{
    const TestSocket sender, listener;
    SocketAddress gone;
    {
        const TestSocket third;
        gone = third.mAddress;
    }
    const u8 message[3] = {};
    SendDatagram(sender.mHandle, gone, message);
    for (u32 i = 0; i < 20; ++i)
    {
        ASSERT_EQ(SendDatagram(sender.mHandle, listener.mAddress, message), SocketResult::Done);
        listener.Wait();
        u8 buffer[8];
        u32 size;
        SocketAddress from;
        ASSERT_EQ(ReceiveDatagram(listener.mHandle, buffer, size, from), SocketResult::Done);
    }
    SocketAddress refused;
    ASSERT_TRUE(TakeRefusedAddress(sender.mHandle, refused));
    EXPECT_EQ(refused, gone);
    EXPECT_FALSE(TakeRefusedAddress(sender.mHandle, refused));
}

TEST(Sockets, ABadWireDelaysAndLoses)
{
    const TestClock clock;
    const TestSocket first, second;
    const WireFaults faults = {.mLost = 0.5f, .mShortestDelay = 50, .mLongestDelay = 50};
    SetSocketFaults(&faults, 4);
    const u8 message[3] = {};
    for (u32 i = 0; i < 100; ++i)
    {
        SendDatagram(first.mHandle, second.mAddress, message);
    }
    u8 buffer[8];
    u32 size;
    SocketAddress sender;
    TestClock::Advance(0.04);
    EXPECT_EQ(ReceiveDatagram(second.mHandle, buffer, size, sender), SocketResult::WouldWait);
    TestClock::Advance(0.02);
    u32 count = 0;
    while (ReceiveDatagram(second.mHandle, buffer, size, sender) == SocketResult::Done)
    {
        ++count;
        second.Wait();
    }
    SetSocketFaults(nullptr, 0);
    EXPECT_NEAR(count, 50, 20);
}
}
