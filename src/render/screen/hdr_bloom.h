#pragma once

// Bright parts of the scene light up their surroundings. ViewTuningBlock of the current view says how much; tone
// mapping adds the result to the picture.
//
// Main thread.

namespace Kovra
{
/// A pass: when the scene has all its light.
void DrawHdrBloom();
}
