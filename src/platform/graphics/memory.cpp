/*
 * Hands out pieces of large device memory blocks, so that buffers and textures rarely cost a
 * driver allocation. A request walks the memory types that suit its use, then the existing blocks
 * of that type and content, and adds a block if none has room. Blocks track their free ranges; a
 * released piece is merged back into them, and a block left wholly free may go back to the driver.
 * A piece remembers its block by index in the shared list, so blocks never change places. The
 * static helpers take no lock themselves and rely on their callers holding it.
 */
#include "platform/graphics/memory.h"

#include "platform/graphics/device.h"
#include "platform/graphics/list.h"
#include "platform/graphics/memory_use.h"

#include <iterator>

namespace Kovra
{
namespace
{
constexpr u64 kBlockSize = 32ull << 20;

// Free bytes of a block from mFirst up to, but not including, mEnd.
struct Range
{
    u64 mFirst;
    u64 mEnd;
};

// A memory type fits if it has all flags of mWith and none of mWithout; an empty wish accepts any
// type with familiar flags.
struct Wish
{
    VkMemoryPropertyFlags mWith = 0;
    VkMemoryPropertyFlags mWithout = 0;
};

/// Contents that share a block. Textures and buffers side by side would need gaps, and staging memory would keep blocks
/// alive that nothing else needs.
enum class Content : u8
{
    Textures,
    Buffers,
    Staging,
};

struct Block
{
    VkDeviceMemory mHandle = VK_NULL_HANDLE;
    u64 mSize = 0;
    // Stays null for textures, and for types that are not both host-visible and coherent.
    u8 *mMapped = nullptr;
    u32 mType = 0;
    Content mContent = Content::Buffers;
    List<Range> mFree; // in order, never touching each other
};
}

static ReentrantLock sLock;
static List<Block *> sBlocks; // null: its place is free

static constexpr VkMemoryPropertyFlags kLocal = VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT;
static constexpr VkMemoryPropertyFlags kCached = VK_MEMORY_PROPERTY_HOST_CACHED_BIT;
// Coherent memory needs no explicit flush or invalidate of mapped ranges, so writers can use the
// pointer directly.
static constexpr VkMemoryPropertyFlags kMapped =
    VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;

// By MemoryUse: the best memory, and what will do. Many cards show the processor only 256 MB of their own memory, so
// that is left to what draws read.
static constexpr Wish kWishes[][2] = {
    {{kLocal}, {}},
    {{kLocal}, {}},
    {{kMapped | kLocal}, {kMapped}},
    {{kMapped, kLocal}, {kMapped}},
    {{kMapped | kCached}, {kMapped}},
};
// The use is the row index, so a new MemoryUse without its row would read past the table.
static_assert(std::size(kWishes) == static_cast<u32>(MemoryUse::Count));

static bool Fits(u32 type, const Wish &wish)
{
    // Other kinds (protected, a maker's own) need features that the device wasn't made with.
    constexpr VkMemoryPropertyFlags kKnown = kLocal | kMapped | kCached;
    const VkMemoryPropertyFlags flags = gVulkan.mMemory.memoryTypes[type].propertyFlags;
    return (flags & wish.mWith) == wish.mWith && !(flags & (wish.mWithout | ~kKnown));
}

// Takes the first range that can hold the aligned request. For example, 256 bytes aligned to 256
// from the range 100 to 1000 start at 256 and end at 512, which leaves 100 to 256 and 512 to 1000
// free.
static bool TakeRange(Block &block, const VkMemoryRequirements &needs, u64 &outOffset)
{
    for (u32 i = 0; i < block.mFree.GetCount(); ++i)
    {
        // A copy, because Remove and Insert below shift the list's elements.
        const Range range = block.mFree[i];
        // Rounds up with a mask, which relies on the alignment being a power of two, as Vulkan
        // guarantees.
        const u64 first = (range.mFirst + needs.alignment - 1) & ~(needs.alignment - 1);
        const u64 end = first + needs.size;
        if (end > range.mEnd)
        {
            continue;
        }
        outOffset = first;
        block.mFree.Remove(i);
        if (end < range.mEnd)
        {
            // The rest behind goes in first; the gap in front is then inserted at the same index
            // and pushes it back, which keeps the list in order.
            block.mFree.Insert(i, {end, range.mEnd});
        }
        if (range.mFirst < first)
        {
            block.mFree.Insert(i, {range.mFirst, first});
        }
        return true;
    }
    return false;
}

// Inserts the range in order and merges it with neighbours that it touches. With 0 to 100 and 300
// to 400 free, returning 100 to 300 first gives 100 to 400, then a single range of 0 to 400.
static void ReturnRange(Block &block, u64 first, u64 end)
{
    u32 next = 0;
    while (next < block.mFree.GetCount() && block.mFree[next].mFirst < first)
    {
        ++next;
    }
    block.mFree.Insert(next, {first, end});
    // The following range is merged first, as removing it leaves the index `next` valid for the
    // check of the one before.
    if (next + 1 < block.mFree.GetCount() && block.mFree[next + 1].mFirst == end)
    {
        block.mFree[next].mEnd = block.mFree[next + 1].mEnd;
        block.mFree.Remove(next + 1);
    }
    if (next > 0 && block.mFree[next - 1].mEnd == first)
    {
        block.mFree[next - 1].mEnd = block.mFree[next].mEnd;
        block.mFree.Remove(next);
    }
}

// Relies on ReturnRange merging touching ranges: a wholly free block then has exactly one range,
// of its full size.
static bool IsUnused(const Block &block)
{
    return block.mFree.GetCount() == 1 && block.mFree[0].mEnd - block.mFree[0].mFirst == block.mSize;
}

/// Returns true if the block can be freed. One unused block of 32 MB of each kind stays, as it will be needed again.
static bool IsSpare(const Block &block)
{
    // A block of another size, made for one large request, counts as replaceable from the start,
    // so it goes as soon as it is unused.
    bool hasOther = block.mSize != kBlockSize;
    for (const Block *other : sBlocks)
    {
        hasOther |= other && other != &block && other->mType == block.mType && other->mContent == block.mContent &&
                    other->mSize == kBlockSize && IsUnused(*other);
    }
    return IsUnused(block) && hasOther;
}

// Empties the place instead of removing it, since DeviceMemory::mBlock of other pieces holds
// indices into this list. Freeing the memory also unmaps it.
static void FreeBlock(u32 index)
{
    vkFreeMemory(gVulkan.mDevice, sBlocks[index]->mHandle, nullptr);
    delete sBlocks[index];
    sBlocks[index] = nullptr;
}

/// Returns the block's index, or the list's length on failure.
static u32 AddBlock(u64 size, u32 type, Content content)
{
    const VkMemoryAllocateInfo info = {
        .sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO, .allocationSize = size, .memoryTypeIndex = type};
    VkDeviceMemory handle;
    const VkMemoryType &kind = gVulkan.mMemory.memoryTypes[type];
    // Vulkan doesn't allow asking for more than the heap's whole size, so that is refused before
    // the call.
    if (size > gVulkan.mMemory.memoryHeaps[kind.heapIndex].size ||
        vkAllocateMemory(gVulkan.mDevice, &info, nullptr, &handle) != VK_SUCCESS)
    {
        return sBlocks.GetCount();
    }
    void *mapped = nullptr;
    if (content != Content::Textures && (kind.propertyFlags & kMapped) == kMapped &&
        vkMapMemory(gVulkan.mDevice, handle, 0, VK_WHOLE_SIZE, 0, &mapped) != VK_SUCCESS)
    {
        vkFreeMemory(gVulkan.mDevice, handle, nullptr);
        return sBlocks.GetCount();
    }
    auto *block = new Block;
    block->mHandle = handle;
    block->mSize = size;
    block->mMapped = static_cast<u8 *>(mapped);
    block->mType = type;
    block->mContent = content;
    block->mFree.Add({0, size});
    u32 index = 0;
    // Reuses the first empty place, so the list grows only when all are taken.
    while (index < sBlocks.GetCount() && sBlocks[index])
    {
        ++index;
    }
    if (index == sBlocks.GetCount())
    {
        sBlocks.Add(nullptr);
    }
    sBlocks[index] = block;
    return index;
}

static bool TakeFromBlock(u32 index, const VkMemoryRequirements &needs, DeviceMemory &outMemory)
{
    Block &block = *sBlocks[index];
    u64 offset;
    if (!TakeRange(block, needs, offset))
    {
        return false;
    }
    outMemory = {block.mHandle, offset, needs.size, block.mMapped ? block.mMapped + offset : nullptr, index};
    return true;
}

static bool AllocateOfType(const VkMemoryRequirements &needs, u32 type, Content content, DeviceMemory &outMemory)
{
    // Above 16 MB a request gets a block of exactly its size and skips the search; one of exactly
    // 16 MB still shares, as two fill a block.
    const bool isLarge = needs.size > kBlockSize / 2;
    for (u32 i = 0; i < sBlocks.GetCount() && !isLarge; ++i)
    {
        if (sBlocks[i] && sBlocks[i]->mType == type && sBlocks[i]->mContent == content &&
            TakeFromBlock(i, needs, outMemory))
        {
            return true;
        }
    }
    const u32 added = AddBlock(isLarge ? needs.size : kBlockSize, type, content);
    return added < sBlocks.GetCount() && TakeFromBlock(added, needs, outMemory);
}

static Content GetContent(MemoryUse use)
{
    return use == MemoryUse::Texture   ? Content::Textures
           : use == MemoryUse::Staging ? Content::Staging
                                       : Content::Buffers;
}

// Leaves outMemory untouched on failure.
bool AllocateDeviceMemory(const VkMemoryRequirements &needs, MemoryUse use, DeviceMemory &outMemory)
{
    ScopedLock lock(sLock);
    u32 untried = needs.memoryTypeBits;
    for (const Wish &wish : kWishes[static_cast<u32>(use)])
    {
        // Drivers list their best types first.
        for (u32 type = 0; type < gVulkan.mMemory.memoryTypeCount; ++type)
        {
            if ((untried & 1u << type) && Fits(type, wish))
            {
                if (AllocateOfType(needs, type, GetContent(use), outMemory))
                {
                    return true;
                }
                // A type that failed isn't tried again for the second wish, which often fits it
                // too: mapped local memory also satisfies the plain mapped wish.
                untried &= ~(1u << type);
            }
        }
    }
    return false;
}

// Does nothing for an empty handle, and resets the piece so that freeing it again is harmless. The
// device must have finished with the memory, as it can be handed out again at once.
void FreeDeviceMemory(DeviceMemory &memory)
{
    if (memory.mHandle)
    {
        ScopedLock lock(sLock);
        Block &block = *sBlocks[memory.mBlock];
        ReturnRange(block, memory.mOffset, memory.mOffset + memory.mSize);
        // Checked after the range is back, as the block can't count as unused before. FreeBlock
        // deletes it, so `block` must not be touched afterwards.
        if (IsSpare(block))
        {
            FreeBlock(memory.mBlock);
        }
        memory = {};
    }
}

void FreeUnusedBlocks()
{
    ScopedLock lock(sLock);
    for (u32 i = 0; i < sBlocks.GetCount(); ++i)
    {
        if (sBlocks[i] && IsUnused(*sBlocks[i]))
        {
            FreeBlock(i);
        }
    }
}

// Frees blocks whether or not pieces are still out, and clearing the list makes all earlier block
// indices invalid.
void FreeMemoryBlocks()
{
    ScopedLock lock(sLock);
    for (u32 i = 0; i < sBlocks.GetCount(); ++i)
    {
        if (sBlocks[i])
        {
            FreeBlock(i);
        }
    }
    sBlocks.Clear();
}

GraphicsMemoryUse GetGraphicsMemoryUse()
{
    ScopedLock lock(sLock);
    GraphicsMemoryUse use;
    for (const Block *block : sBlocks)
    {
        if (block)
        {
            u64 empty = 0;
            for (const Range &range : block->mFree)
            {
                empty += range.mEnd - range.mFirst;
            }
            // Gaps left by alignment are free ranges, so they count as empty. Staging blocks are
            // counted with the buffers.
            use.mEmpty += empty;
            (block->mContent == Content::Textures ? use.mTextures : use.mBuffers) += block->mSize - empty;
        }
    }
    return use;
}

// outMemory must be empty on entry: if no memory is found it keeps its old value, which the
// cleanup would then free.
bool CreateVulkanBuffer(u64 size, VkBufferUsageFlags usage, MemoryUse use, VkBuffer &outBuffer, DeviceMemory &outMemory)
{
    const VkBufferCreateInfo info = {.sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO, .size = size, .usage = usage};
    if (vkCreateBuffer(gVulkan.mDevice, &info, nullptr, &outBuffer) != VK_SUCCESS)
    {
        outBuffer = VK_NULL_HANDLE;
        return false;
    }
    VkMemoryRequirements needs;
    vkGetBufferMemoryRequirements(gVulkan.mDevice, outBuffer, &needs);
    if (!AllocateDeviceMemory(needs, use, outMemory) ||
        vkBindBufferMemory(gVulkan.mDevice, outBuffer, outMemory.mHandle, outMemory.mOffset) != VK_SUCCESS)
    {
        DestroyVulkanBuffer(outBuffer, outMemory);
        return false;
    }
    return true;
}

// Acts immediately; a buffer that a recorded frame may still read goes through RetireBuffer
// instead. The buffer is destroyed before its memory becomes available to others, and null handles
// are accepted, which lets CreateVulkanBuffer clean up a half-made buffer here.
void DestroyVulkanBuffer(VkBuffer &buffer, DeviceMemory &memory)
{
    vkDestroyBuffer(gVulkan.mDevice, buffer, nullptr);
    buffer = VK_NULL_HANDLE;
    FreeDeviceMemory(memory);
}
}
