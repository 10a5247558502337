#pragma once

// The session of a game, and its rules. Messages to the rules come to the machine that owns the game; what they decide
// is told to all machines, this one included. Two tables in game_rules.cpp say who handles which message.
//
// Main thread.

#include "entity/core/machine_table.h"
#include "entity/messages/message_ids.h"

namespace Kovra
{
/// From the game settings. Entities and messages need one. False without memory.
bool StartGameSession();
/// Nothing when there is one.
void EnsureGameSession();

// The owner of a subject enters his function at start-up; null takes it out again. Its payload may come from another
// machine. False: the message has no row, or another owner.
bool SetGameRule(MessageId id, EntityMessageHandler handler);   // where the game is owned
bool SetGameNotice(MessageId id, EntityMessageHandler handler); // on each machine

// True: handled.
bool HandleGameMessage(const EntityMessage &message);
bool OnGameMessageReceived(const EntityMessage &message);

/// Why a game with others is over; numbers of EndGamePayload.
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
