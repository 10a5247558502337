/*
 * Hands out descriptor sets with given contents and reuses them within a frame. Find looks the
 * contents up in a hash table; if they are new, it allocates a set from the pools, writes it and
 * remembers a copy of the entries. A set isn't written again after that, so any number of recorded
 * draws can share it. Reset forgets the sets but keeps the pools for the next frame.
 */
#include "platform/graphics/descriptors.h"

#include "platform/graphics/device.h"
#include "platform/graphics/objects.h"

namespace Kovra
{
// The layout's address is the seed, so equal entries under different layouts get different sets.
// Sizes aren't hashed; the comparison in Find tells them apart.
static u64 Hash(const SetLayout &layout, const SetEntry *entries)
{
    u64 hash = reinterpret_cast<u64>(&layout);
    for (u32 i = 0; i < layout.mBindingCount; ++i)
    {
        hash = (hash ^ entries[i].mHandle ^ static_cast<u64>(entries[i].mOffset) << 32) * 0x9E3779B97F4A7C15ull;
        // Multiplication carries changes only upwards, but Find picks the bucket by the low 12
        // bits. An offset of 256 enters at bit 40 and would never reach them; this shift brings it
        // down to bit 11.
        hash ^= hash >> 29;
    }
    return hash;
}

VkDescriptorSet DescriptorCache::Find(const SetLayout &layout, const SetEntry *entries)
{
    const u64 hash = Hash(layout, entries);
    // Buckets and mNext hold index + 1, so 0 ends a chain and a zeroed table is empty.
    u32 &bucket = mBuckets[hash % kBuckets];
    const size_t size = layout.mBindingCount * sizeof(SetEntry);
    for (u32 i = bucket; i != 0; i = mSlots[i - 1].mNext)
    {
        const Slot &slot = mSlots[i - 1];
        // Whole entries are compared, including fields that a binding doesn't use. Callers must
        // fill those the same way each time, or equal contents get a second set.
        if (slot.mHash == hash && slot.mLayout == &layout &&
            std::memcmp(&mEntries[slot.mFirstEntry], entries, size) == 0)
        {
            return slot.mSet;
        }
    }
    const VkDescriptorSet set = Allocate(layout.mHandle);
    if (set)
    {
        Write(set, layout, entries);
        // Kept as an index, since the list may move its entries when it grows. The new slot goes
        // to the front of its chain: in an empty bucket the first slot gets mNext 0 and the bucket
        // becomes 1. If the allocation fails nothing is stored, so a later call tries again.
        const u32 first = mEntries.GetCount();
        std::memcpy(static_cast<void *>(mEntries.AddSpace(layout.mBindingCount)), entries, size);
        mSlots.Add({hash, &layout, set, first, bucket});
        bucket = mSlots.GetCount();
    }
    return set;
}

static VkDescriptorPool CreatePool()
{
    constexpr u32 kSets = 1024;
    // These are totals for the pool, not limits for one set. It is full as soon as the sets or one
    // of the types run out, for example after 128 storage images.
    const VkDescriptorPoolSize sizes[] = {{VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, kSets * 4},
                                          {VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER, kSets},
                                          {VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, kSets * 8},
                                          {VK_DESCRIPTOR_TYPE_SAMPLER, kSets * 4},
                                          {VK_DESCRIPTOR_TYPE_STORAGE_IMAGE, kSets / 8}};
    const VkDescriptorPoolCreateInfo info = {.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
                                             .maxSets = kSets,
                                             .poolSizeCount = 5,
                                             .pPoolSizes = sizes};
    VkDescriptorPool pool = VK_NULL_HANDLE;
    return vkCreateDescriptorPool(gVulkan.mDevice, &info, nullptr, &pool) == VK_SUCCESS ? pool : VK_NULL_HANDLE;
}

VkDescriptorSet DescriptorCache::Allocate(VkDescriptorSetLayout layout)
{
    // Tries the current pool, then the following ones, and adds a pool after the last. If even a
    // new pool can't provide the set, isNew ends the loop, which would otherwise create pools
    // without end. Success returns before ++mPool, so the next call continues with the same pool;
    // full ones are passed over until Reset.
    for (bool isNew = false; !isNew; ++mPool)
    {
        if (mPool == mPools.GetCount())
        {
            const VkDescriptorPool pool = CreatePool();
            if (!pool)
            {
                return VK_NULL_HANDLE;
            }
            mPools.Add(pool);
            isNew = true;
        }
        const VkDescriptorSetAllocateInfo info = {.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO,
                                                  .descriptorPool = mPools[mPool],
                                                  .descriptorSetCount = 1,
                                                  .pSetLayouts = &layout};
        VkDescriptorSet set;
        if (vkAllocateDescriptorSets(gVulkan.mDevice, &info, &set) == VK_SUCCESS)
        {
            return set;
        }
    }
    return VK_NULL_HANDLE;
}

void DescriptorCache::Write(VkDescriptorSet set, const SetLayout &layout, const SetEntry *entries)
{
    constexpr u32 kMost = sizeof(layout.mBindings) / sizeof(layout.mBindings[0]);
    VkWriteDescriptorSet writes[kMost];
    // One info for each binding, outside the loop, because the writes point to them until
    // vkUpdateDescriptorSets has read them.
    union
    {
        VkDescriptorBufferInfo mBuffer;
        VkDescriptorImageInfo mImage;
    } infos[kMost];
    for (u32 i = 0; i < layout.mBindingCount; ++i)
    {
        const ShaderBinding &binding = layout.mBindings[i];
        writes[i] = {.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                     .dstSet = set,
                     .dstBinding = binding.mBinding,
                     .descriptorCount = 1,
                     .descriptorType = layout.GetType(i)};
        if (binding.mKind == BindingKind::Constants)
        {
            // For a dynamic buffer, Vulkan adds the offset given at binding to the one written
            // here.
            infos[i].mBuffer = {reinterpret_cast<VkBuffer>(entries[i].mHandle), entries[i].mOffset, entries[i].mSize};
            writes[i].pBufferInfo = &infos[i].mBuffer;
        }
        else
        {
            const bool isSampler = binding.mKind == BindingKind::Sampler;
            infos[i].mImage = {isSampler ? reinterpret_cast<VkSampler>(entries[i].mHandle) : VK_NULL_HANDLE,
                               isSampler ? VK_NULL_HANDLE : reinterpret_cast<VkImageView>(entries[i].mHandle),
                               VK_IMAGE_LAYOUT_GENERAL};
            writes[i].pImageInfo = &infos[i].mImage;
        }
    }
    vkUpdateDescriptorSets(gVulkan.mDevice, layout.mBindingCount, writes, 0, nullptr);
}

// Resetting a pool frees its sets, so the GPU must be done with them, and the table has to be
// emptied along with it, or Find would return sets that no longer exist. With mPool at 0 the
// existing pools are filled again from the first.
void DescriptorCache::Reset()
{
    for (const VkDescriptorPool pool : mPools)
    {
        vkResetDescriptorPool(gVulkan.mDevice, pool, 0);
    }
    std::memset(mBuckets, 0, sizeof(mBuckets));
    mSlots.Clear();
    mEntries.Clear();
    mPool = 0;
}

// Destroying a pool also frees its sets. The cache is left empty, and a later Find would start
// with new pools.
void DescriptorCache::Destroy()
{
    for (const VkDescriptorPool pool : mPools)
    {
        vkDestroyDescriptorPool(gVulkan.mDevice, pool, nullptr);
    }
    mPools.Clear();
    mSlots.Clear();
    mEntries.Clear();
    std::memset(mBuckets, 0, sizeof(mBuckets));
    mPool = 0;
}
}
