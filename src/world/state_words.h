#pragma once

#include "core/streams/record_fields.h"

namespace Kovra
{
inline constexpr NameHash kStateOff = 0x1AD6F; // "off"
inline constexpr NameHash kStateOn = 0xDDF;    // "on"

/// The named states of an object's pieces. A template defines what each name means for its members.
struct StateWords
{
    static constexpr u32 kMost = 8;

    u32 mCount = 1;
    NameHash mWords[kMost] = {};

    bool IsOff() const
    {
        for (u32 i = 0; i < mCount; ++i)
        {
            if (mWords[i] != 0 && mWords[i] != kStateOff)
            {
                return false;
            }
        }
        return true;
    }
    /// Keeps the first eight.
    void TransferFields(RecordFields &fields) const
    {
        fields.Set(*this, StateWords());
        const u32 count = fields.Count(mCount, 4);
        for (u32 i = 0; i < count; ++i)
        {
            i < kMost ? fields(mWords[i]) : fields.Unused(4);
        }
        fields.Set(mCount, count < 1 ? 1 : count < kMost ? count : kMost);
    }
    bool operator==(const StateWords &other) const
    {
        return mCount == other.mCount && __builtin_memcmp(mWords, other.mWords, mCount * sizeof(u32)) == 0;
    }
};
}
