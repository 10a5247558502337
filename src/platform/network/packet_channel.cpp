#include "platform/network/packet_channel.h"

#include "core/cipher/byte_hash.h"
#include "core/memory/aligned.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static constexpr f32 kFirstResendDelay = 200; // milliseconds, before a round trip was measured
static constexpr f32 kLeastMargin = 20;
static constexpr u32 kAcknowledgementRepeats = 3;  // a lost one costs a whole resending
static constexpr u32 kMostEarlyBytes = 256 * 1024; // a peer can't make us keep more

static void WriteWord(u8 *data, u16 value)
{
    data[0] = u8(value);
    data[1] = u8(value >> 8);
}

static u16 ReadWord(const u8 *data)
{
    return u16(data[0] | data[1] << 8);
}

/// Returns the next packet number. Leaves out 0 and two others, which never number a packet.
static u16 FollowingNumber(u16 number)
{
    do
    {
        ++number;
    } while (number == 0 || number == 0xFDFC || number == 0xFEFD);
    return number;
}

/// Returns more than 0 if a is the later one, also after the numbers have wrapped round.
static i16 CompareNumbers(u16 a, u16 b)
{
    return i16(u16(a - b));
}

PacketChannel::PacketChannel(PacketCarrier &carrier, const ChannelLimits &limits) : mCarrier(carrier), mLimits(limits)
{
    mStored = static_cast<StoredPacket *>(AllocHeapArray(sizeof(StoredPacket), limits.mStoredPackets));
}

PacketChannel::~PacketChannel()
{
    for (u32 i = 0; i < mStoredCount; ++i)
    {
        FreeHeap(mStored[i].mData);
    }
    FreeHeap(mStored);
    for (const EarlyPacket &packet : mEarly)
    {
        FreeHeap(packet.mPayload);
    }
    FreeHeap(mTaken);
}

// Sending

u16 PacketChannel::NextReliableSequence()
{
    mLastNumber = FollowingNumber(mLastNumber);
    return mLastNumber;
}

void PacketChannel::SendStored(StoredPacket &packet, u32 now)
{
    packet.mLastSent = now;
    packet.mOrder = ++mSendings;
    mStatistics.mBytesSent += packet.mSize;
    mCarrier.SendPacket({packet.mData, packet.mSize});
}

PacketSend PacketChannel::StorePacket(u8 *packet, u32 size, u32 now)
{
    if (!mStored)
    {
        return PacketSend::NoMemory;
    }
    if (mStoredCount == mLimits.mStoredPackets || mStoredBytes + size > mLimits.mStoredBytes)
    {
        return PacketSend::StoreFull;
    }
    WriteWord(packet, NextReliableSequence());
    StoredPacket &stored = mStored[mStoredCount++];
    stored = {packet, size, now, now, 0, 0};
    mStoredBytes += size;
    SendStored(stored, now);
    return PacketSend::Sent;
}

/// Builds a packet and returns its size. `packet` has room for the header too.
static u32 MakePacket(u8 *packet, Span<const u8> payload)
{
    WriteWord(packet, 0);
    WriteWord(packet + 2, PacketChecksum16(payload.mData, payload.mCount, true));
    memcpy(packet + kPacketHeaderSize, payload.mData, payload.mCount);
    return payload.mCount + kPacketHeaderSize;
}

bool SendPlainPacket(PacketCarrier &carrier, Span<const u8> payload)
{
    u8 packet[kLargestLongPayload + kPacketHeaderSize];
    return payload.mCount <= kLargestLongPayload && carrier.SendPacket({packet, MakePacket(packet, payload)});
}

PacketSend PacketChannel::SendReliable(Span<const u8> payload, u32 now)
{
    auto *packet = static_cast<u8 *>(AllocHeap(payload.mCount + kPacketHeaderSize));
    if (!packet)
    {
        return PacketSend::NoMemory;
    }
    const PacketSend result = StorePacket(packet, MakePacket(packet, payload), now);
    if (result != PacketSend::Sent)
    {
        FreeHeap(packet);
    }
    return result;
}

