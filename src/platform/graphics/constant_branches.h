#pragma once

// Mesa's software driver looks for branches that only a constant buffer decides. A shader that has one is compiled anew
// with the buffer's values at every draw, and version 22 never frees any of these copies: megabytes and tens of
// milliseconds in each frame. There is no switch for it. So for that driver such branches also look at the index of the
// view, which is always 0 but is known only while drawing. Shaders are free to branch on what they like.

#include "platform/graphics/list.h"

namespace Kovra
{
/// Changes the SPIR-V of a vertex or pixel shader, but not its results. The device needs the feature `multiview`.
void HideConstantBranches(List<u32> &code, bool isPixelShader);
}
