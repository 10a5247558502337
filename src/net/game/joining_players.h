#pragma once

// Brings players of other machines into the host's world, at the start of a level or later. Each machine reports when
// it has loaded the level (MessageId::PlayerReady). Then the host sends it the state of all entities, a few at a time
// as its connection allows, and gives its player a character.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

void StartJoiningPlayers();
void StopJoiningPlayers();

/// Call it when the level ends or restarts: all machines must report ready again.
void ForgetJoiningPlayers();
/// Host: registers a player who has joined. Clears the team and score of an earlier player with the same id.
void NoteJoiningMachine(EntityId player);
void ForgetJoiningPlayer(EntityId player);
/// Call it when the network game ends.
void ForgetNetworkPlayers();

/// Host: starts sending the world to waiting players. Call it once its entities have states.
void LetPlayersIn();
/// Host: once a frame.
void CatchUpJoiningPlayers();

/// Host: returns true once all players' machines have loaded the level, or the others have waited long enough.
bool AreOtherPlayersReady();
/// Guests: returns true once the host's level is running and this machine has its state.
bool IsHostReady();
/// Tells the host that this machine has loaded the level. Includes the number of restarts, so that the host can ignore
/// reports from before a restart.
void TellHostThatReady(const EntityMessage &message);
/// Returns true if the player has the world's state or is receiving it. Before that, changes are of no use to the
/// player.
bool IsPlayerInWorld(EntityId player);

// Entity ids are reused in each world, so messages from the previous one would reach the wrong entities.

/// Counts a restart of the host's level. time: of the restart, by the host's clock; unused on the host.
void CountRestart(f32 time);
bool IsOfThisWorld(const EntityMessage &message, i32 machine);
}
