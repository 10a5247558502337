#pragma once

// Recording and submitting. Frames are counted from 1, and what is recorded now belongs to the frame GetCurrentFrame.
// A flush in the middle of a picture ends a frame too. Only while holding the render lock, but for GetCurrentFrame.

#include "core/types.h"
#include "platform/graphics/descriptors.h"
#include "platform/graphics/uploads.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
/// What a frame needs until it is done.
struct FrameSlot
{
    VkCommandPool mPool = VK_NULL_HANDLE;
    VkCommandBuffer mCommands = VK_NULL_HANDLE;
    VkSemaphore mImageReady = VK_NULL_HANDLE; // the window's next image may be written
    u64 mFrame = 0;
    DescriptorCache mDescriptors;
};

[[nodiscard]] bool CreateFrames();
void DestroyFrames();

/// Any thread: the frame that an object used now may belong to.
u64 GetCurrentFrame();

/// The slot that is recorded into. The first call of a frame waits until the slot's former frame is done.
FrameSlot &GetRecordingSlot();

/// Memory for the caller to write before it records a copy from it into this frame.
[[nodiscard]] bool StageForFrame(u64 size, StagedBytes &outBytes);
void FinishStaging(const StagedBytes &bytes);

/// Submits the frame, with the uploads that wait. Without anything recorded only those.
void SubmitFrame(VkSemaphore wait = VK_NULL_HANDLE, VkSemaphore signal = VK_NULL_HANDLE);
}
