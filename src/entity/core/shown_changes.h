#pragma once

#include "core/types.h"

namespace Kovra
{
class PlacedClientObject;

/// Lists the placed objects that were shown or hidden since the renderer last looked, in order. There are thousands of
/// objects, too many to check them all for each change. Main thread.
struct ShownChanges
{
    struct Change
    {
        PlacedClientObject *mObject; // may already be deleted if hidden
        bool mIsShown;
    };
    static constexpr u32 kMost = 128;

    void Add(PlacedClientObject &object, bool isShown)
    {
        if (mCount < kMost)
        {
            mChanges[mCount] = {&object, isShown};
        }
        mCount += mCount <= kMost;
    }
    /// Whether changes were lost: the renderer must check all objects.
    bool AreTooMany() const { return mCount > kMost; }

    Change mChanges[kMost];
    u32 mCount = kMost + 1;
};
extern ShownChanges gShownChanges;
}
