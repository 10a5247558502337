#pragma once

// What the online layer tells the program. Each event is handed to whoever has registered for its number, and the
// answer to a call also to whoever waits for that call; both only inside OnlineNode::RunEvents.

#include "platform/network/sockets.h"

namespace Kovra
{
/// Names a call whose answer comes later. 0: there is none.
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
    SocketAddress mServer; // with a port: he invites to this server, not to a lobby of the layer
};

enum class LobbyEntry : u32
{
    Entered = 1,
    Gone = 2,       // there is no such lobby, or nobody answers
    NotAllowed = 3, // nobody may join now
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

/// Data of the lobby have changed.
struct LobbyDataChangedEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::LobbyDataChanged;
    u64 mLobby;
    u64 mMember; // the lobby itself: its own data
    bool mIsKnown;
};

/// Somebody has come or gone. Whoever is told that he himself has gone is no longer inside.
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

/// Packets of somebody wait who was neither accepted nor sent anything. Again in each frame.
struct SessionWantedEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::SessionWanted;
    u64 mUser;
};

enum class SessionLoss : u32
{
    Gone = 1, // he has left, or his program has ended
    TimedOut = 4,
};

struct SessionLostEvent
{
    static constexpr OnlineEvent kId = OnlineEvent::SessionLost;
    u64 mUser;
    SessionLoss mReason;
};
}
