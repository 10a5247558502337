#include "core/memory/index_pool.h"

namespace Kovra
{
IndexStack::IndexStack(u32 size)
    : mItems(static_cast<i32 *>(AllocHeapArray(sizeof(i32) + sizeof(u32), size))), mSize(mItems ? size : 0)
{
    mPlaces = reinterpret_cast<u32 *>(mItems + mSize);
    for (u32 i = 0; i < mSize; ++i)
    {
        mItems[i] = static_cast<i32>(i);
        mPlaces[i] = i;
    }
}

void IndexStack::Release(i32 index)
{
    if (!IsTaken(index))
    {
        return;
    }
    --mCount;
    const u32 place = mPlaces[index];
    const i32 last = mItems[mCount];
    mItems[place] = last;
    mPlaces[last] = place;
    mItems[mCount] = index;
    mPlaces[index] = mCount;
}
}
