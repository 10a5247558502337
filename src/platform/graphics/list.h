#pragma once

#include "core/memory/aligned.h"
#include "core/types.h"

#include <cassert>
#include <cstdlib>
#include <cstring>
#include <type_traits>

namespace Kovra
{
/// A growing array of plain values. Clearing keeps the memory, so that a frame like the last one allocates nothing.
template <class T>
class List
{
    static_assert(std::is_trivially_copyable_v<T>);

public:
    List() = default;
    ~List() { FreeHeap(mData); }
    List(const List &) = delete;
    List &operator=(const List &) = delete;

    T &Add(const T &value)
    {
        if (mCount == mCapacity)
        {
            const T copy = value; // may be an element of this list
            Reserve(mCapacity ? mCapacity * 2 : 16);
            return mData[mCount++] = copy;
        }
        return mData[mCount++] = value;
    }

    /// Adds `count` uninitialised values, to be written by the caller.
    T *AddSpace(u32 count)
    {
        while (mCount + count > mCapacity)
        {
            Reserve(mCapacity ? mCapacity * 2 : 16);
        }
        mCount += count;
        return mData + mCount - count;
    }

    void Insert(u32 index, const T &value)
    {
        Add(value);
        std::memmove(mData + index + 1, mData + index, (mCount - 1 - index) * sizeof(T));
        mData[index] = value;
    }

    void Remove(u32 index)
    {
        std::memmove(mData + index, mData + index + 1, (mCount - 1 - index) * sizeof(T));
        --mCount;
    }

    /// Moves the last value into the gap.
    void RemoveUnordered(u32 index) { mData[index] = mData[--mCount]; }

    void Clear() { mCount = 0; }
    u32 GetCount() const { return mCount; }
    T &operator[](u32 index)
    {
        assert(index < mCount);
        return mData[index];
    }
    const T &operator[](u32 index) const { return const_cast<List &>(*this)[index]; }
    T *begin() { return mData; }
    T *end() { return mData + mCount; }
    const T *begin() const { return mData; }
    const T *end() const { return mData + mCount; }

private:
    void Reserve(u32 capacity)
    {
        T *data = static_cast<T *>(AllocHeapArray(sizeof(T), capacity));
        if (!data)
        {
            std::abort(); // these lists are small: if this fails, nothing else would work either
        }
        if (mCount != 0)
        {
            std::memcpy(static_cast<void *>(data), mData, mCount * sizeof(T));
        }
        FreeHeap(mData);
        mData = data;
        mCapacity = capacity;
    }

    T *mData = nullptr;
    u32 mCount = 0;
    u32 mCapacity = 0;
};
}
