#pragma once

// Co-op games have up to four players. Data kept for each of them is indexed by place.

#include "entity/core/machine_table.h"

namespace Kovra
{
inline constexpr u32 kMostFriends = 4;

/// Returns a player's place, from 0 to 3. Players of the same co-op game never share one, however often they leave and
/// rejoin (AllotPlayerId). Returns kMostFriends if the id is no player's.
constexpr u32 GetFriendPlace(EntityId player)
{
    return player < kFirstPlayer ? kMostFriends : (player - kFirstPlayer) % kMostFriends;
}
}
