#pragma once

// Bloom: bright parts of the scene light up their surroundings. ViewTuningBlock of the current view sets the amount;
// tone mapping adds the result to the picture.
//
// Main thread.

namespace Kovra
{
/// Render pass, after all lights.
void DrawHdrBloom();
}
