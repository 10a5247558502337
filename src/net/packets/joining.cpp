// How a machine joins a game: hello, challenge, request, accepted or refused.

#include "core/cipher/byte_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "net/packets/driver.h"
#include "platform/system/secure_random.h"
#include "play/disconnect_reason.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace Kovra
{
static constexpr u32 kTokenTime = 5000; // milliseconds

void NetworkDriver::RotateTokens()
{
    const u32 now = gFrameTimer.mMilliseconds;
    if (now - mLastRotation > kTokenTime)
    {
        mLastRotation = now;
        mTokenKeys[1] = mTokenKeys[0];
        mTokenKeys[0] = MakeSecureRandom<HashKey>();
    }
}

/// Makes a token that is valid only for this address and port.
u32 NetworkDriver::MakeToken(const HashKey &key, const NetAddress &address, u16 port)
{
    const u64 who[] = {address.mUser, u64(address.mIPv4) << 16 | port};
    return u32(HashWithKey(key, who, sizeof who));
}

bool NetworkDriver::IsTokenKnown(const NetAddress &address, u16 port, u32 response) const
{
    bool isKnown = false;
    for (const HashKey &key : mTokenKeys)
    {
        const u32 token = MakeToken(key, address, port);
        isKnown |= response == HashBytes31(&token, sizeof token);
    }
    return isKnown;
}

// Host

DisconnectReason NetworkDriver::CheckRequest(const NetConnection &connection, Span<const u8> payload) const
{
    ConnectionRequest request;
    if (payload.mCount < sizeof request)
    {
        return DisconnectReason::Version;
    }
    memcpy(&request, payload.mData, sizeof request);
    if (request.mHeader.mVersion != kPacketProtocolVersion || request.mVersion != kPacketProtocolVersion ||
        u64(request.mExtensionLength) + sizeof request > payload.mCount)
    {
        return DisconnectReason::Version;
    }
    if (mGame.GetMachineCount() >= mGame.GetMachineLimit())
    {
        return DisconnectReason::ServerFull;
    }
    if (request.mPlayerCount != 1)
    {
        return DisconnectReason::Version;
    }
    if (request.mPlayerCount + mGame.GetPlayers().mCount > mGame.GetPlayerLimit())
    {
        return DisconnectReason::ServerFull;
    }
    if (mPasswordHash != 0 && request.mPasswordHash != mPasswordHash)
    {
        return DisconnectReason::Password;
    }
    if (!IsTokenKnown(connection.mAddress, connection.mPort, request.mChallengeResponse))
    {
        return DisconnectReason::WrongChallengeResponse;
    }
    return mGame.CheckJoiner(connection.mAddress, request);
}

/// Sends no close message, which could overtake the refusal and give another reason. If the refusal gets lost, the
/// joiner asks again.
void NetworkDriver::SendRefusal(NetConnection &connection, DisconnectReason reason)
{
    const u32 now = gFrameTimer.mMilliseconds;
    connection.SendControl(RefusalMessage{{ControlMessage::Refused, kPacketProtocolVersion}, u32(reason)}, false, now);
    connection.mState = ConnectionState::Closed;
}

/// Returns true if a player who has left still receives his last messages, and keeps his place until then.
static bool IsPlayerLeaving(Span<const ConnectionSlot> slots)
{
    return std::ranges::any_of(slots,
                               [](const ConnectionSlot &slot)
                               { return slot.mConnection && slot.mConnection->mState == ConnectionState::Draining; });
}

void NetworkDriver::HandleRequest(NetConnection &connection, Span<const u8> payload)
{
    if (!mAcceptsJoiners || connection.mIsOutgoing || connection.mState != ConnectionState::Open)
    {
        return;
    }
    const DisconnectReason reason = CheckRequest(connection, payload);
    if (reason == DisconnectReason::ServerFull && IsPlayerLeaving(mSlots))
    {
        connection.mState = ConnectionState::Closed; // the joiner gets no answer, so he asks again
        return;
    }
    if (reason != DisconnectReason::None)
    {
        SendRefusal(connection, reason);
        return;
    }
    ConnectionRequest request;
    memcpy(&request, payload.mData, sizeof request);
    const i32 slot = mGame.AddJoiner(request);
    if (slot <= 0 || u32(slot) >= mSlots.GetCount())
    {
        SendRefusal(connection, DisconnectReason::ServerFull);
        return;
    }
    mSlots[slot] = ConnectionSlot();
    mSlots[slot].mConnection = &connection;
    connection.mSlot = &mSlots[slot];
    connection.mState = ConnectionState::Accepted;
    if (connection.SendControl(ControlMessage::Accepted, true, gFrameTimer.mMilliseconds))
    {
        mGame.OnJoined(slot);
    }
}

// Joiner

void NetworkDriver::HandleChallenge(NetConnection &connection, Span<const u8> payload)
{
    ChallengeMessage challenge;
    if (payload.mCount < sizeof challenge || mConnectState != ConnectState::HelloSent)
    {
        return;
    }
    memcpy(&challenge, payload.mData, sizeof challenge);
    // The host answers each hello that arrives, so a challenge may be repeated.
    if (connection.mHasAnsweredChallenge && connection.mAnsweredChallenge == challenge.mToken)
    {
        return;
    }
    connection.mHasAnsweredChallenge = true;
    connection.mAnsweredChallenge = challenge.mToken;
    ConnectionRequest request = {};
    request.mHeader = {ControlMessage::ConnectionRequest, kPacketProtocolVersion};
    request.mVersion = kPacketProtocolVersion;
    request.mPlayerCount = 1;
    request.mPasswordHash = mPasswordHash;
    request.mChallengeResponse = HashBytes31(&challenge.mToken, sizeof challenge.mToken);
    connection.SendControl(request, true, gFrameTimer.mMilliseconds);
}

void NetworkDriver::HandleAccepted(NetConnection &connection)
{
    if (mConnectState == ConnectState::HelloSent && !mSlots.IsEmpty())
    {
        mSlots[0] = ConnectionSlot();
        mSlots[0].mConnection = &connection;
        connection.mSlot = &mSlots[0];
        mConnectState = ConnectState::Connected;
    }
}

void NetworkDriver::HandleRefusal(NetConnection &connection, Span<const u8> payload)
{
    RefusalMessage refusal;
    mDisconnectReason = DisconnectReason::Version;
    if (payload.mCount == sizeof refusal)
    {
        memcpy(&refusal, payload.mData, sizeof refusal);
        mDisconnectReason = DisconnectReason(refusal.mReason);
    }
    connection.Close(CloseCode::Timeout);
}
}
