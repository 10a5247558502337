#pragma once

// Contents of new buffers and textures. Any thread records them into a command buffer of their own, which goes to the
// device in front of the next frame. Nobody waits for a frame here.

#include "platform/graphics/device.h"
#include "platform/graphics/list.h"
#include "platform/graphics/memory.h"

namespace Kovra
{
/// Memory that the device copies from.
struct StagingChunk
{
    VkBuffer mBuffer;
    DeviceMemory mMemory;
    u64 mSize; // of the buffer; its memory may be larger
    u64 mUsed;
    u64 mLastUse; // on the timeline of the pool
    u32 mPins;    // being written
};

struct StagedBytes
{
    StagingChunk *mChunk = nullptr;
    VkBuffer mBuffer = VK_NULL_HANDLE;
    u64 mOffset = 0;
    u8 *mMemory = nullptr;
};

/// Gives out such memory and takes it back when the timeline has passed its use.
class StagingPool
{
public:
    explicit StagingPool(Timeline &timeline) : mTimeline(timeline) {}

    [[nodiscard]] bool Take(u64 size, StagedBytes &outBytes);
    /// After the copy was recorded; `use` is when it will be done.
    void Return(const StagedBytes &bytes, u64 use);
    /// Whether Take would need no further memory.
    bool HasRoom(u64 size) { return FindChunk(size) != nullptr; }
    /// leastSize: of the chunks that go when they are done.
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

/// Takes memory for the caller to write before it records the copy in an UploadScope. It waits when very much is on its
/// way, but only for the device.
[[nodiscard]] bool StageUpload(u64 size, StagedBytes &outBytes);

/// Holds the upload lock: record and leave.
class UploadScope
{
public:
    UploadScope();
    /// Ends the use of staged bytes.
    void Finish(const StagedBytes &bytes);
    ~UploadScope();

    VkCommandBuffer mCommands;
};

/// What was recorded, as a part of vkQueueSubmit2. Must stay where it is until then.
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

/// Closes the uploads and counts the next frame in one step, so that an object whose upload isn't in this submission
/// can't be taken for one of this frame. False when there are none. The caller holds the queue lock and submits.
[[nodiscard]] bool TakeUploads(UploadSubmission &outUploads, u64 *frameCounter);
}
