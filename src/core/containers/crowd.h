#pragma once

// Chooses the entry that makes room in a full list that strangers can fill: the oldest one of whoever has the most.
// Otherwise one machine could keep all others out.

#include "core/types.h"

#include <algorithm>

namespace Kovra
{
/// getOwner: returns an entry's owner, such as its address, or 0 if it has to stay. getOrder: returns a number that is
/// lower for older entries. Returns an index, or the list's size if all entries have to stay.
template <class List, class GetOwner, class GetOrder>
u32 FindOldestOfCrowd(const List &list, GetOwner getOwner, GetOrder getOrder)
{
    const u32 size = static_cast<u32>(std::ranges::size(list));
    u32 oldest = size;
    i64 most = 0;
    for (u32 i = 0; i < size; ++i)
    {
        const auto owner = getOwner(list[i]);
        const bool isSame = most > 0 && owner == getOwner(list[oldest]);
        const i64 count = owner == 0 ? 0 : isSame ? most : std::ranges::count(list, owner, getOwner);
        if (count > most || (isSame && getOrder(list[i]) < getOrder(list[oldest])))
        {
            most = count;
            oldest = i;
        }
    }
    return oldest;
}
}
