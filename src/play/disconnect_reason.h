#pragma once

#include "core/types.h"

namespace Kovra
{
/// Why a game ended before its time. Other machines send these numbers.
enum class DisconnectReason : u32
{
    None,
    Unknown,
    ServerQuit,
    ServerKick,
    Voted,
    Checksum,
    Cheating,
    AuthDenied,
    ServerFull,
    Password,
    Version,
    Timeout,
    NetworkingError,
    ServerReset,
    WrongChallengeResponse,
    ClientReset,
    ConnectionDropped,
    ProfileLoggedOut,
    FailedToListServer,
    Idle,
    LinkFailed = 20, // to the lobby's host
    NotInLobby = 21,
    JoiningClosed = 24, // nobody may join the game that runs
    LobbyGone = 25,
    ClientQuit = 27,
    LatencyTooHigh = 28,
};

/// Of the text that the player reads; the menus' texts have it for those that he can do something about.
inline constexpr char kDisconnectTextKey[] = "Lobby_NDR_%d";

/// "" for numbers without a name.
const char *DisconnectReasonName(DisconnectReason reason);
}
