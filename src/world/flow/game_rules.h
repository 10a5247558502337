#pragma once

// The session of a game, and what the flow of a level needs of its rules. The rules run on the machine that owns the
// game; messages to them come to HandleGameMessage there, and what they decide to OnGameMessageReceived everywhere.
//
// Main thread.

#include "entity/messages/message_ids.h"

namespace Kovra
{
class PlayerObjectBase;
struct EntityMessage;

/// From the game settings. Entities and messages need one. False without memory.
bool StartGameSession();
/// Nothing when there is one.
void EnsureGameSession();

bool HandleGameMessage(const EntityMessage &message);
bool OnGameMessageReceived(const EntityMessage &message);

/// How the last level ended.
const EndGamePayload &GetLevelResult();

/// Replaces the one there is. None is made on a machine without players.
void CreateLocalPlayerObject();
void DestroyLocalPlayerObject();
/// Null outside levels.
PlayerObjectBase *GetLocalPlayerObject();
}
