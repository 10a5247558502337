#include "core/console/print.h"
#include "core/containers/crowd.h"
#include "core/startup/command_line.h"
#include "core/time/frame_timer.h"
#include "net/links/server_handshake.h"
#include "net/links/session_seal.h"
#include "net/links/socket_channel.h"
#include "net/links/socket_links.h"
#include "platform/system/signatures.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <new>
#include <utility>

// An address gets a strike for data that no copy of the game would send. After three strikes it is refused for ten
// minutes.

namespace Kovra
{
static constexpr u32 kStrikeTime = 600000;    // milliseconds
static constexpr u32 kMostWaitingCallers = 8; // per address
static constexpr u32 kMostStrikes = 2;
static constexpr u32 kMostStruckAddresses = 256;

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
        u64 mUser = 0; // 0: not proven yet
        bool mHasJoined = false;
        // Until he has proven his identity
        ServerQuestion mQuestion;
        u32 mAsked = 0; // milliseconds
        u8 mFresh[ExchangeKey::kSize];
        SessionSeal mGameSeal; // once he has joined
    };
    struct StruckAddress
    {
        u32 mAddress;
        u32 mCount;
        u32 mTime; // milliseconds, of the last strike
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
    DynamicArray<StruckAddress> mStruck; // oldest first
};
}

static u32 sLastPeer; // ids are never reused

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

/// Sends the question together with the acceptance, so that a player's first message is always the answer.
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
        mLink->Strike(mAddress); // otherwise such calls could fill the log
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
    if (mLink->mServer.mRemember)
    {
        mLink->mServer.mRemember(user, key);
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

/// Ends older links of a user. They are lost, though nobody has noticed it yet, or belong to another computer.
void SocketHostLink::EndFormerLinks(const Peer &newest)
{
    for (Peer &peer : mPeers)
    {
        if (&peer != &newest && peer.mUser == newest.mUser)
        {
            peer.Close(LinkCode::Replaced);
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

/// Finds a place for a caller, if need be that of another one who hasn't joined yet: silent callers can't keep others
/// out. Returns null if members hold all places.
SocketHostLink::Peer *SocketHostLink::FindPlaceFor(u32 address)
{
    const auto getWaiting = [](const Peer &peer) // or told to leave
    { return peer.IsClosed() || peer.HasJoined() ? 0 : peer.mAddress; };
    const auto getOwn = [&](const Peer &peer) { return getWaiting(peer) == address ? address : 0; };
    const bool isCrowded = std::ranges::count(mPeers, address, getWaiting) >= kMostWaitingCallers;
    Peer *place = isCrowded ? std::end(mPeers) : std::ranges::find_if(mPeers, &Peer::IsClosed);
    if (place == std::end(mPeers))
    {
        const auto getId = [](const Peer &peer) { return peer.mId; };
        place = mPeers +
                (isCrowded ? FindOldestOfCrowd(mPeers, getOwn, getId) : FindOldestOfCrowd(mPeers, getWaiting, getId));
        if (place == std::end(mPeers))
        {
            return nullptr;
        }
        place->Drop();
        place->OnClosed(LinkCode::TimedOut);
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
        AcceptCallers(); // last, after all waiting callers were heard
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
}
