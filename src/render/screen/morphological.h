#pragma once

// The best of the smooth edges (anti_aliasing.h): by their shape. It needs compute shaders.
//
// Main thread.

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Start-up.
void RegisterMlaaVariables();

/// The options ask for it, and this machine can do it.
bool IsMlaaSelected();

/// Into the bound target, from a copy of it. False when there is no memory for it.
[[nodiscard]] bool DrawMlaa(TextureView *picture);
}
