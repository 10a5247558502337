#pragma once

// Both sides of links over TCP, for servers that are reached by their address. A server authenticates each player
// (server_handshake.h) before letting the player in. All later messages are encrypted.

#include "net/links/link.h"

namespace Kovra
{
struct PublicKey;
struct SigningKey;

inline constexpr u32 kMostSocketPeers = 32;
inline constexpr u32 kLargestSocketMessage = 1024; // a longer one ends the link

/// Returns this machine's address on which a server listens: "-ip=10.0.0.7", else 0 for all of them.
u32 GetListeningAddress(bool thisMachineOnly);

struct SocketServer
{
    /// The server's own key, which must outlive the link. If null, players aren't authenticated, and GetPeerAddress has
    /// no users.
    const SigningKey *mKey = nullptr;
    u32 mAddress = 0; // address of this machine to listen on; 0: all
    /// Returns true if the key is the one known for that user id. If null, any key with that id is accepted.
    bool (*mIsSameAsBefore)(u64 user, const PublicKey &key) = nullptr;
    void (*mRemember)(u64 user, const PublicKey &key) = nullptr; // called when a user has joined
};

/// Returns null if out of memory. The caller deletes the link.
DatagramLink *MakeSocketHostLink(DatagramLinkOwner &owner, const SocketServer &server = {});
/// The key must outlive the link. With a key it connects only to servers that authenticate players, without one only to
/// others. Connect's address may name the server's user: then only that one may answer.
StreamLink *MakeSocketClientLink(StreamLinkOwner &owner, const SigningKey *key = nullptr);
}
