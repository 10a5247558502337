#pragma once

// Events of the online layer. Each one goes to all callbacks registered for its number, and the answer to a call also
// to the callback that waits for it. This happens only inside OnlineNode::RunEvents.

#include "platform/network/sockets.h"

namespace Kovra
{
/// Identifies a call whose answer comes later. 0: none.
using CallId = u64;

enum class OnlineEvent : i32
{
    Invited = 503,
    LobbyEntered = 504,
    LobbyDataChanged = 505,
    LobbyMemberChanged = 506,
    LobbiesFound = 510,
    LobbyCreated = 513,
    SessionWanted = 1202,
    SessionLost = 1203,
};

struct InvitedEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::Invited;
    u64 mInviter;
    u64 mLobby;
    SocketAddress mServer; // if it has a port, the invitation is to this server, not to a lobby of the layer
};

enum class LobbyEntry : u32
{
    Entered = 1,
    Gone = 2,       // no such lobby, or no answer
    NotAllowed = 3, // joining is currently closed
    Full = 4,
    Failed = 5,
};

/// The answer to JoinLobby.
struct LobbyEnteredEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::LobbyEntered;
    u64 mLobby;
    LobbyEntry mResponse;
};

/// The lobby's data has changed.
struct LobbyDataChangedEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::LobbyDataChanged;
    u64 mLobby;
    u64 mMember; // the lobby's own id for data of the lobby itself
    bool mIsKnown;
};

/// A user has joined or left. If it is this machine's own user who has left, this machine is no longer a member.
struct LobbyMemberChangedEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::LobbyMemberChanged;
    u64 mLobby;
    u64 mUser;
    bool mHasEntered;
};

/// The answer to OnlineLobbies::Search.
struct LobbiesFoundEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::LobbiesFound;
    u32 mCount;
};

/// The answer to CreateLobby.
struct LobbyCreatedEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::LobbyCreated;
    u64 mLobby; // 0: it failed
};

/// Packets are waiting from a user who was neither accepted nor sent anything. Repeated in each frame.
struct SessionWantedEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::SessionWanted;
    u64 mUser;
};

enum class SessionLoss : u32
{
    Gone = 1, // the user has left, or the program has ended
    TimedOut = 4,
};

struct SessionLostEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::SessionLost;
    u64 mUser;
    SessionLoss mReason;
};
}
