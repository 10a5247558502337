#pragma once

// Corners and places where things touch get less light. "Render.GraphicsOptions.UseSSAO" switches it, the names
// "Render.SSAO." say how.
//
// Main thread.

namespace Kovra
{
/// Start-up.
void RegisterSsaoVariables();

/// A pass: after all lights, over what they have lit.
void ApplySsao();
}
