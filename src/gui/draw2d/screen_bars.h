#pragma once

// Black bars around a picture of another shape than the screen. Main thread, within a frame.

#include "core/types.h"

namespace Kovra
{
/// Around a picture of 16:9; with three screens side by side, around the middle one. For pages that want it.
void DrawAspectBars();

/// The shape that cameras of cutscenes give their picture, as width / height: black bars fill the rest.
void SetLetterboxAspect(f32 aspect);
f32 GetLetterboxAspect();
void DrawLetterbox();

/// How much of the picture's height the upper bar covers, and the lower one as much again.
f32 GetLetterboxMargin();
}
