#pragma once

// Recording and submitting. Frames are numbered from 1; commands recorded now belong to the frame GetCurrentFrame. A
// flush in the middle of a picture also ends a frame. Only while holding the render lock, except GetCurrentFrame.

#include "core/types.h"
#include "platform/graphics/descriptors.h"
#include "platform/graphics/uploads.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
/// Resources that a frame needs until it is done.
struct FrameSlot
{
    VkCommandPool mPool = VK_NULL_HANDLE;
    VkCommandBuffer mCommands = VK_NULL_HANDLE;
    VkSemaphore mImageReady = VK_NULL_HANDLE; // the window's next image can be written
    u64 mFrame = 0;
    DescriptorCache mDescriptors;
};

[[nodiscard]] bool CreateFrames();
void DestroyFrames();

/// Returns the frame to which an object used now may belong. Thread-safe.
u64 GetCurrentFrame();

/// Returns the slot for recording. The first call in a frame waits until the slot's previous frame is done.
FrameSlot &GetRecordingSlot();

/// Allocates memory for the caller to write before recording a copy from it into this frame.
[[nodiscard]] bool StageForFrame(u64 size, StagedBytes &outBytes);
void FinishStaging(const StagedBytes &bytes);

/// Submits the frame and the pending uploads, or only those if nothing was recorded.
void SubmitFrame(VkSemaphore wait = VK_NULL_HANDLE, VkSemaphore signal = VK_NULL_HANDLE);
}
