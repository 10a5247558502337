#pragma once

// Takes all members of a lobby into the game together, and back.
//
//     menus    all are ready: the host counts down
//              each machine begins the network game, and connects to the host
//     level    when all are connected
//     menus    the lobby again, with the remaining members
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;
struct NetAddress;
class Transport;

/// A step of start-up: connects levels to the lobby.
void StartLobbyGames();
void StopLobbyGames();

/// Makes this machine visible to others. Call it when a multiplayer menu opens; repeated calls do nothing. Returns
/// false if there is no online layer.
bool InitLobbyController();
/// Call it when those menus have closed and no lobby is open.
void ShutdownLobbyController();

/// Once a frame, in all states of the program
void UpdateLobbies();
/// Once a frame in the menus. Returns true if the level must start.
bool UpdateLobbyController();

// The countdown
/// Seconds until the match starts; below 0 without a countdown.
f32 GetMatchCountdown();
/// Host: returns true if a match could start once all are ready.
bool CanLaunchMatch();
/// Host: starts the match without waiting for players who aren't ready.
void ForceMatchStart();
bool IsMatchStartForced();

/// Leaves the running game at the player's request. A guest also leaves the lobby; the host takes everybody back to it.
void QuitNetworkGame();
/// Returns true on the host while all members have the results of a mission before them, or are back in the lobby.
bool CanGoOnTogether();
/// Takes all members back to the lobby, and from there into the next game without waiting for them to be ready.
void GoOnTogether();
/// Call it when the program returns from the level to the menus, or quits.
void LeaveLobbyGame();
// Allow or forbid joining the running level. Closed while it loads or ends, and during cutscenes.
void OpenLobbyGame();
void CloseLobbyGame();
/// Call it when the game has ended and this player was still in it. A lost mission doesn't count as finished.
void FinishLobbyGame();

// For net/game/network_game.cpp
/// True while this machine plays or starts the game of its lobby.
bool IsLobbyGame();
Transport *MakeLobbyTransport();
/// Returns the address of the game's host. outPort is 0 unless the host is a dedicated server, to which this machine
/// must prove its player's identity.
NetAddress GetLobbyHost(u16 &outPort);
DisconnectReason CheckLobbyJoiner(u64 user);
/// Host: records that the user has connected, and the id of the player in the game.
void NoteLobbyPlayer(u64 user, EntityId player);
void NoteLobbyPing(EntityId player, u32 roundTrip); // milliseconds
}
