#pragma once

// Whose key is whose. A user's number comes from his key, but somebody who takes the trouble can make another key with
// the same number. So whoever was met once is known by his key from then on.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct PublicKey;

/// When the player comes, or another one.
void LoadKnownPeople();

/// False when the player has met somebody else with that number. A new one is remembered.
bool IsSameAsBefore(u64 user, const PublicKey &key);
}
