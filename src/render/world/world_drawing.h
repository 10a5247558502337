#pragma once

// The passes that draw the static world.

namespace Kovra
{
/// Compiles the pipelines that the materials of the world need. Call it with the render lock, outside a frame. Changes
/// targets and states.
void PrepareWorldDraws();

/// Render pass: draws opaque instances into the G-buffer, then decals on them.
void EnvPass();

// Render passes over the lit picture, which the caller has bound with the depth target.
void WaterPass();
void EnvForwardPass();

/// Draws the particles that water covers. Set by the owner of particle effects. Null: there are none.
extern void (*gDrawParticlesBelowWater)();
}
