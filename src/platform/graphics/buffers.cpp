/*
 * Creates device buffers of two kinds and fills them. Static ones are filled once through a
 * LevelReader, directly if their memory is mapped and otherwise by a staged copy. The others are
 * rings of equal slices in mapped memory: TakeNextSlice moves on to a slice that the device has
 * finished with, so that earlier frames keep their data, and makes a larger ring if there is none.
 */
#include "platform/graphics/device.h"
#include "platform/graphics/frames.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/texture_reading.h"
#include "platform/graphics/uploads.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
// Offsets of constants must be multiples of what the driver asks for, at most 256.
static constexpr u32 kSliceAlignment = 256;
static constexpr u32 kLargestBuffer = 1u << 30;

static VkBufferUsageFlags GetVulkanUsage(u32 bind)
{
    VkBufferUsageFlags usage = VK_BUFFER_USAGE_TRANSFER_DST_BIT;
    usage |= bind & kBindVertex ? VK_BUFFER_USAGE_VERTEX_BUFFER_BIT : 0;
    usage |= bind & kBindIndex ? VK_BUFFER_USAGE_INDEX_BUFFER_BIT : 0;
    usage |= bind & kBindConstant ? VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT : 0;
    return usage;
}

/// The processor writes straight into memory that it can see. Other memory is filled by a copy on the device.
bool VulkanBuffer::CreateStatic(LevelReader &reader, u32 dataSize)
{
    // Needs SetSize first, for mSize and mVulkanUsage.
    if (!CreateVulkanBuffer(mSize, mVulkanUsage, MemoryUse::Buffer, mHandle, mMemory))
    {
        return false;
    }
    StagedBytes bytes;
    if (!mMemory.mMapped && !StageUpload(mSize, bytes))
    {
        return false;
    }
    u8 *memory = mMemory.mMapped ? mMemory.mMapped : bytes.mMemory;
    const bool isRead = reader.ReadLevel(memory, dataSize);
    // Clears what SetSize added by rounding: 20 bytes of constants take 32, so the last 12 become
    // zero.
    std::memset(memory + dataSize, 0, mSize - dataSize);
    if (!mMemory.mMapped)
    {
        UploadScope upload;
        if (isRead)
        {
            const VkBufferCopy copy = {bytes.mOffset, 0, mSize};
            vkCmdCopyBuffer(upload.mCommands, bytes.mBuffer, mHandle, 1, &copy);
        }
        // Finish is called even if reading failed; only the copy is left out.
        upload.Finish(bytes);
    }
    return isRead;
}

// Builds the new ring completely before it touches a member, so a failure leaves the old one in
// use.
bool VulkanBuffer::CreateRing(u32 sliceCount)
{
    u64 *uses = static_cast<u64 *>(AllocHeapArray(sizeof(u64), sliceCount));
    VkBuffer handle;
    DeviceMemory memory;
    // The product is taken in 64 bits, as doubling the slices could exceed 32.
    if (!uses || static_cast<u64>(sliceCount) * mSliceSize > kLargestBuffer ||
        !CreateVulkanBuffer(
            static_cast<u64>(sliceCount) * mSliceSize, mVulkanUsage, MemoryUse::Written, handle, memory))
    {
        FreeHeap(uses);
        return false;
    }
    std::memset(uses, 0, sliceCount * sizeof(u64));
    if (mHandle)
    {
        // Frames still under way may read the old buffer, so it is retired, not destroyed here.
        RetireBuffer(mHandle, mMemory);
    }
    FreeHeap(mSliceUses);
    mHandle = handle;
    mMemory = memory;
    mSliceUses = uses;
    mSliceCount = sliceCount;
    mSlice = 0;
    mOffset = 0;
    return true;
}

bool VulkanBuffer::SetSize(u32 size, u32 bind)
{
    mSize = bind & kBindConstant ? (size + 15) & ~15u : size;
    mVulkanUsage = GetVulkanUsage(bind);
    return size > 0 && size <= kLargestBuffer;
}

bool VulkanBuffer::Create(u32 size, u32 bind, LevelReader &reader)
{
    return SetSize(size, bind) && CreateStatic(reader, size);
}

namespace
{
// Lets bytes in memory take the same way as a level that is read; null stands for zeros.
class GivenBytes final : public LevelReader
{
public:
    explicit GivenBytes(const void *data) : mData(data) {}
    bool ReadLevel(void *memory, u32 size) override
    {
        mData ? std::memcpy(memory, mData, size) : std::memset(memory, 0, size);
        return true;
    }

private:
    const void *mData;
};
}

bool VulkanBuffer::Create(u32 size, u32 bind, BufferUsage usage, const void *data, u32 writes)
{
    if (!SetSize(size, bind))
    {
        return false;
    }
    if (usage == BufferUsage::Immutable)
    {
        GivenBytes bytes(data);
        return CreateStatic(bytes, size);
    }
    // A size of 300 gives slices of 512 bytes, so each offset is a multiple of 256.
    mSliceSize = (mSize + kSliceAlignment - 1) & ~(kSliceAlignment - 1);
    if (!CreateRing(std::max(writes, 1u)))
    {
        return false;
    }
    std::memset(mMemory.mMapped, 0, mSliceSize);
    if (data)
    {
        std::memcpy(mMemory.mMapped, data, size);
    }
    return true;
}

// Old contents aren't carried over: the caller must write all it needs into the new slice. With
// three slices the order is 0, 1, 2, 0; if the next one is still in use, a ring of six starts at
// its slice 0.
bool VulkanBuffer::TakeNextSlice()
{
    // The slice being left may have been used up to this frame, so it is free again only when this
    // frame is finished.
    mSliceUses[mSlice] = GetCurrentFrame();
    const u32 next = mSlice + 1 == mSliceCount ? 0 : mSlice + 1;
    if (gVulkan.mFrames.IsFinished(mSliceUses[next]))
    {
        mSlice = next;
        mOffset = next * mSliceSize;
        return true;
    }
    return CreateRing(mSliceCount * 2);
}

// Destroys the buffer without retiring it, so the device must be done with it.
void VulkanBuffer::FreeDeviceParts()
{
    if (mHandle)
    {
        DestroyVulkanBuffer(mHandle, mMemory);
    }
    FreeHeap(mSliceUses);
    mSliceUses = nullptr;
    mSliceCount = 0;
}
}
