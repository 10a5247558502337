#include "net/links/peer_links.h"

#include "core/cipher/byte_hash.h"
#include "core/memory/aligned.h"
#include "platform/network/packet_channel.h"

#include <cstring>
#include <new>

// A member connects, the host challenges him, he sends his request, and gets the result. Nobody has to prove his
// identity, as the online layer guarantees who has sent a message.
//
//     u16 type       LinkMessage
//     u16 value      the type of a data message, the version in a request
//     u16 length
//     u16 checksum   of the data
//     data

namespace Kovra
{
// Milliseconds
static constexpr u32 kStepTimeOut = 20000;
static constexpr u32 kCloseTimeOut = 5000;
static constexpr u32 kConnectInterval = 1000; // a new host may open his link after the others have called him

static constexpr u32 kMostWaitingBytes = 256 * 1024;

enum class LinkMessage : u16
{
    Connect = 1,
    Challenge = 2,
    Request = 7,
    Result = 8, // u32: LinkCode
    Data = 9,
    Close = 10, // u16: LinkCode
    CloseHeard = 11,
};

struct LinkHeader
{
    LinkMessage mType;
    u16 mValue;
    u16 mLength;
    u16 mChecksum;
};

/// Stores messages from a peer until the next update.
class LinkInbox
{
public:
    ~LinkInbox()
    {
        Clear();
        FreeHeap(mTaken);
    }

    void Clear()
    {
        for (const Message &message : mMessages)
        {
            FreeHeap(message.mData);
        }
        mMessages.ClearBuffer();
        mBytes = 0;
    }

    void Keep(Span<const u8> message)
    {
        auto *copy =
            mBytes + message.mCount <= kMostWaitingBytes ? static_cast<u8 *>(AllocHeap(message.mCount)) : nullptr;
        if (!copy || !mMessages.GrowAndAppend({copy, message.mCount}))
        {
            FreeHeap(copy);
            return;
        }
        memcpy(copy, message.mData, message.mCount);
        mBytes += message.mCount;
    }

    /// Takes the next message and drops damaged ones. The data are valid until the next call.
    bool Take(LinkHeader &outHeader, Span<const u8> &outData)
    {
        while (!mMessages.IsEmpty())
        {
            const Message message = mMessages[0];
            mMessages.RemoveArrayElements(0);
            mBytes -= message.mSize;
            FreeHeap(mTaken);
            mTaken = message.mData;
            if (message.mSize < sizeof outHeader)
            {
                continue;
            }
            memcpy(&outHeader, message.mData, sizeof outHeader);
            outData = {message.mData + sizeof outHeader, message.mSize - u32(sizeof outHeader)};
            if (outHeader.mLength == outData.mCount &&
                outHeader.mChecksum == PacketChecksum16(outData.mData, outData.mCount, false))
            {
                return true;
            }
        }
        return false;
    }

private:
    struct Message
    {
        u8 *mData;
        u32 mSize;
    };
    DynamicArray<Message> mMessages;
    u32 mBytes = 0;
    u8 *mTaken = nullptr;
};

static bool SendLinkMessage(Peers &peers, u64 user, PeerMessage side, u16 port, LinkMessage type, u16 value,
                            Span<const u8> data)
{
    u8 message[sizeof(LinkHeader) + kLargestLinkMessage];
    if (data.mCount > kLargestLinkMessage)
    {
        return false;
    }
    const LinkHeader header = {type, value, u16(data.mCount), PacketChecksum16(data.mData, data.mCount, false)};
    memcpy(message, &header, sizeof header);
    if (!data.IsEmpty())
    {
        memcpy(message + sizeof header, data.mData, data.mCount);
    }
    return peers.SendP2PMessage(user, side, port, {message, u32(sizeof header) + data.mCount}, true);
}

template <class Value>
static Span<const u8> BytesOf(const Value &value)
{
    return {reinterpret_cast<const u8 *>(&value), sizeof value};
}

template <class Value>
static bool ReadValue(Span<const u8> data, Value &outValue)
{
    if (data.mCount != sizeof outValue)
    {
        return false;
    }
    memcpy(&outValue, data.mData, sizeof outValue);
    return true;
}

// The host

namespace
{
class PeerHostLink final : public DatagramLink, PeerListener
{
public:
    PeerHostLink(Peers &peers, DatagramLinkOwner &owner) : mPeers(peers), mOwner(owner)
    {
        peers.AddListener(PeerMessage::ToHostLink, *this);
    }
    ~PeerHostLink() override
    {
        CloseAll();
        RemoveClosed();
        mPeers.RemoveListener(*this);
    }

