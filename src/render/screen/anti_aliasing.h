#pragma once

// Smooth edges in the finished picture, before the effect layers: "Render.GraphicsOptions.AADetail" says how well.
//
// Main thread.

namespace Kovra
{
// Start-up and shut-down, between the renderer's.
void CreateAntiAliasing();
void ReleaseAntiAliasing();

/// A pass.
void ApplyAntiAliasing();
}
