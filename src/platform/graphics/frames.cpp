/*
 * Records commands into a ring of slots and submits them frame by frame. GetRecordingSlot opens
 * the current frame's command buffer on first use, and SubmitFrame closes it and sends it to the
 * queue behind the pending uploads. The submission signals the frame's number on a semaphore, and
 * a later frame waits for that number before it reuses the slot. Staging memory is returned under
 * the same numbers.
 */
#include "platform/graphics/frames.h"

#include "platform/graphics/device.h"
#include "platform/graphics/objects.h"

#include <atomic>

namespace Kovra
{
// Two pictures are under way, and a flush for a query or a read-back takes a slot too.
static constexpr u32 kSlots = 4;

static FrameSlot sSlots[kSlots];
static StagingPool sStaging(gVulkan.mFrames);
static u64 sFrame = 1; // what is recorded now, or next
static bool sRecording = false;

// After a failure, DestroyFrames can clean up: slots that weren't reached hold null handles, which
// Vulkan's destroy functions ignore.
bool CreateFrames()
{
    for (FrameSlot &slot : sSlots)
    {
        const VkCommandPoolCreateInfo poolInfo = {.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                                  .flags = VK_COMMAND_POOL_CREATE_TRANSIENT_BIT,
                                                  .queueFamilyIndex = gVulkan.mQueueFamily};
        const VkSemaphoreCreateInfo semaphoreInfo = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO};
        if (vkCreateCommandPool(gVulkan.mDevice, &poolInfo, nullptr, &slot.mPool) != VK_SUCCESS ||
            vkCreateSemaphore(gVulkan.mDevice, &semaphoreInfo, nullptr, &slot.mImageReady) != VK_SUCCESS)
        {
            return false;
        }
        const VkCommandBufferAllocateInfo bufferInfo = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                                        .commandPool = slot.mPool,
                                                        .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                                        .commandBufferCount = 1};
        if (vkAllocateCommandBuffers(gVulkan.mDevice, &bufferInfo, &slot.mCommands) != VK_SUCCESS)
        {
            return false;
        }
    }
    return true;
}

void DestroyFrames()
{
    for (FrameSlot &slot : sSlots)
    {
        // Also frees the command buffer allocated from the pool. The graphics card must be done
        // with it by now.
        vkDestroyCommandPool(gVulkan.mDevice, slot.mPool, nullptr);
        vkDestroySemaphore(gVulkan.mDevice, slot.mImageReady, nullptr);
        slot.mDescriptors.Destroy();
        slot.mPool = VK_NULL_HANDLE;
        slot.mImageReady = VK_NULL_HANDLE;
        slot.mFrame = 0;
    }
    sStaging.Free();
    sFrame = 1;
    sRecording = false;
}

u64 GetCurrentFrame()
{
    // Atomic because other threads may call this without the render lock while the number changes.
    return std::atomic_ref<u64>(sFrame).load();
}

FrameSlot &GetRecordingSlot()
{
    // Frame 5 uses slot 1, as frame 1 did, and so waits for frame 1.
    FrameSlot &slot = sSlots[sFrame % kSlots];
    if (!sRecording)
    {
        // Must come before the resets: Vulkan forbids resetting a pool while the card may still
        // run its commands. The slot's number is overwritten only afterwards, as it tells what to
        // wait for.
        gVulkan.mFrames.Wait(slot.mFrame);
        vkResetCommandPool(gVulkan.mDevice, slot.mPool, 0);
        slot.mDescriptors.Reset();
        slot.mFrame = sFrame;
        const VkCommandBufferBeginInfo info = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
                                               .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT};
        vkBeginCommandBuffer(slot.mCommands, &info);
        sRecording = true;
    }
    return slot;
}

bool StageForFrame(u64 size, StagedBytes &outBytes)
{
    return sStaging.Take(size, outBytes);
}

void FinishStaging(const StagedBytes &bytes)
{
    // The number tells which frame reads the bytes, so call this in the frame that records the
    // copy.
    sStaging.Return(bytes, sFrame);
}

void SubmitFrame(VkSemaphore wait, VkSemaphore signal)
{
    FrameSlot &slot = sSlots[sFrame % kSlots];
    // Kept because TakeUploads below gets the address of sFrame, while the semaphore must be
    // signalled with the number of the frame being submitted.
    const u64 frame = sFrame;
    if (sRecording)
    {
        EndCommands(slot.mCommands);
    }
    const VkCommandBufferSubmitInfo commands = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO,
                                                .commandBuffer = slot.mCommands};
    // Only transfer commands wait for this semaphore; drawing can start earlier.
    const VkSemaphoreSubmitInfo waits = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
                                         .semaphore = wait,
                                         .stageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT};
    // The frame's number comes first, so that a count of 1 leaves out the optional second
    // semaphore.
    const VkSemaphoreSubmitInfo signals[] = {{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
                                              .semaphore = gVulkan.mFrames.GetSemaphore(),
                                              .value = frame,
                                              .stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT},
                                             {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
                                              .semaphore = signal,
                                              .stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT}};
    {
        // Vulkan requires that one thread at a time submits to a queue. Holding the lock from
        // TakeUploads to the submission also keeps other holders from submitting in between.
        ScopedLock lock(gVulkan.mQueueLock);
        UploadSubmission uploads;
        VkSubmitInfo2 submits[2];
        u32 count = 0;
        if (TakeUploads(uploads, &sFrame))
        {
            submits[count++] = uploads.GetInfo();
        }
        // Submitted even if nothing was recorded, then with no command buffer: otherwise the
        // semaphore would not get this frame's number, and a wait for it could hang.
        submits[count++] = {.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO_2,
                            .waitSemaphoreInfoCount = wait ? 1u : 0u,
                            .pWaitSemaphoreInfos = &waits,
                            .commandBufferInfoCount = sRecording ? 1u : 0u,
                            .pCommandBufferInfos = &commands,
                            .signalSemaphoreInfoCount = signal ? 2u : 1u,
                            .pSignalSemaphoreInfos = signals};
        SubmitToQueue(submits, count);
    }
    // Cleared only now, since the submission above depends on it. The next GetRecordingSlot then
    // begins a new command buffer.
    sRecording = false;
    CollectObjects();
}
}
