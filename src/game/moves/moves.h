#pragma once

// Actions of characters, and how the player controls them.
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

/// Call them when control of a character on this machine begins, and when it ends. This machine's player gets keys and
/// a camera. GiveToLocalPlayer may be called for a character that has them.
void GiveToLocalPlayer(ActorClient &character);
void TakeFromLocalPlayer(ActorClient &character);

/// Returns true if an enemy sits in cover. Players do so by their stance (IsOutOfCover).
bool IsInAiCover(const ActorClient &character);

/// Returns true if a player's own machine may begin this move for his character.
bool MayPlayersBegin(NameHash move);
}
