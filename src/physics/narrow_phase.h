#pragma once

// Whether the bodies of an island really touch each other and the static world, and what follows from that apart from
// forces: waking, landing, riding, reports. On the island's thread.

#include "physics/collision/contacts.h"
#include "physics/islands.h"

namespace Kovra
{
/// One of them may have moved.
bool IsPairAwake(const PhysicsBody &a, const PhysicsBody &b);

/// Takes bodies that are fast enough to have passed through each other back to where they met. Before any contacts of
/// the island are found.
void CatchFastPair(const BodyPair &pair);

/// Replaces the list. Normals point towards A. False when there are none.
bool FindPairContacts(BodyPair &pair, ContactList &outContacts);

/// The same for a free body and the static world.
bool FindStaticContacts(PhysicsBody &body, ContactList &outContacts);

/// What it means to one body that it touches another. normal: towards the first.
void ApplyContactEffects(PhysicsBody &body, const PhysicsBody &other, const Vector3 &normal);
}
