#pragma once

// The game over the network: what entities say to other machines leaves here, and what those say comes in. It begins
// and ends with StartNetworkGame and ResetMessageRouting (entity/core/machine_table.h).
//
//     host                                        who joins
//     StartNetworkGame, level loads               SetGameHost, StartNetworkGame: asks to be let in
//     lets him in, gives him an id            ->  has an id, loads the level, makes his player object
//     brings him up to date (joining_players.h) -> level runs
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;
class NetworkDriver;

/// Start-up: network games are possible from now on.
void StartNetworkGames();
void StopNetworkGames();

/// Whose game this machine joins next: "192.168.1.5:3658".
void SetGameHost(const char *address);
/// The port of the next game; 0: the default one, or the next that is free.
void SetGamePort(u16 port);

/// Null outside network games.
NetworkDriver *GetNetworkDriver();
/// Seconds from the host to here and back.
f32 GetNetworkLatency();
/// Seconds that a message of the host takes. 0 before it was measured: the game clock goes by it.
f32 GetDelayFromHost();
/// Milliseconds from the host to a player and back; -1: not measured yet.
i32 GetPlayerPing(EntityId player);
/// Why this machine is out of the game; None while it is in, or still asks.
DisconnectReason GetNetworkEnd();
/// Host: puts him out with his machine, whose player reads why. Nothing for players of this machine.
void DisconnectPlayer(EntityId player, DisconnectReason reason);

// Steps of a frame, in this order (flow/network_steps.cpp)
void UpdateNetworkConnections();
void PostMessagesOfOthers();
void SendChangedStates();  // host, at a tick
void SendQueuedMessages(); // at a tick

/// All states go whole again: another world begins.
void ForgetReplicatedStates();
}
