#pragma once

#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"

#include <type_traits>

namespace Kovra
{
/// Calls use(number) for `count` consecutive numbers. Reads them in blocks, to update the stream's position less often.
/// Inlined, so that variables of use() stay in registers.
template <class Number, class Use>
requires std::is_arithmetic_v<Number>
[[gnu::always_inline]] inline void ReadStreamNumbers(Stream &stream, u32 count, Use &&use)
{
    constexpr u32 kMost = 4096 / sizeof(Number); // more than chunks buffer, so they are read directly from the file
    Number numbers[kMost];
    for (u32 left = count; left > 0;)
    {
        const u32 taken = left < kMost ? left : kMost;
        if (!ReadStreamBytes(stream, taken * sizeof(Number), numbers))
        {
            return;
        }
        for (u32 i = 0; i < taken; ++i)
        {
            use(numbers[i]);
        }
        left -= taken;
    }
}

/// Replaces the elements by stored ones: a count, then the result of `readElement()` for each. An element takes at
/// least `leastSize` bytes of the stream. An impossible count and lack of memory fail the stream.
template <class T, class ReadElement>
void ReadStoredArray(Stream &stream, DynamicArray<T> &array, u32 leastSize, ReadElement &&readElement)
{
    array.TruncateArray(0);
    const u32 count = ReadStreamCount(stream, leastSize);
    if (!array.ReserveArray(count))
    {
        stream.Fail("no memory for a stored list");
    }
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        array.AppendToArray(readElement());
    }
}

/// For numbers, which are stored as in memory.
template <class T>
requires std::is_arithmetic_v<T>
void ReadStoredArray(Stream &stream, DynamicArray<T> &array)
{
    array.TruncateArray(0);
    const u32 count = ReadStreamCount(stream, sizeof(T));
    if (!array.ReserveArray(count))
    {
        stream.Fail("no memory for a stored list");
    }
    ReadStreamNumbers<T>(stream, count, [&](T number) { array.AppendToArray(number); });
}

template <class T>
requires std::is_arithmetic_v<T>
void WriteStoredArray(Stream &stream, const DynamicArray<T> &array)
{
    WriteStreamU32(stream, array.GetCount());
    WriteStreamBytes(stream, array.GetCount() * sizeof(T), array.GetData());
}
}
