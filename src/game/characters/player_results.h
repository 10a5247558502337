#pragma once

// Results of co-op players in a level, for the page at its end: each machine counts for its own player, and sends the
// numbers to the others when the level is over.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// One value for each column of the page: frontend/screens/result_statistics.h says what they count.
struct PlayerResultsPayload
{
    u32 mValues[3] = {};
};

/// Sends the results of this machine's player to all machines.
void TellPlayerResults(const PlayerResultsPayload &results);
/// Returns null until that player's results have arrived.
const PlayerResultsPayload *FindPlayerResults(EntityId player);

/// Stores results that the player's client half has received.
void TakePlayerResults(EntityId player, const PlayerResultsPayload &results);
void ClearPlayerResults();
}
