#pragma once

// Players of other machines on their way into the host's world: all who start a level together, and who come later.
// Each machine says when it has loaded the level (MessageId::PlayerReady). Then it gets the state of all entities, a
// few at a time while its line has room, and its player a character.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void StartJoiningPlayers();
void StopJoiningPlayers();

/// The level is left or begins again: everybody has to say anew that he is ready.
void ForgetJoiningPlayers();
void ForgetJoiningPlayer(EntityId player);

/// Host: the world has started, so that its entities have states to send.
void LetPlayersIn();
/// Host, each frame.
void CatchUpJoiningPlayers();

/// Host: all machines that play have loaded the level.
bool AreOtherPlayersReady();
/// The others: the host's level runs, and they know its state.
bool IsHostReady();
/// This machine has loaded a level, and told the host so.
void WaitForHost();
/// He knows the world, or is being told. Before that its changes mean nothing to him.
bool IsPlayerInWorld(EntityId player);
}
