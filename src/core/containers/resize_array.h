#pragma once

#include "core/containers/dynamic_array.h"

namespace Kovra
{
/// Resizes an array to `count` elements; new ones are T(). Returns false and changes nothing if out of memory.
template <class T>
[[nodiscard]] bool ResizeArray(DynamicArray<T> &array, u32 count)
{
    if (!array.ReserveArray(count))
    {
        return false;
    }
    array.TruncateArray(count);
    while (array.GetCount() < count)
    {
        array.AppendToArray(T());
    }
    return true;
}
}
