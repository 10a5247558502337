#pragma once

#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"

namespace Kovra
{
/// Replaces the elements by stored ones: a count, then what `readElement()` gives for each. One of them takes at least
/// `leastSize` bytes of the stream. A count that can't be right fails the stream, and so does a lack of memory.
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

/// For numbers, which are stored as they lie in memory.
template <class T>
requires std::is_arithmetic_v<T>
void ReadStoredArray(Stream &stream, DynamicArray<T> &array)
{
    ReadStoredArray(stream, array, sizeof(T), [&] { return ReadStreamValue<T>(stream); });
}

template <class T>
requires std::is_arithmetic_v<T>
void WriteStoredArray(Stream &stream, const DynamicArray<T> &array)
{
    WriteStreamU32(stream, array.GetCount());
    WriteStreamBytes(stream, array.GetCount() * sizeof(T), array.GetData());
}
}
