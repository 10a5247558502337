#pragma once

#include "core/types.h"

namespace Kovra
{
/// Why a game ended early. The numbers are sent between machines.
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
    JoiningClosed = 24, // the running game accepts no more players
    LobbyGone = 25,
    ClientQuit = 27,
    LatencyTooHigh = 28,
};

/// Format of the text's key. The menus have texts for the reasons that the player can do something about.
inline constexpr char kDisconnectTextKey[] = "Lobby_NDR_%d";

/// Returns "" for numbers without a name.
const char *DisconnectReasonName(DisconnectReason reason);
}
