#pragma once

// The game's side of the network runs from the frame, in two steps. A game on this machine alone needs them too: they
// bring the state of the entities to what the player sees and hears. What only a network game does has its line in
// network_steps.cpp.
//
// Main thread.

namespace Kovra
{
/// When the world starts: the local player's machine learns of all entities, and the next send step sends all states.
void BeginNetworkPlay();

/// Early in the frame: counts the time to the next tick. Every 0.09 s all entities send their state.
void NetworkMessageStep();

/// Late in the frame, after everything that changes entities.
void NetworkSendStep();

/// While a level loads or waits for others no ticks are counted: what is to be said goes at once.
void FlushNetworkSendQueues();
}
