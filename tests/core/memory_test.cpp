#include "core/memory/block_pool.h"
#include "core/memory/index_pool.h"
#include "core/memory/pool_allocator.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <random>
#include <set>
#include <thread>
#include <vector>

namespace Kovra
{
TEST(Heap, RefusesArraysBeyond32Bits)
{
    EXPECT_EQ(AllocHeapArray(4, 0x40000000), nullptr);
    EXPECT_EQ(AllocHeapArray(0x40000001, 0x40000001), nullptr);
    void *block = AllocHeapArray(4, 3);
    EXPECT_NE(block, nullptr);
    FreeHeap(block);
}

TEST(Heap, AlignsBlocks)
{
    for (const size_t alignment : {8, 16, 128, 65536})
    {
        void *block = AllocAligned(100, alignment);
        ASSERT_NE(block, nullptr);
        EXPECT_EQ(reinterpret_cast<size_t>(block) % alignment, 0u);
        std::memset(block, 1, 100);
        FreeAligned(block);
    }
    FreeAligned(nullptr);
}

TEST(BlockPool, KeepsItemsApart)
{
    // Item sizes from the smallest to one that isn't a power of two; few items a chunk make many chunks come and go.
    for (const auto &[itemsPerChunk, itemSize] : {std::pair{3u, 4u}, {16u, 272u}, {500u, 24u}, {1u, 16u}})
    {
        BlockPool pool(itemsPerChunk, itemSize, PoolUse::OneThread);
        std::mt19937 random(itemSize);
        std::vector<u8 *> items;
        for (u32 step = 0; step < 20000; ++step)
        {
            const bool isGrowing = step / 5000 % 2 == 0;
            if (items.empty() || random() % 8 < (isGrowing ? 6u : 2u))
            {
                u8 *item = static_cast<u8 *>(pool.BlockPoolAllocate());
                ASSERT_NE(item, nullptr);
                std::memset(item, static_cast<u8>(reinterpret_cast<size_t>(item) >> 3), itemSize);
                items.push_back(item);
            }
            else
            {
                std::swap(items[random() % items.size()], items.back());
                u8 *item = items.back();
                items.pop_back();
                for (u32 i = 0; i < itemSize; ++i)
                {
                    ASSERT_EQ(item[i], static_cast<u8>(reinterpret_cast<size_t>(item) >> 3));
                }
                pool.BlockPoolFree(item);
            }
        }
    }
}

TEST(BlockPool, IgnoresForeignItems)
{
    BlockPool pool(4, 16);
    BlockPool other(4, 16);
    void *item = pool.BlockPoolAllocate();
    void *foreign = other.BlockPoolAllocate();
    int local = 0;
    for (void *address : {static_cast<void *>(nullptr), foreign, static_cast<void *>(&local)})
    {
        pool.BlockPoolFree(address);
    }
    EXPECT_NE(pool.BlockPoolAllocate(), item);
    other.BlockPoolFree(foreign);
    EXPECT_EQ(local, 0);
}

TEST(BlockPool, SurvivesWantOfMemory)
{
    BlockPool pool(2, 16);
    FailAllocationAfter(0);
    EXPECT_EQ(pool.BlockPoolAllocate(), nullptr);
    std::set<void *> items;
    for (u32 i = 0; i < 64; ++i)
    {
        FailAllocationAfter(1); // the chunk comes, a larger table of chunks does not
        items.insert(pool.BlockPoolAllocate());
    }
    FailAllocationAfter(~0u);
    EXPECT_EQ(items.size(), 64u);
    for (void *item : items)
    {
        pool.BlockPoolFree(item);
    }
}

TEST(BlockPool, ServesManyThreads)
{
    BlockPool pool(8, sizeof(u64));
    std::vector<std::thread> threads;
    for (u64 mark = 1; mark <= 4; ++mark)
    {
        threads.emplace_back(
            [&pool, mark]
            {
                u64 *items[20] = {};
                for (u32 step = 0; step < 20000; ++step)
                {
                    u64 *&item = items[step * 7 % 20];
                    if (item)
                    {
                        ASSERT_EQ(*item, mark);
                        pool.BlockPoolFree(std::exchange(item, nullptr));
                    }
                    else
                    {
                        item = static_cast<u64 *>(pool.BlockPoolAllocate());
                        *item = mark;
                    }
                }
            });
    }
    for (std::thread &thread : threads)
    {
        thread.join();
    }
}

TEST(IndexStack, GivesTheLastReleasedFirst)
{
    IndexStack stack(4);
    EXPECT_EQ(stack.Take(), 0);
    EXPECT_EQ(stack.Take(), 1);
    EXPECT_EQ(stack.Take(), 2);
    stack.Release(0);
    ASSERT_EQ(stack.GetCount(), 2u);
    EXPECT_EQ(stack.GetTaken()[0], 2);
    EXPECT_EQ(stack.GetTaken()[1], 1);
    for (const i32 notTaken : {0, 3, 4, -1})
    {
        stack.Release(notTaken);
    }
    EXPECT_EQ(stack.Take(), 0);
    EXPECT_EQ(stack.Take(), 3);
    EXPECT_EQ(stack.Take(), kNoIndex);
}

TEST(IndexPool, RecordsStayUntilFreed)
{
    IndexPool<u32> pool(3);
    u32 *first = pool.GetPoolItem(pool.AcquirePoolIndex());
    for (i32 i = 1; i < 10; ++i)
    {
        ASSERT_EQ(pool.AcquirePoolIndex(), i);
    }
    for (auto item : pool)
    {
        EXPECT_EQ(item.mRecord, 0u);
        item.mRecord = static_cast<u32>(item.mIndex) * 10;
    }
    EXPECT_EQ(pool.GetPoolItem(0), first);

    // A walk may free what it stands on.
    std::set<i32> left = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    for (auto item : pool)
    {
        ASSERT_EQ(item.mRecord, static_cast<u32>(item.mIndex) * 10);
        if (item.mIndex % 2)
        {
            left.erase(item.mIndex);
            pool.FreePoolIndex(item.mIndex);
        }
    }
    std::set<i32> found;
    for (auto item : pool)
    {
        found.insert(item.mIndex);
    }
    EXPECT_EQ(found, left);
    for (const i32 notTaken : {1, 12, 100, -1})
    {
        EXPECT_EQ(pool.GetPoolItem(notTaken), nullptr);
        pool.FreePoolIndex(notTaken);
    }
    EXPECT_EQ(*pool.GetPoolItem(8), 80u);
}

TEST(PoolAllocator, KeepsBlocksApartAndReusesAll)
{
    constexpr u32 kSize = 0x40000;
    std::vector<u8> memory(kSize + 1);
    PoolAllocator pool(memory.data() + 1, kSize);
    void *largest = pool.PoolAllocate(kSize - 64);
    ASSERT_NE(largest, nullptr);
    EXPECT_EQ(pool.PoolAllocate(64), nullptr);
    pool.PoolFree(largest);

    std::mt19937 random(3);
    std::map<u8 *, u32> blocks; // by address, with the size
    const auto free = [&](std::map<u8 *, u32>::iterator block)
    {
        for (u32 i = 0; i < block->second; ++i)
        {
            ASSERT_EQ(block->first[i], static_cast<u8>(block->second));
        }
        pool.PoolFree(block->first);
        blocks.erase(block);
    };
    u32 refused = 0;
    for (u32 step = 0; step < 100000; ++step)
    {
        if (random() % 16 < (step / 10000 % 2 ? 6u : 10u))
        {
            const u32 size = random() % (1u << (random() % 16));
            u8 *block = static_cast<u8 *>(pool.PoolAllocate(size));
            if (!block)
            {
                ++refused;
                continue;
            }
            ASSERT_EQ(reinterpret_cast<size_t>(block) % 16, 0u);
            ASSERT_TRUE(block > memory.data() && block + size <= memory.data() + memory.size());
            std::memset(block, static_cast<u8>(size), size);
            const auto next = blocks.emplace(block, size).first;
            ASSERT_TRUE(next == blocks.begin() || std::prev(next)->first + std::prev(next)->second <= block);
            ASSERT_TRUE(std::next(next) == blocks.end() || block + size <= std::next(next)->first);
        }
        else if (!blocks.empty())
        {
            const auto found = blocks.lower_bound(memory.data() + random() % kSize);
            free(found == blocks.end() ? blocks.begin() : found);
        }
    }
    EXPECT_GT(refused, 100u);
    while (!blocks.empty())
    {
        free(blocks.begin());
    }
    EXPECT_EQ(pool.PoolAllocate(kSize - 64), largest);
}

TEST(PoolAllocator, SmallRequestsCostLittle)
{
    alignas(16) u8 memory[1024];
    PoolAllocator pool(memory, sizeof(memory));
    u8 *previous = static_cast<u8 *>(pool.PoolAllocate(0));
    for (const auto &[size, distance] : {std::pair{12u, 16}, {13u, 16}, {28u, 32}, {29u, 32}, {0u, 48}})
    {
        u8 *block = static_cast<u8 *>(pool.PoolAllocate(size));
        EXPECT_EQ(block - previous, distance) << size;
        previous = block;
    }
    PoolAllocator tiny(memory, 20);
    EXPECT_EQ(tiny.PoolAllocate(0), nullptr);
}
}
