#pragma once

// Exchanges leaderboard scores between the players of a lobby. Each member sends a signed file of the boards
// (leaderboards.h) on entering the lobby, and on returning from a game.
//
//     member -> host: own file, may be empty      host -> all: the same file
//                                                 host -> member: the files of all other members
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

    /// Once a frame
    void Update();
    /// sender: null if sent by the host.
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
    bool mHasSentOwn = false; // since this machine entered the lobby
    Told mTold[kLobbyCapacity];
};

/// The program's only instance.
BoardExchange &GetBoardExchange();
}
