#pragma once

// The player of this machine during a level: the object that receives his messages, and his character.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class PlayerObjectBase;

/// Replaces the existing one. Creates none on a machine without players.
void CreateLocalPlayerObject();
void DestroyLocalPlayerObject();
/// Returns null outside levels.
PlayerObjectBase *GetLocalPlayerObject();

/// Returns kNoEntity if he has none.
EntityId FindLocalCharacter();

/// Call it when a level begins: gives the player a character, unless a checkpoint had one for him. If he gets none, the
/// fly camera starts.
void SpawnLocalPlayer();
/// Uses the first start point that is active. Returns false if there is none, or if the player's character is alive.
bool SpawnPlayer(EntityId player);

/// Host: returns the number of players that the level is made for: all who are in the game, even if still loading, or
/// the number in the server's settings. 1 outside co-op games.
u32 CountCompany();

/// Host: returns true if any player is in a situation that can't be resumed from a checkpoint.
bool IsAnyPlayerBusy();
}
