#pragma once

// Shared by the files of the layer: the device, its only queue, and two timelines that show its progress.
//
// Frames are recorded by one thread at a time, under the render lock, and uploads by any thread (see uploads.h). Each
// submission is preceded by the pending uploads. Locks are taken in this order: queue, uploads, memory.

#include "core/threads/lock.h"
#include "core/types.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
/// A counter that the device increases when it has finished a submission.
class Timeline
{
public:
    [[nodiscard]] bool Create();
    void Destroy();

    /// Thread-safe. 0 always counts as finished, and so does everything once the device is lost.
    bool IsFinished(u64 value);
    void Wait(u64 value);

    VkSemaphore GetSemaphore() const { return mSemaphore; }

private:
    VkSemaphore mSemaphore = VK_NULL_HANDLE;
    u64 mFinished = 0; // the last value read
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
    bool mCanPresent = false; // the driver supports swap chains
    bool mIsSoftware = false; // renders on the CPU
    bool mHasCompute = false; // compute shaders that write textures of any format

    ReentrantLock mQueueLock;
    Timeline mFrames;
    Timeline mUploads;
};

extern VulkanDevice gVulkan;

/// Counts and prints a misuse of the layer, see GetMessageCount. Thread-safe.
void ReportMisuse(const char *format, ...) __attribute__((format(printf, 1, 2)));

/// Returns false and prints `what` if the result is a failure.
bool Succeeded(VkResult result, const char *what);

/// If one of these two fails, the device counts as lost, because waiting for the commands would never end: nothing is
/// submitted from then on. The caller of SubmitToQueue holds the queue lock.
void EndCommands(VkCommandBuffer commands);
void SubmitToQueue(const VkSubmitInfo2 *submits, u32 count);
}
