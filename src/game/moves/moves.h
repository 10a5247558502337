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
/// A step of start-up: hooks of the characters, console names.
void StartMoves();
/// An update task: moves of all characters, then their bodies.
void UpdateMoves();

/// A player's own machine may say that his character begins this move.
bool MayPlayersBegin(NameHash move);
}
