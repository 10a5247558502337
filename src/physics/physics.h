#pragma once

// The physics world: rigid bodies that fall, collide and come to rest. Entities reach theirs through
// physics_component.h, and read what collided in collision_events.h.
//
// The world advances in steps of kPhysicsStep, as many as fit into a frame. The work is spread over the task system,
// and its result doesn't depend on the number of workers. All of these are for the main thread.

#include "physics/body_id.h"

namespace Kovra
{
/// Start-up step.
void InitPhysicsWorld();

/// Task of each frame.
void PhysicsFrameTask();

/// What the task does with the frame's time. seconds: of real time. dilation: 0 to 1, the game time that passes in a
/// second of it; slow motion has as many steps as ever, and each moves less.
void StepPhysicsWorld(f32 seconds, f32 dilation = 1);

/// The free bodies that have moved in the last frame with steps. Valid until the next one; some may be gone since.
Span<const BodyId> GetAwakeBodies();

/// Between levels, when the owners of bodies are gone: destroys all bodies, components, joints and force volumes.
void ResetPhysicsWorld();

/// When a level begins anew and some bodies stay: the grids are built again from those.
void ResetGrids();

/// Shut-down step. Also frees the static world.
void ShutdownPhysicsWorld();

/// Of the places and motions of all bodies that move, to the last bit. For comparing runs.
u64 HashPhysicsState();
}
