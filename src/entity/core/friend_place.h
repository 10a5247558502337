#pragma once

// Up to four play against the machine. What is kept for each of them has a place for each.

#include "entity/core/machine_table.h"

namespace Kovra
{
inline constexpr u32 kMostFriends = 4;

/// No two who play together have the same, however often they leave and come back (AllotPlayerId). kMostFriends for
/// nobody.
constexpr u32 GetFriendPlace(EntityId player)
{
    return player < kFirstPlayer ? kMostFriends : (player - kFirstPlayer) % kMostFriends;
}
}
