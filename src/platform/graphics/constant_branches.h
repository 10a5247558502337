#pragma once

// Mesa's software driver looks for branches that depend only on a constant buffer. It recompiles shaders that have one
// with the buffer's values at every draw, and version 22 never frees these copies: this costs megabytes and tens of
// milliseconds in each frame, and can't be switched off. So for that driver, such branches also depend on the view
// index, which is always 0 but known only while drawing. Shaders may use any branches.

#include "platform/graphics/list.h"

namespace Kovra
{
/// Changes the SPIR-V of a vertex or pixel shader without changing its results. The device needs the feature
/// `multiview`.
void HideConstantBranches(List<u32> &code, bool isPixelShader);
}