PacketSend PacketChannel::Send(Span<const u8> payload, bool isReliable, u32 now)
{
    if (payload.mCount > mLimits.mPayload)
    {
        return PacketSend::TooLong;
    }
    if (isReliable)
    {
        return SendReliable(payload, now);
    }
    if (!SendPlainPacket(mCarrier, payload))
    {
        return PacketSend::Refused;
    }
    mStatistics.mBytesSent += payload.mCount + kPacketHeaderSize;
    return PacketSend::Sent;
}

f32 PacketChannel::GetFillLevel() const
{
    const f32 packets = f32(mStoredCount) / f32(mLimits.mStoredPackets);
    const f32 bytes = f32(mStoredBytes) / f32(mLimits.mStoredBytes);
    return packets > bytes ? packets : bytes;
}

// Incoming acknowledgements

void PacketChannel::MeasureRoundTrip(f32 time)
{
    if (mStatistics.mRoundTrip == 0)
    {
        mStatistics.mRoundTrip = time > 1 ? time : 1;
        mRoundTripVariation = time / 4;
        return;
    }
    const f32 difference = time - mStatistics.mRoundTrip;
    mStatistics.mRoundTrip += difference / 8;
    mRoundTripVariation += ((difference < 0 ? -difference : difference) - mRoundTripVariation) / 4;
}

f32 PacketChannel::GetResendDelay() const
{
    const f32 margin = 4 * mRoundTripVariation;
    return mStatistics.mRoundTrip == 0 ? kFirstResendDelay
                                       : mStatistics.mRoundTrip + (margin > kLeastMargin ? margin : kLeastMargin);
}

/// Returns true if it is time to send a lost packet again. Waits twice as long each time, up to a tenth of a second:
/// otherwise, a peer who acknowledges few packets would get megabytes a second.
bool PacketChannel::IsDue(const StoredPacket &packet, f32 delay, u32 now)
{
    constexpr f32 kShortest = 1, kLongest = 100; // milliseconds, unless the delay itself is longer
    const f32 rest = std::max(delay, kShortest) * f32(1u << std::min(packet.mRepetitions, 8u));
    return f32(now - packet.mLastSent) >= std::max(delay, std::min(rest, kLongest));
}

void PacketChannel::SendAgain(StoredPacket &packet, u32 now)
{
    ++packet.mRepetitions;
    ++mStatistics.mPacketsSentAgain;
    SendStored(packet, now);
}

/// Returns the number of that sending, or 0 if the packet was acknowledged before.
u32 PacketChannel::RemoveStored(u16 number, u32 now)
{
    for (u32 i = 0; i < mStoredCount; ++i)
    {
        const StoredPacket packet = mStored[i];
        if (ReadWord(packet.mData) != number)
        {
            continue;
        }
        if (packet.mRepetitions == 0)
        {
            MeasureRoundTrip(f32(now - packet.mFirstSent));
        }
        ++mStatistics.mPacketsAcknowledged;
        mStoredBytes -= packet.mSize;
        --mStoredCount;
        memmove(mStored + i, mStored + i + 1, (mStoredCount - i) * sizeof(StoredPacket));
        FreeHeap(packet.mData);
        return packet.mOrder;
    }
    return 0;
}

/// Packets that left before one that has arrived are most likely lost, unless they may only have been overtaken.
void PacketChannel::TakeAcknowledgements(Span<const u8> payload, u32 now)
{
    const u32 end = std::min(payload.mCount, 4 + 2 * kPendingAcknowledgements); // a program could send thousands
    u32 latest = 0;
    for (u32 place = 4; place + 2 <= end; place += 2)
    {
        const u32 order = RemoveStored(ReadWord(payload.mData + place), now);
        latest = order > latest ? order : latest;
    }
    for (u32 i = 0; i < mStoredCount; ++i)
    {
        StoredPacket &packet = mStored[i];
        if (packet.mOrder < latest && IsDue(packet, mStatistics.mRoundTrip, now))
        {
            SendAgain(packet, now);
        }
    }
}

// Receiving

void PacketChannel::SendAcknowledgements()
{
    u8 payload[4 + 2 * kPendingAcknowledgements];
    WriteWord(payload, kAcknowledgeMessage);
    WriteWord(payload + 2, kPacketProtocolVersion);
    u32 left = 0;
    for (u32 i = 0; i < mAcknowledgementCount; ++i)
    {
        WriteWord(payload + 4 + 2 * i, mAcknowledgements[i]);
        if (mTimesToSay[i] > 1)
        {
            mAcknowledgements[left] = mAcknowledgements[i];
            mTimesToSay[left++] = u8(mTimesToSay[i] - 1);
        }
    }
    Send({payload, 4 + 2 * mAcknowledgementCount}, false, 0);
    mAcknowledgementCount = left;
    mHasNewAcknowledgement = false;
}

