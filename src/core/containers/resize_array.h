#pragma once

#include "core/containers/dynamic_array.h"

namespace Kovra
{
/// Gives an array `count` elements, new ones as T(). False when there is no memory; the array is then as it was.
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
