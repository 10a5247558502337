#pragma once

// The game over the network: sends entity messages to other machines and receives theirs. It begins and ends with
// StartNetworkGame and ResetMessageRouting (entity/core/machine_table.h).
//
//     host                                        guest
//     StartNetworkGame, level loads               SetGameHost, StartNetworkGame: asks to join
//     accepts the guest, assigns an id        ->  gets its id, loads the level, creates its player object
//     sends the world (joining_players.h)     ->  level runs
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;
class NetworkDriver;

/// A step of start-up: enables network games.
void StartNetworkGames();
void StopNetworkGames();

/// Sets the host that this machine joins next: "192.168.1.5:3658".
void SetGameHost(const char *address);
/// Sets the port of the next game; 0: the default one, or the next free one.
void SetGamePort(u16 port);

/// Returns null outside network games.
NetworkDriver *GetNetworkDriver();
/// Round-trip time to the host, in seconds.
f32 GetNetworkLatency();
/// Seconds that a message from the host takes, which the game clock accounts for. 0 until measured.
f32 GetDelayFromHost();
/// Round-trip time between host and player in milliseconds; -1: not measured yet.
i32 GetPlayerPing(EntityId player);
/// Why this machine was disconnected; None while it is in the game or still joining.
DisconnectReason GetNetworkEnd();
/// Host: disconnects the player's machine, which shows the reason. Does nothing for local players.
void DisconnectPlayer(EntityId player, DisconnectReason reason);

// Steps of a frame, in this order (flow/network_steps.cpp)
void UpdateNetworkConnections();
void PostMessagesOfOthers();
void SendChangedStates();  // host, at a tick
void SendQueuedMessages(); // at a tick

/// Makes all states be sent in full again. Call it when another world begins.
void ForgetReplicatedStates();
}
