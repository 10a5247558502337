#pragma once

// A frame-moved body with BodyTurnsWithGround, a vehicle, tips after each move towards how it would rest on the ground.
// PhysicsWorld::mSettlesByProbing chooses the way: it tries small turns and keeps those that give it more room below,
// or it is pressed into the ground and takes the spin that the contacts give it. On the thread that has the body.

#include "physics/collision/contacts.h"

namespace Kovra
{
class Surroundings;
struct PhysicsBody;

/// Also turns it by its angular velocity. Its bounds stay.
void SettleBodyOrientation(PhysicsBody &body, const Surroundings &surroundings);

enum class Bounce : u8
{
    No,
    Yes, // by the body's restitution
};

/// Changes the body's velocities at once, without the solver, so that none of the points moves into the static world.
void ResolveStaticContacts(PhysicsBody &body, Span<const ContactPoint> contacts, Bounce bounce);

/// The same for points that share a normal, of which 15 count. Friction then brakes its sliding and its spin about
/// that.
void ResolveContactSet(PhysicsBody &body, Span<const Vector3> points, const Vector3 &normal, Bounce bounce);
}
