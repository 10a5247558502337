#pragma once

#include "core/types.h"

namespace Kovra
{
class PlacedClientObject;

/// Which placed objects were shown or hidden since the renderer last looked, in this order: with thousands of them it
/// can't look at all whenever one comes. Main thread.
struct ShownChanges
{
    struct Change
    {
        PlacedClientObject *mObject; // a hidden one may be deleted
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
    /// There were more than are kept: look at all objects.
    bool AreTooMany() const { return mCount > kMost; }

    Change mChanges[kMost];
    u32 mCount = kMost + 1;
};
extern ShownChanges gShownChanges;
}
