#pragma once

#include "core/containers/dynamic_array.h"

namespace Kovra
{
/// An array sorted by the member mKey, which is any type with operator<. Like every DynamicArray it grows only by
/// ReserveArray or GrowArray. Keys may repeat: callers who don't want that must check first.
template <class T>
class SortedArray : private DynamicArray<T>
{
    using Base = DynamicArray<T>;
    using Key = decltype(T::mKey);

public:
    using Base::Base;
    using Base::begin;
    using Base::ClearBuffer;
    using Base::end;
    using Base::GetCapacity;
    using Base::GetCount;
    using Base::GetData;
    using Base::GrowArray;
    using Base::IsEmpty;
    using Base::RemoveArrayElements;
    using Base::ReserveArray;
    using Base::TruncateArray;
    using Base::operator[];

    [[nodiscard]] bool CopyArray(const SortedArray &source) { return Base::CopyArray(source); }

    /// Returns the index of the first element whose key isn't less than this one, or the count if there is none.
    u32 GetLowerBound(const Key &key) const;

    /// Returns the first element with this key, or null.
    T *FindSortedEntry(const Key &key);
    const T *FindSortedEntry(const Key &key) const { return const_cast<SortedArray *>(this)->FindSortedEntry(key); }

    /// Inserts before any elements with an equal key. Returns null if the array is full.
    T *InsertSortedEntry(T element)
    {
        const u32 index = GetLowerBound(element.mKey);
        return Base::InsertArrayElement(index, std::move(element));
    }

    /// Removes the first element with this key. Returns false if there is none.
    bool EraseSortedEntry(const Key &key)
    {
        const T *entry = FindSortedEntry(key);
        return entry && RemoveArrayElements(static_cast<u32>(entry - GetData()));
    }
};

template <class T>
u32 SortedArray<T>::GetLowerBound(const Key &key) const
{
    u32 first = 0;
    u32 count = GetCount();
    while (count > 0)
    {
        const u32 half = count / 2;
        if ((*this)[first + half].mKey < key)
        {
            first += half + 1;
            count -= half + 1;
        }
        else
        {
            count = half;
        }
    }
    return first;
}

template <class T>
T *SortedArray<T>::FindSortedEntry(const Key &key)
{
    const u32 index = GetLowerBound(key);
    return index < GetCount() && !(key < (*this)[index].mKey) ? &(*this)[index] : nullptr;
}
}