void PacketChannel::Acknowledge(u16 number)
{
    if (mAcknowledgementCount == kPendingAcknowledgements)
    {
        SendAcknowledgements();
    }
    // The rest were only to be repeated, so the oldest makes room.
    if (mAcknowledgementCount == kPendingAcknowledgements)
    {
        memmove(mAcknowledgements, mAcknowledgements + 1, sizeof mAcknowledgements - sizeof mAcknowledgements[0]);
        memmove(mTimesToSay, mTimesToSay + 1, sizeof mTimesToSay - 1);
        --mAcknowledgementCount;
    }
    mAcknowledgements[mAcknowledgementCount] = number;
    mTimesToSay[mAcknowledgementCount++] = kAcknowledgementRepeats;
    mHasNewAcknowledgement = true;
}

/// Returns false if there is no room for it, so that it has to come again.
bool PacketChannel::TrackReceivedSequence(u16 number, Span<const u8> payload)
{
    EarlyPacket &early = mEarly[number % kEarlyPackets];
    if (early.mPayload)
    {
        return true;
    }
    if (mEarlyBytes + payload.mCount > kMostEarlyBytes)
    {
        return false;
    }
    early.mPayload = static_cast<u8 *>(AllocHeap(payload.mCount));
    if (!early.mPayload)
    {
        return false;
    }
    memcpy(early.mPayload, payload.mData, payload.mCount);
    early.mSize = payload.mCount;
    mEarlyBytes += payload.mCount;
    return true;
}

PacketArrival PacketChannel::Receive(Span<const u8> packet, u32 now)
{
    if (packet.mCount < kPacketHeaderSize + 2)
    {
        return PacketArrival::TooShort;
    }
    const Span<const u8> payload(packet.mData + kPacketHeaderSize, packet.mCount - kPacketHeaderSize);
    if (payload.mCount > mLimits.mPayload ||
        ReadWord(packet.mData + 2) != PacketChecksum16(payload.mData, payload.mCount, true))
    {
        return PacketArrival::Damaged;
    }
    const u16 number = ReadWord(packet.mData);
    if (number == 0)
    {
        if (ReadWord(payload.mData) != kAcknowledgeMessage)
        {
            return PacketArrival::Plain;
        }
        TakeAcknowledgements(payload, now);
        return PacketArrival::Handled;
    }
    const i16 distance = CompareNumbers(number, mNextExpected);
    // Packets that overtake the first one may belong to an earlier channel: the peer repeats them until it notices that
    // the other program has ended. This channel's own are repeated, too.
    if (distance >= i16(kEarlyPackets) || (distance != 0 && !mHasBegun))
    {
        return PacketArrival::Handled;
    }
    if (distance >= 0 && !TrackReceivedSequence(number, payload))
    {
        return PacketArrival::Handled;
    }
    Acknowledge(number); // again, if the first time was lost
    return distance == 0 ? PacketArrival::Reliable : PacketArrival::Handled;
}

bool PacketChannel::TakeReliablePacket(Span<const u8> &outPayload)
{
    EarlyPacket &next = mEarly[mNextExpected % kEarlyPackets];
    if (!next.mPayload)
    {
        return false;
    }
    FreeHeap(mTaken);
    mTaken = next.mPayload;
    outPayload = {next.mPayload, next.mSize};
    mEarlyBytes -= next.mSize;
    next = {};
    mNextExpected = FollowingNumber(mNextExpected);
    mHasBegun = true;
    return true;
}

void PacketChannel::Update(u32 now)
{
    if (mHasNewAcknowledgement) // older ones go with it once more, but not alone
    {
        SendAcknowledgements();
    }
    const f32 delay = GetResendDelay();
    for (u32 i = 0; i < mStoredCount; ++i)
    {
        if (IsDue(mStored[i], delay, now))
        {
            SendAgain(mStored[i], now);
        }
    }
}
}
