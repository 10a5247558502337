/*
 * Tests PacketChannel on a simulated clock, without sockets or real waiting. In a Line, each end's
 * channel sends through its End into a BadWire, which may lose, repeat, change or delay datagrams;
 * Step moves the clock, hands over what is due, collects the reliable packets and then updates
 * both channels. SendThrough fills both ends and checks what came out, while the protocol test
 * uses small carriers of its own to see the packet numbers.
 */
#include "platform/network/packet_channel.h"

#include "platform/network/bad_wire.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace Kovra
{
namespace
{
/// Two channels with a wire between them, 60 frames a second.
struct Line
{
    struct End final : PacketCarrier
    {
        End(Line &line, u64 other) : mLine(line), mOther(other) {}
        bool SendPacket(Span<const u8> packet) override
        {
            mLine.mWire.Send(packet, mOther, mLine.mNow);
            return true;
        }
        Line &mLine;
        u64 mOther;
        PacketChannel mChannel{*this};
        std::vector<u32> mReceived; // the number that each reliable packet holds
        u32 mDamaged = 0;
    };

    explicit Line(u32 seed, const WireFaults &faults) : mWire(seed, faults) {}

    void Step()
    {
        // Three frames take 16 + 17 + 17 = 50 ms, which keeps to 60 frames a second in whole
        // milliseconds.
        mNow += mFrame++ % 3 ? 17 : 16;
        Span<const u8> datagram;
        u64 receiver = 0;
        while (mWire.Take(mNow, datagram, receiver))
        {
            End &end = mEnds[receiver];
            const PacketArrival arrival = end.mChannel.Receive(datagram, mNow);
            end.mDamaged += arrival == PacketArrival::Damaged;
            Span<const u8> payload;
            while (end.mChannel.TakeReliablePacket(payload))
            {
                u32 value = 0;
                // MakeMessage puts the value at byte 2, which is not aligned for a u32, hence the
                // memcpy. A reliable packet sent over a Line needs at least 6 bytes.
                memcpy(&value, payload.mData + 2, sizeof value);
                end.mReceived.push_back(value);
            }
        }
        for (End &end : mEnds)
        {
            end.mChannel.Update(mNow);
        }
    }

    BadWire mWire;
    // 65536 ms are left before the clock wraps to 0, about 3,930 steps.
    u32 mNow = 0xFFFF0000; // the clock's end comes during the test
    u32 mFrame = 0;
    End mEnds[2] = {{*this, 1}, {*this, 0}};
};

Span<const u8> MakeMessage(u8 (&message)[60], u32 value)
{
    message[0] = 7;
    memcpy(message + 2, &value, sizeof value);
    // Lengths run from 10 to 59 bytes and so fit the array: value 49 gives 59, value 50 gives 10
    // again. The span points into the caller's array, which the next message overwrites.
    return {message, u32(10 + value % 50)};
}

/// Every packet must arrive once and in order.
void SendThrough(Line &line, u32 count)
{
    u32 sent[2] = {};
    u8 message[60] = {};
    // The frame limit ends the loop if packets stop arriving; the size checks below then fail.
    for (u32 frame = 0; frame < 200000 && line.mEnds[0].mReceived.size() + line.mEnds[1].mReceived.size() < count * 2;
         ++frame)
    {
        for (u32 end = 0; end < 2; ++end)
        {
            // Stopping at nine tenths keeps the store from filling up, since Send would then
            // answer StoreFull and fail the check.
            while (sent[end] < count && line.mEnds[end].mChannel.GetFillLevel() < 0.9f)
            {
                ASSERT_EQ(line.mEnds[end].mChannel.Send(MakeMessage(message, sent[end]), true, line.mNow),
                          PacketSend::Sent);
                ++sent[end];
            }
        }
        line.Step();
    }
    for (const Line::End &end : line.mEnds)
    {
        ASSERT_EQ(end.mReceived.size(), count);
        for (u32 i = 0; i < count; ++i)
        {
            ASSERT_EQ(end.mReceived[i], i);
        }
    }
}
}

TEST(PacketChannel, ReliableMessagesArriveOnceAndInOrderPastTheEndOfTheNumbers)
{
    // Packet numbers have 16 bits, so 200000 packets in each direction go past their end three
    // times. Delays from 0 to 200 ms let later packets overtake earlier ones.
    Line line(3, {.mLost = 0.05f, .mRepeated = 0.05f, .mChanged = 0.02f, .mShortestDelay = 0, .mLongestDelay = 200});
    SendThrough(line, 200000);
    EXPECT_GT(line.mEnds[0].mDamaged, 100u);
}

TEST(PacketChannel, AGoodLineCarriesEachPacketOnce)
{
    Line line(1, {.mShortestDelay = 50, .mLongestDelay = 50});
    SendThrough(line, 3000);
    EXPECT_EQ(line.mEnds[0].mChannel.GetStatistics().mPacketsSentAgain, 0u);
    // The wire takes 2 * 50 = 100 ms and the rest allows for about one frame of waiting; 97 to 137
    // pass.
    EXPECT_NEAR(line.mEnds[0].mChannel.GetStatistics().mRoundTrip, 117, 20);
}

TEST(PacketChannel, RefusesWhatDoesNotFitAndTakesItLater)
{
    // While everything is lost no acknowledgement comes back, so the 128 reliable packets below
    // stay in the store and fill it.
    Line line(1, {.mLost = 1});
    PacketChannel &channel = line.mEnds[0].mChannel;
    static const u8 kMessage[kLargestPacketPayload + 1] = {};
    EXPECT_EQ(channel.Send(kMessage, true, 0), PacketSend::TooLong);
    for (u32 i = 0; i < 128; ++i)
    {
        ASSERT_EQ(channel.Send({kMessage, 8}, true, line.mNow), PacketSend::Sent);
    }
    EXPECT_EQ(channel.GetFillLevel(), 1);
    EXPECT_EQ(channel.Send({kMessage, 8}, true, line.mNow), PacketSend::StoreFull);
    EXPECT_EQ(channel.Send({kMessage, 8}, false, line.mNow), PacketSend::Sent);
    line.mWire.SetFaults({});
    // Nothing new is sent here, so the loop ends only once the lost packets have been sent again.
    // The two steps after it let the last acknowledgements travel back.
    while (line.mEnds[1].mReceived.size() < 128)
    {
        line.Step();
    }
    line.Step();
    line.Step();
    EXPECT_EQ(channel.GetFillLevel(), 0);
}

TEST(PacketChannel, NumbersFollowTheProtocol)
{
    struct Recorder final : PacketCarrier
    {
        bool SendPacket(Span<const u8> packet) override
        {
            mNumbers.push_back(u16(packet[0] | packet[1] << 8));
            return true;
        }
        std::vector<u16> mNumbers;
    } carrier;
    PacketChannel channel(carrier);
    const u8 message[8] = {1};
    for (u32 i = 0; i < 70000; ++i)
    {
        ASSERT_EQ(channel.Send(message, true, 0), PacketSend::Sent);
        const u16 number = carrier.mNumbers.back();
        const u8 payload[6] = {0x09, 0xF0, 0xFD, 0x04, u8(number), u8(number >> 8)};
        // The peer's acknowledgement, made by a channel of its own so that its checksum is right.
        struct Answer final : PacketCarrier
        {
            bool SendPacket(Span<const u8> packet) override
            {
                mChannel->Receive(packet, 0);
                return true;
            }
            PacketChannel *mChannel;
        } answer;
        // A local struct cannot use the function's variables, so it gets the channel by pointer,
        // before the Send below delivers the answer straight into Receive.
        answer.mChannel = &channel;
        PacketChannel(answer).Send(payload, false, 0);
        ASSERT_EQ(channel.GetFillLevel(), 0);
    }
    EXPECT_EQ(carrier.mNumbers[0], 2);
    for (u32 i = 1; i < carrier.mNumbers.size(); ++i)
    {
        const u16 number = carrier.mNumbers[i];
        ASSERT_TRUE(number != 0 && number != 0xFDFC && number != 0xFEFD);
        // The number after 0xFFFF must be 1, and 1 may come nowhere else. Starting from 2, 70000
        // packets are enough to get there.
        ASSERT_EQ(carrier.mNumbers[i - 1] == 0xFFFF, number == 1);
    }
}

TEST(PacketChannel, APeerThatSendsGarbageCostsNothing)
{
    Line line(1, {});
    PacketChannel &channel = line.mEnds[1].mChannel;
    RandomState random{9, 1};
    u8 packet[300];
    for (u32 i = 0; i < 100000; ++i)
    {
        for (u8 &byte : packet)
        {
            byte = u8(StepRandom(random) >> 16);
        }
        // Lengths run from 0 to 299, so empty datagrams are among them. The results are ignored;
        // what counts is that SendThrough still works afterwards.
        channel.Receive({packet, (StepRandom(random) >> 8) % 300}, line.mNow);
    }
    SendThrough(line, 100);
}
}
