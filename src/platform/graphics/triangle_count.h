#pragma once

// How many triangles a frame takes, in shadow maps, in the picture and in menus together.

#include "core/types.h"

namespace Kovra
{
/// Main thread. Of the last whole frame: from one call of SwapChain::Present to the next.
u32 GetFrameTriangles();

/// SwapChain::Present calls it, holding the render lock.
void FinishTriangleCount();
}
