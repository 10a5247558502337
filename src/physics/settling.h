#pragma once

// A frame-moved body with BodyTurnsWithGround, a vehicle, tips after each move towards how it would rest on the ground.
// PhysicsWorld::mSettlesByProbing chooses the way: it tries small turns and keeps those that give it more room below,
// or it is pressed into the ground and takes the spin that the contacts give it. On the thread that has the body.

#include "physics/collision/contacts.h"

namespace Kovra
{
class Surroundings;
struct PhysicsBody;

/// Also turns the body by its angular velocity. Doesn't update its bounds.
void SettleBodyOrientation(PhysicsBody &body, const Surroundings &surroundings);

enum class Bounce : u8
{
    No,
    Yes, // by the body's restitution
};

/// Changes the body's velocities at once, without the solver, so that none of the points moves into the static world.
void ResolveStaticContacts(PhysicsBody &body, Span<const ContactPoint> contacts, Bounce bounce);

/// Resolves points that share a normal, up to 15 of them. Friction then brakes the body's sliding and its spin about
/// the normal.
void ResolveContactSet(PhysicsBody &body, Span<const Vector3> points, const Vector3 &normal, Bounce bounce);
}
