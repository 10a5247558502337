#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;
struct Vector3;

/// "Player.ContextMovePrompted": shows the player what he could do. Otherwise the game checks only when he presses the
/// key.
extern bool gIsContextMovePrompted;
inline constexpr u32 kPromptInterval = 8; // frames between searches that only serve the prompt

/// Sets the locomotion's action to what the surroundings offer. The player's key for it starts the action. Once a
/// frame, for characters that may do something.
void UpdateContextAction(CharacterLocomotion &loco);
/// Sets the locomotion's action if the character can climb or vault something in this direction, a level unit vector.
/// Keeps an action that is already set.
void RunActionProbes(CharacterLocomotion &loco, const Vector3 &direction);
/// Returns true if he has a free hand, as he needs on a wall, at a gun and for a body. He interrupts reloading for it.
bool HasFreeHand(const ActorClient &character);
/// For characters without a player: vaults the low wall in a direction, a level unit vector. Returns false if there is
/// none in reach.
bool VaultAhead(ActorClient &character, const Vector3 &direction);
}
