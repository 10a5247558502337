#pragma once

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;
struct Vector3;

/// "Player.ContextMovePrompted": the player is told what he could do. Else only his key looks for it.
extern bool gIsContextMovePrompted;

/// What the surroundings offer, in the locomotion's action. The player's key for it starts it. Once a frame, for
/// characters that may do something.
void UpdateContextAction(CharacterLocomotion &loco);
/// He needs one on a wall, at a gun and for a body. From loading he takes it away.
bool HasFreeHand(const ActorClient &character);
/// For who has no player: over the low wall in a direction, which is level and of length 1. False without one in reach.
bool VaultAhead(ActorClient &character, const Vector3 &direction);
}
