#pragma once

// Morphological anti-aliasing, the best quality of anti_aliasing.h. It needs compute shaders.
//
// Main thread.

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Start-up.
void RegisterMlaaVariables();

/// Returns true if the options select it and this machine supports it.
bool IsMlaaSelected();

/// Draws into the bound target, from a copy of it. Returns false if out of memory.
[[nodiscard]] bool DrawMlaa(TextureView *picture);
}
