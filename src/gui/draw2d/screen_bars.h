#pragma once

// Black bars around a picture of another shape than the screen. Main thread, within a frame.

#include "core/types.h"

namespace Kovra
{
/// Around a picture of 16:9; with three screens side by side, around the middle one. For pages that want it.
void DrawAspectBars();

/// Around a cutscene: flow/app_state.h has its shape.
void DrawLetterbox();

/// How much of the picture's height the upper bar covers, and the lower one as much again.
f32 GetLetterboxMargin();
}
