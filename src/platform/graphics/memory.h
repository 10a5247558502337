#pragma once

// Memory for buffers and textures, from blocks of 32 MB. Thread-safe.

#include "core/types.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
enum class MemoryUse : u8
{
    Texture,
    Buffer,   // on the graphics card
    Written,  // often written by the CPU
    Staging,  // written by the CPU, then copied once
    ReadBack, // read by the CPU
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

/// Some unused blocks are kept for later allocations. Call this when none are expected for a while.
void FreeUnusedBlocks();

/// Call before the device is destroyed. No memory may be in use.
void FreeMemoryBlocks();

/// Creates a buffer with its own memory. The handles are null on failure.
[[nodiscard]] bool CreateVulkanBuffer(u64 size, VkBufferUsageFlags usage, MemoryUse use, VkBuffer &outBuffer,
                                      DeviceMemory &outMemory);
void DestroyVulkanBuffer(VkBuffer &buffer, DeviceMemory &memory);
}
