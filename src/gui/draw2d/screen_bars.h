#pragma once

// Black bars around a picture of another shape than the screen. Main thread, within a frame.

#include "core/types.h"

namespace Kovra
{
/// Draws bars around a 16:9 picture; with three screens side by side, around the middle one. For pages that ask for
/// them.
void DrawAspectBars();

/// Sets the aspect ratio of cutscene cameras, width / height. Black bars fill the rest.
void SetLetterboxAspect(f32 aspect);
f32 GetLetterboxAspect();
void DrawLetterbox();

/// Fraction of the picture's height that each of the two bars covers.
f32 GetLetterboxMargin();
}
