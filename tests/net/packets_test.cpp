#include "core/cipher/byte_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "net/packets/driver.h"
#include "net/packets/game_messages.h"
#include "platform/network/bad_wire.h"
#include "play/disconnect_reason.h"
#include "tests/support/wire_transport.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <utility>
#include <vector>

namespace Kovra
{
namespace
{
/// All machines of a test, by their ports.
struct Net
{
    explicit Net(const WireFaults &faults = {}, u32 seed = 1) : mWire(seed, faults)
    {
        gFrameTimer.mMilliseconds = 5000;
    }

    struct Datagram
    {
        u16 mSender;
        std::vector<u8> mData;
    };

    void Step()
    {
        gFrameTimer.mMilliseconds += 16;
        gFrameTimer.mUnscaledTime += 0.016f;
        Span<const u8> datagram;
        u64 ports;
        while (mWire.Take(gFrameTimer.mMilliseconds, datagram, ports))
        {
            mArrived[u16(ports)].push_back({u16(ports >> 16), {datagram.begin(), datagram.end()}});
        }
    }

    void Send(u16 sender, u16 receiver, Span<const u8> datagram)
    {
        mRecorded.emplace_back(datagram.begin(), datagram.end());
        mWire.Send(datagram, u64(sender) << 16 | receiver, gFrameTimer.mMilliseconds);
    }

    std::vector<Datagram> TakeArrived(u16 port) { return std::exchange(mArrived[port], {}); }

    BadWire mWire;
    std::map<u16, std::vector<Datagram>> mArrived;
    std::vector<std::vector<u8>> mRecorded; // all that was sent
    u16 mReportedGone = 0;
    u64 mUser = 0; // behind all ports
};

struct Machine final : ConnectedGame
{
    Machine(Net &net, u16 port) { EXPECT_TRUE(mDriver.StartConnections(new WireTransport(net, port))); }

    u32 GetMachineLimit() const override { return 4; }
    u32 GetMachineCount() const override { return mPlayers.size(); }
    u32 GetPlayerLimit() const override { return mPlayerLimit; }
    Span<const EntityId> GetPlayers() const override { return mPlayers; }
    i32 FindMachine(EntityId player) const override { return i32(player - kHostId); }
    DisconnectReason CheckJoiner(const NetAddress &, const ConnectionRequest &) const override { return mAnswer; }
    i32 AddJoiner(const ConnectionRequest &) override
    {
        mPlayers.push_back(kHostId + u32(mPlayers.size()));
        return i32(mPlayers.size()) - 1;
    }
    void OnJoined(i32 slot) override { mJoined.push_back(slot); }
    void OnMachineLost(i32 slot) override { mLost.push_back(slot); }
    void OnSilenceOver(i32 slot) override { mCutOff.push_back(slot); }
    void ReceiveGameMessage(i32 machine, const GameMessageHeader &header, Span<const u8> data, bool) override
    {
        mReceived.push_back(header.mSecondId);
        mSender = machine;
        mDataSize = data.mCount;
    }
    bool HasRoomFor(i32) const override { return mReceived.size() < mRoom; }
    bool IsLevelRunning() const override { return mIsLevelRunning; }
    void ApplyPingList(Span<const PlayerPing> pings) override { mPings.assign(pings.begin(), pings.end()); }
    Span<const u8> DescribeHost(const FindHostsMessage &, HostInformationMessage &) override { return {}; }

    std::vector<EntityId> mPlayers{kHostId};
    u32 mPlayerLimit = 4;
    u32 mRoom = ~0u; // messages
    DisconnectReason mAnswer = DisconnectReason::None;
    bool mIsLevelRunning = true;
    std::vector<i32> mJoined, mLost, mCutOff;
    std::vector<u32> mReceived;
    std::vector<PlayerPing> mPings;
    i32 mSender = -1;
    u32 mDataSize = 0;
    NetworkDriver mDriver{*this};
};

struct Party
{
    explicit Party(const WireFaults &faults = {}, u32 seed = 1) : mNet(faults, seed)
    {
        EXPECT_TRUE(mHost.mDriver.StartHosting(false));
    }