    bool Open(u16 port) override;
    void CloseAll() override;
    void ClosePeer(u32 peer, LinkCode code) override;
    void Update() override;
    bool SendTo(u32 peer, u16 type, Span<const u8> data) override;
    bool SendToAll(u16 type, Span<const u8> data) override { return SendToAllExcept(0, type, data); }
    bool SendToAllExcept(u32 peer, u16 type, Span<const u8> data) override;
    u16 GetPort() const override { return mPort; }
    u32 GetPeerCount() const override;
    bool IsOpen() const override { return mIsOpen; }
    NetAddress GetPeerAddress(u32 peer) const override;

private:
    enum class State : u8
    {
        New,
        AwaitsRequest,
        Connected,
        Closing,
        Closed, // removed in the next update
    };
    struct Peer
    {
        u32 mId;
        u64 mUser;
        State mState = State::New;
        LinkCode mCode = LinkCode::Failed;
        bool mWasConnected = false;
        bool mHasGone = false;
        u32 mDeadline = 0; // milliseconds, unused while connected
        LinkInbox mInbox;
    };

    void OnPeerMessage(u64 sender, u16 value, Span<const u8> data) override;
    void OnPeerLost(u64 user) override;
    Peer *FindPeer(u32 id) const;
    Peer *AddPeer(u64 user);
    bool Send(const Peer &peer, LinkMessage type, Span<const u8> data, u16 value = 0);
    void Handle(Peer &peer, const LinkHeader &header, Span<const u8> data);
    void AnswerRequest(Peer &peer, u16 version, Span<const u8> data);
    void CloseNow(Peer &peer, LinkCode code);
    void RemoveClosed();

