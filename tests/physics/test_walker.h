#pragma once

// A character's body, and the steps that its owner does.

#include "physics/physics_component.h"

namespace Kovra
{
inline constexpr f32 kWalkerRadius = 0.35f;
inline constexpr f32 kWalkerHeight = 1.8f;

/// Its position is that of its feet.
inline PhysicsComponent *AddWalker(const Vector3 &feet)
{
    static const EntityCollisionShape kShape(
        Bounds{{-kWalkerRadius, kWalkerRadius}, {-kWalkerHeight, 0}, {-kWalkerRadius, kWalkerRadius}});
    PhysicsComponent *walker = CreatePhysicsComponent(BodyKind::FrameMoved);
    walker->SetPhysicsComponentShapeFromBox(&kShape);
    walker->SetPhysicsBodyShapeKind(BodyShapeKind::Capsule);
    walker->SetPhysicsBodyInverseMass(1.0f / 80);
    walker->SetPhysicsBodyPosition(feet);
    return walker;
}

/// Call it before each frame. Keeps the falling speed.
inline void Steer(PhysicsComponent &walker, const Vector3 &velocity)
{
    walker.SetFrameVelocity({velocity.x, walker.GetFrameVelocity().y, velocity.z});
}
}
