#pragma once

// Links carry the messages of a lobby between its host and the members, beside the packets of the game. The host has a
// DatagramLink, which serves many peers, each member a StreamLink. What is sent arrives once and in order.
//
// Update and Poll belong into each frame. Only they call the owner's functions, which mustn't destroy the link. Main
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
    NotTrusted = 3,
    TimedOut = 4,
    SendFailed = 5,
    WrongPassword = 6,
    OtherVersion = 7,
    // Others are the lobby's own.
};

inline constexpr u32 kLargestGreeting = 64;

/// Who has a host's link.
class DatagramLinkOwner
{
public:
    /// What whoever wants to join is told first, at most kLargestGreeting bytes.
    virtual Span<const u8> GetGreeting() { return {}; }
    /// May he join? `data` is what he gave to Connect. He isn't connected yet.
    virtual LinkCode CheckJoin(u32 peer, Span<const u8> data) = 0;
    virtual void OnPeerConnected(u32 peer) = 0;
    virtual void OnPeerClosed(u32 peer, LinkCode code) = 0;
    virtual void OnPeerMessage(u32 peer, u16 type, Span<const u8> data) = 0;

protected:
    ~DatagramLinkOwner() = default;
};

/// The host's side. Peers are named by numbers that are never used again.
class DatagramLink
{
public:
    virtual ~DatagramLink() = default;

    virtual bool Open(u16 port) = 0;
    /// All peers are told, the owner isn't.
    virtual void CloseAll() = 0;
    virtual void ClosePeer(u32 peer, LinkCode code) = 0;
    virtual void Update() = 0;
    virtual bool SendTo(u32 peer, u16 type, Span<const u8> data) = 0;
    /// False when it failed for one of them.
    virtual bool SendToAll(u16 type, Span<const u8> data) = 0;
    virtual bool SendToAllExcept(u32 peer, u16 type, Span<const u8> data) = 0;
    virtual u16 GetPort() const = 0;
    virtual u32 GetPeerCount() const = 0;
    virtual bool IsOpen() const = 0;
    /// Who he truly is, whatever his messages say. Without a user or an address: there is no such peer.
    virtual NetAddress GetPeerAddress(u32 peer) const = 0;
};

/// Who has a member's link.
class StreamLinkOwner
{
public:
    /// The host has greeted this machine, before anything is shown to him. `wish` is what Connect was given, and may
    /// be changed.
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

    /// `data` is shown to the host's CheckJoin. One's own user is fine: a host is a member too.
    virtual bool Connect(const NetAddress &address, u16 port, Span<const u8> data) = 0;
    /// The host hears why. Its owner is told when he has, or not at all when it's closed at once.
    virtual void Close(bool atOnce, LinkCode code) = 0;
    virtual void Poll() = 0;
    virtual bool Send(u16 type, Span<const u8> data) = 0;
    virtual LinkState GetState() const = 0;
};
}
