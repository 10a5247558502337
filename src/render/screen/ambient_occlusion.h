#pragma once

// Ambient occlusion: corners and places where things touch get less light. "Render.GraphicsOptions.UseSSAO" switches
// it, the variables "Render.SSAO." tune it.
//
// Main thread.

namespace Kovra
{
/// Start-up.
void RegisterSsaoVariables();

/// Render pass: after all lights, over the lit scene.
void ApplySsao();
}
