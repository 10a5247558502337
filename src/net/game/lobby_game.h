#pragma once

// From a lobby into the game, all together, and back into it.
//
//     menus    all are ready: the host counts down
//              each machine begins the network game, and connects to the host
//     level    when all are connected
//     menus    the lobby again, with who is still there
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;
struct NetAddress;
class Transport;

/// Start-up: levels heed the lobby that they are played from.
void StartLobbyGames();
void StopLobbyGames();

/// When the pages of games with others open: from now on others can see this machine. Nothing when that has been done.
/// False when there is no online layer.
bool InitLobbyController();
/// When they have closed, and no lobby is open.
void ShutdownLobbyController();

/// Each frame, in all states of the program
void UpdateLobbies();
/// Each frame in the menus. True: the level begins.
bool UpdateLobbyController();

// The countdown
/// Seconds until the match starts; below 0 when nothing counts down.
f32 GetMatchCountdown();
/// Host: a match could start now, if all were ready.
bool CanLaunchMatch();
/// Host: without waiting for who isn't ready.
void ForceMatchStart();
bool IsMatchStartForced();

/// The player wants to leave the running game. A guest leaves the lobby with it; the host takes all back to it.
void QuitNetworkGame();
/// The program leaves the level for the menus.
void LeaveLobbyGame();
// Whether others may come into the running level: not while it loads or ends, nor into a scene.
void OpenLobbyGame();
void CloseLobbyGame();
/// It has come to its end, and this player was still there.
void FinishLobbyGame();

// For net/game/network_game.cpp
/// This machine plays, or begins to, the game of its lobby.
bool IsLobbyGame();
Transport *MakeLobbyTransport();
/// Where its host is. With a port when that is a server, whom this machine has to prove who plays here.
NetAddress GetLobbyHost(u16 &outPort);
DisconnectReason CheckLobbyJoiner(u64 user);
/// Host: he is connected, and his player has that id.
void NoteLobbyPlayer(u64 user, EntityId player);
void NoteLobbyPing(EntityId player, u32 roundTrip); // milliseconds
}
