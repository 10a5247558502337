#pragma once

// Memory for buffers and textures, from blocks of 32 MB. Any thread.

#include "core/types.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
enum class MemoryUse : u8
{
    Texture,
    Buffer,   // on the graphics card
    Written,  // by the processor, often
    Staging,  // written by the processor, then copied once
    ReadBack, // by the processor
    Count,
};

struct DeviceMemory
{
    VkDeviceMemory mHandle = VK_NULL_HANDLE;
    u64 mOffset = 0;
    u64 mSize = 0;
    u8 *mMapped = nullptr; // for Written, Staging and ReadBack
    u32 mBlock = 0;
};

[[nodiscard]] bool AllocateDeviceMemory(const VkMemoryRequirements &needs, MemoryUse use, DeviceMemory &outMemory);
void FreeDeviceMemory(DeviceMemory &memory);

/// Some are kept for what comes next. When nothing does for a while, they are better given back.
void FreeUnusedBlocks();

/// Before the device goes. Nothing may be in use.
void FreeMemoryBlocks();

/// A buffer with memory of its own. Null handles on failure.
[[nodiscard]] bool CreateVulkanBuffer(u64 size, VkBufferUsageFlags usage, MemoryUse use, VkBuffer &outBuffer,
                                      DeviceMemory &outMemory);
void DestroyVulkanBuffer(VkBuffer &buffer, DeviceMemory &memory);
}