    Peers &mPeers;
    DatagramLinkOwner &mOwner;
    bool mIsOpen = false;
    u16 mPort = 0;
    DynamicArray<Peer *> mList;
};
}

static u32 sLastPeer; // ids are never reused, not even by other links

bool PeerHostLink::Open(u16 port)
{
    if (mIsOpen || !mPeers.GetNode().IsConnected())
    {
        return false;
    }
    mPort = port;
    mIsOpen = true;
    return true;
}

PeerHostLink::Peer *PeerHostLink::FindPeer(u32 id) const
{
    for (Peer *peer : mList)
    {
        if (peer->mId == id && peer->mState != State::Closed)
        {
            return peer;
        }
    }
    return nullptr;
}

PeerHostLink::Peer *PeerHostLink::AddPeer(u64 user)
{
    auto *peer = new (std::nothrow) Peer{++sLastPeer, user};
    if (!peer || !mList.GrowAndAppend(peer))
    {
        delete peer;
        return nullptr;
    }
    peer->mDeadline = mPeers.GetNode().GetNow() + kStepTimeOut;
    return peer;
}

void PeerHostLink::OnPeerMessage(u64 sender, u16 value, Span<const u8> data)
{
    if (!mIsOpen || value != mPort)
    {
        return;
    }
    Peer *peer = nullptr;
    for (Peer *known : mList)
    {
        const bool isHis = known->mUser == sender && known->mState != State::Closed && !known->mHasGone;
        peer = isHis ? known : peer;
    }
    const bool connects = data.mCount >= sizeof(LinkHeader) && data[0] == u8(LinkMessage::Connect) && data[1] == 0;
    if (connects && peer && (peer->mState == State::Connected || peer->mState == State::Closing))
    {
        peer->mHasGone = true; // replaced by a new link
        peer = nullptr;
    }
    peer = peer || !connects ? peer : AddPeer(sender);
    if (peer)
    {
        peer->mInbox.Keep(data);
    }
}

void PeerHostLink::OnPeerLost(u64 user)
{
    for (Peer *peer : mList)
    {
        peer->mHasGone |= peer->mUser == user;
    }
}

bool PeerHostLink::Send(const Peer &peer, LinkMessage type, Span<const u8> data, u16 value)
{
    return SendLinkMessage(mPeers, peer.mUser, PeerMessage::ToClientLink, mPort, type, value, data);
}

void PeerHostLink::CloseNow(Peer &peer, LinkCode code)
{
    peer.mState = State::Closed;
    if (peer.mWasConnected)
    {
        mOwner.OnPeerClosed(peer.mId, code);
    }
}

void PeerHostLink::AnswerRequest(Peer &peer, u16 version, Span<const u8> data)
{
    const LinkCode code = version == mPeers.GetNode().GetSettings().mGameVersion ? mOwner.CheckJoin(peer.mId, data)
                                                                                 : LinkCode::OtherVersion;
    const u32 result = u32(code);
    if (!Send(peer, LinkMessage::Result, BytesOf(result)) || code != LinkCode::Accepted)
    {
        peer.mState = State::New; // he may ask again
        return;
    }
    peer.mState = State::Connected;
    peer.mWasConnected = true;
    mOwner.OnPeerConnected(peer.mId);
}

void PeerHostLink::Handle(Peer &peer, const LinkHeader &header, Span<const u8> data)
{
    const u32 now = mPeers.GetNode().GetNow();
    switch (header.mType)
    {
    case LinkMessage::Connect:
        if (peer.mState == State::New && Send(peer, LinkMessage::Challenge, mOwner.GetGreeting()))
        {
            peer.mState = State::AwaitsRequest;
            peer.mDeadline = now + kStepTimeOut;
        }
        break;
    case LinkMessage::Request:
        if (peer.mState == State::AwaitsRequest)
        {
            AnswerRequest(peer, header.mValue, data);
        }
        break;
    case LinkMessage::Data:
        if (peer.mState == State::Connected)
        {
            mOwner.OnPeerMessage(peer.mId, header.mValue, data);
        }
        break;
    case LinkMessage::Close:
    {
        u16 code = u16(LinkCode::Failed);
        ReadValue(data, code);
        Send(peer, LinkMessage::CloseHeard, {});
        CloseNow(peer, LinkCode(code));
        break;
    }
    case LinkMessage::CloseHeard:
        if (peer.mState == State::Closing)
        {
            CloseNow(peer, peer.mCode);
        }
        break;
    default:
        break;
    }
}

void PeerHostLink::RemoveClosed()
{
    for (u32 i = 0; i < mList.GetCount(); ++i)
    {
        if (mList[i]->mState == State::Closed)
        {
            delete mList[i];
            mList.RemoveArrayElements(i--);
        }
    }
}

void PeerHostLink::Update()
{
    for (u32 i = 0; i < mList.GetCount(); ++i)
    {
        Peer &peer = *mList[i];
        LinkHeader header;
        for (Span<const u8> data; peer.mState != State::Closed && peer.mInbox.Take(header, data);)
        {
            Handle(peer, header, data);
        }
        const bool isLate = peer.mState != State::Connected && i32(mPeers.GetNode().GetNow() - peer.mDeadline) >= 0;
        if (peer.mState != State::Closed && (peer.mHasGone || isLate))
        {
            CloseNow(peer, peer.mState == State::Closing ? peer.mCode : LinkCode::TimedOut);
        }
    }
    RemoveClosed();
}

void PeerHostLink::ClosePeer(u32 id, LinkCode code)
{
    Peer *peer = FindPeer(id);
    if (!peer || peer->mState == State::Closing)
    {
        return;
    }
    const u16 value = u16(code);
    peer->mHasGone |= !Send(*peer, LinkMessage::Close, BytesOf(value));
    peer->mCode = code;
    peer->mState = State::Closing;
    peer->mDeadline = mPeers.GetNode().GetNow() + kCloseTimeOut;
}

void PeerHostLink::CloseAll()
{
    const u16 code = u16(LinkCode::HostClosed);
    for (Peer *peer : mList)
    {
        if (peer->mState != State::Closing && peer->mState != State::Closed)
        {
            Send(*peer, LinkMessage::Close, BytesOf(code));
        }
        peer->mState = State::Closed;
    }
    mIsOpen = false;
}

bool PeerHostLink::SendTo(u32 id, u16 type, Span<const u8> data)
{
    const Peer *peer = FindPeer(id);
    return peer && peer->mState == State::Connected && Send(*peer, LinkMessage::Data, data, type);
}

bool PeerHostLink::SendToAllExcept(u32 id, u16 type, Span<const u8> data)
{
    bool isSent = true;
    for (const Peer *peer : mList)
    {
        if (peer->mId != id && peer->mState == State::Connected)
        {
            isSent = Send(*peer, LinkMessage::Data, data, type) && isSent;
        }
    }
    return isSent;
}

u32 PeerHostLink::GetPeerCount() const
{
    u32 count = 0;
    for (const Peer *peer : mList)
    {
        count += peer->mState == State::Connected;
    }
    return count;
}

NetAddress PeerHostLink::GetPeerAddress(u32 id) const
{
    const Peer *peer = FindPeer(id);
    return {.mIPv4 = peer ? mPeers.GetNode().Lines().FindContact(peer->mUser).mAddress.mAddress : 0,
            .mUser = peer ? peer->mUser : 0};
}

// Member

namespace
{
class PeerClientLink final : public StreamLink, PeerListener
{
public:
    PeerClientLink(Peers &peers, StreamLinkOwner &owner) : mPeers(peers), mOwner(owner)
    {
        peers.AddListener(PeerMessage::ToClientLink, *this);
    }
    ~PeerClientLink() override { mPeers.RemoveListener(*this); }

