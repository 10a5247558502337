#pragma once

// Graphics memory of textures, meshes and targets, in bytes. Thread-safe.

#include "core/types.h"

namespace Kovra
{
struct GraphicsMemoryUse
{
    u64 mTextures = 0; // including targets
    u64 mBuffers = 0;
    u64 mEmpty = 0; // allocated from the driver for later use
};

GraphicsMemoryUse GetGraphicsMemoryUse();
}
