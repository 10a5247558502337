#pragma once

#include "platform/graphics/objects.h"

namespace Kovra
{
/// Resources that fill empty slots. They read as zero.
struct EmptyResources
{
    [[nodiscard]] bool Create();
    void Release();

    Ref<VulkanBuffer> mBuffer;
    Ref<VulkanSampler> mSampler;
    Ref<VulkanView> mTextures[static_cast<u32>(TextureShape::Count)];
};
}
