#pragma once

#include "core/types.h"
#include "platform/graphics/list.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
struct SetLayout;

/// The contents of one register in a descriptor set.
struct SetEntry
{
    u64 mHandle; // VkBuffer, VkImageView or VkSampler
    u32 mOffset; // of constants without a dynamic offset
    u32 mSize;   // constants
};

/// The descriptor sets of one frame. Sets with the same contents are reused.
class DescriptorCache
{
public:
    /// entries: one for each binding of the layout. Returns null if out of memory.
    VkDescriptorSet Find(const SetLayout &layout, const SetEntry *entries);

    /// Call when the frame is done.
    void Reset();
    void Destroy();

private:
    struct Slot
    {
        u64 mHash;
        const SetLayout *mLayout;
        VkDescriptorSet mSet;
        u32 mFirstEntry;
        u32 mNext; // index + 1 of the next slot in the same bucket
    };

    VkDescriptorSet Allocate(VkDescriptorSetLayout layout);
    void Write(VkDescriptorSet set, const SetLayout &layout, const SetEntry *entries);

    static constexpr u32 kBuckets = 4096;
    u32 mBuckets[kBuckets] = {};
    List<Slot> mSlots;
    List<SetEntry> mEntries;
    List<VkDescriptorPool> mPools;
    u32 mPool = 0;
};
}
