/*
 * Collects uploads in one open command buffer, which is sent ahead of a frame or when staging
 * memory runs short. StageUpload hands out pinned memory, an UploadScope records from it and
 * returns the pin, and TakeUploads closes the batch under the next number of the upload timeline.
 * That number tells when the batch and the staging chunks it read may be used again. The queue
 * lock is taken before sLock, so StageUpload mustn't be called inside an UploadScope.
 */
#include "platform/graphics/uploads.h"

#include "platform/graphics/frames.h"

#include <atomic>

namespace Kovra
{
namespace
{
constexpr u64 kChunkSize = 8ull << 20;

/// Staged bytes on their way beyond which creating something waits for the device.
constexpr u64 kMaxStaging = 64ull << 20;

/// Uploads recorded since the last submission, with their command buffer.
struct Batch
{
    VkCommandPool mPool;
    VkCommandBuffer mCommands;
    u64 mUpload; // when it is done
};
}

static ReentrantLock sLock; // guards everything here
static StagingPool sStaging(gVulkan.mUploads);
static List<Batch *> sBatches;
// Null when nothing is waiting. An open batch still holds its old number in mUpload, so OpenBatch
// may run only while this is null, or it could pick the batch being recorded.
static Batch *sOpen = nullptr;
// The number that the open batch will get when it is taken.
static u64 sNextUpload = 1;
static u32 sIdleFrames = 0;

StagingChunk *StagingPool::FindChunk(u64 size)
{
    for (StagingChunk *chunk : mChunks)
    {
        // Pins are tested too, as mLastUse isn't updated until the bytes are returned. An unpinned
        // chunk whose last upload is done starts over from its beginning; one still in use can
        // take more bytes behind the earlier ones.
        if (chunk->mPins == 0 && chunk->mUsed != 0 && mTimeline.IsFinished(chunk->mLastUse))
        {
            chunk->mUsed = 0;
        }
        if (chunk->mUsed + size <= chunk->mSize)
        {
            return chunk;
        }
    }
    return nullptr;
}

StagingChunk *StagingPool::AddChunk(u64 size)
{
    auto *chunk = new StagingChunk{};
    chunk->mSize = size > kChunkSize ? size : kChunkSize;
    if (!CreateVulkanBuffer(
            chunk->mSize, VK_BUFFER_USAGE_TRANSFER_SRC_BIT, MemoryUse::Staging, chunk->mBuffer, chunk->mMemory))
    {
        delete chunk;
        return nullptr;
    }
    mSize += chunk->mSize;
    mChunks.Add(chunk);
    return chunk;
}

bool StagingPool::Take(u64 size, StagedBytes &outBytes)
{
    StagingChunk *chunk = FindChunk(size);
    chunk = chunk ? chunk : AddChunk(size);
    if (!chunk)
    {
        return false;
    }
    outBytes = {chunk, chunk->mBuffer, chunk->mUsed, chunk->mMemory.mMapped + chunk->mUsed};
    // Rounds up to keep the next offset a multiple of 16: 20 bytes advance it by 32.
    chunk->mUsed += (size + 15) & ~15ull;
    ++chunk->mPins;
    return true;
}

void StagingPool::Return(const StagedBytes &bytes, u64 use)
{
    --bytes.mChunk->mPins;
    // Overwriting is enough as long as the numbers rise, as they do for UploadScope under sLock:
    // the latest covers the earlier ones.
    bytes.mChunk->mLastUse = use;
}

void StagingPool::Trim(u64 leastSize)
{
    for (u32 i = mChunks.GetCount(); i-- > 0;)
    {
        StagingChunk *chunk = mChunks[i];
        if (chunk->mSize >= leastSize && chunk->mPins == 0 && mTimeline.IsFinished(chunk->mLastUse))
        {
            mSize -= chunk->mSize;
            DestroyVulkanBuffer(chunk->mBuffer, chunk->mMemory);
            delete chunk;
            mChunks.RemoveUnordered(i);
        }
    }
}

void StagingPool::Free()
{
    for (StagingChunk *chunk : mChunks)
    {
        DestroyVulkanBuffer(chunk->mBuffer, chunk->mMemory);
        delete chunk;
    }
    mChunks.Clear();
    mSize = 0;
}

static Batch *CreateBatch()
{
    const VkCommandPoolCreateInfo poolInfo = {.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                              .flags = VK_COMMAND_POOL_CREATE_TRANSIENT_BIT,
                                              .queueFamilyIndex = gVulkan.mQueueFamily};
    auto *batch = new Batch{};
    vkCreateCommandPool(gVulkan.mDevice, &poolInfo, nullptr, &batch->mPool);
    const VkCommandBufferAllocateInfo bufferInfo = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                                    .commandPool = batch->mPool,
                                                    .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                                    .commandBufferCount = 1};
    vkAllocateCommandBuffers(gVulkan.mDevice, &bufferInfo, &batch->mCommands);
    sBatches.Add(batch);
    return batch;
}

