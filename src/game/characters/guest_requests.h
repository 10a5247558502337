#pragma once

// A player's own machine says what his character does. The host accepts it if it is possible: he has the item, the
// target is within reach, no wall is in the way, the damage isn't too high. The host's own player isn't checked.
//
//     if (!IsSentByHost(message) && !IsPossible(*this, message)) { return true; }
//
// net/packets/sender_rules.h has already checked that the sender may speak for this character. Host only.

#include "core/maths/vector.h"

namespace Kovra
{
class Actor;
struct DamageEvent;
struct EntityMessage;
struct ExplosionRecord;

/// Returns the player whose machine may speak for an entity: a player, his character, a turret that he mans or was the
/// last to man, or a throwable still in his hand. Returns kNoEntity if only the host may.
EntityId FindPlayerBehind(EntityId id);

/// Returns `isPossible`. If a player's machine keeps reporting impossible things, the log names him: delays explain a
/// few.
bool Believe(EntityId player, bool isPossible);

/// Checks a message to a character from its player's machine.
bool IsPossible(Actor &character, const EntityMessage &message);
/// Checks a hit that a player reports, on any target.
bool IsPossibleHit(const DamageEvent &event);
/// Checks the mark that a player's bullet leaves. A modified program could hide everything from the others behind dust.
bool IsPossibleMark(const EntityMessage &message);
/// Checks the trail of a player's bullet: it has to look like a shot from the weapon in his hands, not like smoke that
/// stays.
bool IsPossibleTrail(const EntityMessage &message);
/// Checks a shot that a player's friends are to watch. A modified program could hold them with one after the other, and
/// put them wherever it says that they were hit. So the victims must be enemies who were near there lately, and only
/// a few shots may kill nobody. Honest shots must pass: if the others don't watch, the victim runs on, and lives.
bool IsPossibleShow(const EntityMessage &message);
/// Checks an explosion that a player reports.
bool IsPossibleBlast(const ExplosionRecord &blast);
/// Checks a report that a player has shot an item on somebody's body, which may go off.
bool IsPossibleClearing(const Actor &carrier, const EntityMessage &message);

/// Returns true if the match lets a dead player respawn now.
bool MayRespawn(EntityId player);
/// Removes a machine that has left, with its players and their characters. Frees what these held or used.
void DismissMachine(i32 machine);
/// Removes players who are in a saved state, but have left since.
void DismissAbsentPlayers();

/// Returns true if a place is within `reach` metres. Allow for machines that lag behind.
bool IsInReach(const Actor &character, const Vector3 &place, f32 reach);
}
