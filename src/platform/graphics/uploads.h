#pragma once

// Contents of new buffers and textures. Any thread records them into a separate command buffer, which is submitted
// before the next frame. Never waits for a frame.

#include "platform/graphics/device.h"
#include "platform/graphics/list.h"
#include "platform/graphics/memory.h"

namespace Kovra
{
/// Memory from which the device copies.
struct StagingChunk
{
    VkBuffer mBuffer;
    DeviceMemory mMemory;
    u64 mSize; // of the buffer; its memory may be larger
    u64 mUsed;
    u64 mLastUse; // on the pool's timeline
    u32 mPins;    // number of writes in progress
};

struct StagedBytes
{
    StagingChunk *mChunk = nullptr;
    VkBuffer mBuffer = VK_NULL_HANDLE;
    u64 mOffset = 0;
    u8 *mMemory = nullptr;
};

/// Allocates staging memory and reuses it when the timeline has passed its last use.
class StagingPool
{
public:
    explicit StagingPool(Timeline &timeline) : mTimeline(timeline) {}

    [[nodiscard]] bool Take(u64 size, StagedBytes &outBytes);
    /// Call after recording the copy; `use` is the timeline's value when it will be done.
    void Return(const StagedBytes &bytes, u64 use);
    /// True if Take needs no further memory.
    bool HasRoom(u64 size) { return FindChunk(size) != nullptr; }
    /// Frees unused chunks of at least this size.
    void Trim(u64 leastSize);
    void Free();
    u64 GetSize() const { return mSize; }

private:
    StagingChunk *FindChunk(u64 size);
    StagingChunk *AddChunk(u64 size);

    Timeline &mTimeline;
    List<StagingChunk *> mChunks;
    u64 mSize = 0;
};

void DestroyUploads();

/// Allocates memory for the caller to write before recording the copy in an UploadScope. If too many uploads are
/// pending, waits for the device, but for nothing else.
[[nodiscard]] bool StageUpload(u64 size, StagedBytes &outBytes);

/// Holds the upload lock: keep it short.
class UploadScope
{
public:
    UploadScope();
    /// Ends the use of staged bytes.
    void Finish(const StagedBytes &bytes);
    ~UploadScope();

    VkCommandBuffer mCommands;
};

/// The recorded uploads, as a part of vkQueueSubmit2. Must not be moved until then.
struct UploadSubmission
{
    VkCommandBufferSubmitInfo mCommands;
    VkSemaphoreSubmitInfo mSignal;

    VkSubmitInfo2 GetInfo() const
    {
        return {.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO_2,
                .commandBufferInfoCount = 1,
                .pCommandBufferInfos = &mCommands,
                .signalSemaphoreInfoCount = 1,
                .pSignalSemaphoreInfos = &mSignal};
    }
};

/// Closes the uploads and starts the next frame in one step, so that an object whose upload isn't in this submission
/// can't count as used in this frame. Returns false if there are no uploads. The caller holds the queue lock and
/// submits.
[[nodiscard]] bool TakeUploads(UploadSubmission &outUploads, u64 *frameCounter);
}
