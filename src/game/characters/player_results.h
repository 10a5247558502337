#pragma once

// What friends have done in a level, for the page at its end: each machine counts for its own player, and tells the
// others when the level is over.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// By column of the page: frontend/screens/result_statistics.h says what each counts.
struct PlayerResultsPayload
{
    u32 mValues[3] = {};
};

/// Of this machine's player, to all machines.
void TellPlayerResults(const PlayerResultsPayload &results);
/// Null until he has told them.
const PlayerResultsPayload *FindPlayerResults(EntityId player);

/// For his client half.
void TakePlayerResults(EntityId player, const PlayerResultsPayload &results);
void ClearPlayerResults();
}