static Batch *OpenBatch()
{
    Batch *free = nullptr;
    for (Batch *batch : sBatches)
    {
        if (gVulkan.mUploads.IsFinished(batch->mUpload))
        {
            free = batch;
            break;
        }
    }
    if (!free)
    {
        free = CreateBatch();
    }
    vkResetCommandPool(gVulkan.mDevice, free->mPool, 0);
    const VkCommandBufferBeginInfo info = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
                                           .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT};
    vkBeginCommandBuffer(free->mCommands, &info);
    return free;
}

void DestroyUploads()
{
    ScopedLock lock(sLock);
    for (Batch *batch : sBatches)
    {
        vkDestroyCommandPool(gVulkan.mDevice, batch->mPool, nullptr);
        delete batch;
    }
    sBatches.Clear();
    sOpen = nullptr;
    // The timeline has to start over too, or new uploads would count as finished at once.
    sNextUpload = 1;
    sStaging.Free();
}

/// Sends waiting uploads ahead of the frame and waits for them, so that their staging memory comes back.
static void FinishUploads()
{
    {
        // Held from taking the number to submitting it, so that batches reach the queue in the
        // order of their numbers. The wait below holds neither lock and also covers batches taken
        // by other threads.
        ScopedLock queueLock(gVulkan.mQueueLock);
        UploadSubmission uploads;
        if (TakeUploads(uploads, nullptr))
        {
            const VkSubmitInfo2 submit = uploads.GetInfo();
            SubmitToQueue(&submit, 1);
        }
    }
    sLock.Lock();
    const u64 last = sNextUpload - 1;
    sLock.Unlock();
    gVulkan.mUploads.Wait(last);
}

static bool IsStagingFull(u64 size)
{
    ScopedLock lock(sLock);
    if (sStaging.GetSize() + size > kMaxStaging)
    {
        sStaging.Trim(kChunkSize + 1); // those for single large textures
    }
    // Past the limit, room in an existing chunk still avoids the wait. With 56 MiB held, 10 more
    // make 66, which is over 64. The limit isn't strict: after waiting, StageUpload takes the
    // memory even if that needs a new chunk.
    return sStaging.GetSize() + size > kMaxStaging && !sStaging.HasRoom(size);
}

bool StageUpload(u64 size, StagedBytes &outBytes)
{
    if (IsStagingFull(size))
    {
        FinishUploads();
    }
    ScopedLock lock(sLock);
    return sStaging.Take(size, outBytes);
}

UploadScope::UploadScope()
{
    sLock.Lock();
    if (!sOpen)
    {
        sOpen = OpenBatch();
    }
    mCommands = sOpen->mCommands;
}

void UploadScope::Finish(const StagedBytes &bytes)
{
    // The scope's lock keeps sNextUpload the number of the batch just recorded into, so call this
    // before the scope ends.
    sStaging.Return(bytes, sNextUpload);
}

UploadScope::~UploadScope()
{
    sLock.Unlock();
}

bool TakeUploads(UploadSubmission &outUploads, u64 *frameCounter)
{
    ScopedLock lock(sLock);
    // Counted under the lock that closes the batch, so an upload recorded after the count rises
    // goes into a later batch.
    if (frameCounter)
    {
        std::atomic_ref<u64>(*frameCounter).fetch_add(1);
    }
    if (!sOpen)
    {
        constexpr u32 kUntilNothingIsLoaded = 120;
        // Testing for equality runs this once in an idle stretch, not in each frame after it.
        if (frameCounter && ++sIdleFrames == kUntilNothingIsLoaded)
        {
            sStaging.Trim(0);
            FreeUnusedBlocks();
        }
        return false;
    }
    sIdleFrames = 0;
    // Makes the copied data visible to commands submitted later on this queue, so each texture
    // needs no barrier of its own after its upload.
    const VkMemoryBarrier2 barrier = {.sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
                                      .srcStageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
                                      .srcAccessMask = VK_ACCESS_2_TRANSFER_WRITE_BIT,
                                      .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
                                      .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT};
    const VkDependencyInfo dependency = {
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &barrier};
    vkCmdPipelineBarrier2(sOpen->mCommands, &dependency);
    EndCommands(sOpen->mCommands);
    sOpen->mUpload = sNextUpload++;
    outUploads.mCommands = {.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO, .commandBuffer = sOpen->mCommands};
    outUploads.mSignal = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
                          .semaphore = gVulkan.mUploads.GetSemaphore(),
                          .value = sOpen->mUpload,
                          .stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT};
    sOpen = nullptr;
    return true;
}
}
