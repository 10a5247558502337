#pragma once

// Players of other machines on their way into the host's world: all who start a level together, and who come later.
// Each machine says when it has loaded the level (MessageId::PlayerReady). Then it gets the state of all entities, a
// few at a time while its line has room, and its player a character.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

void StartJoiningPlayers();
void StopJoiningPlayers();

/// The level is left or begins again: everybody has to say anew that he is ready.
void ForgetJoiningPlayers();
/// Host: somebody plays from now on, and nobody else has his id.
void NoteJoiningMachine(EntityId player);
void ForgetJoiningPlayer(EntityId player);
/// The network game ends.
void ForgetNetworkPlayers();

/// Host: the world has started, so that its entities have states to send.
void LetPlayersIn();
/// Host, each frame.
void CatchUpJoiningPlayers();

/// Host: all machines that play have loaded the level, or the others have waited long enough.
bool AreOtherPlayersReady();
/// The others: the host's level runs, and they know its state.
bool IsHostReady();
/// This machine has loaded a level. The host hears in which world, so that he doesn't take it for another one.
void TellHostThatReady(const EntityMessage &message);
/// He knows the world, or is being told. Before that its changes mean nothing to him.
bool IsPlayerInWorld(EntityId player);

// The ids of entities begin anew with each world, so that what was said in the last one would meet others.

/// The host's level has begun again. time: when, by the host's clock; the host itself needn't say.
void CountRestart(f32 time);
bool IsOfThisWorld(const EntityMessage &message, i32 machine);
}
