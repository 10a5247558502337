#include "net/links/socket_channel.h"

#include "core/cipher/byte_hash.h"
#include "core/time/frame_timer.h"
#include "net/packets/driver.h"
#include "platform/network/packet_channel.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

namespace Kovra
{
// Milliseconds
static constexpr u32 kKeepAliveTime = 5000;
static constexpr u32 kHelloTime = 20000;
static constexpr u32 kCloseTime = 15000;

static constexpr u32 kFramesInSilence = 100; // a long frame on this machine doesn't count as silence of the other one
static constexpr u32 kMostMessagesInAFrame = 512;
static constexpr u32 kMostWaitingBytes = 256 * 1024;

enum class SocketMessage : u16
{
    Hello = 0xF000, // u32 version, then the data passed to Connect
    Accept,
    Close, // u32, see ToWire
    KeepAlive,
};

/// Reasons have different numbers on the wire.
static constexpr u8 kWireCodes[] = {0, 1, 4, 6, 7, 5, 3, 10, 11, 12, 13, 14, 15, 16, 17, 18, 9}; // by LinkCode

static u32 ToWire(LinkCode code)
{
    return u32(code) < std::size(kWireCodes) ? kWireCodes[u32(code)] : kWireCodes[u32(LinkCode::Failed)];
}

static LinkCode FromWire(u32 wire)
{
    const u8 *end = std::end(kWireCodes);
    const u8 *found = std::find(kWireCodes, end, wire);
    return found == end ? LinkCode::Failed : LinkCode(found - kWireCodes);
}

void SocketChannel::Begin(i32 socket, State state)
{
    mSocket = socket;
    mState = state;
    mHasFailed = mIsSealed = false;
    mHeld = 0;
    mOutgoing.TruncateArray(0);
    mStart = mLastSent = mLastReceived = gFrameTimer.mMilliseconds;
    mLastReceivedFrame = gFrameTimer.mFrameCounter;
}

bool SocketChannel::Call(const SocketAddress &host, Span<const u8> data)
{
    u8 hello[kLargestSocketMessage];
    const u32 version = kPacketProtocolVersion;
    const i32 socket = data.mCount <= sizeof hello - sizeof version ? CallStream(host) : kNoSocket;
    if (socket == kNoSocket)
    {
        return false;
    }
    Begin(socket, State::Calling);
    memcpy(hello, &version, sizeof version);
    if (!data.IsEmpty())
    {
        memcpy(hello + sizeof version, data.mData, data.mCount);
    }
    Queue(u16(SocketMessage::Hello), {hello, u32(sizeof version) + data.mCount});
    return true;
}

void SocketChannel::Accept(i32 socket)
{
    Begin(socket, State::AwaitsHello);
}

void SocketChannel::Drop()
{
    CloseSocket(std::exchange(mSocket, kNoSocket));
    mState = State::Closed;
}

void SocketChannel::Seal(const SealKeys &keys)
{
    mKeys = keys;
    mIsSealed = true;
    mSealedCount = mOpenedCount = 0;
}

void SocketChannel::End(LinkCode code)
{
    if (mState != State::Closed)
    {
        const LinkCode reason = mState == State::Closing ? mCode : code;
        Drop();
        OnClosed(reason);
    }
}

void SocketChannel::EndAsForeign()
{
    OnForeignBytes();
    End(LinkCode::Failed); // nobody was kicked: the player may have called some other program
}

// Sending

void SocketChannel::Queue(u16 type, Span<const u8> data)
{
    const MessageHeader header = {type, u16(data.mCount), HashBytes31(data.mData, data.mCount)};
    const u32 place = mOutgoing.GetCount();
    const u32 size = place + u32(sizeof header) + data.mCount;
    if (size > kMostWaitingBytes || (size > mOutgoing.GetCapacity() && !mOutgoing.ReserveArray(size * 2)))
    {
        mHasFailed = true; // a stream with a gap is useless
        return;
    }
    for (const u8 byte : Span<const u8>{reinterpret_cast<const u8 *>(&header), u32(sizeof header)})
    {
        mOutgoing.AppendToArray(byte);
    }
    for (const u8 byte : data)
    {
        mOutgoing.AppendToArray(byte);
    }
    mLastSent = gFrameTimer.mMilliseconds;
}

void SocketChannel::SendQueued()
{
    u32 sent = 0;
    while (!mOutgoing.IsEmpty())
    {
        const SocketResult result = SendToStream(mSocket, mOutgoing, sent);
        mOutgoing.RemoveArrayElements(0, sent);
        if (result != SocketResult::Done)
        {
            mHasFailed |= result != SocketResult::WouldWait;
            return;
        }
    }
}

bool SocketChannel::Send(u16 type, Span<const u8> data)
{
    if (mState != State::Open || type >= u16(SocketMessage::Hello))
    {
        return false;
    }
    if (data.mCount > kLargestSocketMessage)
    {
        mHasFailed = true;
        return false;
    }
    if (mIsSealed)
    {
        u8 sealed[kLargestSocketMessage + kSealSize];
        SealData(mKeys, mSealedCount++, {reinterpret_cast<const u8 *>(&type), u32(sizeof type)}, data, sealed);
        Queue(type, {sealed, data.mCount + kSealSize});
    }
    else
    {
        Queue(type, data);
    }
    SendQueued();
    return !mHasFailed;
}

void SocketChannel::Close(LinkCode code)
{
    if (mState == State::Closed || mState == State::Closing)
    {
        return;
    }
    const u32 wire = ToWire(code);
    Queue(u16(SocketMessage::Close), {reinterpret_cast<const u8 *>(&wire), u32(sizeof wire)});
    mHasFailed |= mState == State::Calling; // nobody has answered yet, so there is nobody to tell
    if (mState != State::Calling)
    {
        SendQueued();
    }
    mCode = code;
    mState = State::Closing;
    mStart = gFrameTimer.mMilliseconds;
}

// Receiving

void SocketChannel::UpdateCall()
{
    const SocketResult result = GetCallResult(mSocket);
    if (result == SocketResult::Done)
    {
        mState = State::HelloSent;
    }
    else if (result != SocketResult::WouldWait)
    {
        End(LinkCode::TimedOut);
    }
}

void SocketChannel::EndWhenSilent()
{
    const u32 now = gFrameTimer.mMilliseconds;
    const u32 timeOut = GetConnectionTimeout();
    const bool isSilent = timeOut != 0 && now - mLastReceived > timeOut &&
                          gFrameTimer.mFrameCounter - mLastReceivedFrame > kFramesInSilence;
    const u32 stepTime = mState == State::Closing       ? kCloseTime
                         : mState == State::AwaitsHello ? kSilentTime
                                                        : kHelloTime;
    if (isSilent || (mState != State::Open && now - mStart > stepTime))
    {
        End(LinkCode::TimedOut);
    }
}

void SocketChannel::HandleHello(Span<const u8> data)
{
    u32 version = 0;
    memcpy(&version, data.mData, std::min<size_t>(data.mCount, sizeof version));
    const bool isKnown = data.mCount >= sizeof version && version == kPacketProtocolVersion;
    const LinkCode code =
        isKnown ? CheckHello({data.mData + sizeof version, data.mCount - u32(sizeof version)}) : LinkCode::OtherVersion;
    if (code != LinkCode::Accepted)
    {
        Close(code);
        return;
    }
    Queue(u16(SocketMessage::Accept), {});
    mState = State::Open;
    OnOpen();
}

void SocketChannel::HandleOwners(u16 type, Span<const u8> data)
{
    if (!mIsSealed)
    {
        OnMessage(type, data);
        return;
    }
    u8 opened[kLargestSocketMessage];
    const Span<const u8> open = {reinterpret_cast<const u8 *>(&type), u32(sizeof type)};
    if (data.mCount < kSealSize || !OpenSealed(mKeys, mOpenedCount++, open, data, opened))
    {
        EndAsForeign();
        return;
    }
    OnMessage(type, {opened, data.mCount - kSealSize});
}

void SocketChannel::Handle(u16 type, Span<const u8> data)
{
    if (type == u16(SocketMessage::Close))
    {
        u32 wire = kWireCodes[u32(LinkCode::Failed)];
        if (data.mCount == sizeof wire)
        {
            memcpy(&wire, data.mData, sizeof wire);
        }
        End(FromWire(wire));
    }
    else if (mState == State::Closing || type >= u16(SocketMessage::KeepAlive))
    {
        return;
    }
    else if (type < u16(SocketMessage::Hello) && mState == State::Open)
    {
        HandleOwners(type, data);
    }
    else if (type == u16(SocketMessage::Hello) && mState == State::AwaitsHello)
    {
        HandleHello(data);
    }
    else if (type == u16(SocketMessage::Accept) && mState == State::HelloSent)
    {
        mState = State::Open;
        OnOpen();
    }
    else
    {
        EndAsForeign();
    }
}

/// Returns false if no complete message has arrived.
bool SocketChannel::ReceiveMessage()
{
    MessageHeader header = {};
    for (;;)
    {
        if (mHeld >= sizeof header)
        {
            memcpy(&header, mIncoming, sizeof header);
        }
        if (header.mLength > kLargestSocketMessage + (mIsSealed ? kSealSize : 0))
        {
            EndAsForeign();
            return false;
        }
        const u32 wanted = u32(sizeof header) + header.mLength;
        if (mHeld >= sizeof header && mHeld == wanted)
        {
            break;
        }
        u32 size = 0;
        const SocketResult result = ReceiveFromStream(mSocket, {mIncoming + mHeld, wanted - mHeld}, size);
        if (result == SocketResult::WouldWait)
        {
            return false;
        }
        if (size == 0)
        {
            End(LinkCode::HostClosed);
            return false;
        }
        mHeld += size;
        mLastReceived = gFrameTimer.mMilliseconds;
        mLastReceivedFrame = gFrameTimer.mFrameCounter;
    }
    mHeld = 0;
    const Span<const u8> data = {mIncoming + sizeof header, header.mLength};
    if (HashBytes31(data.mData, data.mCount) != header.mHash)
    {
        EndAsForeign();
        return false;
    }
    Handle(header.mType, data);
    return mState != State::Closed;
}

void SocketChannel::Update()
{
    if (mState == State::Calling)
    {
        UpdateCall();
    }
    if (mState != State::Closed && mState != State::Calling)
    {
        for (u32 i = 0; i < kMostMessagesInAFrame && ReceiveMessage(); ++i)
        {
        }
    }
    if (mState == State::Open && gFrameTimer.mMilliseconds - mLastSent > kKeepAliveTime)
    {
        Queue(u16(SocketMessage::KeepAlive), {});
    }
    if (mState != State::Closed && mState != State::Calling)
    {
        SendQueued();
    }
    if (mHasFailed)
    {
        End(LinkCode::SendFailed);
    }
    EndWhenSilent();
}
}
