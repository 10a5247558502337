#pragma once

// A player's own machine says what his character does, and the host believes it as far as it is possible: he has the
// thing, it lies within his reach, it can do so much. Nothing of this is asked of the host itself.
//
//     if (!IsSentByHost(message) && !IsPossible(*this, message)) { return true; }
//
// Whether the sender may speak for this character at all is settled before (net/packets/sender_rules.h). Host only.

#include "core/maths/vector.h"

namespace Kovra
{
class Actor;
struct DamageEvent;
struct EntityMessage;
struct ExplosionRecord;

/// Whose machine answers for it: that of the player himself, of his character, of whoever mans a gun or was the last
/// to, of whoever still has a thrown thing in his hand. kNoEntity: only the host.
EntityId FindPlayerBehind(EntityId id);

/// For messages to a character from the machine of its player.
bool IsPossible(const Actor &character, const EntityMessage &message);
/// A hit that he tells of, on anybody.
bool IsPossibleHit(const DamageEvent &event);
/// What he says that he has let go off.
bool IsPossibleBlast(const ExplosionRecord &blast);
/// He has shot at what somebody carries: it may go off.
bool IsPossibleClearing(const Actor &carrier, const EntityMessage &message);

/// Whether the match lets a dead player come back now.
bool MayRespawn(EntityId player);
/// A machine has gone. Its players go with their characters, and what they held or used is free again.
void DismissMachine(i32 machine);
/// Those whom only a saved state still knows: they have left since it was saved.
void DismissAbsentPlayers();

/// Within so many metres, as seen by a machine that lags behind.
bool IsInReach(const Actor &character, const Vector3 &place, f32 reach);
}
