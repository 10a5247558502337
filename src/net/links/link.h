#pragma once

// Links carry the messages of a lobby between its host and the members, separately from the packets of the game. The
// host has a DatagramLink, which serves many peers, each member a StreamLink. Messages arrive once and in order.
//
// Call Update and Poll once a frame. Only they call the owner's functions, which must not destroy the link. Main
// thread.

#include "core/types.h"
#include "net/packets/address.h"

namespace Kovra
{
inline constexpr u16 kLobbyLinkPort = 27010;
inline constexpr u32 kLargestLinkMessage = 2032;

/// Why a link has ended, or a join was refused.
enum class LinkCode : u16
{
    Accepted = 0,
    Failed = 1,
    HostClosed = 2,
    Kicked = 3,
    TimedOut = 4,
    SendFailed = 5,
    Full = 6,
    OtherVersion = 7,
    GameIsClosed = 9,
    WrongPassword = 11,
    VotedOut = 13,
    Replaced = 14, // the user has connected from another computer
    MustWait = 15, // too many joins from this address: the program asks again
    NotTrusted = 16,
};

inline constexpr u32 kLargestGreeting = 64;

/// The owner of a host's link.
class DatagramLinkOwner
{
public:
    /// Returns the data that a joining peer gets first, at most kLargestGreeting bytes.
    virtual Span<const u8> GetGreeting() { return {}; }
    /// Decides whether the peer may join. `data` is what the peer passed to Connect. The peer isn't connected yet.
    virtual LinkCode CheckJoin(u32 peer, Span<const u8> data) = 0;
    virtual void OnPeerConnected(u32 peer) = 0;
    virtual void OnPeerClosed(u32 peer, LinkCode code) = 0;
    virtual void OnPeerMessage(u32 peer, u16 type, Span<const u8> data) = 0;

protected:
    ~DatagramLinkOwner() = default;
};

/// The host's side. Peers have numbers that are never reused.
class DatagramLink
{
public:
    virtual ~DatagramLink() = default;

    virtual bool Open(u16 port) = 0;
    /// Notifies all peers, but not the owner.
    virtual void CloseAll() = 0;
    virtual void ClosePeer(u32 peer, LinkCode code) = 0;
    virtual void Update() = 0;
    virtual bool SendTo(u32 peer, u16 type, Span<const u8> data) = 0;
    /// Returns false if sending failed for any peer.
    virtual bool SendToAll(u16 type, Span<const u8> data) = 0;
    virtual bool SendToAllExcept(u32 peer, u16 type, Span<const u8> data) = 0;
    virtual u16 GetPort() const = 0;
    virtual u32 GetPeerCount() const = 0;
    virtual bool IsOpen() const = 0;
    /// Returns the peer's verified identity, whatever its messages claim. Without a user or an address there is no such
    /// peer.
    virtual NetAddress GetPeerAddress(u32 peer) const = 0;
};

/// The owner of a member's link.
class StreamLinkOwner
{
public:
    /// Called with the host's greeting, before the host gets `wish`, the data passed to Connect. The owner may change
    /// it.
    virtual void OnGreeted([[maybe_unused]] u64 host, [[maybe_unused]] Span<const u8> greeting,
                           [[maybe_unused]] Span<u8> wish)
    {
    }
    virtual void OnLinkClosed(LinkCode code) = 0;
    virtual void OnLinkMessage(u16 type, Span<const u8> data) = 0;

protected:
    ~StreamLinkOwner() = default;
};

enum class LinkState : u8
{
    Idle,
    Connecting,
    Connected,
};

/// A member's side.
class StreamLink
{
public:
    virtual ~StreamLink() = default;

    /// `data` is passed to the host's CheckJoin. The address may be this machine's own user: a host is a member too.
    virtual bool Connect(const NetAddress &address, u16 port, Span<const u8> data) = 0;
    /// Tells the host the reason. The owner is notified once the host has received it, or never if closed at once.
    virtual void Close(bool atOnce, LinkCode code) = 0;
    virtual void Poll() = 0;
    virtual bool Send(u16 type, Span<const u8> data) = 0;
    virtual LinkState GetState() const = 0;
};
}
