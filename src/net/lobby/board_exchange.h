#pragma once

// Who meets in a lobby takes the others' scores home: each member sends his signed file of the boards
// (leaderboards.h) when he comes into the lobby, also back from a game.
//
//     member -> host: his own file, or nothing     host -> all: the same
//                                                  host -> member: those of everybody else who is there
//
// Main thread.

#include "net/lobby/lobby_messages.h"

namespace Kovra
{
class Lobby;

class BoardExchange
{
public:
    explicit BoardExchange(Lobby &lobby) : mLobby(lobby) {}

    /// Each frame
    void Update();
    /// sender: null for the host.
    void HandleMessage(Span<const u8> data, const LobbyMember *sender);

private:
    bool MayTell(u64 user);

    struct Told
    {
        u64 mUser = 0;
        u32 mTime = 0;  // milliseconds
        u32 mCount = 0; // since then
    };

    Lobby &mLobby;
    bool mHasSentOwn = false; // since this machine came into the lobby
    Told mTold[kLobbyCapacity];
};

/// The program's.
BoardExchange &GetBoardExchange();
}
