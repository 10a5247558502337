#pragma once

// Private to the players of clips: which keys of a track count at a time.

#include "animation/animation_clip.h"
#include "core/maths/scalar.h"

namespace Kovra
{
struct KeyPair
{
    u32 mFirst;
    f32 mPart; // on the way to the next one
};

/// The first key also counts for all that is before it, the last for all behind it.
inline f32 GetKeyTime(const RotationKey *keys, u32 count, u32 key)
{
    return key == 0 ? 0 : key + 1 >= count ? 1 : keys[key].mTime;
}

/// The last key whose time isn't beyond the given one, but never the last of all.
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

/// Of two keys or more. cachedKey: where to look first, with the next one.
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
