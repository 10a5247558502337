#pragma once

// The physics world: rigid bodies that fall, collide and come to rest. Entities access their bodies through
// physics_component.h, and read collisions in collision_events.h.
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

/// Steps the world by the frame's time. seconds: of real time. dilation: 0 to 1, the game time that passes in a second
/// of it; slow motion has as many steps as ever, and each moves less.
void StepPhysicsWorld(f32 seconds, f32 dilation = 1);

/// Returns the free bodies that have moved in the last frame with steps. Valid until the next one; some may have been
/// removed since.
Span<const BodyId> GetAwakeBodies();

/// Between levels, when the owners of bodies are gone: destroys all bodies, components, joints and force volumes.
void ResetPhysicsWorld();

/// Rebuilds the grids from the remaining bodies. The game doesn't call it: bodies that come and go do the same.
void ResetGrids();

/// Shut-down step. Also frees the static world.
void ShutdownPhysicsWorld();

/// Returns a hash of the places and motions of all bodies that move, to the last bit. For comparing runs.
u64 HashPhysicsState();
}
