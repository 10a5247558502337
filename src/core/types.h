#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>

namespace Kovra
{
using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;
using f32 = float;
using f64 = double;

/// A hashed name, as it is compared and stored: see core/text/name_hash.h. 0 is no name.
using NameHash = u32;

/// Identifies an entity across frames, machines and saved games.
using EntityId = u32;
inline constexpr EntityId kNoEntity = 999;

/// Declaration only: restricts the element types that a span of T accepts. Not those derived from T: they may be
/// larger.
template <class T, class U>
requires(__is_same(T, U) || __is_same(T, const U)) void TakeElements(U *);

/// A view of elements that it doesn't own.
template <class T>
struct Span
{
    T *mData = nullptr;
    u32 mCount = 0;

    constexpr Span() = default;
    constexpr Span(T *data, u32 count) : mData(data), mCount(count) {}
    template <u32 N>
    constexpr Span(T (&array)[N]) : mData(array), mCount(N)
    {
    }
    /// A view of all elements of one of our arrays, or of a vector.
    template <class Array>
    requires requires(Array &array) { TakeElements<T>(array.GetData()); }
    constexpr Span(Array &array) : mData(array.GetData()), mCount(array.GetCount()) {}
    template <class Array>
    requires requires(Array &array) { TakeElements<T>(array.data()); }
    constexpr Span(Array &array) : mData(array.data()), mCount(static_cast<u32>(array.size())) {}
    /// Converts a span of values to one of constant values.
    template <class U>
    requires(!__is_same(T, U) && __is_same(T, const U)) constexpr Span(const Span<U> &other)
        : mData(other.mData), mCount(other.mCount)
    {
    }

    constexpr T &operator[](u32 index) const
    {
        assert(index < mCount);
        return mData[index];
    }
    constexpr T *begin() const { return mData; }
    constexpr T *end() const { return mData + mCount; }
    constexpr bool IsEmpty() const { return mCount == 0; }
};
}
