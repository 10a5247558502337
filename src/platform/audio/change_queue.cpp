#include "platform/audio/change_queue.h"

#include <cassert>

namespace Kovra
{
u8 *ChangeQueue::AppendRecord(void (*run)(const u8 *body), u32 bodySize)
{
    const u32 size = sizeof(Header) + (bodySize + sizeof(Header) - 1) / sizeof(Header) * sizeof(Header);
    assert(size <= kLargestChange && HasRoom());

    const u32 leftInRing = kSize - mWritten % kSize;
    if (leftInRing < size)
    {
        new (&mRing[mWritten % kSize]) Header{nullptr, leftInRing};
        mWritten += leftInRing;
    }
    u8 *record = &mRing[mWritten % kSize];
    new (record) Header{run, size};
    mWritten += size;
    return record + sizeof(Header);
}

void ChangeQueue::RunChanges()
{
    const u64 end = mPublished.load(std::memory_order_acquire);
    for (u64 place = mRun.load(std::memory_order_relaxed); place != end;)
    {
        const u8 *record = &mRing[place % kSize];
        const Header &header = *reinterpret_cast<const Header *>(record);
        if (header.mRun)
        {
            header.mRun(record + sizeof(Header));
        }
        place += header.mSize;
    }
    mRun.store(end, std::memory_order_release);
}
}
