#pragma once

#include "core/types.h"

namespace Kovra
{
class Item;

/// A clip that its owner plays with an item, by a key of the item's data. If the owner has no such clip, it counts as
/// played at once.
class ItemClip
{
public:
    enum class End : u8
    {
        FadesOut,
        KeepsPose, // for a moment, until the next one begins
        Never,     // it plays over and over
    };

    void Play(const Item &item, NameHash key, End end = End::FadesOut);
    /// Fades out the current clip.
    void Stop(const Item &item);

    bool IsPlaying() const { return mClip != 0; }
    bool IsOver(f32 time) const { return time >= mLength; }
    /// Returns true once the clip has passed a mark. A clip without the mark must have ended.
    bool HasPassed(u32 tag, f32 time) const;

private:
    NameHash mClip = 0;
    f32 mLength = 0; // seconds
};
}
