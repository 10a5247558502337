#pragma once

// The passes that draw the static world.

namespace Kovra
{
/// Has the driver compile what the materials of the world need. Holding the render lock, outside a frame; leaves
/// targets and states changed.
void PrepareWorldDraws();

/// Into the G-buffer: what is opaque, then decals on it.
void EnvPass();

// Over the lit picture, which the caller has bound with the depth target.
void WaterPass();
void EnvForwardPass();

/// Entered by the owner of particle effects: those that water covers. Null: there are none.
extern void (*gDrawParticlesBelowWater)();
}
