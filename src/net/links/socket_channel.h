#pragma once

// One TCP connection, for either side.
//
// A member connects and says hello; the host accepts, or closes with the reason. The format of all messages:
//
//     u16 type      SocketMessage, or lower for the owner's messages
//     u16 length
//     u32 hash      of the data
//     data
//
// Once a player has been asked to authenticate, all messages of the owner are encrypted.

#include "core/containers/dynamic_array.h"
#include "net/links/link.h"
#include "net/links/socket_links.h"
#include "platform/network/sockets.h"
#include "platform/system/sealing.h"

namespace Kovra
{
inline constexpr u32 kSilentTime = 5000; // milliseconds before a silent caller is dropped: real members speak at once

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
    /// Tells the other end the reason; its answer closes the channel.
    void Close(LinkCode code);
    /// Closes the connection at once, without notifying the owner.
    void Drop();
    /// Encrypts the owner's messages in both directions, from the next one on.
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
    struct MessageHeader
    {
        u16 mType;
        u16 mLength;
        u32 mHash;
    };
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
    LinkCode mCode = LinkCode::Accepted; // reason for closing now or in the next update
    bool mHasFailed = false;
    // Milliseconds
    u32 mStart = 0;
    u32 mLastSent = 0;
    u32 mLastReceived = 0;
    u32 mLastReceivedFrame = 0;
    DynamicArray<u8> mOutgoing; // data that the system had no room for
    u32 mHeld = 0;
    u8 mIncoming[sizeof(MessageHeader) + kLargestSocketMessage + kSealSize];

    SealKeys mKeys;
    bool mIsSealed = false;
    u64 mSealedCount = 0;
    u64 mOpenedCount = 0;
};
}
