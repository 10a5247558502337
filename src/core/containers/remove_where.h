#pragma once

#include "core/containers/dynamic_array.h"

#include <algorithm>

namespace Kovra
{
/// Removes all elements for which the condition holds.
template <class T, class Condition>
void RemoveWhere(DynamicArray<T> &array, const Condition &condition)
{
    array.TruncateArray(u32(std::remove_if(array.begin(), array.end(), condition) - array.begin()));
}
}
