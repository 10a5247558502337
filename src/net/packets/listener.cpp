// Handles incoming datagrams: from connected peers, and from strangers.

#include "core/cipher/byte_hash.h"
#include "core/time/frame_timer.h"
#include "entity/messages/message_ids.h"
#include "net/packets/driver.h"
#include "net/packets/game_messages.h"
#include "play/disconnect_reason.h"

#include <cstddef>
#include <cstring>

namespace Kovra
{
static constexpr u32 kClientResetTime = 10000; // milliseconds; later hellos mean that the client restarted

static u16 ReadWord(const u8 *data)
{
    return u16(data[0] | data[1] << 8);
}

static Span<const u8> GetPayload(Span<const u8> packet)
{
    return {packet.mData + kPacketHeaderSize, packet.mCount - kPacketHeaderSize};
}

static ControlMessage GetControlId(Span<const u8> payload)
{
    return ControlMessage(ReadWord(payload.mData));
}

/// Checks a packet without a connection, or one that begins a connection.
static bool IsBarePacketWhole(Span<const u8> packet)
{
    const Span<const u8> payload = GetPayload(packet);
    return payload.mCount <= kLargestPacketPayload &&
           ReadWord(packet.mData + 2) == PacketChecksum16(payload.mData, payload.mCount, false);
}

template <class Message>
static bool ReadControl(Span<const u8> payload, Message &outMessage)
{
    const bool isWhole = payload.mCount >= sizeof outMessage;
    if (isWhole)
    {
        memcpy(&outMessage, payload.mData, sizeof outMessage);
    }
    return isWhole;
}

void NetworkDriver::HandleListenerPacket(const NetAddress &address, u16 port, Span<const u8> packet)
{
    if (packet.mCount < kPacketHeaderSize + 2)
    {
        return;
    }
    NetConnection *connection = FindConnection(address, port);
    u32 &bytes = connection && connection->mSlot ? connection->mSlot->mBytesReceived : mStrangersBytes;
    bytes += packet.mCount + kPacketOverhead;
    connection ? ReceivePacket(*connection, packet) : HandleStrangersPacket(address, port, packet);
}

/// Such reports can be forged, so silence has to confirm them. Peers who aren't in the game yet may just be late.
void NetworkDriver::OnPeerGone(const NetAddress &address, u16 port)
{
    NetConnection *connection = FindConnection(address, port);
    if (connection && connection->mSlot)
    {
        connection->mIsSuspected = true;
    }
}

// Strangers

void NetworkDriver::AnswerHello(const NetAddress &address, u16 port, Span<const u8> payload)
{
    HelloMessage hello;
    if (!ReadControl(payload, hello))
    {
        return;
    }
    if (hello.mHeader.mVersion == kPacketProtocolVersion)
    {
        SendBareControl(*mTransport,
                        address,
                        port,
                        ChallengeMessage{{ControlMessage::Challenge, kPacketProtocolVersion},
                                         MakeToken(mTokenKeys[0], address, port)});
    }
    else
    {
        SendBareControl(*mTransport,
                        address,
                        port,
                        CloseMessage{{ControlMessage::Close, kPacketProtocolVersion}, CloseCode::Version});
    }
}

void NetworkDriver::AnswerHostQuery(const NetAddress &address, u16 port, Span<const u8> payload)
{
    FindHostsMessage question;
    if (payload.mCount != sizeof question || !ReadControl(payload, question) ||
        question.mHeader.mVersion != kPacketProtocolVersion || question.mGame != kGameIdentifier)
    {
        return;
    }
    constexpr u32 kLongestDescription = 1024;
    struct
    {
        HostInformationMessage mMessage = {};
        u8 mDescription[kLongestDescription];
    } answer;
    answer.mMessage.mHeader = {ControlMessage::HostInformation, kPacketProtocolVersion};
    answer.mMessage.mGame = kGameIdentifier;
    answer.mMessage.mSessionId = mSessionId;
    answer.mMessage.mAskerAddress = address.mIPv4;
    answer.mMessage.mAskerPort = port;
    const Span<const u8> description = mGame.DescribeHost(question, answer.mMessage);
    if (!description.mData || description.mCount > kLongestDescription)
    {
        return;
    }
    answer.mMessage.mDescriptionLength = u16(description.mCount);
    memcpy(answer.mDescription, description.mData, description.mCount);
    SendBarePacket(*mTransport,
                   address,
                   port,
                   {reinterpret_cast<const u8 *>(&answer), u32(sizeof answer.mMessage) + description.mCount});
}

/// One user has one place: he could otherwise take them all, by calling from several ports. Returns false if there was
/// no other connection.
bool NetworkDriver::CloseFormerConnections(u64 user)
{
    bool isClosed = false;
    for (NetConnection *connection : mConnections)
    {
        if (user != 0 && connection->mAddress.mUser == user)
        {
            connection->Close(CloseCode::Left);
            isClosed = true;
        }
    }
    return isClosed;
}

void NetworkDriver::HandleStrangersRequest(const NetAddress &address, u16 port, Span<const u8> packet)
{
    const auto refuse = [&](DisconnectReason reason)
    {
        SendBareControl(
            *mTransport, address, port, RefusalMessage{{ControlMessage::Refused, kPacketProtocolVersion}, u32(reason)});
    };
    constexpr u32 kResponse = offsetof(ConnectionRequest, mChallengeResponse);
    const Span<const u8> payload = GetPayload(packet);
    u32 response = 0;
    if (payload.mCount >= kResponse + sizeof response)
    {
        memcpy(&response, payload.mData + kResponse, sizeof response);
    }
    if (!IsTokenKnown(address, port, response))
    {
        refuse(DisconnectReason::WrongChallengeResponse);
        return;
    }
    if (CloseFormerConnections(address.mUser))
    {
        return; // he asks again, and gets in once the old place is free
    }
    NetConnection *connection = OpenConnection(address, port, false);
    if (!connection)
    {
        refuse(DisconnectReason::ServerFull);
        return;
    }
    connection->mChannel.ExpectFirst(ReadWord(packet.mData));
    ReceivePacket(*connection, packet);
}

void NetworkDriver::HandleStrangersPacket(const NetAddress &address, u16 port, Span<const u8> packet)
{
    const Span<const u8> payload = GetPayload(packet);
    if (!IsBarePacketWhole(packet))
    {
        return;
    }
    switch (GetControlId(payload))
    {
    case ControlMessage::Hello:
        AnswerHello(address, port, payload);
        return;
    case ControlMessage::ConnectionRequest:
        if (mAcceptsJoiners && ReadWord(packet.mData) != 0)
        {
            HandleStrangersRequest(address, port, packet);
        }
        return;
    case ControlMessage::FindHosts:
        if (mAnswersSearches)
        {
            AnswerHostQuery(address, port, payload);
        }
        return;
    default:
        return;
    }
}

// Peers

/// Before this machine has answered the host's challenge, the host neither acknowledges anything nor leaves: such
/// messages are for another program that was here before. This one would stop repeating its hello, or give up.
static bool IsForPredecessor(const NetConnection &connection, Span<const u8> payload)
{
    CloseMessage message;
    const ControlMessage id = GetControlId(payload);
    return connection.mIsOutgoing && !connection.mHasAnsweredChallenge &&
           (id == ControlMessage::Acknowledge ||
            (id == ControlMessage::Close && ReadControl(payload, message) &&
             (message.mCode == CloseCode::Left || message.mCode == CloseCode::Timeout)));
}

void NetworkDriver::ReceivePacket(NetConnection &connection, Span<const u8> packet)
{
    const u32 now = gFrameTimer.mMilliseconds;
    const ControlMessage id = GetControlId(GetPayload(packet));
    if (connection.mState == ConnectionState::Closed)
    {
        return; // it has been told
    }
    const bool isHello = id == ControlMessage::Hello && !connection.mIsOutgoing;
    if (isHello && connection.mState == ConnectionState::Draining && IsBarePacketWhole(packet))
    {
        connection.mState = ConnectionState::Closed; // the player is already back: the next hello lets him in
        return;
    }
    // The other program has restarted, and this one still has its old connection. The answer to the old hello may get
    // lost, but not for so long.
    if (isHello && now - connection.mOpened > kClientResetTime && IsBarePacketWhole(packet))
    {
        SendRefusal(connection, DisconnectReason::ClientReset);
        return;
    }
    if (IsForPredecessor(connection, GetPayload(packet)))
    {
        return;
    }
    const PacketArrival arrival = connection.mChannel.Receive(packet, now);
    if (arrival == PacketArrival::Damaged)
    {
        return; // it is repeated if it matters
    }
    connection.mLastReceived = now;
    NoteHeard(connection);
    if (arrival == PacketArrival::Plain)
    {
        DispatchConnectionPacket(connection, GetPayload(packet), false);
        return;
    }
    HandOnReliablePackets(connection);
}

/// A guest requests a full update after a silence, as changes that he missed are no longer repeated by then.
void NetworkDriver::NoteHeard(NetConnection &connection)
{
    constexpr f32 kSilence = 0.25f; // seconds
    const bool wasCut = gFrameTimer.mUnscaledTime - connection.mLastHeard > kSilence;
    connection.mLastHeard = gFrameTimer.mUnscaledTime;
    connection.mIsSuspected = false;
    if (wasCut && connection.mIsOutgoing && connection.mSlot)
    {
        connection.SendControl(ControlMessage::SilenceOver, true, gFrameTimer.mMilliseconds);
    }
}

void NetworkDriver::HandOnReliablePackets(NetConnection &connection)
{
    const auto hasRoom = [&]
    { return !connection.mSlot || mGame.HasRoomFor(i32(connection.mSlot - mSlots.GetData())); };
    Span<const u8> payload;
    while (connection.mState != ConnectionState::Closed && hasRoom() && connection.mChannel.TakeReliablePacket(payload))
    {
        DispatchConnectionPacket(connection, payload, true);
    }
}

static void TakePingReply(ConnectionSlot &slot, u32 sentAt, u32 now)
{
    slot.mSamples[slot.mNextSample] = now - sentAt;
    slot.mNextSample = (slot.mNextSample + 1) % 4;
    u32 sum = 0;
    for (const u32 sample : slot.mSamples)
    {
        sum += sample;
    }
    slot.mRoundTrip = sum / 4;
}

/// True for messages that only the host may send, and only on the connection that this machine has opened.
static bool IsWordOfHost(ControlMessage id)
{
    return id == ControlMessage::Accepted || id == ControlMessage::Refused || id == ControlMessage::Challenge ||
           id == ControlMessage::PingList;
}

void NetworkDriver::DispatchConnectionPacket(NetConnection &connection, Span<const u8> payload, bool isReliable)
{
    constexpr u32 kPingAnswerTime = 500;
    const u32 now = gFrameTimer.mMilliseconds;
    const ControlMessage id = GetControlId(payload);
    if (u16(id) < kFirstControlMessage)
    {
        GameMessageHeader header;
        Span<const u8> data;
        // Ignores peers who haven't been admitted, or have been removed.
        const bool isHeard = connection.mSlot && connection.mState != ConnectionState::Draining &&
                             ReadGameMessage(payload, header, data);
        if (isHeard && (isReliable || mGame.IsLevelRunning() || MessageId(header.mId) == MessageId::AssignMachineId))
        {
            mGame.ReceiveGameMessage(i32(connection.mSlot - mSlots.GetData()), header, data, isReliable);
        }
        return;
    }
    if (IsWordOfHost(id) && !connection.mIsOutgoing)
    {
        return;
    }
    PingMessage ping;
    switch (id)
    {
    case ControlMessage::ConnectionRequest:
        HandleRequest(connection, payload);
        return;
    case ControlMessage::Challenge:
        HandleChallenge(connection, payload);
        return;
    case ControlMessage::Accepted:
        HandleAccepted(connection);
        return;
    case ControlMessage::Refused:
        HandleRefusal(connection, payload);
        return;
    case ControlMessage::Close:
        if (CloseMessage message; ReadControl(payload, message))
        {
            connection.mCloseCode = message.mCode;
        }
        connection.mState = ConnectionState::Closed;
        return;
    case ControlMessage::SilenceOver:
        if (connection.mSlot && !connection.mIsOutgoing)
        {
            mGame.OnSilenceOver(i32(connection.mSlot - mSlots.GetData()));
        }
        return;
    case ControlMessage::Ping:
        if (ReadControl(payload, ping) && now - connection.mLastPingAnswer >= kPingAnswerTime)
        {
            connection.mLastPingAnswer = now;
            ping.mHeader.mId = ControlMessage::PingReply;
            connection.SendControl(ping, false, now);
        }
        return;
    case ControlMessage::PingReply:
        if (connection.mSlot && ReadControl(payload, ping))
        {
            TakePingReply(*connection.mSlot, ping.mTime, now);
        }
        return;
    case ControlMessage::PingList:
        if (payload.mCount >= sizeof(ControlHeader))
        {
            PlayerPing pings[31];
            const u32 count = (payload.mCount - u32(sizeof(ControlHeader))) / u32(sizeof(PlayerPing));
            const u32 known = count < 31 ? count : 31;
            memcpy(pings, payload.mData + sizeof(ControlHeader), known * sizeof(PlayerPing));
            mGame.ApplyPingList({pings, known});
        }
        return;
    default:
        return;
    }
}
}
