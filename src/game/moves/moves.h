#pragma once

// What characters do, and how the player has them do it.
//
// player/ reads the controls and sets look, speed and posture of the player's character. locomotion/ knows what the
// surroundings offer, and moves the bodies. framework/ runs the moves, such as crouching or vaulting: actions that take
// a character over for a while. Each stands in a file of moves/, and in the table of move_table.cpp.
//
//     StartMoves();                                  // start-up
//     SelectPlayerActionMaps(), RunPlayerSteps();    // each frame, after the input (player_step.h)
//     UpdateMoves();                                 // after the entities, before physics
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

/// A step of start-up: console names, the player's part of checkpoints.
void StartMoves();
/// An update task: moves of all characters, then their bodies.
void UpdateMoves();

/// A character is controlled on this machine from now on, or no more: the player's gets his keys and a camera. May come
/// for one that has them.
void GiveToLocalPlayer(ActorClient &character);
void TakeFromLocalPlayer(ActorClient &character);

/// An enemy sits behind something. Players do it by their stance (IsOutOfCover).
bool IsInAiCover(const ActorClient &character);

/// A player's own machine may say that his character begins this move.
bool MayPlayersBegin(NameHash move);
}
