#pragma once

// One peer over a line that loses, repeats and reorders datagrams. Plain packets are sent once and arrive as they come.
// Reliable ones arrive exactly once and in order: they are numbered, kept, and sent again until the peer has
// acknowledged them.
//
//     u16 number     0: a plain packet
//     u16 checksum   over the payload
//     payload        begins with a message id of two bytes
//
// The number isn't covered by the checksum. What carries the datagrams must keep it whole, as UDP and sealed links do.
//
// Times are milliseconds of a clock that never stops, also not while the program loads.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kPacketHeaderSize = 4;
inline constexpr u32 kLargestPacketPayload = 2048;
inline constexpr u32 kLargestLongPayload = 4096; // of lines that wrap such payloads once more
inline constexpr u16 kAcknowledgeMessage = 0xF009;

/// Machines with different versions don't play together: lobbies, links and games refuse each other. Raise it by one
/// before a release in which a message, a lobby's data or an enum that travels has changed, since the last release, its
/// layout, its numbers or its meaning. Nothing else notices: the check of the data compares data only.
inline constexpr u16 kPacketProtocolVersion = 1278;

/// Where a channel's datagrams leave the program.
class PacketCarrier
{
public:
    /// False: it isn't on its way.
    virtual bool SendPacket(Span<const u8> packet) = 0;

protected:
    ~PacketCarrier() = default;
};

/// One that belongs to no channel, or to none yet.
bool SendPlainPacket(PacketCarrier &carrier, Span<const u8> payload);

struct ChannelLimits
{
    u32 mPayload = kLargestPacketPayload; // at most kLargestLongPayload
    // Of reliable packets that aren't acknowledged yet, with their headers.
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
    Sent, // a reliable one will arrive, whatever happened to this datagram
    Refused,
    TooLong,
    StoreFull,
    NoMemory,
};

enum class PacketArrival : u8
{
    Plain,    // to be handled now
    Reliable, // look at TakeReliablePacket
    Handled,  // an acknowledgement, or something that was there already
    TooShort,
    Damaged, // wrong checksum
};

class PacketChannel
{
public:
    /// The carrier outlives the channel.
    explicit PacketChannel(PacketCarrier &carrier, const ChannelLimits &limits = {});
    ~PacketChannel();
    PacketChannel(const PacketChannel &) = delete;
    PacketChannel &operator=(const PacketChannel &) = delete;

    PacketSend Send(Span<const u8> payload, bool isReliable, u32 now);

    /// Whole datagrams, as they come from the carrier.
    PacketArrival Receive(Span<const u8> packet, u32 now);

    /// The next reliable packet's payload, in the order in which they were sent. It holds until the next call. False
    /// when there is none yet.
    bool TakeReliablePacket(Span<const u8> &outPayload);

    /// Acknowledges what has come and sends again what may be lost. Once a frame, after everything was received.
    void Update(u32 now);

    /// A host's channel begins with its peer's request. The hello before it was answered without a channel.
    void ExpectFirst(u16 number)
    {
        mNextExpected = number;
        Acknowledge(u16(number - 1));
    }

    /// 0: nothing waits for the peer; 1: no further reliable packet fits.
    f32 GetFillLevel() const;
    const ChannelStatistics &GetStatistics() const { return mStatistics; }

private:
    struct StoredPacket
    {
        u8 *mData;
        u32 mSize;
        u32 mFirstSent; // when
        u32 mLastSent;
        u32 mOrder; // of the last sending, among all of them
        bool mWasSentAgain;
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

    // What goes out
    StoredPacket *mStored = nullptr; // in the order of their numbers
    u32 mStoredCount = 0;
    u32 mStoredBytes = 0;
    u16 mLastNumber = 1;
    u32 mSendings = 0;
    f32 mRoundTripVariation = 0;

    // What comes in
    EarlyPacket mEarly[kEarlyPackets]; // by the low bits of their numbers
    u32 mEarlyBytes = 0;
    u16 mNextExpected = 2;
    u8 *mTaken = nullptr;
    u16 mAcknowledgements[kPendingAcknowledgements];
    u8 mTimesToSay[kPendingAcknowledgements]; // how often each is still to be said
    u32 mAcknowledgementCount = 0;
    bool mHasNewAcknowledgement = false;
};
}
