#pragma once

// What the files of the layer share: the device, its one queue, and the two clocks that tell how far it got.
//
// Frames are recorded by one thread at a time, under the render lock, and uploads by any thread (see uploads.h). Each
// submission takes the uploads that wait along, in front. Locks are taken in this order: queue, uploads, memory.

#include "core/threads/lock.h"
#include "core/types.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
/// A counter that the device raises when it has finished a submission.
class Timeline
{
public:
    [[nodiscard]] bool Create();
    void Destroy();

    /// Any thread. 0 is always finished, and so is everything once the device is lost.
    bool IsFinished(u64 value);
    void Wait(u64 value);

    VkSemaphore GetSemaphore() const { return mSemaphore; }

private:
    VkSemaphore mSemaphore = VK_NULL_HANDLE;
    u64 mFinished = 0; // as last seen
};

struct VulkanDevice
{
    VkInstance mInstance = VK_NULL_HANDLE;
    VkPhysicalDevice mAdapter = VK_NULL_HANDLE;
    VkDevice mDevice = VK_NULL_HANDLE;
    VkQueue mQueue = VK_NULL_HANDLE;
    u32 mQueueFamily = 0;
    VkPhysicalDeviceMemoryProperties mMemory = {};
    VkPhysicalDeviceLimits mLimits = {};
    bool mCanPresent = false; // the driver has swap chains
    bool mIsSoftware = false; // the processor draws
    bool mHasCompute = false; // compute shaders that write textures of any format

    ReentrantLock mQueueLock;
    Timeline mFrames;
    Timeline mUploads;
};

extern VulkanDevice gVulkan;

/// Counts and prints a misuse of the layer, as GetMessageCount says. Any thread.
void ReportMisuse(const char *format, ...) __attribute__((format(printf, 1, 2)));

/// False after printing what failed.
bool Succeeded(VkResult result, const char *what);

/// A failure of these two loses the device, as nobody could wait for the commands any more: nothing is submitted from
/// then on. The caller holds the queue lock for the second.
void EndCommands(VkCommandBuffer commands);
void SubmitToQueue(const VkSubmitInfo2 *submits, u32 count);
}
