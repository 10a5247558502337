#pragma once

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Gives the bytes of a texture's levels in the order of CreateTexture, without gaps between rows. A buffer has one.
class LevelReader
{
public:
    /// memory: to be written from its start to its end, never read. False: there is no such level.
    [[nodiscard]] virtual bool ReadLevel(void *memory, u32 size) = 0;

protected:
    ~LevelReader() = default;
};

namespace GraphicsDevice
{
/// A texture whose bytes go from a file to where the device copies them from, and nowhere else. Any thread.
Ref<Texture> CreateTexture(const TextureDesc &desc, LevelReader &reader);

/// An immutable buffer, filled in the same way. Any thread.
Ref<GraphicsBuffer> CreateBuffer(u32 size, u32 bind, LevelReader &reader);
}
}
