#pragma once

// The game's side of the network runs from the frame, in two steps. Single-player games need them too: they bring the
// state of the entities to what the player sees and hears. Steps that only network games need are marked in
// network_steps.cpp.
//
// Main thread.

namespace Kovra
{
/// Call when the world starts: the local player's machine learns of all entities, and the next send step sends all
/// states.
void BeginNetworkPlay();

/// Call early in the frame: counts the time to the next tick. Every 0.09 s all entities send their state.
void NetworkMessageStep();

/// Call late in the frame, after everything that changes entities.
void NetworkSendStep();

/// Sends all queued messages at once. For levels that load or wait for other players, when no ticks are counted.
void FlushNetworkSendQueues();
}
