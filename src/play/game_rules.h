#pragma once

// The session of a game, and its rules. Messages to the rules go to the machine that owns the game; their results are
// sent to all machines, this one included. Two tables in game_rules.cpp list the handler of each message.
//
// Main thread.

#include "entity/core/machine_table.h"
#include "entity/messages/message_ids.h"

namespace Kovra
{
/// Starts a session by the game settings. Entities and messages need one. Returns false if out of memory.
bool StartGameSession();
/// Starts a session unless there is one.
void EnsureGameSession();

// Each owner of a subject sets its handler at start-up; null removes it. Handlers must not trust the payload: it may
// come from another machine. Return false if the message has no row or another owner.
bool SetGameRule(MessageId id, EntityMessageHandler handler);   // on the machine that owns the game
bool SetGameNotice(MessageId id, EntityMessageHandler handler); // on every machine

// Return true if the message was handled.
bool HandleGameMessage(const EntityMessage &message);
bool OnGameMessageReceived(const EntityMessage &message);

/// Why a multiplayer game is over; numbers of EndGamePayload.
enum class GameOutcome : u32
{
    TimeIsUp = 1,
    TooFewPlayers = 3,
    HostLeaves = 4,
    AllDead = 5,
    ScoreReached = 7,
    None = 9,
};

/// How the last level ended.
const EndGamePayload &GetLevelResult();
}
