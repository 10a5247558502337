#pragma once

// Tests whether the bodies of an island really touch each other and the static world, and applies the effects other
// than forces: waking, landing, riding, reports. On the island's thread.

#include "physics/collision/contacts.h"
#include "physics/islands.h"

namespace Kovra
{
/// Returns whether one of them may have moved.
bool IsPairAwake(const PhysicsBody &a, const PhysicsBody &b);

/// Moves bodies that are fast enough to have passed through each other back to where they met. Call it before any
/// contacts of the island are found.
void CatchFastPair(const BodyPair &pair);

/// Replaces the list with the pair's contacts. Normals point towards A. Returns false if there are none.
bool FindPairContacts(BodyPair &pair, ContactList &outContacts);

/// Replaces the list with the contacts between a free body and the static world. Returns false if there are none.
bool FindStaticContacts(PhysicsBody &body, ContactList &outContacts);

/// Applies the effects that touching `other` has on a body. normal: towards the body.
void ApplyContactEffects(PhysicsBody &body, const PhysicsBody &other, const Vector3 &normal);
}
