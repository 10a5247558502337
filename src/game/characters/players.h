#pragma once

// The player of this machine as the flow of a level sees him: the object that his messages reach, and his character.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class PlayerObjectBase;

/// Replaces the one there is. None is made on a machine without players.
void CreateLocalPlayerObject();
void DestroyLocalPlayerObject();
/// Null outside levels.
PlayerObjectBase *GetLocalPlayerObject();

/// kNoEntity when he has none.
EntityId FindLocalCharacter();

/// When a level begins: the player gets a character, unless a checkpoint had one for him. He sees through the
/// fly camera.
void SpawnLocalPlayer();
/// At the first start point that is active. False when there is none, and for a player whose character lives.
bool SpawnPlayer(EntityId player);

/// Host: how many the level is made for: all who are in the game, also who still loads, or as many as the server's
/// settings say. 1 outside games with friends.
u32 CountCompany();

/// Host: with something that can't be taken up again from a checkpoint.
bool IsAnyPlayerBusy();
}
