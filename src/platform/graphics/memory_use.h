#pragma once

// What pictures, meshes and targets take, in bytes. Any thread.

#include "core/types.h"

namespace Kovra
{
struct GraphicsMemoryUse
{
    u64 mTextures = 0; // targets too
    u64 mBuffers = 0;
    u64 mEmpty = 0; // taken from the driver for later
};

GraphicsMemoryUse GetGraphicsMemoryUse();
}
