#include "net/links/socket_links.h"

#include "core/cipher/byte_hash.h"
#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/startup/command_line.h"
#include "core/time/frame_timer.h"
#include "net/links/server_handshake.h"
#include "net/links/session_seal.h"
#include "net/packets/driver.h"
#include "platform/network/packet_channel.h"
#include "platform/network/sockets.h"
#include "platform/system/signatures.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <new>
#include <utility>

// A member calls and says hello; the host accepts him or closes with the reason. All messages look like this:
//
//     u16 type      SocketMessage, or the owner's own below those
//     u16 length
//     u32 hash      of the data
//     data
//
// Once a player has been asked who he is, all messages of the owner are sealed.
//
// Whoever sends what no copy of the program would send gets a strike, and after three of them his address is refused
// for ten minutes.

namespace Kovra
{
// Milliseconds
static constexpr u32 kKeepAliveTime = 5000;
static constexpr u32 kHelloTime = 20000;
static constexpr u32 kSilentTime = 5000; // of a caller: whoever means it speaks at once
static constexpr u32 kCloseTime = 15000;
static constexpr u32 kStrikeTime = 600000;

static constexpr u32 kMostWaitingCallers = 8; // of one address
static constexpr u32 kMostStrikes = 2;
static constexpr u32 kMostStruckAddresses = 256;
static constexpr u32 kFramesInSilence = 100; // a long frame of this machine isn't the other one's silence
static constexpr u32 kMostMessagesInAFrame = 512;
static constexpr u32 kMostWaitingBytes = 256 * 1024;

enum class SocketMessage : u16
{
    Hello = 0xF000, // u32 version, then what the member gave to Connect
    Accept,
    Close, // u32, see ToWire
    KeepAlive,
};

/// On the wire reasons have other numbers.
static constexpr u8 kWireCodes[] = {0, 1, 4, 6, 7, 5, 3, 10, 11, 12, 13, 14, 15}; // by LinkCode

static u32 ToWire(LinkCode code)
{
    return u32(code) < std::size(kWireCodes) ? kWireCodes[u32(code)] : kWireCodes[u32(LinkCode::Failed)];
}

static LinkCode FromWire(u32 wire)
{
    const u8 *end = std::end(kWireCodes);
    const u8 *found = wire == 9 ? &kWireCodes[u32(LinkCode::NotTrusted)] : std::find(kWireCodes, end, wire);
    return found == end ? LinkCode::Failed : LinkCode(found - kWireCodes);
}

namespace
{
struct MessageHeader
{
    u16 mType;
    u16 mLength;
    u32 mHash;
};

/// One stream, of either side.
class SocketChannel
{
public:
    SocketChannel() = default;
    SocketChannel(const SocketChannel &) = delete;
    SocketChannel &operator=(const SocketChannel &) = delete;

    bool IsClosed() const { return mState == State::Closed; }
    bool IsOpen() const { return mState == State::Open; }
    bool IsConnecting() const { return mState == State::Calling || mState == State::HelloSent; }

    bool Call(const SocketAddress &host, Span<const u8> data);
    void Accept(i32 socket);
    void Update();
    bool Send(u16 type, Span<const u8> data);
    /// The other end hears why, and its answer ends the channel.
    void Close(LinkCode code);
    /// Without a word to its owner.
    void Drop();
    /// From the next message of the owner on, in both directions.
    void Seal(const SealKeys &keys);
    bool IsSealed() const { return mIsSealed; }
    const SealKeys &GetKeys() const { return mKeys; }

protected:
    ~SocketChannel() { Drop(); }

    virtual LinkCode CheckHello(Span<const u8> data) = 0;
    virtual void OnOpen() = 0;
    virtual void OnClosed(LinkCode code) = 0;
    virtual void OnMessage(u16 type, Span<const u8> data) = 0;
    virtual void OnForeignBytes() = 0;

private:
    enum class State : u8
    {
        Closed,
        Calling,
        HelloSent,
        AwaitsHello,
        Open,
        Closing,
    };

    void Begin(i32 socket, State state);
    void End(LinkCode code);
    void EndAsForeign();
    void Queue(u16 type, Span<const u8> data);
    void SendQueued();
    void UpdateCall();
    void EndWhenSilent();
    bool ReceiveMessage();
    void Handle(u16 type, Span<const u8> data);
    void HandleHello(Span<const u8> data);
    void HandleOwners(u16 type, Span<const u8> data);

