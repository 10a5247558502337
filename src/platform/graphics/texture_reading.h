#pragma once

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Provides the bytes of a texture's levels in the order of CreateTexture, without gaps between rows. A buffer has a
/// single level.
class LevelReader
{
public:
    /// memory: write it from start to end, and never read it. Returns false if there is no such level.
    [[nodiscard]] virtual bool ReadLevel(void *memory, u32 size) = 0;

protected:
    ~LevelReader() = default;
};

namespace GraphicsDevice
{
/// Creates a texture whose bytes are read from a file directly into staging memory. Thread-safe.
Ref<Texture> CreateTexture(const TextureDesc &desc, LevelReader &reader);

/// Creates an immutable buffer in the same way. Thread-safe.
Ref<GraphicsBuffer> CreateBuffer(u32 size, u32 bind, LevelReader &reader);
}
}
