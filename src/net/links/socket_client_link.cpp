#include "net/links/server_handshake.h"
#include "net/links/session_seal.h"
#include "net/links/socket_channel.h"
#include "net/links/socket_links.h"
#include "platform/system/signatures.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace Kovra
{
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
    // Until the server has asked for his identity
    ExchangeKey mFresh;
    u64 mServer = 0; // the expected server; 0: any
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

/// Sends the join request together with the answer, so that only this server can read it.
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

StreamLink *MakeSocketClientLink(StreamLinkOwner &owner, const SigningKey *key)
{
    return new (std::nothrow) SocketClientLink(owner, key);
}
}
