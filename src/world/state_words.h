#pragma once

#include "core/streams/primitives.h"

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
    bool operator==(const StateWords &other) const
    {
        return mCount == other.mCount && __builtin_memcmp(mWords, other.mWords, mCount * sizeof(u32)) == 0;
    }
};

/// Reads any number of words and keeps the first eight.
inline StateWords ReadStateWords(Stream &stream)
{
    StateWords words;
    const u32 count = ReadStreamCount(stream, 4);
    words.mCount = count < 1 ? 1 : count < StateWords::kMost ? count : StateWords::kMost;
    for (u32 i = 0; i < count; ++i)
    {
        const NameHash word = ReadStreamU32(stream);
        if (i < StateWords::kMost)
        {
            words.mWords[i] = word;
        }
    }
    return words;
}

inline void WriteStateWords(Stream &stream, const StateWords &words)
{
    WriteStreamU32(stream, words.mCount);
    WriteStreamBytes(stream, words.mCount * sizeof(u32), words.mWords);
}
}
