#pragma once

// What a server and one of its players have agreed on while he joined its lobby. It also seals the packets of their
// game (net/packets/sealed_transport.h), and proves whose they are.
//
// Main thread.

#include "platform/network/sockets.h"
#include "platform/system/sealing.h"

namespace Kovra
{
/// Belongs to the link, and ends with it.
class SessionSeal
{
public:
    SessionSeal() = default;
    ~SessionSeal() { End(); }
    SessionSeal(const SessionSeal &) = delete;
    SessionSeal &operator=(const SessionSeal &) = delete;

    /// `user` is who is at the other end.
    void Begin(u64 user, const SealKeys &linkKeys);
    void End();

    /// Null when there is none.
    static SessionSeal *FindByUser(u64 user);
    static SessionSeal *FindByToken(u32 token);
    static SessionSeal *FindByAddress(const SocketAddress &address);

    u64 mUser = 0;
    DatagramSeal mSeal;
    SocketAddress mAddress; // where his packets last came from

private:
    u32 mOwnToken = 0;
};
}