    State mState = State::Closed;
    i32 mSocket = kNoSocket;
    LinkCode mCode = LinkCode::Accepted; // why it closes, or must end with the next update
    bool mHasFailed = false;
    // Milliseconds
    u32 mStart = 0;
    u32 mLastSent = 0;
    u32 mLastReceived = 0;
    u32 mLastReceivedFrame = 0;
    DynamicArray<u8> mOutgoing; // what the system had no room for
    u32 mHeld = 0;
    u8 mIncoming[sizeof(MessageHeader) + kLargestSocketMessage + kSealSize];

    SealKeys mKeys;
    bool mIsSealed = false;
    u64 mSealedCount = 0;
    u64 mOpenedCount = 0;
};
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
    End(LinkCode::NotTrusted);
}

// Out

void SocketChannel::Queue(u16 type, Span<const u8> data)
{
    const MessageHeader header = {type, u16(data.mCount), HashBytes31(data.mData, data.mCount)};
    const u32 place = mOutgoing.GetCount();
    const u32 size = place + u32(sizeof header) + data.mCount;
    if (size > kMostWaitingBytes || (size > mOutgoing.GetCapacity() && !mOutgoing.ReserveArray(size * 2)))
    {
        mHasFailed = true; // a stream with a gap is of no use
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
        const SocketResult result = SendToStream(mSocket, {mOutgoing.GetData(), mOutgoing.GetCount()}, sent);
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
    mHasFailed |= mState == State::Calling; // nobody has answered yet whom it could tell
    if (mState != State::Calling)
    {
        SendQueued();
    }
    mCode = code;
    mState = State::Closing;
    mStart = gFrameTimer.mMilliseconds;
}

// In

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

/// False when nothing whole has come.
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

// The host

namespace
{
class SocketHostLink final : public DatagramLink
{
public:
    SocketHostLink(DatagramLinkOwner &owner, const SocketServer &server) : mOwner(owner), mServer(server)
    {
        for (Peer &peer : mPeers)
        {
            peer.mLink = this;
        }
    }
    ~SocketHostLink() override { CloseAll(); }

    bool Open(u16 port) override;
    void CloseAll() override;
    void ClosePeer(u32 peer, LinkCode code) override;
    void Update() override;
    bool SendTo(u32 peer, u16 type, Span<const u8> data) override;
    bool SendToAll(u16 type, Span<const u8> data) override { return SendToAllExcept(0, type, data); }
    bool SendToAllExcept(u32 peer, u16 type, Span<const u8> data) override;
    u16 GetPort() const override;
    u32 GetPeerCount() const override;
    bool IsOpen() const override { return mListener != kNoSocket; }
    NetAddress GetPeerAddress(u32 peer) const override;

private:
    struct Peer final : SocketChannel
    {
        bool HasJoined() const { return mHasJoined && IsOpen(); }

        LinkCode CheckHello(Span<const u8> data) override;
        void OnOpen() override;
        void OnClosed(LinkCode code) override;
        void OnMessage(u16 type, Span<const u8> data) override;
        void OnForeignBytes() override { mLink->Strike(mAddress); }
        void Enter();
        void TakeAnswer(Span<const u8> data);

        SocketHostLink *mLink = nullptr;
        u32 mId = 0;
        u32 mAddress = 0;
        u64 mUser = 0; // 0: he hasn't proved it
        bool mHasJoined = false;
        // Until he has said who he is
        ServerQuestion mQuestion;
        u32 mAsked = 0; // milliseconds
        u8 mFresh[ExchangeKey::kSize];
        SessionSeal mGameSeal; // once he has joined
    };
    struct StruckAddress
    {
        u32 mAddress;
        u32 mCount;
        u32 mTime; // milliseconds, of the last one
    };

    const Peer *FindPeer(u32 id) const;
    Peer *FindPeer(u32 id) { return const_cast<Peer *>(std::as_const(*this).FindPeer(id)); }
    void EndFormerLinks(const Peer &newest);
    void Strike(u32 address);
    bool IsRefused(u32 address);
    Peer *FindPlaceFor(u32 address);
    void AcceptCallers();

    DatagramLinkOwner &mOwner;
    const SocketServer mServer;
    i32 mListener = kNoSocket;
    Peer mPeers[kMostSocketPeers];
    DynamicArray<StruckAddress> mStruck; // the oldest first
};
}

static u32 sLastPeer; // ids are never used again

LinkCode SocketHostLink::Peer::CheckHello(Span<const u8> data)
{
    if (!mLink->mServer.mKey)
    {
        return mLink->mOwner.CheckJoin(mId, data);
    }
    if (data.mCount != sizeof mFresh)
    {
        return LinkCode::Failed;
    }
    memcpy(mFresh, data.mData, sizeof mFresh);
    return LinkCode::Accepted;
}

/// The question leaves with the acceptance, in one piece: so the answer is the first that a player sends.
void SocketHostLink::Peer::OnOpen()
{
    if (!mLink->mServer.mKey)
    {
        Enter();
        return;
    }
    mAsked = gFrameTimer.mMilliseconds;
    const ExchangeKey fresh = MakeExchangeKey();
    mQuestion = MakeServerQuestion(*mLink->mServer.mKey, fresh, mFresh);
    u8 message[sizeof mQuestion + kLargestGreeting];
    const Span<const u8> greeting = mLink->mOwner.GetGreeting();
    memcpy(message, &mQuestion, sizeof mQuestion);
    std::copy_n(greeting.mData, greeting.mCount, message + sizeof mQuestion);
    const Span<const u8> sent = {message, u32(sizeof mQuestion) + greeting.mCount};
    SealKeys keys;
    if (!AgreeOnKeys(fresh, mFresh, sent, false, keys))
    {
        Close(LinkCode::NotTrusted);
        return;
    }
    Send(kServerQuestion, sent);
    Seal(keys);
}

void SocketHostLink::Peer::Enter()
{
    mHasJoined = true;
    mLink->mOwner.OnPeerConnected(mId);
}

void SocketHostLink::Peer::TakeAnswer(Span<const u8> data)
{
    u64 user;
    PublicKey key;
    const u32 size = std::min(data.mCount, kServerAnswerSize);
    if (!CheckServerAnswer(mQuestion, {data.mData, size}, user, key))
    {
        ConsolePrint(u"Client has failed basic authentication");
        Close(LinkCode::NotTrusted);
        return;
    }
    mUser = user;
    const auto isSameAsBefore = mLink->mServer.mIsSameAsBefore;
    const LinkCode code = isSameAsBefore && !isSameAsBefore(user, key)
                              ? LinkCode::NotTrusted
                              : mLink->mOwner.CheckJoin(mId, {data.mData + size, data.mCount - size});
    if (code != LinkCode::Accepted)
    {
        Close(code);
        return;
    }
    mLink->EndFormerLinks(*this);
    mGameSeal.Begin(user, GetKeys());
    Enter();
}

void SocketHostLink::Peer::OnMessage(u16 type, Span<const u8> data)
{
    if (mHasJoined)
    {
        mLink->mOwner.OnPeerMessage(mId, type, data);
    }
    else if (type == kServerAnswer)
    {
        TakeAnswer(data);
    }
    else
    {
        Close(LinkCode::NotTrusted);
    }
}

void SocketHostLink::Peer::OnClosed(LinkCode code)
{
    mGameSeal.End();
    if (mHasJoined)
    {
        mLink->mOwner.OnPeerClosed(mId, code);
    }
}

/// Who comes again before his old link was missed.
void SocketHostLink::EndFormerLinks(const Peer &newest)
{
    for (Peer &peer : mPeers)
    {
        if (&peer != &newest && peer.mUser == newest.mUser)
        {
            peer.Close(LinkCode::TimedOut);
        }
    }
}

const SocketHostLink::Peer *SocketHostLink::FindPeer(u32 id) const
{
    const Peer *found =
        std::find_if(mPeers, std::end(mPeers), [id](const Peer &peer) { return peer.mId == id && !peer.IsClosed(); });
    return found == std::end(mPeers) ? nullptr : found;
}

bool SocketHostLink::Open(u16 port)
{
    mListener = IsOpen() ? mListener : OpenStreamListener({mServer.mAddress, port});
    return IsOpen();
}

void SocketHostLink::CloseAll()
{
    for (Peer &peer : mPeers)
    {
        peer.Close(LinkCode::HostClosed);
        peer.Drop();
        peer.mGameSeal.End();
    }
    CloseSocket(std::exchange(mListener, kNoSocket));
}

void SocketHostLink::ClosePeer(u32 id, LinkCode code)
{
    if (Peer *peer = FindPeer(id))
    {
        peer->Close(code);
    }
}

void SocketHostLink::Strike(u32 address)
{
    u32 count = 1;
    for (u32 i = 0; i < mStruck.GetCount(); ++i)
    {
        if (mStruck[i].mAddress == address)
        {
            count += mStruck[i].mCount;
            mStruck.RemoveArrayElements(i--);
        }
    }
    if (mStruck.GetCount() == kMostStruckAddresses)
    {
        mStruck.RemoveArrayElements(0);
    }
    mStruck.GrowAndAppend({address, count, gFrameTimer.mMilliseconds});
}

bool SocketHostLink::IsRefused(u32 address)
{
    while (!mStruck.IsEmpty() && gFrameTimer.mMilliseconds - mStruck[0].mTime > kStrikeTime)
    {
        mStruck.RemoveArrayElements(0);
    }
    return std::any_of(mStruck.begin(),
                       mStruck.end(),
                       [address](const StruckAddress &struck)
                       { return struck.mAddress == address && struck.mCount > kMostStrikes; });
}

/// Whoever has waited longest without joining gives way: so silent callers can't keep others out. Null when all places
/// are taken by members.
SocketHostLink::Peer *SocketHostLink::FindPlaceFor(u32 address)
{
    Peer *free = nullptr, *oldest = nullptr, *oldestNeighbour = nullptr;
    u32 neighbours = 0;
    for (Peer &peer : mPeers)
    {
        if (peer.IsClosed())
        {
            free = &peer;
        }
        else if (!peer.mHasJoined)
        {
            oldest = oldest && oldest->mId < peer.mId ? oldest : &peer;
            if (peer.mAddress == address)
            {
                ++neighbours;
                oldestNeighbour = oldestNeighbour && oldestNeighbour->mId < peer.mId ? oldestNeighbour : &peer;
            }
        }
    }
    Peer *place = neighbours >= kMostWaitingCallers ? oldestNeighbour : free ? free : oldest;
    if (place)
    {
        place->Drop();
    }
    return place;
}

void SocketHostLink::AcceptCallers()
{
    SocketAddress caller;
    for (u32 i = 0; i < kMostSocketPeers; ++i)
    {
        const i32 socket = AcceptStream(mListener, caller);
        if (socket == kNoSocket)
        {
            return;
        }
        Peer *free = IsRefused(caller.mAddress) ? nullptr : FindPlaceFor(caller.mAddress);
        if (!free)
        {
            CloseSocket(socket);
            continue;
        }
        free->mId = ++sLastPeer;
        free->mAddress = caller.mAddress;
        free->mUser = 0;
        free->mHasJoined = false;
        free->Accept(socket);
    }
}

void SocketHostLink::Update()
{
    for (Peer &peer : mPeers)
    {
        if (!peer.IsClosed())
        {
            peer.Update();
        }
        if (peer.IsOpen() && !peer.mHasJoined && gFrameTimer.mMilliseconds - peer.mAsked > kSilentTime)
        {
            peer.Close(LinkCode::TimedOut);
        }
    }
    if (IsOpen())
    {
        AcceptCallers(); // last, when all who wait have been heard
    }
}

bool SocketHostLink::SendTo(u32 id, u16 type, Span<const u8> data)
{
    Peer *peer = FindPeer(id);
    return peer && peer->HasJoined() && peer->Send(type, data);
}

bool SocketHostLink::SendToAllExcept(u32 id, u16 type, Span<const u8> data)
{
    bool isSent = true;
    for (Peer &peer : mPeers)
    {
        if (peer.mId != id && peer.HasJoined())
        {
            isSent = peer.Send(type, data) && isSent;
        }
    }
    return isSent;
}

u16 SocketHostLink::GetPort() const
{
    SocketAddress address;
    return IsOpen() && GetSocketAddress(mListener, address) ? address.mPort : u16(0);
}

u32 SocketHostLink::GetPeerCount() const
{
    return u32(std::count_if(mPeers, std::end(mPeers), [](const Peer &peer) { return peer.HasJoined(); }));
}

NetAddress SocketHostLink::GetPeerAddress(u32 id) const
{
    const Peer *peer = FindPeer(id);
    return {.mIPv4 = peer ? peer->mAddress : 0, .mUser = peer ? peer->mUser : 0};
}

// A member

namespace
{
class SocketClientLink final : public StreamLink, SocketChannel
{
public:
    SocketClientLink(StreamLinkOwner &owner, const SigningKey *key) : mOwner(owner), mKey(key) {}

    bool Connect(const NetAddress &address, u16 port, Span<const u8> data) override;
    void Close(bool atOnce, LinkCode code) override
    {
        SocketChannel::Close(code);
        if (atOnce)
        {
            Drop();
            mGameSeal.End();
        }
    }
    void Poll() override
    {
        if (!IsClosed())
        {
            Update();
        }
    }
    bool Send(u16 type, Span<const u8> data) override
    {
        return IsSealed() == (mKey != nullptr) && SocketChannel::Send(type, data);
    }
    LinkState GetState() const override
    {
        return IsClosed() ? LinkState::Idle : IsConnecting() ? LinkState::Connecting : LinkState::Connected;
    }

private:
    LinkCode CheckHello(Span<const u8>) override { return LinkCode::Failed; }
    void OnOpen() override {}
    void OnClosed(LinkCode code) override
    {
        mGameSeal.End();
        mOwner.OnLinkClosed(code);
    }
    void OnMessage(u16 type, Span<const u8> data) override;
    void OnForeignBytes() override {}
    bool Answer(Span<const u8> data);

    StreamLinkOwner &mOwner;
    const SigningKey *const mKey;
    // Until he has been asked who he is
    ExchangeKey mFresh;
    u64 mServer = 0; // who must ask. 0: whoever is there
    u32 mWishSize = 0;
    u8 mWish[kLargestSocketMessage - kServerAnswerSize];
    SessionSeal mGameSeal;
};
}

bool SocketClientLink::Connect(const NetAddress &address, u16 port, Span<const u8> data)
{
    Drop();
    const SocketAddress host = {address.mIPv4, port};
    if (!mKey)
    {
        return Call(host, data);
    }
    if (data.mCount > sizeof mWish)
    {
        return false;
    }
    mServer = address.mUser;
    mWishSize = data.mCount;
    std::copy_n(data.mData, data.mCount, mWish);
    mFresh = MakeExchangeKey();
    return Call(host, mFresh.mPublic);
}

/// His wish goes with the answer, so that nobody else reads it.
bool SocketClientLink::Answer(Span<const u8> data)
{
    ServerQuestion question;
    if (data.mCount < sizeof question || data.mCount > sizeof question + kLargestGreeting)
    {
        return false;
    }
    memcpy(&question, data.mData, sizeof question);
    SealKeys keys;
    if (!CheckServerQuestion(question, mFresh.mPublic) || (mServer != 0 && question.mServer != mServer) ||
        !AgreeOnKeys(mFresh, question.mServersFresh, data, true, keys))
    {
        return false;
    }
    Seal(keys);
    mGameSeal.Begin(question.mServer, keys);
    mOwner.OnGreeted(
        question.mServer, {data.mData + sizeof question, data.mCount - u32(sizeof question)}, {mWish, mWishSize});
    u8 message[kLargestSocketMessage];
    u8 answer[kServerAnswerSize];
    AnswerServer(question, *mKey, answer);
    memcpy(message, answer, sizeof answer);
    memcpy(message + sizeof answer, mWish, mWishSize);
    return Send(kServerAnswer, {message, u32(sizeof answer) + mWishSize});
}

void SocketClientLink::OnMessage(u16 type, Span<const u8> data)
{
    if (IsSealed() == (mKey != nullptr) && type != kServerQuestion)
    {
        mOwner.OnLinkMessage(type, data);
    }
    else if (!mKey || IsSealed() || type != kServerQuestion || !Answer(data))
    {
        SocketChannel::Close(mKey ? LinkCode::NotTrusted : LinkCode::Failed);
    }
}

u32 GetListeningAddress(bool thisMachineOnly)
{
    char text[kLongestAddressText];
    NetAddress address;
    u16 port;
    if (!thisMachineOnly && GetCommandLineString("ip", text, sizeof text) != 0)
    {
        TextToAddress(text, AddressMode::IPv4, address, port);
    }
    return thisMachineOnly ? kThisMachine : address.mIPv4;
}

DatagramLink *MakeSocketHostLink(DatagramLinkOwner &owner, const SocketServer &server)
{
    return new (std::nothrow) SocketHostLink(owner, server);
}

StreamLink *MakeSocketClientLink(StreamLinkOwner &owner, const SigningKey *key)
{
    return new (std::nothrow) SocketClientLink(owner, key);
}
}
