#pragma once

// What the rest of the layer needs of the context. Only while holding the render lock.

#include "core/types.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
[[nodiscard]] bool StartContext();
void StopContext();

/// Leaves the targets and waits, on the device, for everything before. Copies and barriers may be recorded until the
/// next draw.
VkCommandBuffer BeginCopies();

/// Hands over what was recorded, see SubmitFrame.
void SubmitContext(VkSemaphore wait = VK_NULL_HANDLE, VkSemaphore signal = VK_NULL_HANDLE);
}
