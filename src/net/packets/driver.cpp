#include "net/packets/driver.h"

#include "core/console/registry.h"
#include "core/containers/resize_array.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "net/packets/game_messages.h"
#include "platform/system/secure_random.h"
#include "play/disconnect_reason.h"

#include <new>

namespace Kovra
{
// Milliseconds
static constexpr u32 kKeepAliveTime = 100; // if nothing else is sent, so that silence means a broken connection
static constexpr u32 kPingTime = 2000;

static constexpr f32 kLastWord = 0.3f;    // seconds of silence that confirm a report that a peer has gone
static constexpr f32 kStatisticsTime = 5; // seconds

static bool sDoTimeouts = true;
static i32 sTimeout = 20000;

void RegisterConnectionSettings()
{
    RegisterBoolVariable(u"Network.DoTimeouts", &sDoTimeouts);
    RegisterIntVariable(u"Network.TimeoutMilliseconds", &sTimeout, 0, 0x7FFFFFFF);
}

u32 GetConnectionTimeout()
{
    return sDoTimeouts ? u32(sTimeout) : 0;
}

// Start and stop

bool NetworkDriver::StartConnections(Transport *transport, u16 port)
{
    StopConnections();
    const u32 slots = mGame.GetMachineLimit();
    if (!transport || !transport->Open(port) || !ResizeArray(mSlots, slots))
    {
        delete transport;
        mDisconnectReason = DisconnectReason::NetworkingError;
        return false;
    }
    mTransport = transport;
    mLocalPort = port;
    mRates = {};
    mLastStatistics = gFrameTimer.mUnscaledTime;
    mDisconnectReason = DisconnectReason::None;
    return true;
}

void NetworkDriver::StopConnections()
{
    for (NetConnection *connection : mConnections)
    {
        connection->Close(CloseCode::Left);
    }
    for (NetConnection *connection : mConnections)
    {
        delete connection;
    }
    mConnections.ClearBuffer();
    mSlots.ClearBuffer();
    delete mTransport;
    mTransport = nullptr;
    mConnectState = ConnectState::None;
    mSessionId = 0;
    StopAcceptingJoiners();
}

/// Closes all connections at once, as the transport can't be used any more.
void NetworkDriver::BreakDown()
{
    for (NetConnection *connection : mConnections)
    {
        connection->Close(CloseCode::SendError);
    }
    RemoveClosedConnections();
    delete mTransport;
    mTransport = nullptr;
}

bool NetworkDriver::StartHosting(bool answersSearches)
{
    if (!mTransport)
    {
        return false;
    }
    while (mSessionId == 0)
    {
        mSessionId = MakeSecureRandom<u32>();
    }
    FillWithSecureRandom(mTokenKeys, sizeof mTokenKeys);
    mLastRotation = gFrameTimer.mMilliseconds;
    mAcceptsJoiners = true;
    mAnswersSearches = answersSearches;
    mTransport->SetBroadcast(answersSearches);
    return true;
}

void NetworkDriver::StopAcceptingJoiners()
{
    mAcceptsJoiners = false;
    mAnswersSearches = false;
}

void NetworkDriver::SetNetworkPassword(const char *password)
{
    mPasswordHash = HashName(password);
}

void NetworkDriver::ConnectToHost(const NetAddress &address, u16 port)
{
    if (mTransport)
    {
        mHostAddress = address;
        mHostPort = port ? port : kDefaultGamePort;
        mConnectState = ConnectState::AddressChosen;
        mDisconnectReason = DisconnectReason::None;
    }
}

// Connections

NetConnection *NetworkDriver::FindConnection(const NetAddress &address, u16 port)
{
    for (NetConnection *connection : mConnections)
    {
        if (connection->mPort == port && IsSameAddress(connection->mAddress, address))
        {
            return connection;
        }
    }
    return nullptr;
}

/// Returns null if there are already as many connections as machines may play.
NetConnection *NetworkDriver::OpenConnection(const NetAddress &address, u16 port, bool isOutgoing)
{
    if (mConnections.GetCount() >= mSlots.GetCount())
    {
        return nullptr;
    }
    auto *connection =
        new (std::nothrow) NetConnection(*mTransport, address, port, isOutgoing, gFrameTimer.mMilliseconds);
    if (connection && !mConnections.GrowAndAppend(connection))
    {
        delete connection;
        return nullptr;
    }
    return connection;
}

/// The reason shown to the player when the host or this machine has closed the connection.
static DisconnectReason ReasonOfCloseCode(CloseCode code)
{
    switch (code)
    {
    case CloseCode::None: // no reason given
    case CloseCode::Left:
    case CloseCode::Unreachable:
        return DisconnectReason::ServerQuit;
    case CloseCode::Timeout:
        return DisconnectReason::Timeout;
    case CloseCode::SendError:
    case CloseCode::OutOfRoom:
    case CloseCode::TooLong:
        return DisconnectReason::NetworkingError;
    case CloseCode::Version:
        return DisconnectReason::Version;
    case CloseCode::Damaged:
        return DisconnectReason::Checksum;
    }
    return DisconnectReason::Unknown;
}

void NetworkDriver::EndConnection(NetConnection &connection)
{
    ConnectionSlot *slot = connection.mSlot;
    if (slot)
    {
        *slot = ConnectionSlot();
    }
    if (connection.mIsOutgoing)
    {
        if (mDisconnectReason == DisconnectReason::None)
        {
            mDisconnectReason = ReasonOfCloseCode(connection.mCloseCode);
        }
        mConnectState = ConnectState::None;
    }
    else if (slot)
    {
        mGame.OnMachineLost(i32(slot - mSlots.GetData()));
    }
}

void NetworkDriver::RemoveClosedConnections()
{
    for (u32 i = mConnections.GetCount(); i-- != 0;)
    {
        NetConnection *connection = mConnections[i];
        if (connection->mState == ConnectionState::Closed)
        {
            mConnections.RemoveArrayElements(i);
            EndConnection(*connection);
            delete connection;
        }
    }
}

void NetworkDriver::UpdateConnection(NetConnection &connection)
{
    if (connection.mState == ConnectionState::Closed)
    {
        return; // no acknowledgements either, so that a joiner who missed his refusal asks again
    }
    const u32 now = gFrameTimer.mMilliseconds;
    if (GetConnectionTimeout() != 0 && now - connection.mLastReceived > GetConnectionTimeout())
    {
        connection.Close(CloseCode::Timeout);
        return;
    }
    if (connection.mIsSuspected && gFrameTimer.mUnscaledTime - connection.mLastHeard > kLastWord)
    {
        if (connection.mState == ConnectionState::Draining)
        {
            connection.mState = ConnectionState::Closed; // silently: the player's next program may already be joining
            return;
        }
        connection.Close(CloseCode::Timeout);
        return;
    }
    if (now - connection.mLastSent > kKeepAliveTime)
    {
        connection.SendControl(ControlMessage::KeepAlive, false, now);
    }
    HandOnReliablePackets(connection); // those that had no room before
    connection.mChannel.Update(now);
    if (ConnectionSlot *slot = connection.mSlot)
    {
        slot->mSentAgain = connection.mChannel.GetStatistics().mPacketsSentAgain;
        slot->mAcknowledged = connection.mChannel.GetStatistics().mPacketsAcknowledged;
    }
    if (connection.mState == ConnectionState::Draining && now - connection.mDrainStart > connection.mDrainTime)
    {
        connection.Close(CloseCode::Left);
    }
}

bool NetworkDriver::DropSlot(i32 slot, f32 seconds)
{
    NetConnection *connection = u32(slot) < mSlots.GetCount() ? mSlots[slot].mConnection : nullptr;
    if (!connection || connection->mState >= ConnectionState::Draining)
    {
        return false;
    }
    connection->mState = ConnectionState::Draining;
    connection->mDrainStart = gFrameTimer.mMilliseconds;
    connection->mDrainTime = u32(seconds * 1000);
    return true;
}

// Per-frame update

void NetworkDriver::SayHello()
{
    mConnectState = ConnectState::None;
    NetConnection *connection = OpenConnection(mHostAddress, mHostPort, true);
    const HelloMessage hello = {{ControlMessage::Hello, kPacketProtocolVersion}, 0, 0};
    if (connection && connection->SendControl(hello, true, gFrameTimer.mMilliseconds))
    {
        mConnectState = ConnectState::HelloSent;
    }
    else
    {
        mDisconnectReason = DisconnectReason::NetworkingError;
    }
}

void NetworkDriver::SendPing(ConnectionSlot &slot)
{
    const u32 now = gFrameTimer.mMilliseconds;
    slot.mLastPing = now;
    slot.mConnection->SendControl(PingMessage{{ControlMessage::Ping, kPacketProtocolVersion}, now}, false, now);
}

/// Sends the list to one machine at a time, to save bandwidth.
void NetworkDriver::SendPingList()
{
    constexpr u32 kMostPlayers = 31;
    struct
    {
        ControlHeader mHeader = {ControlMessage::PingList, kPacketProtocolVersion};
        PlayerPing mPings[kMostPlayers];
    } list;
    const Span<const EntityId> players = mGame.GetPlayers();
    const u32 others = mGame.GetMachineCount() > 1 ? mGame.GetMachineCount() - 1 : 1;
    const u32 now = gFrameTimer.mMilliseconds;
    if (players.mCount == 0 || players.mCount > kMostPlayers || now - mLastPingList <= kPingTime / others)
    {
        return;
    }
    mLastPingList = now;
    for (u32 i = 0; i < players.mCount; ++i)
    {
        const i32 slot = mGame.FindMachine(players[i]);
        const bool isElsewhere = slot > 0 && u32(slot) < mSlots.GetCount();
        list.mPings[i] = {players[i], isElsewhere ? mSlots[slot].mRoundTrip : 0};
    }
    mGame.ApplyPingList({list.mPings, players.mCount});
    for (u32 i = 0; i < mSlots.GetCount(); ++i)
    {
        mPingListSlot = (mPingListSlot + 1) % mSlots.GetCount();
        if (NetConnection *connection = mSlots[mPingListSlot].mConnection)
        {
            const u32 size = u32(sizeof list.mHeader + players.mCount * sizeof(PlayerPing));
            connection->SendConnectionPacket({reinterpret_cast<const u8 *>(&list), size}, false, now);
            return;
        }
    }
}

static u32 CountPerSecond(u32 count, f32 seconds)
{
    return seconds > 0 ? u32(f32(count) / seconds + 0.5f) : 0;
}

void NetworkDriver::UpdateStatistics()
{
    const f32 now = gFrameTimer.mUnscaledTime;
    const f32 elapsed = now < mLastStatistics ? kStatisticsTime : now - mLastStatistics;
    if (elapsed < kStatisticsTime)
    {
        return;
    }
    mLastStatistics = now;
    u32 sent = 0;
    u32 received = mStrangersBytes;
    mStrangersBytes = 0;
    for (ConnectionSlot &slot : mSlots)
    {
        sent += slot.mBytesSent;
        received += slot.mBytesReceived;
        slot.mSendRate = CountPerSecond(slot.mBytesSent, elapsed);
        slot.mReceiveRate = CountPerSecond(slot.mBytesReceived, elapsed);
        slot.mPeakSendRate = slot.mSendRate > slot.mPeakSendRate ? slot.mSendRate : slot.mPeakSendRate;
        slot.mPeakReceiveRate = slot.mReceiveRate > slot.mPeakReceiveRate ? slot.mReceiveRate : slot.mPeakReceiveRate;
        slot.mBytesSent = slot.mBytesReceived = 0;
    }
    mRates.mSent = CountPerSecond(sent, elapsed);
    mRates.mReceived = CountPerSecond(received, elapsed);
    mRates.mPeakSent = mRates.mSent > mRates.mPeakSent ? mRates.mSent : mRates.mPeakSent;
    mRates.mPeakReceived = mRates.mReceived > mRates.mPeakReceived ? mRates.mReceived : mRates.mPeakReceived;
}

void NetworkDriver::UpdateNetwork()
{
    if (!mTransport)
    {
        return;
    }
    const u32 now = gFrameTimer.mMilliseconds;
    if (mAcceptsJoiners)
    {
        RotateTokens();
        SendPingList();
    }
    for (ConnectionSlot &slot : mSlots)
    {
        if (slot.mConnection && now - slot.mLastPing > kPingTime)
        {
            SendPing(slot);
        }
    }
    if (mConnectState == ConnectState::AddressChosen)
    {
        SayHello();
    }
    if (!mTransport->Receive(*this))
    {
        BreakDown();
        return;
    }
    for (u32 i = 0; i < mConnections.GetCount(); ++i)
    {
        UpdateConnection(*mConnections[i]);
    }
    RemoveClosedConnections();
    UpdateStatistics();
}

// Game messages

bool NetworkDriver::SendGameMessageToSlot(i32 slot, const EntityMessage &message)
{
    u8 buffer[kLargestGameMessage];
    const Span<const u8> payload = WriteGameMessage(message, buffer);
    NetConnection *connection = u32(slot) < mSlots.GetCount() ? mSlots[slot].mConnection : nullptr;
    return connection && !payload.IsEmpty() &&
           connection->SendConnectionPacket(payload, message.mReliable, gFrameTimer.mMilliseconds);
}

f32 NetworkDriver::GetFillLevel(i32 slot) const
{
    const NetConnection *connection = u32(slot) < mSlots.GetCount() ? mSlots[slot].mConnection : nullptr;
    return connection ? connection->mChannel.GetFillLevel() : 0;
}

f32 NetworkDriver::GetLatency() const
{
    return mAcceptsJoiners || mSlots.IsEmpty() ? 0 : f32(mSlots[0].mRoundTrip) * 0.001f;
}

f32 NetworkDriver::GetHostSilence() const
{
    const NetConnection *host = mAcceptsJoiners || mSlots.IsEmpty() ? nullptr : mSlots[0].mConnection;
    return host ? gFrameTimer.mUnscaledTime - host->mLastHeard : 0;
}

f32 NetworkDriver::GetLoss(const ConnectionSlot &slot)
{
    const u32 packets = slot.mSentAgain + slot.mAcknowledged;
    return packets ? f32(slot.mSentAgain) * 100 / f32(packets) : 0;
}
}
