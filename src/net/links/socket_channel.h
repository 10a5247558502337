#pragma once

// One stream over TCP, of either side.
//
// A member calls and says hello; the host accepts him or closes with the reason. All messages look like this:
//
//     u16 type      SocketMessage, or the owner's own below those
//     u16 length
//     u32 hash      of the data
//     data
//
// Once a player has been asked who he is, all messages of the owner are sealed.

#include "core/containers/dynamic_array.h"
#include "net/links/link.h"
#include "net/links/socket_links.h"
#include "platform/network/sockets.h"
#include "platform/system/sealing.h"

namespace Kovra
{
inline constexpr u32 kSilentTime = 5000; // milliseconds, of a caller: whoever means it speaks at once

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