    void Run(f32 seconds)
    {
        for (f32 time = 0; time < seconds; time += 0.016f)
        {
            mNet.Step();
            mHost.mDriver.UpdateNetwork();
            mGuest.mDriver.UpdateNetwork();
        }
    }
    f32 Join()
    {
        mGuest.mDriver.ConnectToHost({.mIPv4 = 1}, 10);
        f32 time = 0;
        for (; time < 10 && mGuest.mDriver.GetConnectState() != ConnectState::Connected; time += 0.016f)
        {
            Run(0.01f);
        }
        return time;
    }
    /// Ends the guest's program without a word to the host. faults: of the line from then on.
    void KillGuest(const WireFaults &faults)
    {
        mNet.mWire.SetFaults({.mLost = 1});
        mGuest.mDriver.StopConnections();
        mNet.mWire.SetFaults(faults);
    }
    void Send(Machine &from, i32 slot, u32 number, bool isReliable)
    {
        u8 data[100] = {};
        EntityMessage message;
        message.mId = MessageId::Trigger;
        message.mSecondId = number;
        message.mPayload = data;
        message.mPayloadSize = sizeof data;
        message.mReliable = isReliable;
        EXPECT_TRUE(from.mDriver.SendGameMessageToSlot(slot, message));
    }

    Net mNet;
    Machine mHost{mNet, 10};
    Machine mGuest{mNet, 11};
};

/// Corrects the checksum after a change of the payload.
void SetChecksum(std::vector<u8> &packet)
{
    const u16 checksum = PacketChecksum16(packet.data() + kPacketHeaderSize, u32(packet.size()) - 4, false);
    memcpy(packet.data() + 2, &checksum, 2);
}

constexpr WireFaults kBadLine = {.mLost = 0.1f, .mRepeated = 0.05f, .mShortestDelay = 40, .mLongestDelay = 60};
}

TEST(Packets, MachinesJoinAndTalkOverABadLine)
{
    for (u32 seed = 1; seed <= 20; ++seed)
    {
        Party party(kBadLine, seed);
        EXPECT_LT(party.Join(), 2.0f) << seed;
        ASSERT_EQ(party.mHost.mJoined, std::vector<i32>{1});
        for (u32 i = 0; i < 300; ++i)
        {
            party.Send(party.mHost, 1, i, true);
            party.Send(party.mGuest, 0, i, true);
            party.Run(0.05f);
        }
        party.Run(2);
        for (const Machine *machine : {&party.mHost, &party.mGuest})
        {
            ASSERT_EQ(machine->mReceived.size(), 300u);
            for (u32 i = 0; i < 300; ++i)
            {
                ASSERT_EQ(machine->mReceived[i], i);
            }
        }
        EXPECT_EQ(party.mHost.mSender, 1);
        EXPECT_EQ(party.mGuest.mSender, 0);
        EXPECT_EQ(party.mGuest.mDataSize, 100u);
        ASSERT_EQ(party.mHost.mPings.size(), 2u);
        EXPECT_NEAR(party.mHost.mPings[1].mRoundTrip, 110, 40);
    }
}

/// As if the program had stood still for a while.
TEST(Packets, ReliableMessagesWaitForRoom)
{
    Party party;
    party.Join();
    party.mHost.mRoom = 10;
    for (u32 i = 0; i < 60; ++i)
    {
        party.Send(party.mGuest, 0, i, true);
    }
    party.Run(0.5f);
    EXPECT_EQ(party.mHost.mReceived.size(), 10u);
    party.mHost.mRoom = 60;
    party.Run(0.05f);
    ASSERT_EQ(party.mHost.mReceived.size(), 60u);
    EXPECT_EQ(party.mHost.mReceived.back(), 59u);
}

TEST(Packets, WhoIsNotWantedReadsWhy)
{
    const struct
    {
        DisconnectReason mReason;
        void (*mPrepare)(Party &party);
    } kCases[] = {
        {DisconnectReason::ServerFull, [](Party &party) { party.mHost.mPlayerLimit = 1; }},
        {DisconnectReason::ServerFull,
         [](Party &party) {
             party.mHost.mPlayers = {1000, 1001, 1002, 1003};
         }},
        {DisconnectReason::Password, [](Party &party) { party.mHost.mDriver.SetNetworkPassword("lamp"); }},
        {DisconnectReason::NotInLobby, [](Party &party) { party.mHost.mAnswer = DisconnectReason::NotInLobby; }},
    };
    for (u32 seed = 1; seed <= 20; ++seed)
    {
        for (const auto &test : kCases)
        {
            Party party(kBadLine, seed);
            test.mPrepare(party);
            party.mGuest.mDriver.ConnectToHost({.mIPv4 = 1}, 10);
            party.Run(3);
            EXPECT_EQ(party.mGuest.mDriver.GetDisconnectReason(), test.mReason) << seed;
            EXPECT_EQ(party.mGuest.mDriver.GetConnectState(), ConnectState::None) << seed;
            EXPECT_TRUE(party.mHost.mJoined.empty());
        }
    }
    Party party;
    party.mHost.mDriver.SetNetworkPassword("lamp");
    party.mGuest.mDriver.SetNetworkPassword("lamp");
    party.Join();
    EXPECT_EQ(party.mGuest.mDriver.GetConnectState(), ConnectState::Connected);
}

/// His place would never be free again.
TEST(Packets, NobodyJoinsWithoutAPlayer)
{
    Party party;
    party.Join();
    u32 requests = 0;
    for (std::vector<u8> packet : std::vector(party.mNet.mRecorded))
    {
        ConnectionRequest request;
        if (packet.size() == kPacketHeaderSize + sizeof request)
        {
            memcpy(&request, packet.data() + kPacketHeaderSize, sizeof request);
            request.mPlayerCount = 0;
            memcpy(packet.data() + kPacketHeaderSize, &request, sizeof request);
            SetChecksum(packet);
            party.mNet.mArrived[10].push_back({99, packet});
            ++requests;
        }
    }
    EXPECT_GT(requests, 0u);
    party.Run(0.1f);
    EXPECT_EQ(party.mHost.mJoined, std::vector<i32>{1});
}

TEST(Packets, LostLinesEndAfterTheTimeout)
{
    Party party;
    party.Join();
    party.mNet.mWire.SetFaults({.mLost = 1});
    party.Run(13);
    party.mNet.mWire.SetFaults({});
    party.Send(party.mHost, 1, 7, true);
    party.Run(1);
    EXPECT_EQ(party.mGuest.mReceived, std::vector<u32>{7}); // he has kept his place

    party.mNet.mWire.SetFaults({.mLost = 1});
    party.Run(21);
    EXPECT_EQ(party.mHost.mLost, std::vector<i32>{1});
    EXPECT_EQ(party.mGuest.mDriver.GetDisconnectReason(), DisconnectReason::Timeout);
    EXPECT_FALSE(party.mHost.mDriver.GetSlots()[1].mConnection);
}

/// The host hasn't heard that the player left. It tells him so, and lets him in when he asks again.
TEST(Packets, WhoComesBackAtOnceGetsInAgain)
{
    Party party;
    party.Join();
    party.Run(11);
    party.KillGuest({});
    EXPECT_TRUE(party.mGuest.mDriver.StartConnections(new WireTransport(party.mNet, 11)));
    party.mGuest.mDriver.ConnectToHost({.mIPv4 = 1}, 10);
    party.Run(0.5f);
    EXPECT_EQ(party.mGuest.mDriver.GetDisconnectReason(), DisconnectReason::ClientReset);
    EXPECT_EQ(party.mHost.mLost, std::vector<i32>{1});
    party.Join();
    EXPECT_EQ(party.mGuest.mDriver.GetConnectState(), ConnectState::Connected);
}

/// The lobby has told the host that the player left, but not the game yet.
TEST(Packets, WhoComesBackWhileHisPlaceIsBeingClearedGetsIn)
{
    for (const f32 played : {1.0f, 11.0f})
    {
        Party party;
        party.Join();
        party.Run(played);
        party.KillGuest({});
        EXPECT_TRUE(party.mHost.mDriver.DropSlot(1, 0.5f));
        EXPECT_TRUE(party.mGuest.mDriver.StartConnections(new WireTransport(party.mNet, 11)));
        EXPECT_LT(party.Join(), 0.5f) << played;
        party.Run(2);
        EXPECT_EQ(party.mGuest.mDriver.GetConnectState(), ConnectState::Connected) << played;
        EXPECT_EQ(party.mHost.mLost, std::vector<i32>{1});
    }
}

/// Two programs with the same key, on a slow line: the host's last word to the old one would reach the new one.
TEST(Packets, WhoReplacesAPlayerIsNotToldThatTheHostHasQuit)
{
    Party party;
    party.Join();
    party.Run(1);
    party.KillGuest({.mShortestDelay = 100, .mLongestDelay = 100});
    party.mNet.mReportedGone = 11;
    EXPECT_TRUE(party.mHost.mDriver.DropSlot(1, 0.5f));
    party.Run(0.25f);
    EXPECT_TRUE(party.mGuest.mDriver.StartConnections(new WireTransport(party.mNet, 11)));
    EXPECT_LT(party.Join(), 2);
    EXPECT_EQ(party.mHost.mLost, std::vector<i32>{1});
}

/// Two programs with the same key: the host still repeats its last messages to the old one.
TEST(Packets, WhoReplacesAPlayerHearsNothingThatWasMeantForHim)
{
    Party party;
    party.Join();
    party.Run(1);
    party.KillGuest({.mShortestDelay = 50, .mLongestDelay = 50});
    for (u32 i = 0; i < 10; ++i)
    {
        party.Send(party.mHost, 1, 100 + i, true);
    }
    EXPECT_TRUE(party.mHost.mDriver.DropSlot(1, 0.5f));
    EXPECT_TRUE(party.mGuest.mDriver.StartConnections(new WireTransport(party.mNet, 11)));
    EXPECT_LT(party.Join(), 1);
    for (u32 i = 0; i < 10; ++i)
    {
        party.Send(party.mHost, 2, i, true);
    }
    party.Run(1);
    EXPECT_EQ(party.mGuest.mReceived, (std::vector<u32>{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}));
}

/// The host's last words to the old program are still on their way: that it has read his messages, or that the
/// connection is closed.
TEST(Packets, WhoReplacesAPlayerAtOnceGetsIn)
{
    constexpr WireFaults kSlowLine = {.mShortestDelay = 50, .mLongestDelay = 50};
    for (const f32 drained : {0.5f, 0.01f})
    {
        Party party(kSlowLine);
        party.Join();
        party.Send(party.mGuest, 0, 1, true);
        party.Run(0.05f);
        party.KillGuest(kSlowLine);
        EXPECT_TRUE(party.mHost.mDriver.DropSlot(1, drained));
        EXPECT_TRUE(party.mGuest.mDriver.StartConnections(new WireTransport(party.mNet, 11)));
        EXPECT_LT(party.Join(), 2) << drained;
    }
}

/// A member of a server's lobby could otherwise take all places of its game, one for each port.
TEST(Packets, EachUserHasOnePlace)
{
    Party party(kBadLine);
    party.mNet.mUser = 0x0110000100000007;
    party.Join();
    Machine second(party.mNet, 12);
    second.mDriver.ConnectToHost({.mIPv4 = 1}, 10);
    for (f32 time = 0; time < 10 && second.mDriver.GetConnectState() != ConnectState::Connected; time += 0.016f)
    {
        party.Run(0.01f);
        second.mDriver.UpdateNetwork();
    }
    EXPECT_EQ(second.mDriver.GetConnectState(), ConnectState::Connected) << "his program may have restarted";
    EXPECT_EQ(party.mHost.mLost, std::vector<i32>{1});
}

TEST(Packets, JoinersOfAFullGameWaitForThePlaceOfAPlayerWhoIsLeaving)
{
    Party party(kBadLine);
    party.mHost.mPlayerLimit = 2;
    party.Join();
    Machine next(party.mNet, 12);
    EXPECT_TRUE(party.mHost.mDriver.DropSlot(1, 5));
    next.mDriver.ConnectToHost({.mIPv4 = 1}, 10);
    for (f32 time = 0; time < 10 && next.mDriver.GetConnectState() != ConnectState::Connected; time += 0.016f)
    {
        party.Run(0.01f);
        next.mDriver.UpdateNetwork();
        party.mHost.mPlayers.resize(party.mHost.mLost.empty() ? 2 : 1);
    }
    EXPECT_EQ(next.mDriver.GetConnectState(), ConnectState::Connected);
}

TEST(Packets, WhoLeavesIsGoneAndTheHostsEndIsTold)
{
    Party party;
    party.Join();
    party.mGuest.mDriver.StopConnections();
    party.Run(0.1f);
    EXPECT_EQ(party.mHost.mLost, std::vector<i32>{1});

    Party second;
    second.Join();
    second.mHost.mDriver.DropSlot(1, 1);
    second.Run(0.9f);
    EXPECT_TRUE(second.mHost.mLost.empty());
    second.Run(0.3f);
    EXPECT_EQ(second.mHost.mLost, std::vector<i32>{1});
    EXPECT_EQ(second.mGuest.mDriver.GetDisconnectReason(), DisconnectReason::ServerQuit);

    Party third;
    third.Join();
    std::vector<u8> close = {0, 0, 0, 0, 0x05, 0xF0}; // without a word why
    SetChecksum(close);
    third.mNet.mArrived[11].push_back({10, close});
    third.Run(0.1f);
    EXPECT_EQ(third.mGuest.mDriver.GetConnectState(), ConnectState::None);
    EXPECT_EQ(third.mGuest.mDriver.GetDisconnectReason(), DisconnectReason::ServerQuit);
}

TEST(Packets, HostHearsWhoHasMissedSomething)
{
    Party party;
    party.Join();
    party.Run(3);
    EXPECT_TRUE(party.mHost.mCutOff.empty());
    party.mNet.mWire.SetFaults({.mLost = 1});
    party.Run(0.4f);
    party.mNet.mWire.SetFaults({});
    party.Run(0.2f);
    EXPECT_EQ(party.mHost.mCutOff, std::vector<i32>{1});
}

TEST(Packets, OnlySilenceProvesThatSomebodyHasGone)
{
    Party party;
    party.Join();
    party.mNet.mReportedGone = 11;
    party.Run(2);
    EXPECT_TRUE(party.mHost.mLost.empty());
    party.mNet.mWire.SetFaults({.mLost = 1});
    party.Run(0.5f);
    EXPECT_EQ(party.mHost.mLost, std::vector<i32>{1});
}

TEST(Packets, ATokenIsGoodForOneAddress)
{
    Party party;
    party.Join();
    for (const std::vector<u8> &packet : party.mNet.mRecorded)
    {
        party.mNet.mArrived[10].push_back({99, packet});
    }
    party.Run(0.1f);
    EXPECT_EQ(party.mHost.mJoined.size(), 1u);
}

/// A stranger and the guest's own address replay a whole session: truncated, changed and in the wrong state.
TEST(Packets, RecordedSessionsPlayedBackDoNoHarm)
{
    Party party;
    party.Join();
    for (u32 i = 0; i < 20; ++i)
    {
        party.Send(party.mGuest, 0, i, i % 2);
        party.Run(0.1f);
    }
    const std::vector<std::vector<u8>> recorded = party.mNet.mRecorded;
    RandomState random{3, 1};
    for (const u16 sender : {u16(99), u16(11)})
    {
        for (const std::vector<u8> &packet : recorded)
        {
            for (u32 size = 0; size <= packet.size(); ++size)
            {
                std::vector<u8> copy(packet.begin(), packet.begin() + size);
                if (size > 4)
                {
                    copy[4 + (StepRandom(random) >> 8) % (size - 4)] ^= u8(StepRandom(random) >> 16);
                    SetChecksum(copy);
                }
                party.mNet.mArrived[10].push_back({sender, copy});
            }
        }
        party.mNet.Step();
        party.mHost.mDriver.UpdateNetwork();
        EXPECT_LE(party.mHost.mJoined.size(), 1u);
    }
}

TEST(Packets, AddressesReadAsTheyAreWritten)
{
    constexpr u64 kUser = 0x0110'0001'0012'3456;
    char text[kLongestAddressText];
    NetAddress address;
    u16 port;
    AddressToText({.mUser = kUser}, 5, AddressMode::User, text);
    EXPECT_STREQ(text, "001.016.000.001.000.018.052.086");
    ASSERT_TRUE(TextToAddress(text, AddressMode::User, address, port));
    EXPECT_EQ(address.mUser, kUser);

    AddressToText({.mIPv4 = 0x0A000007}, 3658, AddressMode::IPv4, text);
    EXPECT_STREQ(text, "10.0.0.7:3658");
    const struct
    {
        const char *mText;
        AddressMode mMode;
        bool mIsAddress;
        u32 mIPv4;
        u16 mPort;
    } kCases[] = {
        {"10.0.0.7:3658", AddressMode::IPv4, true, 0x0A000007, 3658},
        {"10.0.0.7:70000", AddressMode::IPv4, true, 0x0A000007, 0},
        {"nobody", AddressMode::IPv4, true, 0, 0},
        {"10.0.0.300", AddressMode::IPv4, true, 0, 0},
        {"1.2.3.4", AddressMode::User, true, 0x01020304, 0},
        {"1.2.3.4:0", AddressMode::User, true, 0x01020304, 0},
        {"1.2.3.4:70000", AddressMode::User, false, 0, 0},
        {"1.2.3.4.5.6", AddressMode::User, false, 0, 0},
        {"1.2..4", AddressMode::User, false, 0, 0},
    };
    for (const auto &test : kCases)
    {
        EXPECT_EQ(TextToAddress(test.mText, test.mMode, address, port), test.mIsAddress) << test.mText;
        EXPECT_EQ(address.mIPv4, test.mIPv4) << test.mText;
        EXPECT_EQ(port, test.mPort) << test.mText;
    }
}
}
