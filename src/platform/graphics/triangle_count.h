#pragma once

// Number of triangles in a frame, including shadow maps, the picture and menus.

#include "core/types.h"

namespace Kovra
{
/// Main thread. Returns the number for the last complete frame: from one call of SwapChain::Present to the next.
u32 GetFrameTriangles();

/// Called by SwapChain::Present, holding the render lock.
void FinishTriangleCount();
}
