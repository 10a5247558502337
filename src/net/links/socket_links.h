#pragma once

// Both sides of links over TCP, for servers that are reached by their address. A server asks each player who he is
// (server_handshake.h), and lets nobody in before he has proved it. What they say after that is sealed.

#include "net/links/link.h"

namespace Kovra
{
struct PublicKey;
struct SigningKey;

inline constexpr u32 kMostSocketPeers = 32;
inline constexpr u32 kLargestSocketMessage = 1024; // a longer one ends the link

/// Of this machine, where a server listens: "-ip=10.0.0.7", else at all of them.
u32 GetListeningAddress(bool thisMachineOnly);

struct SocketServer
{
    /// The server's own, which outlives the link. Null: it doesn't ask, and GetPeerAddress has no users.
    const SigningKey *mKey = nullptr;
    u32 mAddress = 0; // of this machine, where it listens. 0: at all
    /// Whether the user with that key is the one who had his number before. Null: whoever has the number.
    bool (*mIsSameAsBefore)(u64 user, const PublicKey &key) = nullptr;
    void (*mRemember)(u64 user, const PublicKey &key) = nullptr; // he has joined
};

/// Null when there is no memory. The caller deletes it.
DatagramLink *MakeSocketHostLink(DatagramLinkOwner &owner, const SocketServer &server = {});
/// The key outlives the link. With one it speaks only to servers that ask, without one to none of them. Connect takes
/// the server's user, too, when it's known who must answer.
StreamLink *MakeSocketClientLink(StreamLinkOwner &owner, const SigningKey *key = nullptr);
}
