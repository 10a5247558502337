#pragma once

// The parts of the context that the rest of the layer needs. Only while holding the render lock.

#include "core/types.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
[[nodiscard]] bool StartContext();
void StopContext();

/// Leaves the targets and inserts a barrier for all previous commands. Copies and barriers may be recorded until the
/// next draw.
VkCommandBuffer BeginCopies();

/// Submits the recorded commands, see SubmitFrame.
void SubmitContext(VkSemaphore wait = VK_NULL_HANDLE, VkSemaphore signal = VK_NULL_HANDLE);
}
