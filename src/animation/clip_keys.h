#pragma once

// Private to the clip players: finds the keys of a track that apply at a time.

#include "animation/animation_clip.h"
#include "core/maths/scalar.h"

namespace Kovra
{
struct KeyPair
{
    u32 mFirst;
    f32 mPart; // 0 to 1, towards the next key
};

/// The first key counts as time 0, the last as time 1.
inline f32 GetKeyTime(const RotationKey *keys, u32 count, u32 key)
{
    return key == 0 ? 0 : key + 1 >= count ? 1 : keys[key].mTime;
}

/// Returns the last key at or before the given time, but never the track's last key.
inline u32 SearchKey(const RotationKey *keys, u32 count, f32 time)
{
    u32 low = 0;
    u32 high = count - 1;
    while (high - low > 1)
    {
        const u32 middle = (low + high) / 2;
        (keys[middle].mTime > time ? high : low) = middle;
    }
    return low;
}

/// Needs at least two keys. cachedKey: tried first, then its successor.
inline KeyPair FindKeys(const RotationKey *keys, u32 count, f32 time, u16 *cachedKey)
{
    u32 first = cachedKey ? *cachedKey : 0;
    if (first + 1 >= count || time < GetKeyTime(keys, count, first) || time >= GetKeyTime(keys, count, first + 1))
    {
        const bool isNext =
            first + 2 < count && time >= keys[first + 1].mTime && time < GetKeyTime(keys, count, first + 2);
        first = isNext ? first + 1 : SearchKey(keys, count, time);
        if (cachedKey)
        {
            *cachedKey = static_cast<u16>(first);
        }
    }
    const f32 start = GetKeyTime(keys, count, first);
    const f32 length = GetKeyTime(keys, count, first + 1) - start;
    return {first, length > 0 ? ClampToUnit((time - start) / length) : 0};
}
}
