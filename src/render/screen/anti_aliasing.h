#pragma once

// Anti-aliasing of the finished picture, before the effect layers. "Render.GraphicsOptions.AADetail" sets the quality.
//
// Main thread.

namespace Kovra
{
// Start-up after the renderer's, shut-down before it.
void CreateAntiAliasing();
void ReleaseAntiAliasing();

/// Render pass.
void ApplyAntiAliasing();
}
