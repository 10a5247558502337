#pragma once

#include "core/memory/container_allocator.h"

#include <cassert>
#include <type_traits>

namespace Kovra
{
/// A contiguous array. It grows only on request: AppendToArray and InsertArrayElement fail if it is full.
template <class T>
class DynamicArray
{
public:
    explicit constexpr DynamicArray(ContainerAllocator *allocator = nullptr) : mAllocator(allocator) {}
    ~DynamicArray() { ClearBuffer(); }

    DynamicArray(DynamicArray &&other) noexcept : mAllocator(other.mAllocator) { *this = std::move(other); }

    DynamicArray &operator=(DynamicArray &&other) noexcept
    {
        if (this != &other)
        {
            ClearBuffer();
            std::swap(mAllocator, other.mAllocator);
            std::swap(mCapacity, other.mCapacity);
            std::swap(mCount, other.mCount);
            std::swap(mData, other.mData);
        }
        return *this;
    }

    /// Makes room for `capacity` elements in total. Never shrinks. Returns false and changes nothing if out of memory.
    [[nodiscard]] bool ReserveArray(u32 capacity)
    {
        if (capacity <= mCapacity)
        {
            return true;
        }
        T *data = MoveToNewBlock(mAllocator, mData, mCount, capacity);
        if (!data)
        {
            return false;
        }
        mData = data;
        mCapacity = capacity;
        return true;
    }

    /// Makes room for at least one more element: doubles a full array; an empty one gets room for 5.
    [[nodiscard]] bool GrowArray()
    {
        const u32 larger = mCount ? mCount * 2 : 5;
        return mCount < mCapacity || (larger > mCount && ReserveArray(larger));
    }

    /// Returns false if the array is full.
    bool AppendToArray(T value)
    {
        if (mCount == mCapacity)
        {
            return false;
        }
        new (&mData[mCount++]) T(std::move(value));
        return true;
    }

    /// Grows a full array first. Returns false if out of memory.
    bool GrowAndAppend(T value)
    {
        if (mCount == mCapacity) [[unlikely]]
        {
            if (!GrowArray())
            {
                return false;
            }
        }
        new (&mData[mCount++]) T(std::move(value));
        return true;
    }

    /// Moves the elements from `index` on up by one. Returns null if the array is full or shorter than `index`.
    T *InsertArrayElement(u32 index, T value);

    /// Moves the later elements down. Returns false if the range exceeds the array.
    bool RemoveArrayElements(u32 index, u32 count = 1);

    /// Removes the elements from `count` on and keeps the memory.
    void TruncateArray(u32 count);

    /// Removes all elements and frees the memory.
    void ClearBuffer();

    /// Replaces the contents with copies and reserves the source's capacity. Returns false and changes nothing if out
    /// of memory.
    [[nodiscard]] bool CopyArray(const DynamicArray &source);

    u32 GetCount() const { return mCount; }
    u32 GetCapacity() const { return mCapacity; }
    bool IsEmpty() const { return mCount == 0; }

    T &operator[](u32 index)
    {
        assert(index < mCount);
        return mData[index];
    }
    const T &operator[](u32 index) const { return const_cast<DynamicArray &>(*this)[index]; }
    T *GetData() { return mData; }
    const T *GetData() const { return mData; }
    T *begin() { return mData; }
    T *end() { return mData + mCount; }
    const T *begin() const { return mData; }
    const T *end() const { return mData + mCount; }

private:
    // Returns null and changes nothing if out of memory. Static, so that the compiler can keep the array's members in
    // registers while a loop fills it.
    static T *MoveToNewBlock(ContainerAllocator *allocator, T *data, u32 count, u32 capacity);

    // Leaves uninitialised memory at `source`. The ranges may overlap if the elements move down.
    static void MoveElements(T *destination, T *source, u32 count);

    ContainerAllocator *mAllocator;
    u32 mCapacity = 0;
    u32 mCount = 0;
    T *mData = nullptr;
};

template <class T>
void DynamicArray<T>::MoveElements(T *destination, T *source, u32 count)
{
    if constexpr (std::is_trivially_copyable_v<T>)
    {
        if (count)
        {
            __builtin_memmove(static_cast<void *>(destination), source, count * sizeof(T));
        }
    }
    else
    {
        for (u32 i = 0; i < count; ++i)
        {
            new (&destination[i]) T(std::move(source[i]));
            source[i].~T();
        }
    }
}

template <class T>
T *DynamicArray<T>::MoveToNewBlock(ContainerAllocator *allocator, T *data, u32 count, u32 capacity)
{
    T *block = AllocateContainerArray<T>(allocator, capacity);
    if (block)
    {
        MoveElements(block, data, count);
        FreeContainerArray(allocator, data);
    }
    return block;
}

template <class T>
T *DynamicArray<T>::InsertArrayElement(u32 index, T value)
{
    if (mCount == mCapacity || index > mCount)
    {
        return nullptr;
    }
    if constexpr (std::is_trivially_copyable_v<T>)
    {
        MoveElements(mData + index + 1, mData + index, mCount - index);
    }
    else
    {
        for (u32 i = mCount; i > index; --i)
        {
            MoveElements(mData + i, mData + i - 1, 1);
        }
    }
    ++mCount;
    return new (&mData[index]) T(std::move(value));
}

template <class T>
bool DynamicArray<T>::RemoveArrayElements(u32 index, u32 count)
{
    if (index >= mCount || count > mCount - index)
    {
        return false;
    }
    for (u32 i = index; i < index + count; ++i)
    {
        mData[i].~T();
    }
    MoveElements(mData + index, mData + index + count, mCount - index - count);
    mCount -= count;
    return true;
}

template <class T>
void DynamicArray<T>::TruncateArray(u32 count)
{
    if constexpr (std::is_trivially_destructible_v<T>)
    {
        mCount = mCount > count ? count : mCount;
    }
    else
    {
        while (mCount > count)
        {
            mData[--mCount].~T();
        }
    }
}

template <class T>
void DynamicArray<T>::ClearBuffer()
{
    TruncateArray(0);
    if (mData)
    {
        FreeContainerArray(mAllocator, mData);
        mData = nullptr;
        mCapacity = 0;
    }
}

template <class T>
bool DynamicArray<T>::CopyArray(const DynamicArray &source)
{
    if (this == &source)
    {
        return true;
    }
    if (!ReserveArray(source.mCapacity))
    {
        return false;
    }
    TruncateArray(0);
    for (const T &element : source)
    {
        AppendToArray(element);
    }
    return true;
}
}