    bool Connect(const NetAddress &address, u16 port, Span<const u8> data) override;
    void Close(bool atOnce, LinkCode code) override;
    void Poll() override;
    bool Send(u16 type, Span<const u8> data) override;
    LinkState GetState() const override;

private:
    enum class State : u8
    {
        Idle,
        ConnectSent,
        RequestSent,
        Connected,
        Closing,
    };

    void OnPeerMessage(u64 sender, u16 value, Span<const u8> data) override;
    void OnPeerLost(u64 user) override { mHasGone |= user == mHost; }
    bool SendToHost(LinkMessage type, Span<const u8> data, u16 value = 0);
    void Handle(const LinkHeader &header, Span<const u8> data);
    void End(LinkCode code);
    void Enter(State state, u32 timeOut);

    Peers &mPeers;
    StreamLinkOwner &mOwner;
    State mState = State::Idle;
    LinkCode mCode = LinkCode::Failed;
    u64 mHost = 0;
    u16 mPort = 0;
    bool mHasGone = false;
    u32 mDeadline = 0;    // milliseconds, unused while connected
    u32 mLastConnect = 0; // milliseconds
    DynamicArray<u8> mRequest;
    LinkInbox mInbox;
};
}

LinkState PeerClientLink::GetState() const
{
    return mState == State::Idle        ? LinkState::Idle
           : mState >= State::Connected ? LinkState::Connected
                                        : LinkState::Connecting;
}

void PeerClientLink::Enter(State state, u32 timeOut)
{
    mState = state;
    mDeadline = mPeers.GetNode().GetNow() + timeOut;
}

bool PeerClientLink::SendToHost(LinkMessage type, Span<const u8> data, u16 value)
{
    return SendLinkMessage(mPeers, mHost, PeerMessage::ToHostLink, mPort, type, value, data);
}

bool PeerClientLink::Connect(const NetAddress &address, u16 port, Span<const u8> data)
{
    if (mState != State::Idle)
    {
        Close(true, LinkCode::Failed);
    }
    mRequest.TruncateArray(0);
    if (!IsValidUser(address.mUser) || data.mCount > kLargestLinkMessage || !mRequest.ReserveArray(data.mCount))
    {
        return false;
    }
    for (const u8 byte : data)
    {
        mRequest.AppendToArray(byte);
    }
    mHost = address.mUser;
    mPort = port;
    mHasGone = false;
    mInbox.Clear();
    mLastConnect = mPeers.GetNode().GetNow();
    Enter(State::ConnectSent, kStepTimeOut);
    SendToHost(LinkMessage::Connect, {}); // repeated every second
    return true;
}

void PeerClientLink::Close(bool atOnce, LinkCode code)
{
    if (mState == State::Idle || (mState == State::Closing && !atOnce))
    {
        return;
    }
    const u16 value = u16(code);
    const bool isSent = mState != State::Closing && SendToHost(LinkMessage::Close, BytesOf(value));
    if (atOnce)
    {
        mState = State::Idle;
        return;
    }
    mCode = code;
    mHasGone |= !isSent;
    Enter(State::Closing, kCloseTimeOut);
}

void PeerClientLink::OnPeerMessage(u64 sender, u16 value, Span<const u8> data)
{
    if (mState != State::Idle && sender == mHost && value == mPort)
    {
        mInbox.Keep(data);
    }
}

void PeerClientLink::End(LinkCode code)
{
    mState = State::Idle;
    mOwner.OnLinkClosed(code);
}

void PeerClientLink::Handle(const LinkHeader &header, Span<const u8> data)
{
    switch (header.mType)
    {
    case LinkMessage::Challenge:
        if (mState == State::ConnectSent)
        {
            mOwner.OnGreeted(mHost, data, mRequest);
            SendToHost(LinkMessage::Request, mRequest, mPeers.GetNode().GetSettings().mGameVersion);
            Enter(State::RequestSent, kStepTimeOut);
        }
        break;
    case LinkMessage::Result:
    {
        u32 code = u32(LinkCode::Failed);
        if (mState != State::RequestSent || !ReadValue(data, code))
        {
            break;
        }
        if (code == u32(LinkCode::Accepted))
        {
            mState = State::Connected;
        }
        else
        {
            End(LinkCode(code));
        }
        break;
    }
    case LinkMessage::Data:
        if (mState == State::Connected)
        {
            mOwner.OnLinkMessage(header.mValue, data);
        }
        break;
    case LinkMessage::Close:
    {
        u16 code = u16(LinkCode::Failed);
        ReadValue(data, code);
        SendToHost(LinkMessage::CloseHeard, {});
        End(LinkCode(code));
        break;
    }
    case LinkMessage::CloseHeard:
        if (mState == State::Closing)
        {
            End(mCode);
        }
        break;
    default:
        break;
    }
}

void PeerClientLink::Poll()
{
    const u32 now = mPeers.GetNode().GetNow();
    LinkHeader header;
    for (Span<const u8> data; mState != State::Idle && mInbox.Take(header, data);)
    {
        Handle(header, data);
    }
    if (mState == State::Idle)
    {
        return;
    }
    if (mHasGone || (mState != State::Connected && i32(now - mDeadline) >= 0))
    {
        const bool isReplaced = mPeers.GetNode().Lines().WasReplaced(mHost);
        End(mState == State::Closing ? mCode : isReplaced ? LinkCode::Replaced : LinkCode::TimedOut);
        return;
    }
    if (mState == State::ConnectSent && now - mLastConnect >= kConnectInterval)
    {
        mLastConnect = now;
        SendToHost(LinkMessage::Connect, {});
    }
}

bool PeerClientLink::Send(u16 type, Span<const u8> data)
{
    return mState == State::Connected && SendToHost(LinkMessage::Data, data, type);
}

DatagramLink *MakePeerHostLink(Peers &peers, DatagramLinkOwner &owner)
{
    return new (std::nothrow) PeerHostLink(peers, owner);
}

StreamLink *MakePeerClientLink(Peers &peers, StreamLinkOwner &owner)
{
    return new (std::nothrow) PeerClientLink(peers, owner);
}
}
