#pragma once

// Remembers which key belongs to which user. A user's id is derived from the key, but with some effort another key with
// the same id can be made. So the keys of all users who have been in a lobby with this player are kept. Others aren't,
// since somebody with many keys could push out the genuine ones.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct PublicKey;

/// Call it when a player signs in, or another one does.
void LoadKnownPeople();

/// Returns false if another key is known for that user id.
bool IsSameAsBefore(u64 user, const PublicKey &key);
/// Remembers the key of a user who has proven ownership of it.
void RememberPerson(u64 user, const PublicKey &key);
}
