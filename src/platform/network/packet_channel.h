#pragma once

// A connection to one peer over a network that loses, repeats and reorders datagrams. Plain packets are sent once and
// may get lost. Reliable ones arrive exactly once and in order: they are numbered, stored, and sent again until the
// peer has acknowledged them.
//
//     u16 number     0: a plain packet
//     u16 checksum   of the payload
//     payload        begins with a message id of two bytes
//
// The checksum doesn't cover the number. The carrier must transmit it intact, as UDP and sealed links do.
//
// Times are milliseconds of a clock that never stops, not even while the program loads.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kPacketHeaderSize = 4;
inline constexpr u32 kLargestPacketPayload = 2048;
inline constexpr u32 kLargestLongPayload = 4096; // for carriers that wrap such payloads once more
inline constexpr u16 kAcknowledgeMessage = 0xF009;

/// Machines with different versions can't play together: lobbies, links and games refuse each other. Before a release,
/// raise it by one if a message, a lobby's data or an enum that is sent has changed its layout, numbers or meaning
/// since the last release. Nothing else detects such changes: the data check compares only data.
inline constexpr u16 kPacketProtocolVersion = 1281;

/// Sends a channel's datagrams.
class PacketCarrier
{
public:
    /// Returns false if the packet couldn't be sent.
    virtual bool SendPacket(Span<const u8> packet) = 0;

protected:
    ~PacketCarrier() = default;
};

/// Sends a packet that belongs to no channel, or to none yet.
bool SendPlainPacket(PacketCarrier &carrier, Span<const u8> payload);

struct ChannelLimits
{
    u32 mPayload = kLargestPacketPayload; // at most kLargestLongPayload
    // For reliable packets that aren't acknowledged yet, including their headers
    u32 mStoredPackets = 128;
    u32 mStoredBytes = 0x4000;
};

struct ChannelStatistics
{
    u32 mBytesSent = 0;
    u32 mPacketsAcknowledged = 0;
    u32 mPacketsSentAgain = 0;
    f32 mRoundTrip = 0; // milliseconds, 0 before the first measurement
};

enum class PacketSend : u8
{
    Sent, // a reliable packet will arrive even if this datagram is lost
    Refused,
    TooLong,
    StoreFull,
    NoMemory,
};

enum class PacketArrival : u8
{
    Plain,    // to be handled now
    Reliable, // call TakeReliablePacket
    Handled,  // an acknowledgement or a duplicate
    TooShort,
    Damaged, // wrong checksum
};

class PacketChannel
{
public:
    /// The carrier must outlive the channel.
    explicit PacketChannel(PacketCarrier &carrier, const ChannelLimits &limits = {});
    ~PacketChannel();
    PacketChannel(const PacketChannel &) = delete;
    PacketChannel &operator=(const PacketChannel &) = delete;

    PacketSend Send(Span<const u8> payload, bool isReliable, u32 now);

    /// Handles a whole datagram from the carrier.
    PacketArrival Receive(Span<const u8> packet, u32 now);

    /// Returns the payload of the next reliable packet, in the order of sending. It is valid until the next call.
    /// Returns false if there is none yet.
    bool TakeReliablePacket(Span<const u8> &outPayload);

    /// Sends acknowledgements, and sends packets again that may be lost. Once a frame, after all datagrams were
    /// received.
    void Update(u32 now);

    /// For hosts, whose channel begins with the peer's request. The hello before it was answered without a channel.
    void ExpectFirst(u16 number)
    {
        mNextExpected = number;
        Acknowledge(u16(number - 1));
    }

    /// Returns 0 if no packet waits for an acknowledgement, 1 if no further reliable packet fits.
    f32 GetFillLevel() const;
    const ChannelStatistics &GetStatistics() const { return mStatistics; }

private:
    struct StoredPacket
    {
        u8 *mData;
        u32 mSize;
        u32 mFirstSent; // time
        u32 mLastSent;
        u32 mOrder; // number of its last sending, counting those of all packets
        u32 mRepetitions;
    };
    struct EarlyPacket
    {
        u8 *mPayload = nullptr;
        u32 mSize = 0;
    };
    static constexpr u32 kEarlyPackets = 256; // a power of two
    static constexpr u32 kPendingAcknowledgements = 32;

    PacketSend SendReliable(Span<const u8> payload, u32 now);
    u16 NextReliableSequence();
    PacketSend StorePacket(u8 *packet, u32 size, u32 now);
    void SendStored(StoredPacket &packet, u32 now);
    void SendAgain(StoredPacket &packet, u32 now);
    static bool IsDue(const StoredPacket &packet, f32 delay, u32 now);
    bool TrackReceivedSequence(u16 number, Span<const u8> payload);
    void Acknowledge(u16 number);
    void SendAcknowledgements();
    void TakeAcknowledgements(Span<const u8> payload, u32 now);
    u32 RemoveStored(u16 number, u32 now);
    void MeasureRoundTrip(f32 time);
    f32 GetResendDelay() const;

    PacketCarrier &mCarrier;
    const ChannelLimits mLimits;
    ChannelStatistics mStatistics;

    // Outgoing
    StoredPacket *mStored = nullptr; // in the order of their numbers
    u32 mStoredCount = 0;
    u32 mStoredBytes = 0;
    u16 mLastNumber = 1;
    u32 mSendings = 0;
    f32 mRoundTripVariation = 0;

    // Incoming
    EarlyPacket mEarly[kEarlyPackets]; // indexed by the low bits of their numbers
    u32 mEarlyBytes = 0;
    u16 mNextExpected = 2;
    bool mHasBegun = false; // whether the first packet has been taken
    u8 *mTaken = nullptr;
    u16 mAcknowledgements[kPendingAcknowledgements];
    u8 mTimesToSay[kPendingAcknowledgements]; // how many more times each is sent
    u32 mAcknowledgementCount = 0;
    bool mHasNewAcknowledgement = false;
};
}
