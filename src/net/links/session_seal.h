#pragma once

// The session keys that a server and a player agreed on when the player joined the lobby. They also encrypt and
// authenticate the packets of their game (net/packets/sealed_transport.h).
//
// Main thread.

#include "platform/network/sockets.h"
#include "platform/system/sealing.h"

namespace Kovra
{
/// Owned by the link, and ends with it.
class SessionSeal
{
public:
    SessionSeal() = default;
    ~SessionSeal() { End(); }
    SessionSeal(const SessionSeal &) = delete;
    SessionSeal &operator=(const SessionSeal &) = delete;

    /// `user`: the user at the other end.
    void Begin(u64 user, const SealKeys &linkKeys);
    void End();

    /// These return null if there is none.
    static SessionSeal *FindByUser(u64 user);
    static SessionSeal *FindByToken(u32 token);
    static SessionSeal *FindByAddress(const SocketAddress &address);

    u64 mUser = 0;
    DatagramSeal mSeal;
    SocketAddress mAddress; // source of the user's latest packet

private:
    u32 mOwnToken = 0;
};
}
