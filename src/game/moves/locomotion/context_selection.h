#pragma once

namespace Kovra
{
class CharacterLocomotion;

/// "Player.ContextMovePrompted": the player is told what he could do. Else only his key looks for it.
extern bool gIsContextMovePrompted;

/// What the surroundings offer, in the locomotion's action. The player's key for it starts it. Once a frame, for
/// characters that may do something.
void UpdateContextAction(CharacterLocomotion &loco);
}
