#pragma once

#include "core/types.h"
#include "platform/graphics/list.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
struct SetLayout;

/// What stands in one register of a descriptor set.
struct SetEntry
{
    u64 mHandle; // VkBuffer, VkImageView or VkSampler
    u32 mOffset; // constants that can't move
    u32 mSize;   // constants
};

/// The descriptor sets of one frame. A set with the same contents is used again.
class DescriptorCache
{
public:
    /// One entry for each binding of the layout. Null when memory is short.
    VkDescriptorSet Find(const SetLayout &layout, const SetEntry *entries);

    /// When the frame is done.
    void Reset();
    void Destroy();

private:
    struct Slot
    {
        u64 mHash;
        const SetLayout *mLayout;
        VkDescriptorSet mSet;
        u32 mFirstEntry;
        u32 mNext; // index + 1 of the next with the same remainder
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
