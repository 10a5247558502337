#pragma once

// Whose key is whose. A user's number comes from his key, but somebody who takes the trouble can make another key with
// the same number. So whoever has been in a lobby with this player is known by his key from then on. Others aren't
// kept: somebody with many keys would have all true ones forgotten.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct PublicKey;

/// When the player comes, or another one.
void LoadKnownPeople();

/// Returns false if the player knows somebody else with that number.
bool IsSameAsBefore(u64 user, const PublicKey &key);
/// For a user who has proven that the key is his.
void RememberPerson(u64 user, const PublicKey &key);
}
