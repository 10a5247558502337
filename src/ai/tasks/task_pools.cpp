#include "ai/tasks/task_pools.h"

#include "core/memory/block_pool.h"

namespace Kovra
{
struct TaskPool
{
    u32 mSize;
    BlockPool mPool;
};

static u32 sTaskCount;

static BlockPool *FindPool(u32 size)
{
    static TaskPool sPools[] = {
        {144, BlockPool(150, 144, PoolUse::OneThread)},
        {256, BlockPool(64, 256, PoolUse::OneThread)},
        {kLargestTask, BlockPool(8, kLargestTask, PoolUse::OneThread)},
    };
    for (TaskPool &pool : sPools)
    {
        if (size > 0 && size <= pool.mSize)
        {
            return &pool.mPool;
        }
    }
    return nullptr;
}

void *TakeTaskMemory(u32 size)
{
    BlockPool *pool = FindPool(size);
    void *memory = pool ? pool->BlockPoolAllocate() : nullptr;
    sTaskCount += memory != nullptr;
    return memory;
}

void GiveBackTaskMemory(void *memory, u32 size)
{
    if (BlockPool *pool = FindPool(size))
    {
        pool->BlockPoolFree(memory);
        --sTaskCount;
    }
}

u32 GetTaskCount()
{
    return sTaskCount;
}
}
