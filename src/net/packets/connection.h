#pragma once

// This machine's connection to one other machine of the game.

#include "core/time/frame_timer.h"
#include "net/packets/control_messages.h"
#include "net/packets/transport.h"
#include "platform/network/packet_channel.h"

namespace Kovra
{
/// The driver's statistics for each connected machine.
struct ConnectionSlot
{
    class NetConnection *mConnection = nullptr;
    u32 mRoundTrip = kUnknownRoundTrip; // milliseconds, mean of the samples
    u32 mSamples[4] = {};
    u32 mNextSample = 0;
    u32 mLastPing = 0; // milliseconds

    // Since the last statistics pass
    u32 mBytesSent = 0;
    u32 mBytesReceived = 0;

    // Bytes a second
    u32 mSendRate = 0;
    u32 mReceiveRate = 0;
    u32 mPeakSendRate = 0;
    u32 mPeakReceiveRate = 0;

    u64 mTotalSent = 0; // bytes
    // Packets
    u32 mSent = 0;
    u32 mSentAgain = 0;
    u32 mAcknowledged = 0;

    static constexpr u32 kUnknownRoundTrip = 999;
};

enum class ConnectionState : u32
{
    Open,
    Accepted, // by this host
    Draining, // closes after mDrainTime
    Closed,   // removed in the next update
};

class NetConnection final : public PacketCarrier
{
public:
    NetConnection(Transport &transport, const NetAddress &address, u16 port, bool isOutgoing, u32 now)
        : mTransport(transport), mAddress(address), mPort(port), mIsOutgoing(isOutgoing), mOpened(now),
          mLastReceived(now), mLastSent(now)
    {
    }

    /// Tells the peer the reason. Nothing is sent or received afterwards.
    void Close(CloseCode code);

    bool SendConnectionPacket(Span<const u8> payload, bool isReliable, u32 now);
    template <class Message>
    bool SendControl(const Message &message, bool isReliable, u32 now)
    {
        return SendConnectionPacket({reinterpret_cast<const u8 *>(&message), sizeof message}, isReliable, now);
    }

    bool SendPacket(Span<const u8> packet) override;

    Transport &mTransport;
    const NetAddress mAddress;
    const u16 mPort;
    const bool mIsOutgoing; // this machine has joined the other one
    ConnectionState mState = ConnectionState::Open;
    CloseCode mCloseCode = CloseCode::None;
    ConnectionSlot *mSlot = nullptr;
    PacketChannel mChannel{*this, {.mStoredBytes = 0x8000}}; // room for the whole world that a joiner gets at once

    // Milliseconds
    const u32 mOpened;
    u32 mLastReceived;
    u32 mLastSent;
    u32 mLastPingAnswer = 0;

    f32 mLastHeard = gFrameTimer.mUnscaledTime; // seconds; long frames on this machine don't count as silence

    bool mIsSuspected = false; // its program was reported to have ended

    u32 mDrainStart = 0;
    u32 mDrainTime = 0;

    u32 mAnsweredChallenge = 0;
    bool mHasAnsweredChallenge = false;
};

/// Sends a packet to a machine without a connection.
bool SendBarePacket(Transport &transport, const NetAddress &address, u16 port, Span<const u8> payload);
template <class Message>
bool SendBareControl(Transport &transport, const NetAddress &address, u16 port, const Message &message)
{
    return SendBarePacket(transport, address, port, {reinterpret_cast<const u8 *>(&message), sizeof message});
}
}
